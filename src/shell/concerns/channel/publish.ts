import { createPublishLedger, seenMarks } from '#channel/publish/publish-ledger.ts';
import type { Concern } from '../../concerns.ts';
import type { Core } from '../../core.ts';

/** Posts to the social platforms, and the record of them. */
export function buildPublish(core: Core): Concern {
  const { slots } = core;
  const ledger = createPublishLedger({ filePath: core.inUserData('publish-ledger.json') });
  slots.publishLedger = ledger;
  slots.readSeenMarks = async () => {
    const { entries, unreadable } = await ledger.snapshot();
    return unreadable ? null : (fingerprint) => seenMarks(entries, fingerprint);
  };
  return { idle: ledger.idle };
}
