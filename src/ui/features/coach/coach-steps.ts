import type { TourStep } from '#ui/places/feature.ts';

interface CoachState {
  index: number;
  shown: boolean;
}

export interface PanelCoach extends CoachState {
  /** The name under which the core remembers the tour. */
  panel: string;
  steps: readonly TourStep[];
}

/** `missing`: the balloon's target doesn't exist. `moved`: the user went elsewhere. */
export type CoachEvent = 'shown' | 'ok' | 'missing' | 'close' | 'moved';

interface Transition<State> {
  /** Null ends the tour. */
  next: State | null;
  record: boolean;
}

function coachStep<State extends CoachState>(
  state: State,
  event: CoachEvent,
  count: number,
): Transition<State> {
  const { index, shown } = state;
  if (event === 'shown') return { next: shown ? state : { ...state, shown: true }, record: false };
  const goesOn = (event === 'ok' || event === 'missing') && index + 1 < count;
  if (goesOn) return { next: { ...state, index: index + 1, shown: shown || event === 'ok' }, record: false };
  return { next: null, record: shown || event === 'ok' || event === 'close' };
}

/** `never`: the user wants no tours at all. The core stores that separately from the tours seen. */
export function panelCoachStep(state: PanelCoach, event: CoachEvent | 'never'): Transition<PanelCoach> {
  return event === 'never' ? { next: null, record: false } : coachStep(state, event, state.steps.length);
}
