/*
 * Takes one video through all steps of `makeDraft` while the connection fails once in the
 * download, once in the transcription and twice in the recommendation. Each failure costs one
 * pause of 30 seconds, so the faked clock needs two of the five minutes that it is given.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { SENTENCES, transcriptOf } from '#shared/testing/sample-project.ts';
import { makeDraft } from './draft-work.ts';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('a draft goes on when the network is back, whichever step it had lost it in', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('localStorage', { getItem: () => null, setItem() {} });
  const file = { path: '/sea.mp4', name: 'sea.mp4', playbackUrl: '', mediaInfo: { durationSeconds: 90 } };
  const texts = { id: 'a', title: '바다', hook: '', reason: '', emphasisKeywords: [] };
  // The first two steps report a lost connection in `code`, the recommendation in `reason`. Both
  // forms must lead to another try.
  const lost = { ok: false, reason: 'failed', code: 'network' };
  const autoDraft = {
    download: vi.fn().mockResolvedValueOnce(lost).mockResolvedValue({ file }),
    transcribe: vi
      .fn()
      .mockResolvedValueOnce(lost)
      .mockResolvedValue({ ok: true, transcript: transcriptOf(...SENTENCES) }),
    recommend: vi
      .fn()
      .mockResolvedValueOnce({ ok: false, reason: 'network' })
      .mockResolvedValueOnce({ ok: false, reason: 'network' })
      .mockResolvedValue({ ok: true, candidates: [{ ...texts, startSeconds: 0, endSeconds: 9 }] }),
  };
  const bridge = {
    shorts: { autoDraft, dictionary: { list: async () => null }, peekYouTube: async () => ({ ok: false }) },
    project: { fingerprint: async () => ({}), create: async () => ({ ok: true }) },
  };
  const item = { ticket: 't', videoId: 'v', title: '', channelTitle: '' };
  const made = makeDraft(bridge as never, item, 'project');
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  expect(await made).toEqual({ ok: true, clips: 1 });
  // A repeated request must equal the first one, so the body is built once and not again for each
  // try.
  const [first, ...again] = autoDraft.recommend.mock.calls;
  expect(again).toEqual([first, first]);
  // Whatever language the user's own last video had.
  expect(autoDraft.transcribe.mock.lastCall![0]).toMatchObject({ language: 'auto' });
});
