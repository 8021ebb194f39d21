import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { localMonth } from '#shared/local-time.ts';
import { testFolder } from '../../../test/fixtures/ai-client.ts';
import { createUsageLog } from '../account/usage-log.ts';
import { createOwnServer, type ServerAnswer, type ServerCall } from '../own-server.ts';
import { createLedger } from './ledger.ts';
import { listUses } from './list-uses.ts';
import { createOrderStore } from './order-store.ts';
import type { ServerAddress } from './server-paths.ts';

/** Orders something, loses the answer, and starts again. Returns what is listed before it comes, and afterwards. */
async function listAround(path: ServerAddress, json: object, features: string[] = []) {
  const [orders, file] = [testFolder(), join(testFolder(), 'usage.jsonl')];
  const server = createOwnServer({
    baseUrl: 'https://server.test',
    getAccessToken: async () => 'token',
    fetchImpl: async () => Response.json({ features }),
  });
  const usageLog = createUsageLog(file, { account: () => 'minsu' });
  const listing: Promise<void>[] = [];
  const start = () =>
    createLedger({
      store: createOrderStore(orders),
      account: () => 'minsu',
      onAnswered: (order) => listing.push(listUses(usageLog, server)(order)),
    });
  const listed = async () => {
    await Promise.all(listing);
    const rows = await usageLog.list(localMonth(new Date()));
    return rows.map(({ kind, amount }) => [kind, amount]);
  };
  let answer: ServerAnswer = { kind: 'unanswered', timedOut: false };
  const send = async () => answer;
  const call: ServerCall = { path, json, bearer: 'required', timeoutMs: 1000 };
  const press = (ledger = start()) =>
    ledger.duringPageRequest(
      async () => ({ ok: (await ledger.call(call, send)).kind === 'ok' }),
      () => true,
    );
  await press();
  const before = await listed();

  answer = { kind: 'ok', status: 200, body: {}, headers: new Headers(), bytes: new Uint8Array() };
  const ledger = start();
  await ledger.fetchTexts(send);
  const fetched = await listed();
  await press(ledger);
  return [before, fetched, await listed()];
}

const lines = [{ text: '바다' }, { text: '좋네요' }];

test.each<[ServerAddress, object, unknown[], string[]?]>([
  ['/api/recommend', { sentences: [] }, ['recommend', 1]],
  ['/api/translate', { lines }, ['translate', 5]],
  ['/api/design-reference', { images: [] }, ['design', 1]],
  ['/api/copy', { kind: 'hook' }, ['copy', 1], ['copy-metered']],
])(
  '%s is listed once its answer has come, also if nobody asks for that',
  async (path, json, use, features) => {
    expect(await listAround(path, json, features)).toEqual([[], [use], [use]]);
  },
);

test.each<[string, ServerAddress, object, string[]]>([
  ['from a server that sets no limit', '/api/copy', { kind: 'hook' }, []],
  ['that is written ahead', '/api/copy', { kind: 'upload', prefill: true }, ['copy-metered']],
])('a text %s is not listed', async (_, path, json, features) => {
  expect(await listAround(path, { ...json, requestId: randomUUID() }, features)).toEqual([[], [], []]);
});
