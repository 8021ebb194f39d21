import type { Feature } from '#ui/places/feature.ts';
import { preload } from '#ui/places/placed.tsx';

const road = async () => (await import('./project-road.tsx')).ProjectRoad;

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
