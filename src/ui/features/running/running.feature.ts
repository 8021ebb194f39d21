import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  homeLines: [
    { id: 'running', order: 50, view: async () => (await import('./running-list.tsx')).RunningList },
  ],
};
