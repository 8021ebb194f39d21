import { Music } from 'lucide-react';
import { mayHaveServer } from '#ui/account/auth-store.ts';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  edition: 'church',
  screens: [
    {
      id: 'church-songs',
      order: 137,
      when: mayHaveServer,
      row: { name: '찬양 만들기', icon: Music, help: '우리 교회 주제가와 찬양을 AI로 만들어요' },
      tile: { text: '가사를 다듬어 우리 교회 노래를 만들어요', needsServer: '가사와 노래 만들기' },
      view: async () => (await import('./songs-screen.tsx')).SongsScreen,
    },
  ],
};
