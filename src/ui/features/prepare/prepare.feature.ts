import type { Feature } from '#ui/places/feature.ts';
import { preload, preloadSlots } from '#ui/places/placed.tsx';

async function road() {
  const [{ ProjectRoad }] = await Promise.all([import('./project-road.tsx'), preloadSlots('pick-foot')]);
  return ProjectRoad;
}

export const feature: Feature = {
  // Leads from a video to its first clips. The project's content determines the current step.
  screens: [{ id: 'road', order: 0, view: road }],
  parts: [
    {
      id: 'held-answers',
      order: 900,
      slot: 'editor',
      view: async () => (await import('./held-answers.ts')).HeldAnswers,
    },
  ],
  startUp: [{ id: 'road', order: 200, waits: 'user', run: () => preload(road) }],
};
