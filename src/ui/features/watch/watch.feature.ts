import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  parts: [
    {
      id: 'watch',
      slot: 'my-channel',
      order: 100,
      view: async () => (await import('./watch-card.tsx')).WatchCard,
    },
  ],
};
