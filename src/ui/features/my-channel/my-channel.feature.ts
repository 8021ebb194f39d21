import { ChartColumn } from 'lucide-react';
import type { Feature } from '#ui/places/feature.ts';

declare module '#ui/places/feature.ts' {
  interface Slots {
    /**
     * Content of the tab 새 영상, which `go({ screen: 'channel', id: 'watch' })` opens. `input` is the channel as the user
     * typed it.
     */
    'my-channel': { input: string; analysed: { id: string; title: string } | null };
  }
}

export const feature: Feature = {
  // Outdated figures must leave the disk also when nobody opens the screen.
  startUp: [
    {
      id: 'channel-analyses',
      order: 440,
      waits: 'idle',
      run: async () => void (await import('./channel-store.ts')),
    },
  ],
  screens: [
    {
      id: 'channel',
      order: 180,
      pageClass: 'page-channel',
      row: { name: '내 채널', icon: ChartColumn, help: '채널을 살펴보고 다음 영상을 기획해요' },
      view: async () => (await import('./channel-page.tsx')).ChannelPage,
    },
  ],
};
