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
  ['장소는 강남 더채플 3층 그레이스홀입니다', '장소: 강남 더채플 3층 그레이스홀'],
  ['주차장은 건물 지하 2층이에요', '주차장: 건물 지하 2층'],
  ['고 김정숙 권사님께서 11월 3일 새벽 소천하셨습니다', '고 김정숙 권사님'],
  ['문의는 다산콜센터 120번입니다', '문의: 다산콜센터 120번'],
  ['주차는 두 시간 무료입니다', '주차: 두 시간 무료'],
  ['막차는 밤 열 시 반이니까 꼭 확인하세요', '막차: 밤 열 시 반'],
  ['010-1234-5678로 이름만 보내세요', '010-1234-5678'],
  ['예약은 (02) 345 6789로 해 주세요', '(02) 345 6789'],
  ['발인 예배는 11월 5일 오전 8시에 드립니다', '발인 예배: 11월 5일 오전 8시'],
  ['발인은 12월 31일 오전 7시, 장지는 용인 평온의숲입니다', '발인: 12월 31일 오전 7시'],
  ['매달 마지막 목요일 저녁 7시 반에 만나요', '매달 마지막 목요일 저녁 7시 반'],
  ['케이블카는 왕복 1만 7천 원이에요', '케이블카: 왕복 1만 7천 원'],
  ['평일은 아침 7시부터 밤 10시까지 열어요', '평일 아침 7시부터 밤 10시까지'],
  ['화요일부터 토요일, 오전 10시에서 저녁 7시까지요', '화요일부터 토요일 오전 10시에서 저녁 7시까지'],
  ['요가는 화요일과 목요일 오전 10시, 월 3만 원이에요', '요가: 화요일과 목요일 오전 10시'],
  ['101동부터 104동은 오전 9시부터 오후 2시까지입니다', '101동부터 104동: 오전 9시부터 오후 2시까지'],
  ['1월 5일 월요일부터 10일 토요일까지, 매일 오전 6시에 모입니다', '1월 5일부터 10일까지 매일 오전 6시'],
  ['1월 3일 금요일부터 매일 30잔만 만들어요', '1월 3일 금요일부터 매일'],
  ['평일 오전 9시부터 밤 10시까지 쉬는 시간 없이 엽니다', '평일 오전 9시부터 밤 10시까지'],
  ['지난 11월 28일, 저희가 부부가 됐어요', '지난 11월 28일'],
  ['기존 카드는 9월 30일까지만 쓸 수 있습니다', '기존 카드: 9월 30일까지'],
  ['10월 12일 일요일 아침 6시 반 사당역에서 출발해요', '10월 12일 일요일 아침 6시 반'],
  ['만 65세 이상이면 누구나 신청할 수 있습니다', '만 65세 이상 누구나'],
  ['만 19세 미만은 누구나 무료입니다', '만 19세 미만 누구나'],
  ['만 12세 미만은 5천 원입니다', ''],
  ['회비는 4만 5천 원, 점심 포함입니다', '회비: 4만 5천 원'],
  ['통원은 하루 최대 25만 원까지 나와요', '통원: 하루 최대 25만 원까지'],
  ['입장료는 5천 원부터예요', '입장료: 5천 원부터'],
  ['회비는 2~3만 원 정도입니다', '회비: 2~3만 원 정도'],
  ['예배 시간이 오전 10시 30분으로 바뀝니다', '예배 시간: 오전 10시 30분'],
  ['미루지 말고 9월 30일까지 신청하세요', '9월 30일까지'],
  ['예배는 오전 9시와 오전 11시에 드립니다', '예배: 오전 9시와 오전 11시'],
  ['저희 가게는 평일 오전 11시부터 밤 9시까지 문을 열어요', '저희 가게: 평일 오전 11시부터 밤 9시까지'],
  // Events beside the one that the film is about.
  ['새가족반은 주일 오후 1시 30분에 3층에서 모입니다', '새가족반: 주일 오후 1시 30분'],
  ['토요일 오후 3시까지 바자회 물품을 가져와 주세요', '바자회 물품: 토요일 오후 3시까지'],
  ['봉사자는 토요일 오전 9시까지 본당으로 모여 주세요', '봉사자: 토요일 오전 9시까지'],
  ['전시는 10월 3일부터 11월 30일까지 볼 수 있어요', '전시: 10월 3일부터 11월 30일까지'],
  ['세례식이 있습니다. 주일 오후 2시에 본당으로 오세요.', '세례식: 주일 오후 2시'],
  ['바자회를 10월 18일 토요일 오전 10시부터 오후 4시까지 엽니다', '바자회: 10월 18일 토요일'],
  ['예배가 끝나면 주일 오후 1시에 새가족실로 오세요', ''],
  ['응급실은 주말 밤 10시에도 열려 있어요', ''],
  ['새로 오신 분들은 주일 오후 1시 30분에 만나요', ''],
  ['새가족 환영회도 주일 오후 1시 30분에 있습니다', ''],
  ['주차장은 5월 3일까지 공사합니다', ''],
  ['7월 1일부터 요금이 바뀝니다', ''],
  // What moves, limits or repeats a time belongs to it.
  ['바자회는 다음 주 토요일 오후 2시에 시작합니다', '바자회: 다음 주 토요일 오후 2시'],
  ['강의는 매월 둘째 주 토요일 오전 10시에 있어요', '강의: 매월 둘째 주 토요일 오전 10시'],
  ['신메뉴는 3월 1일 예정입니다', '신메뉴: 3월 1일 예정'],
  ['저희 병원은 3월 1일부터 일요일 진료를 시작합니다', '일요일 진료: 3월 1일부터'],
  ['수업은 짝수 주 토요일 오전 11시에 있어요', ''],
  ['월요일만 빼고 매일 오전 11시부터 밤 9시까지 열어요', ''],
  ['검진은 예약하신 분만 토요일 오전 8시부터 받을 수 있어요', ''],
  ['수업은 토요일 오전 10시, 공휴일은 쉽니다', ''],
  ['토요일 오후 2시에 만나요. 이번 주는 쉽니다.', ''],
  ['공연은 10월 3일 오후 7시, 10월 4일 오후 3시입니다', ''],
  ['축제는 10월 3일부터 열렸어요', ''],
  ['추석에는 9월 18일부터 문을 열어요', ''],
  ['토요일까지 신청 안 받아요', ''],
  ['비가 오면 장소는 교육관 3층입니다', ''],
  ['대관료는 부가세 별도 50만 원입니다', '대관료: 부가세 별도 50만 원'],
  ['숙박비는 8만 원입니다. 주말은 2만 원 더 받아요.', ''],
  ['정가는 3만 원인데 반값에 드려요', ''],
  ['오늘만 커피가 천 원이에요', ''],
  ['오늘은 2,500원에 드려요', ''],
  ['소금빵은 개업 기념일이라 2,500원에 드려요', ''],
  // Half of what the line says.
  ['오후 2시 전에 주문하면 오늘 보내 드려요', ''],
  ['맡기신 옷은 사흘 뒤 저녁 7시 이후에 찾아가세요', ''],
  ['만 65세 이상은 수강료가 절반이에요', ''],
  ['평일은 오전 9시부터 오후 6시, 토요일은 오후 1시까지 열어요', ''],
  ['저는 두 시 이후엔 보리차로 바꿨어요', ''],
  ['작년 8월 전기요금 보고 놀랐어요', ''],
  ['금리가 4%면 이자가 60만 원쯤 나와요', ''],
  ['할머니가 3만 원 주셨어요', ''],
  ['주차장이 만원이에요', ''],
  ['회원은 5천 원, 비회원은 만 원입니다', ''],
  ['두 시장이 세 시간 거리예요', ''],
  // What no longer holds, or may not.
  ['바자회가 5월 17일에서 5월 24일로 바뀌었습니다', ''],
  ['바자회는 5월 17일이 아니라 24일입니다', ''],
  ['예배 시간이 오전 10시에서 11시로 바뀝니다', ''],
  ['접수는 5월 13일까지였는데 일주일 늘었어요', ''],
  ['기존에는 오전 10시에 드렸습니다. 이제 오전 11시에 드립니다.', ''],
  ['5월 17일 바자회는 다음 주로 미뤄집니다', ''],
  ['5월 17일 예배는 취소됩니다', ''],
  ['문의 번호가 1588-1234에서 1588-5678로 바뀌었어요', ''],
  ['입장료 5천 원에서 무료로 바뀝니다', ''],
  // A day on which nothing happens, or something ends.
  ['스무 자리뿐이라 12월 30일 밤 10시에 예약을 닫아요', ''],
  ['쉬는 날은 1월 1일입니다', ''],
  // Single words that say little, and the opposite of what the line says.
  ['과일 바구니는 본당 앞에 놓아 주세요', ''],
  ['오늘 주제는 커피입니다', ''],
  ['화환은 정중히 사양합니다', ''],
  ['이것은 물 부족 때문입니다', ''],
  ['여기는 제가 좋아하는 곳이에요', ''],
  ['오후 3시에 만날까요?', ''],
])('the card of "%s" says "%s"', (text, word) => {
  expect(cardFor({ text }, 'constructor')).toEqual({ color: '#14213d', word });
});

test('a card names the thing of its place, not another one in the line', () => {
  const card = { kind: 'rank', label: '전자레인지 찜기' };
  expect(cardFor({ text: '2위는 찜기인데 계란찜이 오후 3시면 돼요', card }).word).toBe('전자레인지 찜기');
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
    isReached: vi.fn(async () => true),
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
  const answer = await stockFor(' Coffee  Cup ', small, { dir });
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
  expect(await stockFor('cup', good, { dir: blocked })).toEqual({ ok: false, reason: 'none' });
  expect([good.search.mock.calls.length, readdirSync(blocked)]).toEqual([1, ['stock-pixabay-photo1.png']]);
});

test('a stock photo waits out an outage, but not a library that never answers', async () => {
  const waits = { obstacle: () => null, onWait() {}, patience: { firstMs: 1, longestMs: 1, attempts: 20 } };
  const stock = stockWith({ pexels: [1080, 1920] });
  stock.search.mockResolvedValueOnce({ ok: false, reason: 'unavailable' });
  for (let outage = 0; outage < 9; outage += 1) stock.isReached.mockResolvedValueOnce(outage === 0);
  stock.fetch.mockResolvedValueOnce({ ok: false, reason: 'failed' });
  expect(await stockFor('cup', stock, { dir: testFolder(), waits })).toMatchObject({ source: 'pexels' });

  stock.fetch.mockResolvedValue({ ok: false, reason: 'failed' });
  expect(await stockFor('cup', stock, { dir: testFolder(), waits })).toEqual({ ok: false, reason: 'none' });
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
    const answer = stockFor('cup', stock, { dir: testFolder(), signal: stop.signal });
    await vi.waitUntil(() => stock.fetch.mock.calls.length > 0, 90_000);
    stop.abort();
    expect([(await answer).ok, stock.cancel.mock.calls.length]).toEqual([false, cancels]);
  },
);
