// Where each project stands between its transcript and its clips. It outlives the screen, as the server's call does.
import type { RecommendAsk } from '#editing/proposals/asking/ask.ts';
import type { Howto } from '#ui/editor/remembered-choices.ts';
import type { Outcome } from '#ui/kit/form.tsx';
import { createStore, useStore } from '#ui/kit/store.ts';

export interface FlowState {
  /** The cards, or the way of making clips whose form is shown. Null until the user or an answer has decided. */
  view: 'cards' | Howto | null;
  /** What the form holds. It stays after a failure. */
  draft: RecommendAsk | null;
  busy: 'ask' | 'more' | null;
  startedAt: number;
  /** How the last call or search went. */
  outcome: Outcome | null;
  /** The card to scroll to; a new record each time. */
  shown: { id: string } | null;
}

const AT_REST: FlowState = { view: null, draft: null, busy: null, startedAt: 0, outcome: null, shown: null };
const flows = createStore<Partial<Record<string, FlowState>>>({});

export const flowOf = (projectId: string): FlowState => flows.get()[projectId] ?? AT_REST;
export const useFlow = (projectId: string): FlowState => useStore(flows, (all) => all[projectId] ?? AT_REST);
export const setFlow = (projectId: string, change: Partial<FlowState>): void =>
  flows.set({ [projectId]: { ...flowOf(projectId), ...change } });
