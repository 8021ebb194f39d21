import { registerDiscover } from '#channel/discover/discover-channels.ts';
import { createDiscoverClient } from '#channel/discover/discover-client.ts';
import { createDiscoverStore } from '#channel/discover/discover-store.ts';
import { storeFailureTo } from '#channel/expiring-list.ts';
import { createChannelClient } from '#channel/plans/channel-client.ts';
import { createChannelPlanStore } from '#channel/plans/channel-plan-store.ts';
import { registerChannelPlans } from '#channel/plans/plan-channels.ts';
import { registerMyStats } from '#channel/stats/my-stats.ts';
import { createMyStatsClient } from '#channel/stats/my-stats-client.ts';
import { createMyStatsStore } from '#channel/stats/my-stats-store.ts';
import type { Concern } from '../../concerns.ts';
import type { Core } from '../../core.ts';

/** Milliseconds to wait, so that this work doesn't slow down the start. */
const LAUNCH_WORK_MS = 20_000;

/** A development run gets the video site's pictures from a fake server. */
function thumbFetch({ env, os }: Core): typeof fetch {
  const devOrigin = env.QX_DEV_ASSET_HOST;
  return devOrigin ? (url, init) => os.fetch(devOrigin + new URL(String(url)).pathname, init) : os.fetch;
}

/**
 * Collects figures of the user's posts, finds what works for others, and plans the next videos. Needs the publish
 * ledger.
 */
export function buildGrowth(core: Core): Concern {
  const { server, openExternal } = core;
  const ledger = core.slots.publishLedger;
  const stats = createMyStatsStore({ filePath: core.inUserData('my-stats.json') });
  const saved = createDiscoverStore({ filePath: core.inUserData('discover-saved.json') });
  const plans = createChannelPlanStore({
    filePath: core.inUserData('channel-plans.json'),
    account: core.account.sessionUserId,
  });
  let myStats: ReturnType<typeof registerMyStats> | undefined;
  let timer: NodeJS.Timeout | undefined;

  return {
    register(frame) {
      myStats = registerMyStats({
        register: frame.registerTrustedShortsHandle,
        ledger,
        store: stats,
        client: createMyStatsClient(server),
        isSignedIn: () => core.account.publicAuthState().signedIn,
        log: (line) => core.log('my-stats', line),
      });
      registerDiscover(frame, {
        client: createDiscoverClient(server),
        store: saved,
        fetchImpl: thumbFetch(core),
        openExternal,
        isSmoke: Boolean(core.args.smokeOutputDir),
        fail: storeFailureTo((line) => core.log('discover-saved', line)),
      });
      registerChannelPlans(frame, {
        client: createChannelClient(server),
        store: plans,
        discoverStore: saved,
        ledger: core.ledger,
        fail: storeFailureTo((line) => core.log('channel-plans', line)),
      });
    },
    start() {
      // Reading the lists deletes expired figures from the disk. This must also happen when the user never opens their
      // screens.
      const work = () => Promise.allSettled([myStats?.autoOnLaunch(), saved.list(), plans.list()]);
      timer = setTimeout(work, LAUNCH_WORK_MS).unref();
    },
    stop: () => clearTimeout(timer),
    idle: () => Promise.all([stats.idle(), saved.idle(), plans.idle()]),
  };
}
