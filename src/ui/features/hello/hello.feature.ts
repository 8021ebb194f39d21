import { selected } from '#ui/kit/state/store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { followHello, hello } from './hello-store.ts';
import { startUpdateWatch, update, updateView } from './update-store.ts';

export const feature: Feature = {
  startUp: [
    { id: 'hello', order: 210, run: () => followHello(qxDesktop!.shorts) },
    {
      id: 'update',
      order: 220,
      run: () => startUpdateWatch(qxDesktop!.shorts),
    },
  ],
  dialogs: [
    {
      id: 'hello',
      order: 800,
      when: selected(hello, ({ view }) => Boolean(view?.hello)),
      view: async () => (await import('./gates.tsx')).HelloGates,
    },
    {
      id: 'update',
      order: 810,
      when: selected(update, ({ state }) => updateView(state) !== null),
      view: async () => (await import('./update-window.tsx')).UpdateOffer,
    },
  ],
  noticeTargets: [
    {
      id: 'notice',
      order: 100,
      open: async ({ id }, { text }) => id && (await import('./notices.ts')).noticeHost.open(id, text),
    },
  ],
};
