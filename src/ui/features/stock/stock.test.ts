import { afterEach, expect, test, vi } from 'vitest';
import type { StockItem, StockQuery, StockTarget } from '#shared/stock.ts';
import { edited, sampleProject, transcriptOf } from '#shared/testing/sample-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { fillStockSpots } from './fill-spots.ts';
import { FILL } from './ko-stock.ts';
import { createStockSearch } from './stock-search.ts';
import { stockStatus } from './stock-status.ts';

const offer = { kind: 'photo', source: 'pexels' } as const;
const [file, url] = ['https://images.pexels.com/a', 'https://pexels.com/a'];
const credit = { name: 'Mina', url, sourceUrl: url };
const found = (ids: string) => {
  const items = [...ids].map(
    (id): StockItem => ({ ...offer, id, thumb: file, file, width: 4, height: 3, credit }),
  );
  return { ok: true as const, items, next: true, stale: false };
};
afterEach(() => vi.unstubAllGlobals());

test('pages add only new items, a failure keeps them, and an overtaken search is dropped', async () => {
  const search = vi.fn();
  const { get, searchStock } = createStockSearch(() => ({ search }));
  const ids = () =>
    get()
      .results?.items.map(({ id }) => id)
      .join('');
  search
    .mockResolvedValueOnce(found('ab'))
    .mockResolvedValueOnce(found('bc'))
    .mockRejectedValueOnce(new Error());
  for (const page of [1, 2, 3]) await searchStock({ ...offer, q: 'Sea', page });
  expect([ids(), get().failure, get().recent]).toEqual(['abc', 'unavailable', ['sea']]);
  search.mockResolvedValueOnce(found('x'));
  await Promise.all(['late', 'a'].map((q) => searchStock({ ...offer, q, page: 1 })));
  expect([ids(), get().isSearching, search.mock.calls.length]).toEqual([undefined, false, 4]);
});

function fillWith(onFetch: () => boolean) {
  const talk = [
    '고양이가 먼저 나와요',
    '바다가 정말 좋아요',
    '강아지도 왔네요',
    '다시 한 번 갈게요',
    '커피를 한 잔 마셔요',
  ];
  editor.open(
    edited(
      { ...sampleProject, clips: [] },
      { type: 'set-transcript', transcript: transcriptOf(...talk) },
      {
        type: 'add-clip',
        clipId: 'clip',
        title: '하루',
        segments: [{ id: 'a', sourceStart: 0, sourceEnd: 16 }],
      },
    ),
  );
  stockStatus.set({ sources: ['pexels'] });
  const search = vi.fn(async ({ kind }: StockQuery) => found(kind === 'photo' ? 'ab' : ''));
  const fetch = async ({ id }: StockTarget) => ({
    ok: onFetch(),
    asset: { kind: 'layers', path: `/${id}.jpg` },
  });
  vi.stubGlobal('qxDesktop', { shorts: { stock: { search, fetch } } });
  return fillStockSpots().then(() => search);
}

test('the fill leaves the speaker room, takes no item twice, and is one step', async () => {
  const search = await fillWith(() => true);
  expect(search.mock.calls.map(([{ kind, q }]) => `${kind} ${q}`)).toEqual([
    'video sea',
    'photo sea',
    'video coffee',
    'photo coffee',
  ]);
  expect(editor.get().clip!.design.layers).toMatchObject([
    { path: '/a.jpg', fill: true },
    { path: '/b.jpg', fill: true },
  ]);
  expect(editor.get().history.past).toHaveLength(1);
});

test('after a cut meanwhile each picture is still at its scene, and a failed fetch adds nothing', async () => {
  const times = () => editor.get().clip!.design.layers?.map(({ from }) => from);
  await fillWith(() => true);
  const before = times()!;
  const trim = {
    type: 'trim-segment',
    clipId: 'clip',
    segmentId: 'a',
    sourceStart: 1,
    sourceEnd: 16,
  } as const;
  await fillWith(() => editor.dispatch(trim) || true);
  expect(times()).toEqual(before.map((from) => from - 1));
  await fillWith(() => false);
  expect([times(), editor.get().notice?.text]).toEqual([undefined, FILL.failed]);
});
