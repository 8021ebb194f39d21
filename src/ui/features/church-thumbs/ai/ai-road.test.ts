import { expect, test, vi } from 'vitest';
import { paidRequest } from '../../../../../test/fixtures/paid-answers.ts';
import { docOf } from '../thumb-doc.ts';
import { gatherStills, makeCard, readSermon } from './ai-road.ts';

// There is no canvas here.
vi.mock('../pictures.ts', () => ({ keepPicture: async () => ({ ok: true, id: 'background' }) }));
vi.mock('../cards.ts', async () => ({ newDoc: async () => docOf(null), previewOf: async () => null }));

test('what was asked about a link is paid once when its dialog was closed before the answer came', async () => {
  const leaving = new AbortController();
  const serve = vi.fn(async ({ body: { step } }: { body: { step: string } }) => {
    leaving.abort();
    return { ok: true, body: step === 'info' ? { title: '탕자' } : { t: 2 } };
  });
  const { ask, orders } = paidRequest('/api/copy', serve);
  const church = {
    thumbAiSource: async () => ({
      ok: true,
      meta: { title: '주일 예배', durationSeconds: 9 },
      captions: '아버지가',
    }),
    thumbAiFrames: async () => ({ ok: true, frames: [1, 2].map((t) => ({ t, bytes: new Uint8Array() })) }),
    thumbAiCall: ask,
    onThumbProgress: () => () => {},
  };
  vi.stubGlobal('qxDesktop', { church, orders });
  const read = (signal: AbortSignal) => readSermon('https://youtu.be/aaaaaaaaaaa', { tell() {}, signal });
  const { signal } = new AbortController();
  await read(leaving.signal);
  const { sermon } = (await read(signal)) as Extract<Awaited<ReturnType<typeof read>>, { ok: true }>;
  expect([sermon.text.title, serve.mock.calls.length]).toEqual(['탕자', 1]);
  expect(await gatherStills(sermon, { tell() {}, signal })).toMatchObject({ best: 2 });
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
