import { expect, test, vi } from 'vitest';
import { gatherStills, readSermon } from './ai-road.ts';

test('what was asked about a link is paid once, though its dialog was closed before the answer came', async () => {
  const items = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => void items.set(key, value),
  });
  const leaving = new AbortController();
  const thumbAiCall = vi.fn(async ({ body }: { body: { step: string } }) => {
    leaving.abort();
    return { ok: true, body: body.step === 'info' ? { title: '탕자' } : { t: 2 } };
  });
  const church = {
    thumbAiSource: async () => ({
      ok: true,
      meta: { url: 'https://www.youtube.com/watch?v=aaaaaaaaaaa', title: '주일 예배', durationSeconds: 9 },
      captions: '아버지가',
    }),
    thumbAiFrames: async () => ({ ok: true, frames: [1, 2].map((t) => ({ t, bytes: new Uint8Array() })) }),
    thumbAiCall,
    onThumbProgress: () => () => {},
  };
  vi.stubGlobal('qxDesktop', { church });
  for (const { signal } of [leaving, new AbortController()]) {
    const watcher = { tell() {}, signal };
    const read = await readSermon('https://youtu.be/aaaaaaaaaaa', watcher);
    const { sermon } = read as Extract<typeof read, { ok: true }>;
    expect(sermon.text.title).toBe('탕자');
    await gatherStills(sermon, watcher);
  }
  const watcher = { tell() {}, signal: new AbortController().signal };
  const read = await readSermon('https://youtu.be/aaaaaaaaaaa', watcher);
  expect(read.ok && (await gatherStills(read.sermon, watcher))).toMatchObject({ best: 2 });
  expect(thumbAiCall.mock.calls.map(([{ body }]) => body.step)).toEqual(['info', 'pick']);
});
