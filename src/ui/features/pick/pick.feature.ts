import type { Feature } from '#ui/places/feature.ts';
import { NEW_CLIP_ORDER } from '#ui/places/steps.ts';

const steps = () => import('./scene-steps.ts');

export const feature: Feature = {
  newClipSteps: [
    { id: 'hook', order: NEW_CLIP_ORDER.hook, load: async () => (await steps()).hookStep },
    { id: 'scene-music', order: NEW_CLIP_ORDER.music, load: async () => (await steps()).sceneMusicStep },
    { id: 'cover', order: NEW_CLIP_ORDER.cover, load: async () => (await steps()).coverStep },
  ],
};
