import { canSignIn } from '#ui/account/auth-store.ts';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  parts: [
    {
      id: 'review-link',
      slot: 'export-row',
      order: 300,
      when: canSignIn,
      view: async () => (await import('./row-link.tsx')).RowLink,
    },
    {
      id: 'review-links',
      slot: 'export-head',
      order: 200,
      when: canSignIn,
      view: async () => (await import('./link-list.tsx')).LinkListButton,
    },
  ],
};
