/*
 * Checks the request handlers without a real bridge or real services. Handlers are collected in a
 * map and called as the page would call them, while stub services record into arrays what reaches
 * them. The cases cover what a finished job triggers, how loose payloads are cleaned before a
 * measurement, and which answers the page may store.
 */
import { expect, test } from 'vitest';
import type { RegisterHandle } from '#bridge/contract.ts';
import { registerTranscribeChannels, type TranscribeServices } from './transcribe-channels.ts';
import type { StartedJob } from './transcribe-jobs.ts';
import type { RetimeAheadAnswer, TranscribeResult } from './types.ts';

/**
 * Returns an async function, so handlers that answer directly and those that return a promise can
 * be awaited alike. The casts let a test pass just the services that its channels use; registering
 * the others does not call them.
 */
function pageOf(services: object) {
  const handlers = new Map<string, (...args: unknown[]) => unknown>();
  const registerTrustedShortsHandle = ((channel, handler) =>
    handlers.set(channel, handler as never)) as RegisterHandle;
  registerTranscribeChannels({ registerTrustedShortsHandle }, services as TranscribeServices);
  return async (channel: string, payload?: unknown) => handlers.get(`qx:shorts:${channel}`)!({}, payload);
}

test('only the first of several equal requests tells the user, and a failure says what can be done', async () => {
  const told: unknown[] = [];
  let job: StartedJob;
  const page = pageOf({
    jobs: { start: async () => job },
    noteTranscribeSpeed: () => told.push('speed'),
    notifyIfAway: () => told.push('notice'),
    aiUsed: () => told.push('used'),
    autoDraftQuietFor: (id: unknown) => id === 'draft',
  });
  const done: TranscribeResult = { ok: true, transcript: { language: 'ko', words: [], sentences: [] } };
  job = { result: done, first: true, startedAt: 0 };
  expect(await page('transcribe:start', { projectId: 'p1' })).toBe(done);
  // Taking the entries out with splice empties the list, so the next expectation sees the calls of
  // its own request alone.
  expect(told.splice(0)).toEqual(['speed', 'notice', 'used']);
  await page('transcribe:start', { projectId: 'draft' });
  expect(told.splice(0)).toEqual(['speed', 'used']);
  job = { ...job, first: false };
  await page('transcribe:start', null);
  expect(told).toEqual([]);

  const failures = [
    ['audio-failed', 'No space left on device', 'space'],
    ['audio-failed', '', 'file'],
    ['cancelled', '', undefined],
  ] as const;
  for (const [reason, detail, code] of failures) {
    job = { ...job, result: { ok: false, reason, detail } };
    // The code is added to the answer, and reason and detail stay as they were. A cancelled job
    // gets no code.
    expect(await page('transcribe:start', {})).toEqual({ ok: false, reason, detail, ...(code && { code }) });
  }
});

test('requests to measure words arrive clean, and too many windows are refused, not cut', async () => {
  const lines: unknown[] = [];
  const services = {
    transcribe: {
      retimeAhead: async (request: { windows: unknown[]; words: unknown[] }): Promise<RetimeAheadAnswer> => {
        // The index '3' has become a number, the missing end is NaN, the path 7 is an empty string
        // and the text is cut from 300 to 200 characters. Of 40 windows 33 remain, one above the
        // limit of 32, so the controller can still see that there are too many.
        expect(request).toMatchObject({
          videoPath: '',
          words: [{ index: 3, text: '가'.repeat(200), start: 1, end: Number.NaN }],
          windows: { length: 33 },
        });
        return { ok: false, reason: 'too-many' };
      },
    },
    aheadWhyKey: () => 'whyTooMany',
    writeSpeed: (_stage: string, fields: unknown) => lines.push(fields),
  };
  const page = pageOf(services);
  const words = [{ index: '3', text: '가'.repeat(300), start: 1, secret: true }];
  const windows = Array.from({ length: 40 }, () => ({ start: 0, end: 1 }));
  expect(await page('transcribe:retime-ahead', { videoPath: 7, words, windows })).toMatchObject({
    ok: false,
  });
  expect(lines).toMatchObject([{ ahead: true, ok: false, windows: 33, whyTooMany: true }]);
});

test('the page puts its own answers aside, never transcripts or those of removed projects', async () => {
  const marked: unknown[] = [];
  const page = pageOf({
    held: {
      put: async ({ value }: { value: unknown }) => (value ? { ok: true } : { ok: false, reason: 'invalid' }),
    },
    markHeld: (...args: unknown[]) => marked.push(args),
    removedProjectIds: new Set(['gone']),
  });
  const put = (projectId: string, kind: string, value: unknown) =>
    page('held:put', { projectId, kind, value });
  expect(await put('p1', 'transcript', {})).toEqual({ ok: false, reason: 'invalid' });
  expect(await put('gone', 'recommend', {})).toEqual({ ok: false, reason: 'removed' });
  expect(await put('p1', 'recommend', null)).toEqual({ ok: false, reason: 'invalid' });
  expect(await put('p1', 'recommend', {})).toEqual({ ok: true });
  // The three refused requests leave no mark, including the one that the store itself turned down.
  expect(marked).toEqual([['p1', 'recommend']]);
});
