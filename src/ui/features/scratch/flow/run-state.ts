// The run that this window follows, and its result. The store outlives the page: the finished project opens in the
// editor, and other versions are offered when the user returns.
import type { ScratchPlanRequest } from '#editing/scratch/asking/plan-request.ts';
import { type Earlier, takeBack, withReplaced } from '#shared/earlier.ts';
import type { ScratchBoard, ScratchRunRequest } from '#shared/scratch/run.ts';
import { createStore } from '#ui/kit/state/store.ts';

export const UNAVAILABLE = { ok: false, reason: 'unavailable' } as const;

export interface RunView {
  flow: string;
  title: string;
  board: ScratchBoard | null;
  done: number;
  all: number;
  /** Progress of the final rendering. */
  percent: number | null;
  startedAt: number;
  isStopping?: true;
  /** Why the run waits for the server. */
  waiting?: string | null;
}

/** The first video made from a script. All other versions are derived from it. */
export interface FirstTake {
  request: ScratchPlanRequest;
  run: ScratchRunRequest;
  /** Set once the video is finished. */
  projectId?: string;
  pictures?: readonly (string | null)[];
}

/** One version being made. A run has none if its script isn't on the page any more. */
export interface Take {
  first: FirstTake;
  feel: string;
}

export interface Made {
  flow: string;
  projectId: string;
  title: string;
  pictures: readonly (string | null)[];
  lacks: string | null;
  take?: Take;
}

export interface FeelsPanel {
  /** `earlier`: the film was corrected since these versions were written, and no new ones have come. */
  state: 'loading' | 'ready' | 'earlier' | 'failed';
  picked?: string;
  isStarting?: boolean;
  failure?: string;
}

export const NO_RUN = {
  made: null as Made | null,
  /** `hasRecord`: the core has stored the run, so it can be resumed. */
  paused: null as { view: RunView; reason: string; hasRecord: boolean; take?: Take } | null,
  feels: null as FeelsPanel | null,
  /** The flow that the last window showed, running or paused, until this one shows it again. */
  shownBefore: null as string | null,
};

export const runs = createStore({
  ...NO_RUN,
  progress: null as RunView | null,
  /** The films that the last one has replaced, whose other versions are paid for. */
  earlierFilms: [] as Earlier<Made>,
});
export type RunState = ReturnType<typeof runs.get>;

/** The flow that the next window has to show again. */
export const unfinishedFlow = ({ progress, paused, shownBefore }: Partial<RunState> = {}) =>
  progress?.flow ?? (paused?.hasRecord ? paused.view.flow : (shownBefore ?? null));

/** The server's variants of a script, requested once for all versions of its film. */
export const writtenFeels = new WeakMap<FirstTake['run'], unknown[]>();

/** Other versions were ordered for the last film. They are paid for, and only its result leads to them. */
export const hasFeels = ({ made, feels }: RunState) =>
  made?.take && (feels !== null || writtenFeels.has(made.take.first.run));

export function forgetRun(): void {
  const { made, earlierFilms } = runs.get();
  runs.set({ ...NO_RUN, earlierFilms: withReplaced(earlierFilms, hasFeels(runs.get()) ? made : null) });
}

/** A film that was stopped stays, since only its run on the page leads to its other versions. */
export function backToEarlierFilm(): void {
  const { latest, earlier } = takeBack(runs.get().earlierFilms, runs.get().made);
  if (latest) runs.set({ feels: null, made: latest, earlierFilms: earlier });
}

/** All versions of a film lead to each other. A film of the corrected script has versions of its own. */
export const isSameFilm = (one: Pick<Made, 'take'>, other: Pick<Made, 'take'>) =>
  one.take?.first.run.flow === other.take?.first.run.flow;
