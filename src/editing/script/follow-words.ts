// Corrects what a corrected caption line would leave behind: its old price on cards, in texts and in the title, and
// highlighted words. All other texts stay as they were written, since they may tell of something else.
import { changedWords } from '#shared/changed-words.ts';
import { bareWord, particleAfter, splitParticle } from '#shared/particles.ts';
import { same } from '#shared/project/checks/fields.ts';
import { candidateRanges } from '#shared/project/checks/recommendation.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Caption, type Clip, type Project, TITLE_LINES } from '#shared/project/project-types.ts';
import { numbersIn, saysPrice } from '#shared/scratch/prices.ts';
import { OLD_VOICE, OUTDATED } from '../ko-editing.ts';
import { HANGUL } from '../scratch/text.ts';
import { isDubOld } from '../translation/dub-lines.ts';
import { type CorrectedLine, followed, isOutOfDate, keptIn, saidIn } from './figures.ts';

const wordsOf = (text: string) => text.split(/\s+/).map(bareWord).filter(Boolean);

interface Correction {
  /** The line's words before and after, one for one. A word that became two stands there as 안 돼요. */
  was: string[];
  is: string[];
}

/** Compares a line word by word. Returns null for a line that was written anew, since that says nothing about single words. */
function correctionOf({ before, text }: CorrectedLine): Correction | null {
  const [was, is] = [wordsOf(before), wordsOf(text)];
  const { head, tail, old, next } = changedWords(was, is);
  const isSpelling = old.join('').length === next.join('').length;
  if (!old[0] || !next[0] || (old.length !== next.length && !isSpelling)) return null;

  const last = old.length - 1;
  const placed = old.map((_, at) => (at < last ? (next[at] ?? '') : next.slice(last).join(' ')));
  const isNew = was.length > 1 && head + tail === 0 && placed.every((word, at) => word !== old[at]);
  return isNew ? null : { was, is: [...was.slice(0, head), ...placed, ...was.slice(was.length - tail)] };
}

/** Corrects a word that may have another particle than in the line. Null when the line has another word. */
function correctedWord(word: string, was: string, is: string): string | null {
  if (word === was) return is;
  const [own, old, now] = [splitParticle(word), splitParticle(was), splitParticle(is)];
  return own.stem === old.stem ? now.stem + particleAfter(now.stem, own.particle) : null;
}

/** Returns the corrected words of a quote, or null when the line doesn't have them one after another. */
function correctedQuote(quote: readonly string[], { was, is }: Correction): string[] | null {
  for (let start = 0; start + quote.length <= was.length; start += 1) {
    const words = quote.map((word, at) => correctedWord(word, was[start + at]!, is[start + at]!));
    if (words.every((word) => word !== null)) return words;
  }
  return null;
}

/** Returns a title that nobody can edit as a script's lines say it after the user's corrections. */
export function titleFor(title: string, lines: readonly CorrectedLine[]): string {
  const said = new Set(lines.flatMap((line) => [...keptIn(line)]));
  return followed(title, lines, said);
}

/** Corrects the titles of proposed scenes, since clips may still be made from them. */
function sceneCommands(before: Project, { transcript, recommendations }: Project): EditCommand[] {
  const [was = [], is = []] = [before.transcript?.sentences, transcript?.sentences];
  if (!recommendations || was.length !== is.length || is.every(({ text }, at) => text === was[at]!.text))
    return [];
  const candidates = recommendations.candidates.map((scene) => {
    const ranges = candidateRanges(scene);
    const lines = is.flatMap(({ start, end, text }, at) =>
      ranges.some((range) => start < range.end && end > range.start) ? { before: was[at]!.text, text } : [],
    );
    return { ...scene, title: titleFor(scene.title, lines), hook: titleFor(scene.hook, lines) };
  });
  return same(candidates, recommendations.candidates)
    ? []
    : [{ type: 'set-recommendations', session: { ...recommendations, candidates } }];
}

/** The texts of a clip that may repeat what is said, each with the command that replaces it. Nobody can edit the fixed ones. */
function shownTexts({ id: clipId, title: name, plan, design: { title, layers = [], outro } }: Clip) {
  const shown: { texts: string[]; isFixed?: true; written(texts: string[]): EditCommand }[] = [];
  if (title)
    shown.push({
      texts: TITLE_LINES.map((line) => title[line] ?? ''),
      written: (texts) => {
        const lines = TITLE_LINES.flatMap((line, at) => (title[line] ? [[line, texts[at]]] : []));
        return { type: 'set-title', clipId, title: Object.fromEntries(lines), keepsName: true };
      },
    });
  for (const layer of layers) {
    const change = { type: 'update-layer', clipId, layerId: layer.id } as const;
    if (layer.kind === 'text')
      shown.push({ texts: [layer.text], written: ([text]) => ({ ...change, patch: { text } }) });
    if (layer.kind !== 'motion') continue;
    shown.push({ texts: layer.lines, written: (lines) => ({ ...change, patch: { lines } }) });
  }
  if (outro?.enabled)
    shown.push({
      texts: [outro.message ?? '', outro.contact ?? ''],
      written: ([message, contact]) => ({ type: 'set-outro', clipId, outro: { message, contact } }),
    });
  if (plan?.chapters)
    shown.push({
      texts: plan.chapters.map((chapter) => chapter.title),
      isFixed: true,
      written: (titles) => ({ type: 'name-chapters', clipId, titles }),
    });
  shown.push({
    texts: [name],
    written: ([text]) => ({ type: 'rename-clip', clipId, title: text!, follows: true }),
  });
  return shown;
}

/** Whether a word stands in the clip's title or captions. */
export function isSaidIn({ design: { title }, segments }: Clip, word: string): boolean {
  const captions = segments.flatMap((cut) => cut.captions.map(({ text }) => text));
  return [...TITLE_LINES.map((line) => title?.[line]), ...captions].some((text) => text?.includes(word));
}

/** Lets the colour stay on a highlighted word that was corrected. */
function keywordCommands(clip: Clip, line: CorrectedLine): EditCommand[] {
  const { emphasis = [] } = clip.design;
  if (emphasis.length === 0) return [];
  const correction = correctionOf(line);
  return emphasis.flatMap(({ id: keywordId, text: word }): EditCommand[] => {
    const quote = correction && correctedQuote(wordsOf(word), correction)?.join(' ');
    const text = quote || (saysPrice(word) && followed(word, [line], new Set()));
    return text && emphasis.every((other) => other.text !== text) && !isSaidIn(clip, word)
      ? [{ type: 'set-emphasis', clipId: clip.id, keywordId, text }]
      : [];
  });
}

function correctedLines(was: Clip, { segments }: Clip): CorrectedLine[] {
  const known = new Map(was.segments.flatMap((cut) => cut.captions.map((line) => [line.captionId, line])));
  return segments.flatMap(({ captions }) =>
    captions.flatMap(({ captionId, wordStart, wordEnd, text }) => {
      const before = known.get(captionId);
      const isSameSpeech = before?.wordStart === wordStart && before.wordEnd === wordEnd;
      return before && isSameSpeech && before.text !== text ? [{ before: before.text, text }] : [];
    }),
  );
}

/**
 * Corrects the copies of a corrected element in other clips. One stays when it has a text of its own by now, or when its clip
 * still says the old figure.
 */
function copyCommands(command: EditCommand, before: Project, { clips }: Project): EditCommand[] {
  if (command.type !== 'update-layer') return [];
  const textsIn = (clip?: Clip) => {
    const layer = clip?.design.layers?.find(({ id }) => id === command.layerId);
    return layer?.kind === 'text' ? [layer.text] : layer?.kind === 'motion' ? layer.lines : [];
  };
  const [old, next] = [before.clips, clips].map((all) =>
    textsIn(all.find(({ id }) => id === command.clipId)),
  ) as [string[], string[]];
  return clips
    .filter((clip) => same(textsIn(clip), old))
    .filter((clip) => !old.some((text) => isOutOfDate(text, saidBy(clip), saidIn(next))))
    .map(({ id: clipId }) => ({ ...command, clipId }));
}

/** Returns the commands that must follow an edit of caption lines. */
export function followWords(before: Project, after: Project): EditCommand[] {
  const commands = sceneCommands(before, after);
  let now = after;
  const send = (steps: readonly EditCommand[]) => {
    commands.push(...steps);
    now = steps.reduce(applyCommand, now);
  };
  for (const [place, clip] of after.clips.entries()) {
    const was = before.clips.find(({ id }) => id === clip.id);
    if (!was || was.segments === clip.segments) continue;
    const lines = correctedLines(was, clip);
    const old = saidIn(lines.map((line) => line.before));
    if (old.size > 0) {
      const [said, kept] = [saidBy(clip), saidBy(clip, lines)];
      send(
        shownTexts(clip).flatMap(({ texts, isFixed, written }) => {
          const next = texts.map((text) => followed(text, lines, kept, isFixed ? undefined : '원'));
          return same(next, texts) ? [] : written(next);
        }),
      );
      // A text that comes later may say them, too, such as a proposed title.
      const gone = [...old].filter((figure) => !said.has(figure));
      const figures = new Set([...(clip.oldFigures ?? []), ...gone]);
      if (figures.size > 0) send([{ type: 'set-old-figures', clipId: clip.id, figures: [...figures] }]);
    }
    for (const line of lines) send(keywordCommands(now.clips[place]!, line));
  }
  send(commands.flatMap((command) => copyCommands(command, after, now)));
  return commands;
}

/** The figures of captions that were read before. A long clip has thousands, and is looked at for each move of a drag. */
const known = new WeakMap<Caption, ReadonlySet<string>>();

function figuresOf(caption: Caption): ReadonlySet<string> {
  const figures = known.get(caption) ?? saidIn([caption.text]);
  known.set(caption, figures);
  return figures;
}

/** What a clip says. Of the given corrected lines, only what they said before, too. */
function saidBy({ segments }: Clip, lines: readonly CorrectedLine[] = []) {
  const corrected = new Map(lines.map((line) => [line.text, line]));
  return new Set(
    segments.flatMap(({ captions }) =>
      captions.flatMap((caption) => {
        const line = corrected.get(caption.text);
        return caption.excluded ? [] : [...(line ? keptIn(line) : figuresOf(caption))];
      }),
    ),
  );
}

/** Whether a translated text has an old number: 25,000 won for 2만 5천 원. Its units don't tell. */
function hasOldNumber(text: string, old: Iterable<string>, said: Iterable<string> = []): boolean {
  if (HANGUL.test(text)) return false;
  const [gone, kept] = [old, said].map((figures) => [...figures].flatMap(numbersIn)) as [string[], string[]];
  return numbersIn(text.replace(/,(?=\d{3})/g, '')).some(
    (number) => gone.includes(number) && !kept.includes(number),
  );
}

/** Says that the clip's voice, title or another text has what was corrected, such as the day of an event. */
export function outdatedNote(clip: Clip): string | undefined {
  if (isDubOld(clip)) return OLD_VOICE(clip.title);
  if (!clip.oldFigures) return undefined;
  const { narration, captionBilingual } = clip.design;
  const spoken = narration?.lines?.map(({ text }) => text) ?? [];
  const old = new Set(clip.oldFigures);
  // In a Korean film, a text without Hangul isn't a translation: TOP 3, DAY 5, 24H.
  const mayBeTranslated = (text: string) => captionBilingual === 'only' || spoken.includes(text);
  const isOld = (text: string, said?: ReadonlySet<string>) =>
    isOutOfDate(text, old, said) || (mayBeTranslated(text) && hasOldNumber(text, old, said));
  const texts = [...spoken, ...shownTexts(clip).flatMap((shown) => shown.texts)].filter((text) =>
    isOld(text),
  );
  if (texts.length === 0) return undefined;
  const said = saidBy(clip);
  const outdated = texts.find((text) => isOld(text, said));
  if (!outdated) return undefined;
  return spoken.includes(outdated) ? OLD_VOICE(clip.title) : OUTDATED(outdated);
}
