import type { QxDesktop } from '#bridge/contract.ts';
import { createStore } from '#ui/kit/state/store.ts';
import type { TourStep } from '#ui/places/feature.ts';
import { type CoachEvent, type PanelCoach, panelCoachStep } from './coach-steps.ts';

interface CoachRecord {
  seen: readonly string[];
  off: boolean;
}

export function createCoach(onboarding: () => Pick<QxDesktop['shorts']['onboarding'], 'coach' | 'set'>) {
  /** No tour starts while the record hasn't been read. */
  const store = createStore<{ record: CoachRecord | null; tour: PanelCoach | null }>({
    record: null,
    tour: null,
  });
  // When saving fails, the tour is only shown again after the next start.
  const ignore = () => {};

  return {
    get: store.get,
    subscribe: store.subscribe,

    async read(): Promise<void> {
      if (store.get().record) return;
      const answer = await onboarding().coach().catch(ignore);
      if (answer?.ok) store.set({ record: { seen: answer.seen, off: answer.off } });
    },

    offer(panel: string, steps: readonly TourStep[]): void {
      const { record, tour } = store.get();
      if (tour || !record || record.off || record.seen.includes(panel) || steps.length === 0) return;
      store.set({ tour: { panel, steps, index: 0, shown: false } });
    },

    onCoachStep(event: CoachEvent | 'never'): void {
      const { tour, record } = store.get();
      if (!tour || !record) return;
      const { next, record: isSeen } = panelCoachStep(tour, event);
      const off = event === 'never';
      store.set({ tour: next });
      if (!isSeen && !off) return;
      store.set({ record: { seen: off ? record.seen : [...record.seen, tour.panel], off } });
      onboarding()
        .coach(off ? { off } : { panel: tour.panel })
        .catch(ignore);
      // The user is no longer new, and is told about new features of later versions from now on.
      if (record.seen.length === 0) onboarding().set({ seenTour: true }).catch(ignore);
    },

    restart(): void {
      onboarding().set({ seenTour: false }).catch(ignore);
      store.set({ record: { seen: [], off: false }, tour: null });
    },
  };
}

export const coach = createCoach(() => qxDesktop!.shorts.onboarding);
