// Finds the captions of a clip that need a translation, and requests it.
import { isTranslationWhole, translatedTogether } from '#shared/project/captions/divided-translations.ts';
import type { CommandOf, EditCommand } from '#shared/project/edit-commands.ts';
import type {
  Caption,
  CaptionTranslation,
  Clip,
  Project,
  Transcript,
} from '#shared/project/project-types.ts';
import { MAX_TTS_TEXT } from '#shared/speech.ts';
import { MAX_TRANSLATE_LINES, type TranslateLine } from '#shared/translation.ts';
import { HANGUL } from '../scratch/text.ts';
import { answerReader, askTranslation, requestLinesOf, type Translate } from './translate-lines.ts';

const SENTENCE_END = /[.!?…。！？]["'」』)\]]*$/;

export interface TranslationEntry extends CaptionTranslation {
  captionId: string;
}

export const captionsOf = ({ segments }: Clip) => segments.flatMap(({ captions }) => captions);
const heardCaptions = (clip: Clip) => captionsOf(clip).filter(({ excluded }) => !excluded);

/** Also returns what is left of a line when a part of what its translation says was cut out. */
export function captionsWithout(clip: Clip, language: string): Caption[] {
  const groups = translatedTogether(heardCaptions(clip));
  const outdated = new Set(groups.filter((parts) => !isTranslationWhole(parts)).flat());
  return captionsOf(clip).filter(
    (caption) => caption.translation?.language !== language || outdated.has(caption),
  );
}

const isShown = ({ excluded, hidden, text }: Caption) => !excluded && !hidden && text.trim() !== '';
export const shownCaptions = (clip: Clip) => captionsOf(clip).filter(isShown);
export const lackingTranslation = (clip: Clip, language: string) =>
  captionsWithout(clip, language).filter(isShown);

/**
 * Captions without letters, and those already in this language, need no translation. The server calls everything that it
 * hears Korean, so only its letters tell that a caption is.
 */
const needsTranslation = ({ text }: Caption, language: string, transcript: Transcript | undefined) =>
  /\p{L}/u.test(text) && !(transcript?.language === language && (language !== 'ko' || HANGUL.test(text)));

/** Returns the language that the whole clip is in. */
export function spokenIn(clip: Clip, transcript: Transcript | undefined): string | undefined {
  const language = transcript?.language;
  const isMixed = shownCaptions(clip).some((caption) => needsTranslation(caption, language!, transcript));
  return isMixed ? undefined : language;
}

/**
 * Returns the language into which the clip was last translated. After an interrupted run some lines may still be in an
 * earlier language.
 */
export function translationLanguageOf(clip: Clip): string | null {
  const asked = clip.design.translation?.language;
  if (typeof asked === 'string') return asked;
  return shownCaptions(clip).find(({ translation }) => translation)?.translation?.language ?? null;
}

/** Switches the clip's captions to this language. Missing translations are made before the film is rendered. */
export const showTranslationCommand = ({ id: clipId, design }: Clip, language: string): EditCommand => ({
  type: 'set-design',
  clipId,
  design: { translation: { language }, captionBilingual: design.captionBilingual ?? 'below' },
});

/**
 * Skips captions whose text has changed since it was sent. A split cut has new captions, which are known by their text.
 */
export function translationCommands(
  now: Clip | undefined,
  sent: readonly Caption[],
  entries: readonly TranslationEntry[],
): CommandOf<'set-caption-translations'>[] {
  if (!now) return [];
  const textsOf = (captions: readonly Caption[]) =>
    new Map(captions.map(({ captionId, text }) => [captionId, text]));
  const [before, after] = [textsOf(sent), textsOf(captionsOf(now))];
  const added = [...after].filter(([captionId]) => !before.has(captionId));
  const kept = entries.flatMap((entry) => {
    const of = before.get(entry.captionId);
    const places = after.has(entry.captionId) ? [[entry.captionId, after.get(entry.captionId)]] : added;
    return places.flatMap(([captionId, text]) =>
      text === of ? { ...entry, captionId: captionId!, of } : [],
    );
  });
  return kept.length > 0 ? [{ type: 'set-caption-translations', clipId: now.id, entries: kept }] : [];
}

type Batch = { captionId: string; lines: TranslateLine[] }[];

/** Groups captions into batches. The pieces of one caption stay together. */
function batchesOf(captions: readonly Caption[]): Batch[] {
  const batches: Batch[] = [];
  let room = 0;
  for (const { captionId, text } of captions) {
    const lines = requestLinesOf(captionId, text);
    if (lines.length === 0) continue;
    if (lines.length > room) {
      batches.push([]);
      room = MAX_TRANSLATE_LINES;
    }
    batches.at(-1)!.push({ captionId, lines });
    room -= lines.length;
  }
  return batches;
}

export interface TranslateRunResult {
  ok: boolean;
  /** True when some captions were translated before the run failed. */
  partial: boolean;
  /** Reason from the consent gate. */
  reason?: string;
}

interface TranslateRun {
  translate: Translate;
  captions: readonly Caption[];
  language: string;
  onEntries(entries: TranslationEntry[]): void;
  /** Once this is false or `signal` aborted, nothing more is sent. The answer to what was sent still counts. */
  alive(): boolean;
  signal?: AbortSignal;
  /** Runs in parallel with the first request, and finishes before the first translations are handed over. */
  beforeFirst?(): unknown;
}

/** Translates batch by batch until one fails. `ok` is also false when the answers left lines out. */
export async function translateCaptions({
  translate,
  captions,
  language,
  onEntries,
  alive,
  signal,
  beforeFirst,
}: TranslateRun): Promise<TranslateRunResult> {
  const ready = beforeFirst?.();
  let partial = false;
  let isWhole = true;
  for (const batch of batchesOf(captions)) {
    if (signal?.aborted || !alive()) return { ok: false, partial };
    const answer = await askTranslation(translate, { language, lines: batch.flatMap(({ lines }) => lines) });
    if (!answer.ok) return { ok: false, partial, reason: answer.reason };
    await ready;
    const read = answerReader(answer.lines);
    const entries = batch.flatMap(({ captionId, lines }) => {
      const text = read(lines);
      return text === null ? [] : { captionId, language, text };
    });
    onEntries(entries);
    partial ||= entries.length > 0;
    isWhole &&= entries.length === batch.length;
  }
  return isWhole ? { ok: true, partial: false } : { ok: false, partial };
}

interface Fill extends Omit<TranslateRun, 'captions' | 'onEntries' | 'alive'> {
  clipId: string;
  project(): Project;
  onCommand(command: CommandOf<'set-caption-translations'>): void;
}

/** Translates what a clip still lacks. */
export async function fillClipTranslations({
  clipId,
  project,
  onCommand,
  ...run
}: Fill): Promise<TranslateRunResult> {
  const { language } = run;
  const clipNow = () => project().clips.find(({ id }) => id === clipId)!;
  const { transcript } = project();
  const isFiller = (caption: Caption) => !needsTranslation(caption, language, transcript);
  const lacking = lackingTranslation(clipNow(), language);
  /** Each answer is laid in at once, because it is paid for. */
  const lay = (entries: readonly TranslationEntry[]) =>
    translationCommands(clipNow(), lacking, entries).forEach(onCommand);
  const result = await translateCaptions({
    ...run,
    captions: lacking.filter((caption) => !isFiller(caption)),
    onEntries: lay,
    alive: () => true,
  });
  if (result.ok) lay(lacking.filter(isFiller).map(({ captionId, text }) => ({ captionId, language, text })));
  return result;
}

/**
 * Returns the clip's speech in another language. Subtitles often have no full stops. Without any, the whole text would be
 * one sentence, which is too long for a voice.
 */
export function translatedScript(clip: Clip, language: string): string {
  if (language === 'ko') return '';
  let script = '';
  let sentence = '';
  for (const [first] of translatedTogether(heardCaptions(clip))) {
    const text = first?.translation?.language === language && first.translation.text.trim();
    if (!text) continue;
    const isFull = sentence !== '' && `${sentence} ${text}.`.length > MAX_TTS_TEXT;
    script = script ? `${script}${isFull ? '.' : ''} ${text}` : text;
    sentence = SENTENCE_END.test(text) ? '' : isFull ? text : `${sentence} ${text}`.trim();
  }
  return script;
}
