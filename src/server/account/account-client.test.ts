import { expect, onTestFinished, test } from 'vitest';
import { DEV_TOKEN } from '../../../test/fixtures/stand-in/accounts.ts';
import type { Reply } from '../../../test/fixtures/stand-in/family.ts';
import { startStandIn } from '../../../test/fixtures/stand-in/stand-in.ts';
import { createOwnServer } from '../own-server.ts';
import { createAccountClient } from './account-client.ts';

async function setUp() {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  const server = createOwnServer({ baseUrl: standIn.baseUrl, getAccessToken: async () => DEV_TOKEN });
  return { standIn, client: createAccountClient(server) };
}

// After 500 or a dropped connection the deletion may have happened, so the answer is unsure. A 429
// or a dead server gets no flag. The text 'true' isn't the boolean true, so it doesn't count as
// success.
test.each<[Reply | 'dead', object]>([
  [502, { partial: true }],
  [500, { unsure: true }],
  ['drop', { unsure: true }],
  [429, {}],
  ['dead', {}],
  ['too-much', {}],
  [{ json: { ok: 'true' } }, {}],
])('a deletion that meets %j says what may be gone', async (reply, flags) => {
  const { standIn, client } = await setUp();
  if (reply === 'dead') standIn.close();
  else standIn.fail('/api/account-delete', reply);
  expect(await client.deleteAccount()).toEqual({ ok: false, ...flags });
});

test('a double click deletes once, and only short results are passed on', async () => {
  const { standIn, client } = await setUp();
  const row = { platform: 'youtube', result: 'revoked' };
  // The first platform has 21 characters, one too many, so its row is dropped. The other 25 are
  // cut to 20. An extra token field would make the comparison fail.
  standIn.app.revoked = [{ ...row, platform: 'x'.repeat(21) }, ...Array(25).fill({ ...row, token: 't' })];
  const answer = { ok: true, revoked: Array(20).fill(row) };
  expect(await Promise.all([client.deleteAccount(), client.deleteAccount()])).toEqual([answer, answer]);
  expect(standIn.requests()).toHaveLength(1);
});

test('a server that has stopped deleting is asked anew whether it does', async () => {
  const { standIn, client } = await setUp();
  expect(await client.deleteSupported()).toBe(true);
  standIn.health.accountDelete = false;
  // Still true, because the earlier health answer is kept. The deletion below discards it, so the
  // last check sees the change.
  expect(await client.deleteSupported()).toBe(true);
  expect(await client.deleteAccount()).toEqual({ ok: false, off: true });
  expect(await client.deleteSupported()).toBe(false);
});

test('of the account the page learns only whether it is invited', async () => {
  const { standIn, client } = await setUp();
  expect(await client.getAccount()).toEqual({ ok: true, account: {} });
  standIn.app.hello.inviteOnly = true;
  standIn.accounts.ownerOf(DEV_TOKEN)!.invited = false;
  expect(await client.getAccount()).toEqual({ ok: true, account: { invited: false } });
  standIn.fail('/api/account', 403);
  expect(await client.getAccount()).toEqual({ ok: false });
});
