import type { Feature } from '#ui/places/feature.ts';

const share = () => import('./share-copy-button.tsx');

export const feature: Feature = {
  edition: 'church',
  parts: [
    {
      id: 'sermon-choice',
      slot: 'home-intake',
      order: 100,
      view: async () => (await import('./sermon-choice.tsx')).SermonChoice,
    },
    {
      id: 'sermon-part',
      slot: 'intake-card',
      order: 100,
      view: async () => (await import('./sermon-part.tsx')).SermonPart,
    },
    { id: 'share-copy', slot: 'film-done', order: 100, view: async () => (await share()).ShareCopyButton },
    { id: 'share-copy-row', slot: 'export-row', order: 250, view: async () => (await share()).RowShareCopy },
  ],
};
