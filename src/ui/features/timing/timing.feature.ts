import { timing } from '#ui/editor/timing/timing.ts';
import { selected } from '#ui/kit/state/store.ts';
import type { Feature } from '#ui/places/feature.ts';

const views = () => import('./timing-views.tsx');

export const feature: Feature = {
  sections: [
    {
      id: 'aligner',
      tab: 'caption',
      order: 200,
      view: async () => (await import('./aligner-row.tsx')).AlignerRow,
    },
  ],
  parts: [
    {
      id: 'timing',
      slot: 'stage-notes',
      order: 50,
      when: selected(timing, ({ pass, isStopped, failure }) => Boolean(pass || isStopped || failure)),
      view: async () => (await views()).TimingLine,
    },
    {
      id: 'timing-confirm',
      slot: 'editor',
      order: 500,
      when: selected(timing, ({ question }) => question !== null),
      view: async () => (await views()).TimingConfirm,
    },
  ],
};
