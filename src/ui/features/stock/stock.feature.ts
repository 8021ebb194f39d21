import { ImagePlus } from 'lucide-react';
import { aiMake } from '#ui/features/ai-make/ai-store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { canFill, hasStock, StockWatch } from './stock-status.ts';

const hasPictures = {
  get: () => hasStock.get() || aiMake.get().wasOffered,
  subscribe(listener: () => void) {
    const ends = [hasStock.subscribe(listener), aiMake.subscribe(listener)];
    return () => {
      for (const end of ends) end();
    };
  },
};

export const feature: Feature = {
  parts: [{ id: 'stock-status', slot: 'editor', order: 110, view: async () => StockWatch }],
  tabs: [
    {
      id: 'stock',
      order: 1350,
      name: '무료 소재',
      icon: ImagePlus,
      aliases: ['스톡', '무료 사진', '무료 영상', '움짤', 'gif', 'stock'],
      when: hasStock,
      view: async () => (await import('./stock-panel.tsx')).StockPanel,
    },
  ],
  sections: [
    {
      id: 'stock-fill',
      tab: 'ai',
      order: 100,
      when: canFill,
      view: async () => (await import('./fill-button.tsx')).FillSection,
    },
  ],
  intents: [
    {
      id: 'image-add',
      order: 0,
      tabs: ['layer', 'stock', 'ai'],
      when: hasPictures,
      load: async () => (await import('./add-image.ts')).addImage,
    },
  ],
};
