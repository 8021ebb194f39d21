import { expect, test, vi } from 'vitest';
import { paidRequest } from '../../../../../test/fixtures/paid-answers.ts';
import { docOf } from '../thumb-doc.ts';
import { gatherStills, makeCard, readSermon } from './ai-road.ts';

// There is no canvas here.
vi.mock('../pictures.ts', () => ({ keepPicture: async () => ({ ok: true, id: 'background' }) }));
vi.mock('../cards.ts', async () => ({ newDoc: async () => docOf(null), previewOf: async () => null }));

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
    thumbAiFrame: async () => ({ ok: true, bytes: new Uint8Array() }),
    thumbPhoto: async () => ({ ok: true, id: 'photo' }),
    thumbCardSave: async () => ({ ok: true }),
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
  const read = () => readSermon('https://youtu.be/aaaaaaaaaaa', watcher);
  const { sermon } = (await read()) as Extract<Awaited<ReturnType<typeof read>>, { ok: true }>;
  expect(await gatherStills(sermon, watcher)).toMatchObject({ best: 2 });
  // A background is drawn for the corrected title, which is there again for whoever comes back for it.
  const text = { ...sermon.text, title: '돌아온 아들' };
  await makeCard({ ...sermon, text }, { t: 1, cuts: false }, watcher);
  expect(await read()).toMatchObject({ sermon: { text } });
  expect(thumbAiCall.mock.calls.map(([{ body }]) => body.step)).toEqual(['info', 'pick', 'bg']);
});

test('a recommendation that was lost comes when the same stills are shown again', async () => {
  const thumbAiCall = vi.fn().mockResolvedValueOnce({ ok: false, reason: 'network' });
  thumbAiCall.mockResolvedValue({ ok: true, body: { t: 2 } });
  vi.stubGlobal('qxDesktop', { church: { thumbAiCall } });
  const text = { label: '', title: '', verse: '', name: '', role: '' };
  const sermon = { url: 'lost', span: { start: 0, end: 9 }, text };
  const watcher = { tell() {}, signal: new AbortController().signal };
  const stills = [{ t: 2, bytes: new Uint8Array() }];
  const best = async () => (await gatherStills(sermon, watcher, stills)) as { best?: number };
  expect([(await best()).best, (await best()).best]).toEqual([undefined, 2]);
});

test('the background of a card that a full disk refused is there for the next attempt', async () => {
  const draw = vi.fn(async () => ({ ok: true, body: { mime: 'image/png', base64: 'AAAA' } }));
  const { ask, orders } = paidRequest('/api/copy', draw);
  const thumbCardSave = vi.fn(async () => ({ ok: true })).mockRejectedValueOnce(new Error('ENOSPC'));
  const church = {
    thumbAiFrame: async () => ({ ok: true, bytes: new Uint8Array() }),
    thumbPhoto: async () => ({ ok: true, id: 'photo' }),
    thumbAiCall: ask,
    thumbCardSave,
  };
  vi.stubGlobal('qxDesktop', { church, orders });
  const text = { label: '', title: '탕자', verse: '', name: '', role: '' };
  const sermon = { url: '', span: { start: 0, end: 9 }, text };
  const press = () =>
    makeCard(sermon, { t: 1, cuts: false }, { tell() {}, signal: new AbortController().signal });
  expect(await press()).toMatchObject({ ok: false });
  expect([await press(), draw.mock.calls.length]).toMatchObject([{ ok: true, notes: [] }, 1]);
  await press();
  expect(draw).toHaveBeenCalledTimes(2);
});
