import { expect, test, vi } from 'vitest';
import { createLedger, withLedger } from '#server/orders/ledger.ts';
import { createOrderStore } from '#server/orders/order-store.ts';
import { createOwnServer } from '#server/own-server.ts';
import { DESIGN_DEFAULTS, type Template } from '#shared/project/looks/templates.ts';
import { testFolder } from '../../../test/fixtures/ai-client.ts';
import type { SaveAnswer } from '../requests.ts';
import { createDesignReference } from './design-reference.ts';
import { createVideoStills, youtubeVideoId } from './video-stills.ts';

const ID = 'abcdefghijk';
const picture = { mimeType: 'image/png', data: 'A'.repeat(100) };
const pictures = { kind: 'image', images: [picture] };

/** `stills` holds the content types of the stills that the fake site has. */
function readerOf(
  answer: object | number,
  stills: Record<string, string> = {},
  saved: SaveAnswer = { ok: true },
) {
  const read = vi.fn();
  const fetchImpl = async (url: unknown) => {
    const name = new URL(String(url)).pathname.split('/').at(-1)!;
    if (name === 'oembed') return Response.json({ author_name: ' 🌊바다   여행을 좋아하는 사람의 채널' });
    if (name === 'design-reference') read();
    if (name === 'design-reference')
      return typeof answer === 'number' ? new Response('', { status: answer }) : Response.json(answer);
    const type = stills[name];
    return new Response(name.repeat(20), type ? { headers: { 'content-type': type } } : { status: 404 });
  };
  const save = vi.fn(async () => saved);
  const server = createOwnServer({
    baseUrl: 'https://server.test',
    getAccessToken: async () => 'token',
    fetchImpl,
  });
  const ledger = createLedger({ store: createOrderStore(testFolder()), account: () => 'minsu' });
  const reference = createDesignReference({
    server: withLedger(server, ledger),
    stills: createVideoStills({ fetchImpl }),
    save,
    noteUnstored: ledger.noteUnstored,
    notifyIfAway() {},
  });
  const fromReference = (payload: unknown, isWaiting = true) =>
    ledger.duringPageRequest(
      () => reference.fromReference(payload),
      () => isWaiting,
    );
  return { fromReference, read, save };
}

test('links of the video site give their id, and no others', () => {
  const good = [`youtu.be/${ID}?t=1`, `m.youtube.com/watch?v=${ID}`, `www.youtube.com/shorts/${ID}/`];
  const bad = [`youtube.com/watch/?v=${ID}`, 'youtu.be/abcdefghij', `youtube.com.evil.test/shorts/${ID}`];
  expect([...good, ...bad].map((link) => youtubeVideoId(`https://${link}`))).toEqual([
    ID,
    ID,
    ID,
    null,
    null,
    null,
  ]);
});

test('an answer keeps its good keys and brings no path of this machine', async () => {
  const design = {
    captionStyle: 'box',
    rotate: 90,
    captionColor: 'no colour',
    background: { kind: 'image', path: '/secret.png', dim: 0 },
    intro: { videoPath: '/secret.mp4' },
    outro: { enabled: true, videoPath: '/secret.mp4' },
    brand: { markPath: '/secret.png' },
  };
  const stills = { 'oar1.jpg': 'image/png', 'hqdefault.jpg': 'image/jpeg; q=1' };
  const { fromReference } = readerOf({ design, notes: [0, ...'123456'] }, stills);
  expect(await fromReference({ kind: 'youtube', url: `https://youtu.be/${ID}` })).toEqual({
    ok: true,
    template: {
      id: expect.stringMatching(/^ref-[0-9a-f]{8}$/),
      name: '따라 · 🌊바다 여행을 좋아하는',
      builtIn: false,
      design: { ...DESIGN_DEFAULTS, captionStyle: 'box', outro: { enabled: true } },
    },
    notes: [...'1234'],
    orders: [expect.any(String)],
    preview: `data:image/jpeg;base64,${btoa('hqdefault.jpg'.repeat(20))}`,
  });
});

const good = { design: { captionStyle: 'box' } };
test.each<[string, object | number, object, string]>([
  ['five pictures', good, { kind: 'image', images: Array(5).fill(picture) }, 'invalid'],
  ['a short without stills', good, { kind: 'youtube', url: `https://youtu.be/${ID}` }, 'failed'],
  ['a refused token', 401, pictures, 'auth'],
  ['a resting server', 503, pictures, 'unavailable'],
  ['too long an answer', { ...good, more: 'x'.repeat(300_000) }, pictures, 'failed'],
  ['nothing that a template may hold', { design: { layers: [] } }, pictures, 'failed'],
  ['a full list', good, pictures, 'limit'],
])('%s', async (_, answer, request, reason) => {
  const { fromReference } = readerOf(answer, {}, { ok: false, reason: 'limit' });
  expect(await fromReference(request)).toEqual({ ok: false, reason });
});

test.each([
  ['pictures', pictures],
  ['a video of which another still has come', { kind: 'youtube', url: `https://youtu.be/${ID}` }],
])('a look that could not be saved is saved by the next press, not read again: %s', async (_, request) => {
  const stills: Record<string, string> = { 'oar1.jpg': 'image/jpeg' };
  const { fromReference, read, save } = readerOf(good, stills);
  save.mockRejectedValueOnce(new Error('ENOSPC'));
  expect(await fromReference(request)).toEqual({ ok: false, reason: 'unsaved' });
  stills['oar2.jpg'] = 'image/jpeg';
  expect(await fromReference(request)).toMatchObject({ ok: true, template: { design: good.design } });
  expect(read).toHaveBeenCalledOnce();
});

test('a look whose page was reloaded is the same template for the next press', async () => {
  const { fromReference, read, save } = readerOf(good);
  await Promise.all([fromReference(pictures, false), fromReference(pictures, false)]);
  await fromReference(pictures);
  const saved = save.mock.calls as unknown as [Template][];
  expect([read.mock.calls.length, new Set(saved.map(([{ id }]) => id)).size]).toEqual([1, 1]);
});
