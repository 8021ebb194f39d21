import { Sticker } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  elements: [
    {
      id: 'sticker',
      order: 800,
      name: '스티커',
      aliases: ['도형', '네모', '동그라미', '세모', '화살표', '말풍선', '이모지', '이모티콘'],
      icon: Sticker,
      picker: async () => (await import('./sticker-picker.tsx')).StickerPicker,
    },
  ],
};
