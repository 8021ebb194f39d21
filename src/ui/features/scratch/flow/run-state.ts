// The run that this window follows, and what it made. Both outlive the page: the made project opens in the editor at
// once, and its other feels are offered on the way back.
import type { ScratchPlanRequest } from '#editing/scratch/asking/plan-request.ts';
import type { ScratchBoard, ScratchRunRequest } from '#shared/scratch/run.ts';
import { createStore } from '#ui/kit/store.ts';

export const UNAVAILABLE = { ok: false, reason: 'unavailable' } as const;

export interface RunView {
  flow: string;
  title: string;
  board: ScratchBoard | null;
  done: number;
  all: number;
  /** Of the bake. */
  percent: number | null;
  startedAt: number;
  isStopping?: true;
}

/** The first video of a script. Every feel is another take of this one. */
export interface FirstTake {
  request: ScratchPlanRequest;
  run: ScratchRunRequest;
  /** Known once it is made. */
  projectId?: string;
  pictures?: readonly (string | null)[];
}

/** A run that was resumed from the home list has none: its input is gone. */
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
  state: 'loading' | 'ready' | 'failed';
  picked?: string;
  isStarting?: boolean;
  /** Why the picked one didn't start. */
  failure?: string;
}

const NO_RUN = {
  made: null as Made | null,
  /** `hasRecord`: the core has written the flow down, so it can be resumed. */
  paused: null as { view: RunView; reason: string; hasRecord: boolean; take?: Take } | null,
  feels: null as FeelsPanel | null,
};

export const runs = createStore({ ...NO_RUN, progress: null as RunView | null });
export type RunState = ReturnType<typeof runs.get>;

export const forgetRun = () => runs.set(NO_RUN);
