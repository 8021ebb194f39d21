import { LibraryBig } from 'lucide-react';
import { mayHaveServer } from '#ui/account/auth-store.ts';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  edition: 'church',
  screens: [
    {
      id: 'church-library',
      order: 138,
      when: mayHaveServer,
      row: { name: '영상 자료실', icon: LibraryBig, help: '절기와 예배 순서에 맞는 영상을 받아요' },
      tile: { text: '예배에 틀 영상을 교회 이름을 넣어 받아요', needsServer: '영상 받기' },
      view: async () => (await import('./library-screen.tsx')).LibraryScreen,
    },
  ],
};
