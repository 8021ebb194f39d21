import { ImagePlus } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';
import { hasStock, StockWatch } from './stock-status.ts';

export const feature: Feature = {
  parts: [{ id: 'stock-status', slot: 'editor', order: 110, view: async () => StockWatch }],
  tabs: [
    {
      id: 'stock',
      order: 1350,
      name: '무료소재',
      icon: ImagePlus,
      aliases: ['스톡', '무료 사진', '무료 영상', '움짤', 'gif', 'stock'],
      when: hasStock,
      view: async () => (await import('./stock-panel.tsx')).StockPanel,
    },
  ],
  intents: [
    {
      id: 'image-add',
      order: 0,
      tabs: ['stock'],
      when: hasStock,
      load: async () => (await import('./add-image.ts')).addImage,
    },
  ],
};
