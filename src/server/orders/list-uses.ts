import type { UsageLog } from '../account/usage-log.ts';
import type { OwnServer } from '../own-server.ts';
import type { Order } from './order-store.ts';

const HEALTH_KEEP = { keepMs: 300_000, failKeepMs: 300_000 };

/** Adds answered orders to the list of their user's AI uses. */
export const listUses =
  (usageLog: Pick<UsageLog, 'append'>, server: Pick<OwnServer, 'health'>) =>
  async ({ id, account, usage }: Order): Promise<void> => {
    if (!usage) return;
    const at = new Date().toISOString();
    // Some servers don't limit how many texts they write.
    const isCounted =
      usage.kind !== 'copy' || (await server.health(HEALTH_KEEP))?.features.includes('copy-metered');
    if (isCounted) await usageLog.append({ at, ...usage }, [id], account);
  };
