import { ImagePlay } from 'lucide-react';
import { selected } from '#ui/kit/store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { madeNews } from './made-news.ts';

export const feature: Feature = {
  screens: [
    {
      id: 'scratch',
      order: 110,
      pageClass: 'page-scratch',
      row: { name: '영상 없이 만들기', icon: ImagePlay, help: '주제, 링크, 문서, 사진으로 쇼츠를 만들어요' },
      view: async () => (await import('./views/scratch-page.tsx')).ScratchPage,
    },
  ],
  homeLines: [
    { id: 'scratch-runs', order: 60, view: async () => (await import('./views/run-lines.tsx')).RunLines },
  ],
  dialogs: [
    {
      id: 'scratch-made',
      order: 120,
      when: selected(madeNews, ({ news }) => news !== null),
      view: async () => (await import('./views/made-toast.tsx')).MadeToast,
    },
  ],
};
