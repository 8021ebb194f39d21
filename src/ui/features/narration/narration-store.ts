// The narration panel's texts, choices and running job. The store outlives the tab.

import { chosenCuts } from '#editing/cuts/chosen-cuts.ts';
import { splitNarrationSentences, withoutGaps } from '#editing/narration/lines.ts';
import { type Earlier, takeBack, withReplaced } from '#shared/earlier.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Clip, Design, NarrationLine, Project } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { NARRATION_TEXTS } from './ko-narration.ts';

export type Manner = Required<Pick<NarrationLine, 'voice' | 'speed' | 'lang' | 'style' | 'styleText'>>;

export interface FailedLine {
  text: string;
  after: number;
}

/** The part of the panel that shows a job's outcome. */
export type JobPlace = 'text' | 'lines' | 'own' | 'change' | 'dub';

/** How the text is spoken outlives the application. The same text in another voice or style would be paid for again. */
const MANNER_KEY = 'narration-manner';

export const manner = createStore<Manner>({
  voice: 'w1',
  speed: 1,
  lang: 'ko',
  style: 'plain',
  styleText: '',
  ...asRecord(readKept(MANNER_KEY)),
});
manner.subscribe(() => writeKept(MANNER_KEY, manner.get()));

const NEW_VOICE_KEY = 'new-voice';

/** The voice that replaces the one in the clip. It outlives the application for the same reason. */
export const newVoice = createStore({ value: '', label: '', ...asRecord(readKept(NEW_VOICE_KEY)) });
newVoice.subscribe(() => writeKept(NEW_VOICE_KEY, newVoice.get()));

const TEXTS_KEY = 'narration-texts';
const EARLIER_KEY = 'narration-earlier-texts';
const FAILED_KEY = 'narration-unread-lines';
const EARLIER_VOICES_KEY = 'narration-earlier-voices';

/** What a clip plays of a narration and of its source. */
export type HeardVoice = Required<Pick<Design, 'narration'>> & Pick<Design, 'sourceVolume'>;

export const narrating = createStore({
  /** Typed texts by clip id, like `failed`. They outlive the application. */
  texts: readAnswers<string>(TEXTS_KEY) as Readonly<Record<string, string>>,
  /** The texts that written and translated ones have replaced, by clip id. The latest comes last. */
  earlierTexts: readAnswers<Earlier<string>>(EARLIER_KEY) as Readonly<Record<string, Earlier<string>>>,
  /**
   * The voices that others have replaced, and those that came late, by clip id. The same wish brings only the latest of those that were made for it, or
   * orders yet another one.
   */
  earlierVoices: readAnswers<Earlier<HeardVoice>>(EARLIER_VOICES_KEY) as Readonly<
    Record<string, Earlier<HeardVoice>>
  >,
  /** What the clip's narration lacks. */
  failed: readAnswers<readonly FailedLine[]>(FAILED_KEY) as Readonly<Record<string, readonly FailedLine[]>>,
  busy: null as string | null,
  stopper: null as { place: JobPlace; stop(): void } | null,
  told: null as { clipId: string; place: JobPlace; outcome: Outcome } | null,
  /** Path of a narration whose file no longer exists. */
  gonePath: null as string | null,
  /** Counts created narrations, because a recreated file has the same name as before. */
  made: 0,
});

export const failure = (text: string): Outcome => ({ text, failed: true });

/** Until the user types, the field contains the text of the clip's narration. */
export const textOf = ({ id, design }: Clip, { texts } = narrating.get()) =>
  texts[id] ?? design.narration?.lines?.map(({ text }) => text).join(' ') ?? '';

export function setText(clipId: string, text: string): void {
  narrating.set({ texts: { ...narrating.get().texts, [clipId]: text } });
  keepAnswer(TEXTS_KEY, clipId, text);
}

function setEarlier(clipId: string, texts: Earlier<string>): void {
  narrating.set({ earlierTexts: { ...narrating.get().earlierTexts, [clipId]: texts } });
  keepAnswer(EARLIER_KEY, clipId, texts);
}

/** The texts that can be taken back instead of the one that is there. */
export const earlierOf = (clip: Clip, state = narrating.get()) =>
  (state.earlierTexts[clip.id] ?? []).filter((text) => text !== textOf(clip, state).trim());

/**
 * Replaces the whole text for a clip. All earlier ones can be taken back, since the user's own may lie behind several
 * written ones.
 */
export function replaceText(clip: Clip, text: string): void {
  const replaced = textOf(clip).trim();
  const earlier = earlierOf(clip);
  setEarlier(clip.id, replaced === text ? earlier : withReplaced(earlier, replaced || null));
  setText(clip.id, text);
}

/** Takes back the latest of the earlier texts. The one that it replaces comes round after all others. */
export function takeTextBack(clip: Clip): void {
  const { latest, earlier } = takeBack(earlierOf(clip), textOf(clip).trim() || null);
  if (latest === undefined) return;
  setEarlier(clip.id, earlier);
  setText(clip.id, latest);
}

const heardIn = ({ design: { narration, sourceVolume } }: Clip): HeardVoice | null =>
  narration ? { narration, sourceVolume } : null;

function setEarlierVoices(clipId: string, voices: Earlier<HeardVoice>): void {
  narrating.set({ earlierVoices: { ...narrating.get().earlierVoices, [clipId]: voices } });
  keepAnswer(EARLIER_VOICES_KEY, clipId, voices);
}

/** The voices that the clip can have back. Undo may have brought one of them back already. */
export const earlierVoicesOf = (clip: Clip, { earlierVoices } = narrating.get()) =>
  (earlierVoices[clip.id] ?? []).filter(({ narration }) => narration?.path !== clip.design.narration?.path);

/**
 * Whether the clip says some of these sentences already. Reading the text in one go then orders them again, unless it was
 * read like that before.
 */
export function isRereadAsWhole(clip: Clip, state = narrating.get()): boolean {
  const text = withoutGaps(textOf(clip, state));
  const said = clip.design.narration?.lines?.map((line) => line.text).join(' ') ?? '';
  const wasRead = [clip.design, ...earlierVoicesOf(clip, state)].some(({ narration }) =>
    narration?.lines?.every((line) => line.text === text),
  );
  const sentences = splitNarrationSentences(said);
  return !wasRead && splitNarrationSentences(text).some((sentence) => sentences.includes(sentence));
}

/**
 * No project names the earlier voices. So each start counts as a use of them, and the clean-up of sounds, which leaves those
 * that were used last, leaves them.
 */
export async function keepEarlierVoices(): Promise<void> {
  const voices = Object.values(narrating.get().earlierVoices).flat();
  for (const { narration } of voices) await qxDesktop!.shorts.tts.keep({ paths: [narration.path] });
}

/** Keeps what the clip has played until now. */
export const keepVoice = (clip: Clip) =>
  setEarlierVoices(clip.id, withReplaced(earlierVoicesOf(clip), heardIn(clip)));

/** Keeps a voice whose clip was changed or deleted before it arrived. */
export function keepLateVoice(clipId: string, voice: HeardVoice): void {
  const earlier = narrating.get().earlierVoices[clipId] ?? [];
  if (earlier.every(({ narration }) => narration.path !== voice.narration.path))
    setEarlierVoices(clipId, [...earlier, voice]);
}

export const forgetVoice = (clip: Clip, voice: HeardVoice) =>
  setEarlierVoices(
    clip.id,
    earlierVoicesOf(clip).filter((each) => each !== voice),
  );

/** Gives the clip the latest of its earlier voices. */
export function playEarlierVoice(clip: Clip): void {
  const { latest, earlier } = takeBack(earlierVoicesOf(clip), heardIn(clip));
  if (!latest) return;
  setEarlierVoices(clip.id, earlier);
  const { narration, sourceVolume = null } = latest;
  editor.dispatch({ type: 'set-design', clipId: clip.id, design: { narration, sourceVolume } });
}

const CUTS_KEY = 'voice-cuts';
/** By the path of a voice that replaces the source's sound, what its clip played when it was ordered (`chosenCuts`). */
let voiceCuts = readAnswers<unknown>(CUTS_KEY);

export function noteVoiceCuts(path: string, cuts: unknown): void {
  voiceCuts = { ...voiceCuts, [path]: cuts };
  keepAnswer(CUTS_KEY, path, cuts);
}

/** Whether a voice matches what the clip shows now. One that reads a text aloud suits any cuts. */
export const fitsCuts = (path: string, project: Project, clip: Clip): boolean =>
  voiceCuts[path] === undefined || same(voiceCuts[path], chosenCuts(project, clip));

export const failedOf = ({ id }: Clip, { failed } = narrating.get()) => failed[id];

export function setFailed({ id }: Clip, lines: readonly FailedLine[]): void {
  narrating.set({ failed: { ...narrating.get().failed, [id]: lines } });
  keepAnswer(FAILED_KEY, id, lines);
}

export interface Job {
  projectId: string;
  /** The clip as it was when the job began. Its project may be closed meanwhile. */
  clip: Clip;
  isStopped(): boolean;
  /** Sets what happens at once when the user stops the job. */
  onStop(follow: () => unknown): void;
  tell(outcome: Outcome | null): void;
}

type Work = (job: Job) => Promise<Outcome | null>;

/**
 * Runs one job at a time. It goes on when the tab, the clip or the project is left. A failure then appears in the notice
 * line.
 */
export async function runJob(name: string, place: JobPlace, work: Work, canStop = false) {
  const { clip, project } = editor.get();
  if (!clip || narrating.get().busy) return;
  let isStopped = false;
  let followStop: () => unknown = () => {};
  const tell = (outcome: Outcome | null) =>
    isStopped || narrating.set({ told: outcome && { clipId: clip.id, place, outcome } });
  const stop = () => {
    tell({ text: NARRATION_TEXTS.stopped });
    isStopped = true;
    followStop();
    narrating.set({ busy: null, stopper: null });
  };
  narrating.set({ busy: name, told: null, stopper: canStop ? { place, stop } : null });
  try {
    const outcome = await work({
      projectId: project.id,
      clip,
      isStopped: () => isStopped,
      onStop(follow) {
        followStop = follow;
      },
      tell,
    });
    tell(outcome);
    const { clip: open, project: shown, tab } = editor.get();
    const isSeen = open?.id === clip.id && tab === 'audio';
    if (outcome?.failed && !isSeen && !isStopped && shown.id === project.id)
      editor.say(outcome.text, { tone: 'fail' });
  } finally {
    // After a stop, another job may already be running.
    if (!isStopped) narrating.set({ busy: null, stopper: null });
  }
}

/** Stopping doesn't wait for the server and loses nothing, because the core stores each finished sentence. */
export const runSpeaking = (name: string, place: JobPlace, work: Work) => runJob(name, place, work, true);
