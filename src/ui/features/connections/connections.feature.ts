import { Link2 } from 'lucide-react';
import { mayHaveServer } from '#ui/account/auth-store.ts';
import type { Feature } from '#ui/places/feature.ts';
import { go } from '#ui/places/place.ts';
import { CONNECTIONS } from './ko-connections.ts';

export const feature: Feature = {
  screens: [
    {
      id: 'connections',
      order: 380,
      when: mayHaveServer,
      row: { name: CONNECTIONS.title, icon: Link2, help: CONNECTIONS.help },
      view: async () => (await import('./connections-screen.tsx')).ConnectionsScreen,
    },
  ],
  noticeTargets: [{ id: 'connections', order: 310, open: () => go({ screen: 'connections' }) }],
  startUp: [{ id: 'posts', order: 400, waits: 'idle', run: readNews }],
};

/** Users who have never posted don't need this, so the server isn't asked. */
async function readNews() {
  const ledger = await qxDesktop!.shorts.social.ledger();
  if (ledger.ok && ledger.entries.length > 0) await (await import('./what-happened.ts')).tellWhatHappened();
}
