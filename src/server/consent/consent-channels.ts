/*
 * Connects three request channels to the consent records and the ask broker, so the page can read
 * confirmations, store new ones and answer an open question.
 */
import type { RequestFrame } from '#bridge/request-frame.ts';
import type { AskBroker } from './ask-broker.ts';
import type { ConsentRecords } from './auth-meta.ts';

export function registerConsentChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  records: ConsentRecords,
  broker: Pick<AskBroker, 'answer'>,
): void {
  handle('qx:shorts:consent:get', async () => {
    const meta = await records.read();
    // Null with a session means that the account couldn't be read; `unknown` tells this apart from
    // a guest, who gets null too.
    return !meta && records.hasSession() ? { ok: true, meta, unknown: true } : { ok: true, meta };
  });

  handle('qx:shorts:consent:set', async (_, payload) => {
    const flags = {
      terms: payload?.terms === true,
      adult: payload?.adult === true,
      sns: payload?.sns === true,
    };
    if (!Object.values(flags).includes(true)) return { ok: false, meta: null };
    const { ok, meta } = await records.confirm(flags);
    return { ok, meta };
  });

  handle('qx:shorts:consent:answer', (_, payload) => broker.answer(payload));
}
