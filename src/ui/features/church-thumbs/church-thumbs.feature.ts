import { Image } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  edition: 'church',
  screens: [
    {
      id: 'church-thumbs',
      order: 132,
      row: { name: '썸네일', icon: Image, help: '설교 썸네일을 만들고 모아 둬요' },
      tile: { text: '제목과 사진으로 설교 썸네일을 만들어요', needsServer: 'AI로 만들기' },
      view: async () => (await import('./list/cards-screen.tsx')).CardsScreen,
    },
    // The place's `id` is that of a card. Without one, a new card is made.
    {
      id: 'church-thumb',
      order: 133,
      view: async () => (await import('./editor/thumb-screen.tsx')).ThumbScreen,
    },
  ],
};
