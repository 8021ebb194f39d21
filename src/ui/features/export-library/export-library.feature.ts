import { Film } from 'lucide-react';
import type { LibraryItem } from '#exports/library/requests.ts';
import type { Feature } from '#ui/places/feature.ts';
import { preloadSlots } from '#ui/places/placed.tsx';
import { LIBRARY } from './ko-export-library.ts';

declare module '#ui/places/feature.ts' {
  interface Slots {
    /** Beside the screen's title. */
    'export-head': object;
    /** In a finished video's row, before the row's own buttons. */
    'export-row': { item: LibraryItem };
    /** In the bar for selected videos. */
    'export-picked': { items: readonly LibraryItem[] };
  }
}

async function screen() {
  const slots = preloadSlots('export-head', 'export-row', 'export-picked');
  const [{ LibraryScreen }] = await Promise.all([import('./library-screen.tsx'), slots]);
  return LibraryScreen;
}

export const feature: Feature = {
  screens: [
    {
      id: 'exports',
      order: 150,
      pageClass: 'page-exports',
      row: { name: LIBRARY.title, icon: Film, help: LIBRARY.help },
      view: screen,
    },
  ],
};
