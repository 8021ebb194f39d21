import { Images } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  edition: 'church',
  screens: [
    {
      id: 'photoVideo',
      order: 136,
      row: { name: '사진 영상', icon: Images, help: '사진과 짧은 영상을 음악에 맞춰 이어요' },
      tile: { text: '행사 사진에 음악을 입혀 영상으로 만들어요' },
      view: async () => (await import('./views/start-screen.tsx')).StartScreen,
    },
    { id: 'photo-work', order: 137, view: async () => (await import('./views/work-screen.tsx')).WorkScreen },
  ],
};
