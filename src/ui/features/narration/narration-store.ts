// What is typed and chosen in the panel, and the one job that runs. Both outlive the tab.
import type { Clip, NarrationLine } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/editor-store.ts';
import type { Outcome } from '#ui/kit/form.tsx';
import { createStore } from '#ui/kit/store.ts';
import { NARRATION_TEXTS } from './ko-narration.ts';

/** How a line is spoken. */
export type Manner = Required<Pick<NarrationLine, 'voice' | 'speed' | 'lang' | 'style' | 'styleText'>>;

export interface FailedLine {
  text: string;
  /** How many spoken lines come before it. */
  after: number;
}

/** The part of the panel that tells how a job went. */
export type JobPlace = 'text' | 'lines' | 'own' | 'change' | 'dub';

export const manner = createStore<Manner>({
  voice: 'w1',
  speed: 1,
  lang: 'ko',
  style: 'plain',
  styleText: '',
});

export const narrating = createStore({
  /** By clip, as are `failed`. */
  texts: {} as Readonly<Record<string, string>>,
  failed: {} as Readonly<Record<string, readonly FailedLine[]>>,
  /** The name of the button that is at work. */
  busy: null as string | null,
  /** Of a job that can be stopped. */
  stopper: null as { place: JobPlace; stop(): void } | null,
  told: null as { clipId: string; place: JobPlace; outcome: Outcome } | null,
  /** The file of the narration whose sound is no longer there. */
  gonePath: null as string | null,
  /** Counts the narrations that were set: one that is made again has the name that it had. */
  made: 0,
});

export const failure = (text: string): Outcome => ({ text, failed: true });

/** Until something is typed, the field holds what the clip's narration says. */
export const textOf = ({ id, design }: Clip, { texts } = narrating.get()) =>
  texts[id] ?? design.narration?.lines?.map(({ text }) => text).join(' ') ?? '';

export const setText = (clipId: string, text: string) =>
  narrating.set({ texts: { ...narrating.get().texts, [clipId]: text } });

export const setFailed = (clipId: string, lines: readonly FailedLine[]) =>
  narrating.set({ failed: { ...narrating.get().failed, [clipId]: lines } });

export interface Job {
  clip: Clip;
  /** The clip as it is now. Once it is gone, its project left or the job stopped, the job has nothing more to do. */
  now(): Clip | undefined;
  tell(outcome: Outcome): void;
}

type Work = (job: Job) => Promise<Outcome | null>;

/** One at a time. It goes on when the tab or the clip is left, and a failure is then told in the notice line. */
export async function runJob(name: string, place: JobPlace, work: Work, canStop = false) {
  const { clip, project } = editor.get();
  if (!clip || narrating.get().busy) return;
  let isStopped = false;
  const now = () => {
    const open = editor.get().project;
    return !isStopped && open.id === project.id ? open.clips.find(({ id }) => id === clip.id) : undefined;
  };
  const tell = (outcome: Outcome | null) =>
    isStopped || narrating.set({ told: outcome && { clipId: clip.id, place, outcome } });
  const stop = () => {
    tell({ text: NARRATION_TEXTS.stopped });
    isStopped = true;
    narrating.set({ busy: null, stopper: null });
  };
  narrating.set({ busy: name, told: null, stopper: canStop ? { place, stop } : null });
  try {
    const outcome = await work({ clip, now, tell });
    tell(now() ? outcome : null);
    const isSeen = editor.get().clip?.id === clip.id && editor.get().tab === 'audio';
    if (outcome?.failed && !isSeen && now()) editor.say(outcome.text, { tone: 'fail' });
  } finally {
    // After a stop, another job may be at work by now.
    if (!isStopped) narrating.set({ busy: null, stopper: null });
  }
}

/** A stop doesn't wait for the server, and loses nothing: the core keeps each sentence that it has had spoken. */
export const runSpeaking = (name: string, place: JobPlace, work: Work) => runJob(name, place, work, true);
