import { Sticker } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  elements: [
    {
      id: 'sticker',
      order: 800,
      name: '스티커',
      icon: Sticker,
      picker: async () => (await import('./sticker-picker.tsx')).StickerPicker,
    },
  ],
};
