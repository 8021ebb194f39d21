// The state of each project between transcript and clips. The store outlives the screen, like the server requests.
import type { RecommendAsk } from '#editing/proposals/asking/ask.ts';
import type { Howto } from '#ui/editor/films/remembered-choices.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { RUN } from '../ko-pick.ts';

export interface FlowState {
  /** Either the cards or the form of a method for making clips. Null until the user or a result has decided. */
  view: 'cards' | Howto | null;
  /** The form's values. They are kept after a failure. */
  draft: RecommendAsk | null;
  busy: 'ask' | 'more' | null;
  startedAt: number;
  outcome: Outcome | null;
  /**
   * The core fetches what was ordered before, since its answer was lost or the application closed. Who doesn't know would
   * order it anew in other words.
   */
  areComing: boolean;
  /** The card to scroll to. A new object scrolls again. */
  shown: { id: string } | null;
  /** Scenes came by themselves while the user filled in the form, and he hasn't looked at them since. */
  hasUnseen: boolean;
}

const AT_REST: FlowState = {
  view: null,
  draft: null,
  busy: null,
  startedAt: 0,
  outcome: null,
  areComing: false,
  shown: null,
  hasUnseen: false,
};
const flows = createStore<Partial<Record<string, FlowState>>>({});

export const flowOf = (projectId: string): FlowState => flows.get()[projectId] ?? AT_REST;
export const useFlow = (projectId: string): FlowState => useStore(flows, (all) => all[projectId] ?? AT_REST);
export const setFlow = (projectId: string, change: Partial<FlowState>): void =>
  flows.set({ [projectId]: { ...flowOf(projectId), ...change } });

/** What the screen says. A failure comes first, since the user can do something about it. */
export function toldOf({ outcome, areComing }: FlowState): Outcome | null {
  if (!areComing || outcome?.failed) return outcome;
  return { text: [outcome?.text, RUN.coming].filter(Boolean).join('. ') };
}
