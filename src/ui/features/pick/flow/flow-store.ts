// The state of each project between transcript and clips. The store outlives the screen, like the server requests.
import type { RecommendAsk } from '#editing/proposals/asking/ask.ts';
import type { Howto } from '#ui/editor/films/remembered-choices.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';

export interface FlowState {
  /** Either the cards or the form of a method for making clips. Null until the user or a result has decided. */
  view: 'cards' | Howto | null;
  /** The form's values. They are kept after a failure. */
  draft: RecommendAsk | null;
  busy: 'ask' | 'more' | null;
  startedAt: number;
  outcome: Outcome | null;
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
  shown: null,
  hasUnseen: false,
};
const flows = createStore<Partial<Record<string, FlowState>>>({});

export const flowOf = (projectId: string): FlowState => flows.get()[projectId] ?? AT_REST;
export const useFlow = (projectId: string): FlowState => useStore(flows, (all) => all[projectId] ?? AT_REST);
export const setFlow = (projectId: string, change: Partial<FlowState>): void =>
  flows.set({ [projectId]: { ...flowOf(projectId), ...change } });
