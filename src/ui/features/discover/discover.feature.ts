import { Compass } from 'lucide-react';
import { mayHaveServer } from '#ui/account/auth-store.ts';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  screens: [
    {
      id: 'discover',
      order: 190,
      when: mayHaveServer,
      pageClass: 'page-discover',
      row: { name: '둘러보기', icon: Compass, help: '잘되는 영상을 찾아보고 모아 둬요' },
      view: async () => (await import('./discover-screen.tsx')).DiscoverScreen,
    },
  ],
};
