import { editor } from '#ui/editor/project/editor-store.ts';
import { selected } from '#ui/kit/state/store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { RENDER_ORDER } from '#ui/places/steps.ts';

const changesBackground = selected(editor, ({ clip }) =>
  Boolean(clip?.design.personBlur || clip?.segments.some((cut) => cut.personBlur)),
);

export const feature: Feature = {
  parts: [
    {
      id: 'person-masks',
      slot: 'stage-notes',
      order: 100,
      when: changesBackground,
      view: async () => (await import('./mask-row.tsx')).MaskRow,
    },
  ],
  renderSteps: [
    {
      id: 'person-masks',
      order: RENDER_ORDER.person,
      pictureOnly: true,
      load: async () => (await import('./mask-search.ts')).maskSearch.beforeBake,
    },
  ],
};
