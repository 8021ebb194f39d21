import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  edition: 'church',
  parts: [
    {
      id: 'church-head',
      slot: 'home-top',
      order: 100,
      view: async () => (await import('./church-head.tsx')).ChurchHead,
    },
    {
      id: 'church-tiles',
      slot: 'home-tiles',
      order: 100,
      view: async () => (await import('./church-tiles.tsx')).ChurchTiles,
    },
    {
      id: 'church-marks',
      slot: 'logo-choices',
      order: 100,
      view: async () => (await import('./mark-choices.tsx')).MarkChoices,
    },
  ],
};
