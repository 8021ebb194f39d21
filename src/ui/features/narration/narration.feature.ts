/*
 * Registers the narration's panel part, timeline lane, stage sound, start-up work and render step.
 * Their code is imported dynamically inside the callbacks, so registering loads little more than
 * the list of ordered voices.
 */
import { onUserChange } from '#ui/account/auth-store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { RENDER_ORDER } from '#ui/places/steps.ts';
import { orderedVoices } from './ordered-voices.ts';

const LANE_PX = 24;

const fetchWhatWasOrdered = () =>
  onUserChange(async ({ signedIn }) => {
    // `setOrderedVoice` without a voice leaves its key behind with the value undefined. The count
    // therefore tells that something may be waiting, not that it is.
    const isWaitedFor = signedIn && Object.keys(orderedVoices()).length > 0;
    if (isWaitedFor) (await import('./arriving-voices.ts')).fetchOrderedVoices();
  });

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
      // Without a clip or a narration the lane takes no height.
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
  startUp: [
    { id: 'ordered-voices', order: 410, waits: 'idle', run: fetchWhatWasOrdered },
    {
      id: 'earlier-voices',
      order: 420,
      waits: 'idle',
      run: async () => (await import('./narration-store.ts')).keepEarlierVoices(),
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
