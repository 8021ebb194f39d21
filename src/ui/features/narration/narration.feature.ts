import type { Feature } from '#ui/places/feature.ts';
import { RENDER_ORDER } from '#ui/places/steps.ts';

const LANE_PX = 24;

export const feature: Feature = {
  parts: [
    {
      id: 'narration',
      order: 10,
      slot: 'sound-narration',
      view: async () => (await import('./narration-view.tsx')).NarrationView,
    },
  ],
  lanes: [
    {
      id: 'narration',
      order: 420,
      name: '나레이션',
      height: ({ clip }) => (clip?.design.narration ? LANE_PX : 0),
      view: async () => (await import('./narration-lane.tsx')).NarrationLane,
    },
  ],
  sounds: [
    {
      id: 'narration',
      order: 210,
      load: async () => (await import('./stage-narration.ts')).createStageNarration,
    },
  ],
  renderSteps: [
    {
      id: 'narration',
      order: RENDER_ORDER.narration,
      load: async () => (await import('./join-lines.ts')).fitNarrations,
    },
  ],
};
