/*
 * The tests run the usage log on files in temporary folders. The log asks for `state.user` at each
 * call, so a test can change the user without a new log. A restart is played by a second log over
 * the same file.
 */
import { randomUUID } from 'node:crypto';
import { appendFileSync, mkdtempSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createUsageLog } from './usage-log.ts';

const ROW = { at: '2026-03-05T00:00:00.000Z', kind: 'tts', amount: 1, unit: 'seconds' };

function setUp(maxLines?: number) {
  const folder = mkdtempSync(join(tmpdir(), 'usage-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 9 }));
  const file = join(folder, 'new', 'usage-log.jsonl');
  const state = { user: null as string | null };
  return { file, state, log: createUsageLog(file, { account: () => state.user, maxLines }) };
}

test('only the four fields of a good row are written, under their month on the user’s calendar', async () => {
  vi.stubEnv('TZ', 'Asia/Seoul');
  onTestFinished(() => void vi.unstubAllEnvs());
  const { file, log } = setUp();
  const faults = [{ amount: -1 }, { amount: 10_000_001 }, { amount: Number.NaN }, { kind: 'x' }, { at: 'x' }];
  for (const fault of faults) expect(await log.append({ ...ROW, ...fault })).toBe(false);
  expect(await log.append({ ...ROW, at: '2026-04-01T00:30+09:00', amount: 2.5, text: '비밀' })).toBe(true);
  // Half past midnight on April 1 in Seoul is 15:30 on March 31 in UTC. The entry is stored with
  // the UTC time but listed under April, and 2.5 is rounded to 3.
  const row = { ...ROW, at: '2026-03-31T15:30:00.000Z', amount: 3 };
  expect(readFileSync(file, 'utf8')).toBe(`${JSON.stringify(row)}\n`);
  expect(await Promise.all(['2026-03', '2026-04', '2026'].map(log.list))).toEqual([[], [row], []]);
  // The parent folder would be the log file itself, so creating it fails, and `append` answers
  // false instead of rejecting.
  expect(await createUsageLog(join(file, 'below a file'), { account: () => null }).append(ROW)).toBe(false);
});

test('each user of this computer sees what he has used himself, and what names nobody', async () => {
  const { file, state, log } = setUp();
  await log.append(ROW);
  const seen: Record<string, number[]> = {};
  for (const [user, amount] of [
    ['minsu', 2],
    ['jiyoung', 3],
    ['minsu', 4],
  ] as const) {
    state.user = user;
    await log.append({ ...ROW, amount });
    seen[user] = (await log.list('2026-03')).map((row) => row.amount);
  }
  // Amount 1 was written while nobody was signed in, so both users see it. The times are equal, so
  // the entry written later comes first.
  expect(seen).toEqual({ minsu: [4, 2, 1], jiyoung: [3, 1] });
  expect(readFileSync(file, 'utf8')).not.toMatch('minsu');
});

test('an answer that is repeated counts once, also after a restart', async () => {
  const { file, log } = setUp();
  const next = createUsageLog(file, { account: () => null });
  const [first, second] = [randomUUID(), randomUUID()];
  const written = [];
  // In `[first, second]` one order is new, so the entry counts. Without orders nothing marks a
  // repetition, so each entry is written.
  for (const orders of [[first], [first], [first, second], [], []]) {
    written.push(await log.append(ROW, orders), await next.append(ROW, orders));
  }
  expect(written).toEqual([true, false, false, false, true, false, true, true, true, true]);
});

test('the newest lines stay, in their order, also after a line that a crash has cut off', async () => {
  const { file, log } = setUp(4);
  await log.append(ROW);
  appendFileSync(file, '{"at":"2026-03');
  void log.append({ ...ROW, amount: 2, at: '2026-03-06' });
  for (const amount of [3, 4]) void log.append({ ...ROW, amount });
  // The cut-off line counts towards the limit of four, so the last entry pushes out the first.
  // Amount 2 leads because its date is a day later.
  expect((await log.list('2026-03')).map(({ amount }) => amount)).toEqual([2, 4, 3]);
});
