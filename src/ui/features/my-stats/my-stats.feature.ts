import type { Feature } from '#ui/places/feature.ts';

const views = () => import('./stats-views.tsx');

export const feature: Feature = {
  parts: [
    { id: 'post-figures', slot: 'export-row', order: 50, view: async () => (await views()).RowFigures },
    {
      id: 'refresh-figures',
      slot: 'export-head',
      order: 100,
      view: async () => (await views()).RefreshFigures,
    },
  ],
};
