import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  parts: [
    {
      id: 'inbox',
      slot: 'home-head',
      order: 100,
      view: async () => (await import('./inbox-bell.tsx')).InboxBell,
    },
  ],
};
