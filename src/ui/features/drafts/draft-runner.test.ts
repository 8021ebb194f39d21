/*
 * Runs the draft runner against a small fake core that reports each queue change to the store
 * before its call returns, as the loop in `startDraftRunner` relies on. Four prepared results
 * cover a made draft, one that gives way, a thrown error and a refusal for length, and the
 * collected notice texts show which of them the user hears about.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { AutoDraftState } from '#channel/drafts/requests.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { startDraftRunner, type WorkResult } from './draft-runner.ts';

afterEach(() => void vi.useRealTimers());

test('the runner works the queue off, waits a minute when told to, and is silent about giving way', async () => {
  vi.useFakeTimers();
  const drafts = createStore<{ state: AutoDraftState | null }>({ state: null });
  let queued = 3;
  const push = (working: boolean) => drafts.set({ state: { queued, working } as AutoDraftState });
  const results: (WorkResult | Error)[] = [
    { ok: true, clips: 3 },
    { ok: false, reason: 'stopped' },
    new Error('unforeseen'),
    { ok: false, reason: 'length' },
  ];
  let isBusy = false;
  const texts: string[] = [];
  const drop = vi.fn(async () => true);

  // Like the core, sends each state before it returns.
  startDraftRunner(drafts, {
    held: { drop },
    pushNotices: (notices) => texts.push(...notices.map(({ text }) => text)),
    async work() {
      const result = results.shift()!;
      if (result instanceof Error) throw result;
      return result;
    },
    autoDraft: {
      async take() {
        if (isBusy) return { wait: 'busy' };
        queued -= 1;
        push(true);
        return { item: { ticket: 't', videoId: 'v', title: '', channelTitle: '' } };
      },
      async finish({ reason }) {
        // Giving way puts the video back, so the count goes from 1 to 2, and the next `take`
        // answers busy. That makes the runner set its timer.
        isBusy = reason === 'stopped';
        if (isBusy) queued += 1;
        push(false);
        return isBusy ? { ok: true, requeued: true } : { ok: true };
      },
    },
  });
  push(false);
  await vi.advanceTimersByTimeAsync(1000);
  isBusy = false;
  // At 59 seconds the retry is still one second away.
  await vi.advanceTimersByTimeAsync(58_000);
  expect(texts).toEqual(['자동 초안을 하나 만들었어요']);

  await vi.advanceTimersByTimeAsync(1000);
  expect(texts.slice(1)).toEqual(['자동 초안을 만들지 못했어요', expect.stringMatching(/못했어요 · .*1분/)]);
  expect([drop.mock.calls.length, vi.getTimerCount()]).toEqual([4, 0]);
});
