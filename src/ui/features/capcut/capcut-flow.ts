// The states of the CapCut dialog. Only the latest run of an open dialog changes them.

import type { QxDesktop } from '#bridge/contract.ts';
import type {
  CapcutAnswer,
  CapcutProject,
  CapcutProjects,
  CapcutReason,
  CapcutVideo,
  FilledDraft,
} from '#exports/capcut/requests.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { reasonText, rejectionText } from '#ui/kit/words/ko-reasons.ts';
import { CAPCUT_REASONS, CAPCUT_TEXTS, type CapcutStep } from './ko-capcut.ts';

export type CapcutState =
  | { kind: 'guide' | 'finding' }
  /** `line` and `next` replace the reason's general message and button when more is known. */
  | { kind: 'blocked' | 'failed'; reason: CapcutReason; version?: string; line?: string; next?: CapcutStep }
  | { kind: 'list' | 'filling'; projects: CapcutProject[]; picked: string }
  | { kind: 'done'; result: FilledDraft }
  | { kind: 'video'; percent: number }
  | { kind: 'videoDone'; result: CapcutVideo };

/** Keeps the last picked project selected, or else selects the most recently changed one. */
function capcutListState(answer: CapcutProjects | null, lastPicked: string | null): CapcutState {
  const blocked = (reason: CapcutReason) => ({ kind: 'blocked', reason }) as const;
  if (!answer) return blocked('failed');
  if (!answer.root) return blocked('no-root');
  if (answer.running) return blocked('running');
  const projects = answer.projects.filter(({ empty }) => empty);
  const picked = projects.find(({ folder }) => folder === lastPicked) ?? projects[0];
  return picked ? { kind: 'list', projects, picked: picked.folder } : blocked(answer.hint ?? 'no-empty');
}

export function capcutLine(state: CapcutState): string | null {
  switch (state.kind) {
    case 'guide':
    case 'list':
      return null;
    case 'blocked':
    case 'failed':
      return state.line ?? CAPCUT_REASONS[state.reason].line;
    case 'done':
      return CAPCUT_TEXTS.done(state.result.project.name);
    case 'video':
      return CAPCUT_TEXTS.video(state.percent);
    default:
      return CAPCUT_TEXTS[state.kind];
  }
}

/** The core handles one CapCut export at a time and continues when the dialog is closed. */
let isAtWork = false;

interface CapcutFlowOptions {
  shorts: Pick<QxDesktop['shorts'], 'capcutProjects' | 'exportCapcut' | 'onCapcutProgress'>;
  /** Throws an error with a message for the user when the clip isn't ready. */
  payload(): Promise<RenderPayload | null>;
  isScratchAi(): boolean;
  sourceName(): string | undefined;
}

export function createCapcutFlow({ shorts, payload, isScratchAi, sourceName }: CapcutFlowOptions) {
  const store = createStore<{ state: CapcutState }>({ state: { kind: 'guide' } });
  let latestRun = 0;
  let lastPicked: string | null = null;

  /** Shows a first state and returns a function that shows this run's later states. */
  const begin = (state: CapcutState) => {
    const run = ++latestRun;
    store.set({ state });
    return (next: CapcutState) => run === latestRun && store.set({ state: next });
  };

  /** Returns null when the user closed the save dialog, or closed this dialog before the core was asked. */
  async function send(request: { way: 'draft' | 'video'; folder?: string; scratchAi?: boolean }) {
    // When a video export failed, "try again" exports a video again.
    const next = request.way === 'video' ? 'video' : undefined;
    const failed = { kind: 'failed', reason: 'failed', next } as const;
    const run = latestRun;
    let answer: CapcutAnswer | null = null;
    try {
      const ready = await payload();
      if (run !== latestRun) return null;
      if (isAtWork) return { ...failed, line: CAPCUT_TEXTS.atWork };
      isAtWork = true;
      answer =
        ready &&
        (await shorts
          .exportCapcut({ ...request, payload: ready, sourceName: sourceName() })
          .catch(() => null));
      isAtWork = false;
    } catch (error) {
      return { ...failed, line: rejectionText(error) };
    }
    if (!answer) return failed;
    if (answer.ok) {
      return answer.way === 'draft'
        ? ({ kind: 'done', result: answer } as const)
        : ({ kind: 'videoDone', result: answer } as const);
    }
    if ('canceled' in answer) return null;
    const { reason, version, cause } = answer;
    return { ...failed, reason, version, line: cause && reasonText(cause) };
  }

  return {
    get: store.get,
    subscribe: store.subscribe,

    async find(pick = false) {
      const show = begin({ kind: 'finding' });
      show(capcutListState(await shorts.capcutProjects({ pick }).catch(() => null), lastPicked));
    },

    pick(folder: string) {
      const { state } = store.get();
      lastPicked = folder;
      if (state.kind === 'list') store.set({ state: { ...state, picked: folder } });
    },

    async fillCapcutDraft(projects: CapcutProject[], folder: string) {
      const show = begin({ kind: 'filling', projects, picked: folder });
      show((await send({ way: 'draft', folder })) ?? { kind: 'list', projects, picked: folder });
    },

    async makeCapcutVideo() {
      const before = store.get().state;
      const show = begin({ kind: 'video', percent: 0 });
      const unsubscribe = shorts.onCapcutProgress(({ percent }) =>
        show({ kind: 'video', percent: runningPercent(percent) }),
      );
      const end = await send({ way: 'video', scratchAi: isScratchAi() });
      unsubscribe();
      show(end ?? before);
    },

    /** The core finishes running work, but its result is ignored. */
    close() {
      latestRun += 1;
    },
  };
}

export type CapcutFlow = ReturnType<typeof createCapcutFlow>;
