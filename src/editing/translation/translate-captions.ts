// Which captions of a clip need translating, and the runs that ask for them.
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Caption, Clip, Project } from '#shared/project/project-types.ts';
import { MAX_TRANSLATE_LINES, type TranslateLine } from '#shared/translation.ts';
import { answerReader, askTranslation, requestLinesOf, type Translate } from './translate-lines.ts';

const SCRIPT_CHARS = 500;

export interface TranslationEntry {
  captionId: string;
  language: string;
  text: string;
}

export const captionsOf = ({ segments }: Clip) => segments.flatMap(({ captions }) => captions);
export const shownCaptions = (clip: Clip) =>
  captionsOf(clip).filter(({ excluded, hidden, text }) => !excluded && !hidden && text.trim() !== '');

export const lackingTranslation = (clip: Clip, language: string) =>
  shownCaptions(clip).filter(({ translation }) => translation?.language !== language);

/** The language that the clip was last asked to be in; a run that broke off leaves lines of an earlier one. */
export function translationLanguageOf(clip: Clip): string | null {
  const asked = clip.design.translation?.language;
  if (typeof asked === 'string') return asked;
  return shownCaptions(clip).find(({ translation }) => translation)?.translation?.language ?? null;
}

/** From now on the clip shows this language, and what is missing of it is translated before its film. */
export const showTranslationCommand = ({ id: clipId, design }: Clip, language: string): EditCommand => ({
  type: 'set-design',
  clipId,
  design: { translation: { language }, captionBilingual: design.captionBilingual ?? 'below' },
});

/** A caption whose text is no longer the one that was sent gets no translation. */
export function translationCommands(
  now: Clip | undefined,
  sent: readonly Caption[],
  entries: readonly TranslationEntry[],
): EditCommand[] {
  if (!now) return [];
  const textsOf = (captions: readonly Caption[]) =>
    new Map(captions.map(({ captionId, text }) => [captionId, text]));
  const [before, after] = [textsOf(sent), textsOf(captionsOf(now))];
  const kept = entries.filter(({ captionId }) => before.get(captionId) === after.get(captionId));
  return kept.length > 0 ? [{ type: 'set-caption-translations', clipId: now.id, entries: kept }] : [];
}

type Batch = { captionId: string; lines: TranslateLine[] }[];

/** The pieces of a caption stay in one batch. */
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
  /** Some captions were translated before it failed. */
  partial: boolean;
  /** Of the consent gate. */
  reason?: string;
}

interface TranslateRun {
  translate: Translate;
  captions: readonly Caption[];
  language: string;
  onEntries(entries: TranslationEntry[]): void;
  alive(): boolean;
  /** Runs beside the first request, and has ended before the first entries are handed over. */
  beforeFirst?(): unknown;
}

/** Batch after batch, until one fails. A run whose answers left lines out is not `ok` either. */
export async function translateCaptions({
  translate,
  captions,
  language,
  onEntries,
  alive,
  beforeFirst,
}: TranslateRun): Promise<TranslateRunResult> {
  const ready = beforeFirst?.();
  let partial = false;
  let isWhole = true;
  for (const batch of batchesOf(captions)) {
    const answer = await askTranslation(translate, { language, lines: batch.flatMap(({ lines }) => lines) });
    if (!answer.ok) return { ok: false, partial, reason: answer.reason };
    await ready;
    if (!alive()) return { ok: false, partial };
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

interface FillOutcome {
  outcome: 'stopped' | 'done' | 'failed';
  /** How many clips got a command. */
  landed: number;
  tried: string[];
  reason?: string;
}

interface Fill {
  /** Nothing stops it. */
  ask(): { clipIds: readonly string[]; language: string } | null;
  project(): Project;
  translate: Translate;
  alive(): boolean;
  onClip(command: EditCommand, clipId: string): void;
  onProgress?(at: number, total: number): void;
  beforeFirst?(language: string): unknown;
}

/** Translates what the asked clips still lack, one clip after the other, each once. */
export async function fillClipTranslations({
  ask,
  project,
  translate,
  alive,
  onClip,
  onProgress,
  beforeFirst,
}: Fill): Promise<FillOutcome> {
  const tried: string[] = [];
  let landed = 0;
  for (let asked = ask(); asked && alive(); asked = ask()) {
    const { clipIds, language } = asked;
    const { clips, transcript } = project();
    const waiting = clips.filter(
      (clip) =>
        clipIds.includes(clip.id) &&
        !tried.includes(clip.id) &&
        lackingTranslation(clip, language).length > 0,
    );
    const [clip] = waiting;
    if (!clip) return { outcome: 'done', landed, tried };
    tried.push(clip.id);
    onProgress?.(tried.length, tried.length + waiting.length - 1);

    // Figures and signs are the same in every language, and so is what was said in this one.
    const isFiller = ({ text }: Caption) => transcript?.language === language || !/\p{L}/u.test(text);
    const lacking = lackingTranslation(clip, language);
    const entries: TranslationEntry[] = [];
    const { ok, reason } = await translateCaptions({
      translate,
      captions: lacking.filter((caption) => !isFiller(caption)),
      language,
      onEntries: (more) => entries.push(...more),
      alive: () => true,
      beforeFirst: () => beforeFirst?.(language),
    });
    if (ok)
      entries.push(...lacking.filter(isFiller).map(({ captionId, text }) => ({ captionId, language, text })));
    const commands = translationCommands(
      project().clips.find(({ id }) => id === clip.id),
      lacking,
      entries,
    );
    for (const command of commands) onClip(command, clip.id);
    landed += commands.length;
    if (!ok) return { outcome: 'failed', landed, tried, reason };
  }
  return { outcome: 'stopped', landed, tried };
}

/** What the clip says in another language, as far as one narration can hold it. */
export function translatedScript(clip: Clip, language: string): string {
  if (language === 'ko') return '';
  let script = '';
  for (const { excluded, translation } of captionsOf(clip)) {
    const text = !excluded && translation?.language === language && translation.text.trim();
    if (!text) continue;
    const longer = script ? `${script} ${text}` : text;
    if (longer.length > SCRIPT_CHARS) return script || text.slice(0, SCRIPT_CHARS);
    script = longer;
  }
  return script;
}
