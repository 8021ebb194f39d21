import { expect, test, vi } from 'vitest';
import { createAppJobBoard, createJobBoard, type JobRow, settleOf } from './job-board.ts';

test('a waiting job knows how many of its kind are before it', () => {
  const board = createJobBoard({ emit: () => {} });
  const first = board.begin({ kind: 'transcribe' });
  board.begin({ kind: 'render', waiting: true });
  const second = board.begin({ kind: 'transcribe', waiting: true });
  board.begin({ kind: 'transcribe', waiting: true });
  const ahead = () => board.snapshot().map((row) => row.ahead);
  expect(ahead()).toEqual([0, 0, 1, 2]);
  board.end(first, { ok: true });
  expect(ahead()).toEqual([0, 0, 0, 1]);
  board.progress(second, { started: true });
  expect(ahead()).toEqual([0, 0, 0, 1]);
  expect(() => board.begin({ kind: 'nap' as never })).toThrow('unknown job kind: nap');
});

test('only real changes are pushed', () => {
  const emit = vi.fn();
  const board = createJobBoard({ emit, now: () => 7 });
  const id = board.begin({ kind: 'render', phase: '' });
  const phase = 'p'.repeat(50);
  expect(board.progress(id, { percent: 99.9, phase })).toBe(true);
  expect(board.progress(id, { percent: 99.2, phase, started: true })).toBe(false);
  expect(board.progress(id, { percent: Number.NaN })).toBe(false);
  expect(board.progress(id, { percent: 150, phase: '' })).toBe(true);
  expect(board.end(id, { ok: false })).toBe(true);
  expect(board.end(id, { ok: true })).toBe(false);
  expect(board.progress(id, { percent: 1 })).toBe(false);
  expect(board.seen(id)).toBe(true);
  expect(board.seen(id)).toBe(false);
  expect(emit).toHaveBeenCalledTimes(5);
  expect(emit.mock.calls[1]?.[1][0]).toMatchObject({ percent: 99, phase: 'p'.repeat(40) });
  expect(emit.mock.lastCall?.[1]).toMatchObject([
    { state: 'failed', percent: 100, phase: '', reason: null, seen: true, endedAt: 7 },
  ]);
});

test('an ended row stays ten minutes, and the latest one is marked held', () => {
  let time = 0;
  const board = createJobBoard({ emit: () => {}, now: () => time });
  const early = board.begin({ kind: 'transcribe', projectId: 'a' });
  const late = board.begin({ kind: 'transcribe', projectId: 'a' });
  board.end(late, { ok: true });
  board.end(early, { ok: true });
  board.begin({ kind: 'transcribe', projectId: 'a' });
  expect(board.markHeld('a', 'transcript')).toBe(true);
  expect(board.markHeld('a', 'transcript')).toBe(false);
  expect(board.markHeld('a', 'recommend')).toBe(false);
  expect(board.snapshot().map((row) => row.held)).toEqual([false, true, false]);
  time = 599_999;
  expect(board.snapshot()).toHaveLength(3);
  time = 600_000;
  expect(board.snapshot().map((row) => row.id)).toEqual(['job-3']);
});

test('a tracked job closes its row however it ends', async () => {
  const board = createJobBoard({ emit: () => {} });
  const start = { kind: 'ai' } as const;
  await expect(board.track(start, () => Promise.reject(new Error('no')))).rejects.toThrow('no');
  await board.track(start, () => ({ ok: false, reason: 'cancelled' }));
  expect(await board.track(start, () => ({ ok: true, clip: 1 }))).toEqual({ ok: true, clip: 1 });
  expect(board.snapshot().map(({ state, reason }) => [state, reason])).toEqual([
    ['failed', 'failed'],
    ['failed', 'cancelled'],
    ['done', null],
  ]);
  expect(settleOf({ ok: true, cancelled: true })).toEqual({ ok: false, reason: 'cancelled' });
  expect(settleOf({ ok: false, reason: 'auto-not-first' })).toEqual({ ok: false, reason: 'skipped' });
  expect(settleOf(null)).toEqual({ ok: false, reason: 'failed' });
});

test('a draft that is built unseen shows neither rows nor ends', () => {
  const pushes: JobRow[][] = [];
  let draftJob = '';
  const board = createAppJobBoard({
    broadcast: (_, rows) => pushes.push(rows),
    drafts: () => ({
      isQuiet: (projectId) => projectId === 'draft',
      // Gives way to the user's render, and ends its own job immediately.
      checkYield: () => {
        if (board.snapshot().some((row) => row.kind === 'render')) board.end(draftJob, { ok: false });
      },
    }),
  });
  draftJob = board.begin({ kind: 'transcribe', projectId: 'draft' });
  pushes.length = 0;
  board.begin({ kind: 'render', projectId: 'a' });
  expect(pushes.at(-1)?.map((row) => row.projectId)).toEqual(['a']);
  expect(board.snapshot()[0]).toMatchObject({ state: 'failed', seen: true });

  const other = board.begin({ kind: 'transcribe', projectId: 'draft' });
  pushes.length = 0;
  board.end(other, { ok: true });
  expect(pushes).toHaveLength(1);
  expect(board.publicJobRows()).toHaveLength(1);
});
