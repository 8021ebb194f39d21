import { Sparkles } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';
import { NEWS_TEXTS } from './ko-news.ts';
import { news, readNews } from './news-store.ts';

const views = () => import('./news-views.tsx');

export const feature: Feature = {
  screens: [
    {
      id: 'news',
      order: 310,
      row: { name: NEWS_TEXTS.title, icon: Sparkles },
      view: async () => (await views()).NewsScreen,
    },
  ],
  startUp: [{ id: 'news', order: 300, waits: 'idle', run: readNews }],
  dialogs: [
    {
      id: 'news',
      order: 500,
      when: { get: () => news.get().items.length > 0, subscribe: news.subscribe },
      view: async () => (await views()).NewsWindow,
    },
  ],
};
