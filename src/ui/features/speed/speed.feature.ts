/*
 * Registers the speed tab; the panel's code is loaded only when `view` is called.
 */
import { Gauge } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

export const feature: Feature = {
  tabs: [
    {
      id: 'speed',
      order: 600,
      name: '속도',
      icon: Gauge,
      aliases: ['빠르기', '배속', 'speed'],
      view: async () => (await import('./speed-panel.tsx')).SpeedPanel,
    },
  ],
};
