/*
 * Runs the revision sender against a receiver held in memory that applies changes with `revised`.
 * The sender diffs each value against the last one it sent, and the receiver answers
 * `UNKNOWN_BASE` when it lacks that base, which makes the sender send its newest value whole.
 */
import { expect, test } from 'vitest';
import { createRevisionSender, type Revision, revised, UNKNOWN_BASE, type Version } from './changes.ts';

function connect() {
  const receiver = { held: null as Version | null, sizes: [] as number[] };
  const send = createRevisionSender(async (revision: Revision) => {
    receiver.sizes.push(JSON.stringify(revision.change).length);
    // The clone cuts shared references, as a real bridge would, so the receiver can't pass by
    // holding the sender's own objects.
    const next = revised(receiver.held, structuredClone(revision));
    receiver.held = next ?? receiver.held;
    return next ? { ok: true } : { ok: false, reason: UNKNOWN_BASE };
  });
  return { receiver, send };
}

test('the receiver holds each version, and only what changed was sent', async () => {
  const words = Array.from({ length: 500 }, (_, index) => ({ index, text: '말' }));
  const { receiver, send } = connect();
  // Each step covers another kind of change. From [1, 1, 2] to [1, 1, 1, 2], two items match at
  // the head and one at the tail, so a single 1 is inserted at place 2.
  const versions = [
    { words, list: [1, 1, 2], look: { bold: true } },
    { words: words.with(7, { index: 7, text: '글' }), list: [1, 1, 1, 2], look: { size: 2 } },
    { words, list: [1, 2], look: undefined },
    { words: words.toSpliced(9, 3), list: [[1], [2], 2], look: null },
    { words: words.map((word) => ({ ...word })), list: [], look: [] },
    { words, list: { 0: 1 }, look: [] },
    { words, list: { 0: 1 }, look: [] },
  ];
  for (const version of versions) {
    await send(version);
    expect(receiver.held?.value).toEqual(version);
  }
  // The first revision carries the whole record and is left out.
  expect(Math.max(...receiver.sizes.slice(1))).toBeLessThan(300);
});

test('a receiver that lost the thread ends with the newest version', async () => {
  const { receiver, send } = connect();
  await send({ count: 1, rest: 'kept' });
  receiver.held = null;
  // Both sends start before either is refused, so even the first one's retry already carries count
  // 3.
  const answers = await Promise.all([send({ count: 2, rest: 'kept' }), send({ count: 3, rest: 'kept' })]);
  expect([answers, receiver.held]).toMatchObject([
    [{ ok: true }, { ok: true }],
    { value: { count: 3, rest: 'kept' } },
  ]);
});
