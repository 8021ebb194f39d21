import { LAYER_FACES } from '#ui/editor/layers/layer-faces.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { selected } from '#ui/kit/state/store.ts';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  elements: [
    {
      id: 'motion',
      order: 150,
      ...LAYER_FACES.motion,
      help: '이름표, 그래프, 말풍선, 인트로처럼 움직이는 카드',
      picker: async () => (await import('./motion-picker.tsx')).MotionPicker,
    },
  ],
  layerSettings: [
    {
      id: 'motion',
      order: 100,
      kind: 'motion',
      view: async () => (await import('./motion-settings.tsx')).MotionSettings,
    },
  ],
  sections: [
    {
      id: 'longform-motions',
      order: 100,
      tab: 'layer',
      when: selected(editor, ({ clip }) => clip?.design.aspect === '16:9'),
      view: async () => (await import('./longform-motion-picker.tsx')).LongformMotions,
    },
  ],
};
