/*
 * Registers what the stage adds to the editor: controls, layers over the picture, a sound and a
 * start-up task. Layers, sound and task import their modules only when called, so registering them
 * loads none of that code.
 */
import type { Feature } from '#ui/places/feature.ts';
import { OVERLAY_ORDER } from '#ui/places/stage-parts.ts';
import { CAPTION_CONTROL } from './caption-control.ts';
import { PLAY_CONTROLS } from './play-controls.ts';
import { VIEW_CONTROLS } from './view/view-controls.ts';

export const feature: Feature = {
  controls: [...PLAY_CONTROLS, CAPTION_CONTROL, ...VIEW_CONTROLS],
  overlays: [
    {
      id: 'video',
      order: OVERLAY_ORDER.video,
      view: async () => (await import('./video/video-surface.tsx')).VideoSurface,
    },
    {
      id: 'texts',
      order: OVERLAY_ORDER.texts,
      view: async () => (await import('./texts/stage-texts.tsx')).StageTexts,
    },
    {
      id: 'guides',
      order: OVERLAY_ORDER.guides,
      view: async () => (await import('./chrome/stage-guides.tsx')).GuidesOverlay,
    },
  ],
  sounds: [
    {
      id: 'effects',
      order: 100,
      load: async () => (await import('./beside/sound-effects.ts')).createSoundEffects,
    },
  ],
  startUp: [
    // The text renderer needs a second to start, so it is started before the user opens a project.
    {
      id: 'stage-texts',
      order: 300,
      waits: 'user',
      // `stageTexts` keeps its promise, so a stage opened later gets this same surface. A start
      // that gives null isn't kept, and the next call tries again.
      run: async () =>
        (await import('./texts/text-surface.ts')).stageTexts(globalThis.qxDesktop?.shorts.stage),
    },
  ],
};
