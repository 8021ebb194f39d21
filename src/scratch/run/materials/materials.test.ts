import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import { creditOf, type StockItem, type StockSource } from '#shared/stock.ts';
import { testFolder } from '../../../../test/fixtures/ai-client.ts';
import { stockItem } from '../../../../test/fixtures/stand-in/stock.ts';
import { checkMaterial } from './material-gate.ts';
import { resolveScratchBgm, scratchBgmFor } from './music-pick.ts';
import { photoFor } from './own-photo.ts';
import { pauseCuts } from './split-voice.ts';
import { type SceneStock, stockFor } from './stock-photo.ts';
import { cardFor } from './text-card.ts';

test.each([
  ['오늘 우리 고양이가 밥을 먹었어요', '우리 고양이'],
  ['서울로 떠나요', '서울'],
  ['부산으로', '부산'],
  ['산로', '산로'],
  ['사과', '사과'],
  ['떡볶이', '떡볶이'],
  ['3가지 꿀팁', '3가지 꿀팁'],
  ['차 한 잔', '차 한 잔'],
  ['얇은 게 좋아요', '가게 소개'],
  ['얇고 시원한 셔츠예요', '셔츠'],
  ['해 질 녘엔 저녁노을이', '저녁노을'],
  ['여러분 이거 진짜 맛있어요', '가게 소개'],
  ['첫째, 자기 전에 휴대폰을 멀리 두세요', '휴대폰'],
  ['바쁜 직장인도 할 수 있어요', '바쁜 직장인'],
  ['지금 바로 시작해 보세요', '가게 소개'],
  ['저장해 두고 필요할 때 보세요', '가게 소개'],
  ['고 김정숙 권사님께서 소천하셨습니다', '고 김정숙 권사님'],
  ['신나게 노래를 불러 봐요', '노래'],
  ['김치볶음밥이 집에서는 왜 질척할까요?', '김치볶음밥'],
  ['마지막으로 휴지로 감싸서 말리세요', '휴지'],
  ['지금 다니기 시작한 곳이에요', '가게 소개'],
  ['혼자 사신다면 사지 마세요', '가게 소개'],
  ['엉덩이 근육이 눌려서 힘을 잃어요', '엉덩이 근육'],
  ['빈소는 서울성모장례식장 5호실입니다', '서울성모장례식장 5호실'],
  ['박요한 형제와 이은혜 자매가 결혼합니다', '박요한 형제와 이은혜 자매'],
  ['통원은 하루 최대 25만 원까지 나와요', '하루 최대 25만 원'],
  ['이제 아침에 옷 고르는 데 1분이면 돼요', '1분'],
  ['병원비 만 원도 돌려받을 수 있어요', '병원비 만 원'],
  ['화환은 정중히 사양합니다', '가게 소개'],
  ['집주인 동의는 필요 없어요', '가게 소개'],
  ['the new one', 'new'],
  ['Seoul-Busan trip', 'Seoul-Busan trip'],
])('the card of "%s" says %s', (line, word) => {
  expect(cardFor({ text: line }, { id: 'constructor', label: ' 가게 소개 ' })).toEqual({
    color: '#14213d',
    word,
  });
});

test('a card names the thing of its place, not another one in the line', () => {
  const card = { kind: 'rank', label: '전자레인지 찜기' };
  expect(cardFor({ text: '2위는 찜기인데 계란찜이 3분이면 돼요', card }).word).toBe('전자레인지 찜기');
  expect(cardFor({ text: '끝까지 보세요' }, { id: 'summary', label: '핵심 요약' }, '커피와 잠').word).toBe(
    '커피와 잠',
  );
});

test('a reading is cut only at pauses that are clearly longer than the others and fit the lines', () => {
  const cuts = (innerEnd: number, chars: number[]) => {
    const silences = [
      [0, 0.3],
      [3, 3.6],
      [4.5, innerEnd],
      [6.2, 6.9],
      [9.7, 10],
    ];
    const spans = pauseCuts(
      silences.map(([from, to]) => ({ startSeconds: from!, endSeconds: to! })),
      10,
      chars,
    );
    return spans?.map(({ start, end }) => `${start}-${end}`).join(' ');
  };
  expect(cuts(4.8, [10, 10, 10])).toBe('0.25-3.05 3.55-6.25 6.85-9.75');
  expect(cuts(5, [10])).toBe('0.25-9.75');
  expect([cuts(5, [10, 10, 10]), cuts(4.8, [2, 10, 30]), cuts(4.8, [5, 5, 5, 5, 5])]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});

test.each([
  ['photo', 'jpeg_pipe', 5000, '', true],
  ['photo', 'jpeg_pipe', 5001, '', 'size'],
  ['photo', 'gif', 0, '', 'format'],
  ['photo', 'mov,mp4,m4a,3gp,3g2,mj2', 10, '', 'format'],
  ['video', 'matroska,webm', 10, '', 'format'],
  ['video', 'mov,mp4,m4a,3gp,3g2,mj2', 10, '', true],
  ['video', 'mov,mp4,m4a,3gp,3g2,mj2', 10, ' #EXTM3U', 'format'],
  ['image', 'image2', 10, 'FFCONCAT version 1.0', 'format'],
  ['image', 'image2', 10, "file 'clip.mp4'", 'format'],
])(
  'the gate answers a %s in %s, 8000 by %i, that begins with "%s": %s',
  (kind, format_name, height, head, expected) => {
    const probe = {
      format: { format_name },
      streams: [{ codec_type: 'audio' }, { codec_type: 'video', width: 8000, height }],
    };
    const answer = checkMaterial(kind, probe, Buffer.from(head));
    expect(answer.ok || answer.reason).toBe(expected);
  },
);

test('a built-in track goes before a remote one, which counts only once it is here', async () => {
  const catalog = [
    { file: 'far', mood: 'calm', remote: true },
    { file: 'near', mood: 'calm' },
    { file: 'only', mood: 'sad', remote: true },
  ];
  const idOf = (mood: string, ok: boolean) =>
    resolveScratchBgm(scratchBgmFor(mood, catalog), async () => ({ ok }));
  expect(
    await Promise.all([idOf('calm', false), idOf('sad', true), idOf('sad', false), idOf('', true)]),
  ).toEqual(['near', 'only', null, null]);
});

test('a GIF and a 48-megapixel photo are placed as copies that the bake takes, and a link is not followed', async () => {
  const [from, dir] = [testFolder(), testFolder()];
  const plain = (width: number, height: number) =>
    sharp({ create: { width, height, channels: 3, background: 'teal' } });
  await plain(40, 60).gif().toFile(join(from, 'a.gif'));
  await plain(8000, 6000).jpeg().toFile(join(from, 'b.JPEG'));
  symlinkSync(join(from, 'a.gif'), join(from, 'link.jpg'));
  await photoFor(join(from, 'a.gif'), 0, dir);
  await photoFor(join(from, 'b.JPEG'), 3, dir);
  expect(await photoFor(join(from, 'link.jpg'), 4, dir)).toEqual({ ok: false, reason: 'invalid' });
  expect(readdirSync(dir).sort()).toEqual(['photo-0.jpg', 'photo-3.jpg']);
  expect(await sharp(join(dir, 'photo-3.jpg')).metadata()).toMatchObject({ width: 4096, height: 3072 });
});

function stockWith(sizes: Partial<Record<StockSource, [number, number]>>) {
  const fetched = join(testFolder(), 'fetched.PNG');
  writeFileSync(fetched, 'photo');
  const itemOf = (source: StockSource): StockItem => ({
    ...stockItem('photo', source, 1),
    width: sizes[source]![0],
    height: sizes[source]![1],
  });
  const sourceOf = (asked: unknown) => (asked as StockItem).source;
  return {
    sources: async () => Object.keys(sizes) as StockSource[],
    search: vi.fn<SceneStock['search']>(async (asked) => ({
      ok: true,
      items: [itemOf(sourceOf(asked))],
      next: false,
      stale: false,
    })),
    fetch: vi.fn<SceneStock['fetch']>(async (asked) => {
      const item = itemOf(sourceOf(asked));
      return { ok: true, path: fetched, item, credit: creditOf(item) };
    }),
    busy: vi.fn(() => false),
    cancel: vi.fn(() => true),
    discard: async () => {},
  };
}

test('an upright stock photo wins, a good one ends the search, and its credit never lies alone', async () => {
  const dir = testFolder();
  const small = stockWith({ pexels: [2000, 1300], unsplash: [600, 900] });
  const answer = await stockFor(' Coffee  Cup ', small, dir);
  expect(answer.ok && basename(answer.path)).toBe('stock-unsplash-photo1.png');
  expect(small.search.mock.calls.map(([asked]) => asked)).toMatchObject([
    { source: 'unsplash', q: 'coffee cup' },
    { source: 'pexels' },
  ]);
  expect(JSON.parse(readFileSync(join(dir, 'stock-unsplash-photo1.png.credit.json'), 'utf8'))).toMatchObject({
    license: { name: 'Unsplash License' },
    credit: { text: 'Photo by Jun Park on Unsplash' },
  });

  const blocked = testFolder();
  mkdirSync(join(blocked, 'stock-pixabay-photo1.png'));
  const good = stockWith({ pixabay: [1080, 1920], pexels: [2000, 4000] });
  expect(await stockFor('cup', good, blocked)).toEqual({ ok: false, reason: 'none' });
  expect([good.search.mock.calls.length, readdirSync(blocked)]).toEqual([1, ['stock-pixabay-photo1.png']]);
});

test.each([
  [false, 1],
  [true, 0],
])(
  "a stop ends the wait for a stock photo; with the user's own download running (%s) it cancels %i",
  async (isBusy, cancels) => {
    const stock = stockWith({ pexels: [1080, 1920] });
    const stop = new AbortController();
    stock.busy.mockReturnValue(isBusy);
    stock.fetch.mockReturnValue(new Promise(() => {}));
    const answer = stockFor('cup', stock, testFolder(), stop.signal);
    await vi.waitUntil(() => stock.fetch.mock.calls.length > 0, 90_000);
    stop.abort();
    expect([(await answer).ok, stock.cancel.mock.calls.length]).toEqual([false, cancels]);
  },
);
