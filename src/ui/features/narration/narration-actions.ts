import { linesIn, repairLines, splitNarrationSentences, spreadLines } from '#editing/narration/lines.ts';
import { languageName } from '#editing/translation/ko-languages.ts';
import {
  lackingTranslation,
  type TranslationEntry,
  translatedScript,
  translationCommands,
  translationLanguageOf,
} from '#editing/translation/translate-captions.ts';
import type { PlayedSeconds } from '#shared/clocks.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Patch } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type {
  Caption,
  Clip,
  Design,
  Narration,
  NarrationLine,
  Project,
} from '#shared/project/project-types.ts';
import { MAX_STITCH_INPUTS, MAX_STITCH_SECONDS, MAX_TTS_TEXT } from '#shared/speech.ts';
import { forOneUser } from '#ui/account/auth-store.ts';
import { SAVE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { changeProject, latestProject, type Placed } from '#ui/editor/project/change-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { suggestHook } from '#ui/features/copy/copy-actions.ts';
import { fontTrouble } from '#ui/features/fonts/script-fonts.ts';
import { TRANSLATE_TEXTS } from '#ui/features/translate/ko-translate.ts';
import { rememberLanguage } from '#ui/features/translate/languages.ts';
import { translateAside, translateInto } from '#ui/features/translate/translate-clip.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { isFileGone, outputSeconds, stitchNarrationLines } from './join-lines.ts';
import { REVOICE_TEXTS, NARRATION_TEXTS as TEXTS } from './ko-narration.ts';
import { speakPart } from './lost-voices.ts';
import {
  earlierVoicesOf,
  type FailedLine,
  failedOf,
  failure,
  fitsCuts,
  forgetVoice,
  type HeardVoice,
  type Job,
  keepVoice,
  type Manner,
  manner,
  narrating,
  playEarlierVoice,
  replaceText,
  runJob,
  runSpeaking,
  setFailed,
  setText,
  textOf,
} from './narration-store.ts';
import { offerSource } from './remove-narration.ts';
import { isOwnVoice } from './speak-line.ts';

const SOURCE_OFFERS: readonly unknown[] = [TEXTS.sourceOff, TEXTS.sourceStillOff];

/**
 * Lays a narration into the job's clip as it is now. `designFor` returns null when the narration doesn't belong there any
 * more. `keepsEarlier`: the clip can have its present narration back, whose wish is gone or would bring another one.
 */
export async function placeNarration(
  { projectId, clip: { id: clipId } }: { projectId: string; clip: Pick<Clip, 'id'> },
  designFor: (clip: Clip, project: Project) => Patch<Design> | null,
  keepsEarlier = false,
): Promise<Placed> {
  let replaced: Clip | undefined;
  const placed = await changeProject(projectId, (project) => {
    const clip = project.clips.find(({ id }) => id === clipId);
    const design = clip && designFor(clip, project);
    // A press and the background may bring the same voice.
    replaced = design?.narration?.path === clip?.design.narration?.path ? undefined : clip;
    return design ? [{ type: 'set-design', clipId, design }] : null;
  });
  if (placed !== 'placed') return placed;
  if (keepsEarlier && replaced) keepVoice(replaced);
  narrating.set({ gonePath: null, made: narrating.get().made + 1 });
  // It offers the source's sound, which the new narration may have replaced.
  if (SOURCE_OFFERS.includes(editor.get().notice?.text)) editor.hush();
  return placed;
}

export interface LatestClip {
  project: Project;
  clip: Clip;
}

export async function latestClip({ projectId, clip: { id: clipId } }: Job): Promise<LatestClip | null> {
  const project = await latestProject(projectId);
  const clip = project?.clips.find(({ id }) => id === clipId);
  return project && clip ? { project, clip } : null;
}

/**
 * Places the new lines, given the clip's length and its existing narration. Returns null when they no longer belong to
 * the clip.
 */
type Placing = (room: PlayedSeconds, standing: NarrationLine[]) => NarrationLine[] | null;

/** Returns a failure, or null when the narration was added. */
export async function commit(job: Job, place: Placing, keepsEarlier = false): Promise<Outcome | null> {
  const now = job.isStopped() ? null : await latestClip(job);
  if (!now) return failure(TEXTS.clipGone);
  const { project, clip } = now;
  const seconds = await outputSeconds(project, clip);
  const before = clip.design.narration;
  const lines = place(seconds - (before?.from ?? 0), before ? linesIn(before, seconds) : []);
  if (!lines) return failure(TEXTS.changed);
  const joined = await stitchNarrationLines(lines, seconds, before, before?.path);
  if ('failure' in joined) {
    if (joined.isGone) narrating.set({ gonePath: before?.path ?? null });
    return failure(joined.isGone ? TEXTS.gone : joined.failure);
  }
  const designFor = ({ design }: Clip) => {
    if (job.isStopped() || design.narration?.path !== before?.path) return null;
    // The user may have changed the volume meanwhile.
    const { from, volume }: Narration = design.narration ?? joined.narration;
    return { narration: { ...joined.narration, from, volume } };
  };
  const placed = await placeNarration(job, designFor, keepsEarlier);
  if (placed === 'placed') {
    const isOverSource = before && !before.lines;
    if (isOverSource && editor.get().clip?.id === clip.id) offerSource(TEXTS.sourceStillOff);
    return null;
  }
  if (placed === 'waiting') return failure(SAVE_TEXTS.waiting);
  return failure((await latestClip(job)) ? TEXTS.changed : TEXTS.clipGone);
}

/**
 * Gives the clip the latest of its earlier voices, unless its sound was deleted. One that was made for other cuts comes
 * only if it is `wanted` all the same.
 */
export async function takeVoiceBack(clip: Clip, wanted?: HeardVoice): Promise<void> {
  const voice = earlierVoicesOf(clip).at(-1);
  const isGone = voice && (await isFileGone(voice.narration.path));
  const { project } = editor.get();
  const now = project.clips.find(({ id }) => id === clip.id);
  if (!voice || !now) return;
  if (isGone) {
    forgetVoice(now, voice);
    narrating.set({ told: { clipId: now.id, place: 'lines', outcome: failure(TEXTS.earlierGone) } });
  } else if (voice === wanted || fitsCuts(voice.narration.path, project, now)) playEarlierVoice(now);
  else offerEarlierVoice(now, TEXTS.earlierCuts);
}

/** Says why the latest of the clip's earlier voices isn't in it, and offers it all the same. */
export function offerEarlierVoice(clip: Clip, why: string, label: string = REVOICE_TEXTS.useAnyway): void {
  const voice = earlierVoicesOf(clip).at(-1);
  const onClick = () => {
    editor.hush();
    return takeVoiceBack(clip, voice);
  };
  editor.say(why, { action: { label, onClick } });
}

const mannerOf = ({
  voice,
  speed = 1,
  lang = 'ko',
  style = 'plain',
  styleText = '',
}: NarrationLine): Manner => ({
  voice: voice ?? manner.get().voice,
  speed,
  lang,
  style,
  styleText,
});

/** The narration may have changed through undo or deletion while a line was being created. */
const hasSameLines = ({ clip }: Job, standing: readonly NarrationLine[]) =>
  `${clip.design.narration?.lines?.map(({ path }) => path)}` === `${standing.map(({ path }) => path)}`;

/** Why these sentences can't be joined for a clip of this length. */
export function whyNoLines(sentences: readonly string[], seconds: PlayedSeconds): string | null {
  if (sentences.length > MAX_STITCH_INPUTS) return TEXTS.manySentences;
  if (sentences.some(({ length }) => length > MAX_TTS_TEXT)) return TEXTS.longSentence;
  return seconds > MAX_STITCH_SECONDS ? TEXTS.longClip : null;
}

/**
 * Creates the speech for each sentence. A failed sentence doesn't stop the others, but a refusal by the server does.
 */
async function speakEach(job: Job, asked: readonly { text: string; how: Manner }[]) {
  const lines: NarrationLine[] = [];
  const failed: FailedLine[] = [];
  let note: string | undefined;
  let why = TEXTS.failed;
  let isRefused = false;
  const mayOrder = forOneUser();
  for (const [place, { text, how }] of asked.entries()) {
    job.tell({ text: TEXTS.progress(place + 1, asked.length) });
    const spoken: Awaited<ReturnType<typeof speakPart>> | null =
      isRefused || job.isStopped() || !mayOrder() ? null : await speakPart(text, how);
    if (spoken?.ok) {
      lines.push(spoken.line);
      note ??= spoken.note;
    } else {
      failed.push({ text, after: lines.length });
      why = spoken?.failure ?? why;
      isRefused ||= spoken?.isRefused === true;
    }
  }
  return { lines, failed, note, why };
}

export const speakAllLines = () =>
  runSpeaking('all', 'text', async (job) => {
    const sentences = splitNarrationSentences(textOf(job.clip));
    const unjoinable = whyNoLines(sentences, await outputSeconds(editor.get().project, job.clip));
    if (unjoinable) return failure(unjoinable);
    // Keeps the failed sentences in the text field.
    setText(job.clip.id, textOf(job.clip));
    const how = manner.get();
    const { lines, failed, note, why } = await speakEach(
      job,
      sentences.map((text) => ({ text, how })),
    );
    const place: Placing = (room) => spreadLines(lines, room);
    const trouble = lines.length === 0 ? failure(why) : await commit(job, place, true);
    if (trouble) return trouble;
    setFailed(job.clip, failed);
    return failed.length > 0
      ? failure(TEXTS.partial(lines.length, sentences.length))
      : { text: note ?? TEXTS.done };
  });

/** Recreates a narration whose files were deleted: each line with its old voice and place. */
export const speakAgain = () =>
  runSpeaking('again', 'lines', async (job) => {
    const asked = job.clip.design.narration!.lines!.map((line) => ({ text: line.text, how: mannerOf(line) }));
    const { lines, failed, note, why } = await speakEach(job, asked);
    if (failed.length > 0) return failure(why);
    const trouble = await commit(job, (room, standing) =>
      hasSameLines(job, standing)
        ? repairLines(
            lines.map((line, place) => ({ ...line, at: standing[place]!.at })),
            room,
          )
        : null,
    );
    return trouble ?? { text: note ?? TEXTS.done };
  });

/**
 * "again" uses the currently selected voice and style, "speed" keeps the line's own. The user's own voice then reads the
 * line differently from before.
 */
export const redoLine = (index: number, speed: number, mode: 'again' | 'speed') =>
  runSpeaking(`line ${index}`, 'lines', async (job) => {
    const old = job.clip.design.narration!.lines![index]!;
    const how = { ...(mode === 'again' ? manner.get() : mannerOf(old)), speed };
    const spoken = await speakPart(old.text, how, old.path);
    if (!spoken.ok) return failure(spoken.failure);
    const place: Placing = (room, standing) =>
      hasSameLines(job, standing)
        ? repairLines(standing.with(index, { ...spoken.line, at: standing[index]!.at }), room)
        : null;
    const trouble = await commit(job, place, isOwnVoice(how.voice) && old.voice === how.voice);
    return trouble ?? (spoken.note ? { text: spoken.note } : null);
  });

export const retryFailedLine = (index: number) =>
  runSpeaking(`failed ${index}`, 'lines', async (job) => {
    const failed = failedOf(job.clip)!;
    const { text, after } = failed[index]!;
    const spoken = await speakPart(text, manner.get());
    if (!spoken.ok) return failure(spoken.failure);
    const trouble = await commit(job, (room, standing) =>
      hasSameLines(job, standing) ? spreadLines(standing.toSpliced(after, 0, spoken.line), room) : null,
    );
    if (trouble) return trouble;
    // Later lines that had also failed now have one more line before them.
    const moved = failed.map((line, place) => (place > index ? { ...line, after: line.after + 1 } : line));
    setFailed(job.clip, moved.toSpliced(index, 1));
    return spoken.note ? { text: spoken.note } : null;
  });

export const writeHookLine = () =>
  runJob('hook', 'text', async (job) => {
    const written = await suggestHook(job.clip, '');
    if ('failure' in written) return failure(written.failure);
    replaceText(job.clip, written.value);
    return null;
  });

const ASIDE_KEY = 'voice-translations';

interface VoiceTranslation {
  /** The ids and texts of the captions. */
  of: string[][];
  entries: TranslationEntry[];
}

/**
 * Translates captions for a voice. The clip doesn't keep these lines, so they are remembered for the next press. With other
 * words, it would order another voice.
 */
async function translateForVoice(job: Job, captions: readonly Caption[], language: string) {
  const key = `${job.clip.id}:${language}`;
  const of = captions.map(({ captionId, text }) => [captionId, text]);
  const known = readAnswers<VoiceTranslation | undefined>(ASIDE_KEY)[key];
  if (known && same(known.of, of)) return { why: null, entries: known.entries };
  const { why, entries } = await translateAside(job, captions, language);
  if (!why) keepAnswer(ASIDE_KEY, key, { of, entries } satisfies VoiceTranslation);
  return { why, entries };
}

/**
 * Returns the clip as it is now, with all captions translated, or a failure. A caption keeps only one translation, so a
 * clip with subtitles in another language keeps those.
 */
export async function translatedClip(job: Job, language: string): Promise<LatestClip | Outcome> {
  const captions = lackingTranslation(job.clip, language);
  let aside: TranslationEntry[] = [];
  if (captions.length > 0) {
    rememberLanguage(language);
    const isFree = [null, language].includes(translationLanguageOf(job.clip));
    const { why, entries } = isFree
      ? { why: await translateInto(job, captions, language), entries: [] }
      : await translateForVoice(job, captions, language);
    if (why) return failure(why);
    aside = entries;
  }
  const now = await latestClip(job);
  if (!now) return failure(TEXTS.clipGone);
  const commands = translationCommands(now.clip, captions, aside);
  const project = commands.reduce<Project>(applyCommand, now.project);
  return { project, clip: project.clips.find(({ id }) => id === now.clip.id)! };
}

export const translateForNarration = () =>
  runJob('translate', 'text', async (job) => {
    const { lang } = manner.get();
    const now = await translatedClip(job, lang);
    if (!('clip' in now)) return now;
    replaceText(now.clip, translatedScript(now.clip, lang));
    return fontTrouble.get().languages.includes(lang)
      ? failure(TRANSLATE_TEXTS.noFont(languageName(lang)))
      : { text: TEXTS.translated(languageName(lang)) };
  });
