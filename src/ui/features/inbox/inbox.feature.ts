import { onUserChange } from '#ui/account/auth-store.ts';
import type { Feature } from '#ui/places/feature.ts';

const LOOK_MS = 60_000;

function watchMissedOrders(): void {
  const tell = async () => (await import('./missed-orders.ts')).noticeMissedOrders();
  onUserChange(tell);
  setInterval(tell, LOOK_MS);
}

export const feature: Feature = {
  startUp: [{ id: 'missed-orders', order: 410, waits: 'idle', run: watchMissedOrders }],
  parts: [
    {
      id: 'inbox',
      slot: 'home-head',
      order: 100,
      view: async () => (await import('./inbox-bell.tsx')).InboxBell,
    },
  ],
};
