import { expect, test } from 'vitest';
import { EMPTY_INPUT } from '../asking/input.ts';
import { planRequest } from '../asking/plan-request.ts';
import { plannedOf, planOf } from '../testing.ts';
import { cleanPlan, cleanPlanScene } from './clean-plan.ts';
import { imageReuse, ownPictures } from './image-reuse.ts';
import { dropScene, genericBrand, setSceneLine, trimScenes } from './plan-edits.ts';
import type { ScratchPlanned } from './planned.ts';
import { addPriceCard } from './price-cards.ts';

test('a scene keeps only what the request can answer for', () => {
  const raw = {
    text: ' 열다섯 글자로 된\n대사예요요',
    seconds: 0,
    photo: 2,
    clip: { video: 0, clip: 1 },
    card: { kind: 'price' },
  };
  const roles = {
    role: 'use',
    action: '손이 움직여요',
    shots: ['가까이', 'close-up', 'a<b'],
    showsProduct: true,
  };
  expect(cleanPlanScene({ ...raw, ...roles }, 2, [1], false, true)).toEqual({
    text: '열다섯 글자로 된 대사예요요',
    image: '열다섯 글자로 된 대사예요요',
    seconds: 2,
    role: 'use',
    shots: ['close-up'],
  });
  expect(cleanPlanScene({ ...raw, ...roles }, 3, [2], true, false)).toMatchObject({
    photo: 2,
    clip: raw.clip,
    showsProduct: true,
  });
  const request = planRequest('store', 30, EMPTY_INPUT);
  expect(cleanPlan({ scenes: [raw, raw, { text: ' ' }, 'x'] }, request)).toBeNull();
});

test('a price card stands where its subject is named, unless its own line says the price', () => {
  const placed = (scenes: Parameters<typeof planOf>[0]) =>
    cleanPlan(planOf(scenes, 'store'), planRequest('store', 30, EMPTY_INPUT))!.scenes.map(
      (scene) => scene.card?.label,
    );
  const card = { kind: 'price', label: '녹차라떼 5,800원' };
  const bare = { kind: 'price', label: '3만원' };
  expect(
    placed([{ card }, { text: '녹차라떼는 달아요' }, { text: '녹차라떼는 5,800원' }, { card: bare }]),
  ).toEqual([undefined, undefined, card.label, bare.label]);
  const flask = { kind: 'price', label: '진공 텀블러 39,000원' };
  const sale = { text: '정가 3만 9,000원인데 오늘만 1만 9,900원', card: flask };
  expect(placed([{ text: '이중 진공이라 안 식어요' }, {}, sale])).toEqual([
    undefined,
    undefined,
    flask.label,
  ]);
  const cut = { kind: 'price', label: '소금빵 3,200원 → 2,500원' };
  expect(
    placed([{}, { text: '소금빵이 3,200원이거든요' }, { text: '오늘은 2,500원이에요', card: cut }]),
  ).toEqual([undefined, undefined, cut.label]);
});

test.each([
  ['겨울에는 산에서 스키를 배워요', 'winter mountain', '겨울에는 산에서 스키를 배워요'],
  ['여름에는 바다에서 서핑을 배워 보세요!', 'surfer on a wave', 'a surfer'],
  ['정말 그럴까요?', 'surfer on a wave', 'a surfer'],
])('the line %s searches its picture by %s, and has an AI draw %s', (line, stock, image) => {
  const scene = { text: '여름에는 바다에서 서핑을 배워요', stock: 'surfer on a wave', image: 'a surfer' };
  const typed = setSceneLine(setSceneLine(plannedOf(planOf([scene])), 0, '겨울 산'), 0, line);
  expect(typed.plan.scenes[0]).toMatchObject({ stock, image });
});

test.each([
  ['녹차라떼는 ', ''],
  ['녹차라떼는 5,800원', '녹차라떼 5,800원'],
  ['녹차라떼는 6,200원', '녹차라떼 6,200원'],
  ['녹차라떼는 5,800원, 배송비 3,000원', '녹차라떼 5,800원'],
  ['1,000원 쿠폰을 드려요', ''],
])('typed letter by letter, %s leaves the card %s', (line, label) => {
  const card = { kind: 'price', label: '녹차라떼 5,800원' };
  const planned = plannedOf(planOf([{ text: '녹차라떼는 5,800원', card }], 'store'));
  const typed = [...line].reduce(
    (before, _, at) => setSceneLine(before, 0, line.slice(0, at + 1)),
    setSceneLine(planned, 0, ''),
  );
  expect(typed.plan.scenes[0]!.card?.label).toBe(label);
});

test.each([
  ['월 29,900원이에요', '월 29,900원', '연 299,000원이에요', ''],
  ['월 29,900원이에요', '월 29,900원', '월 29,900원, 연 299,000원이에요', '월 29,900원'],
  [
    '정가 39,000원인데 오늘만 19,900원',
    '39,000원 → 19,900원',
    '정가 39,000원인데 오늘만 17,900원',
    '39,000원 → 17,900원',
  ],
  ['정가 39,000원인데 오늘만 19,900원', '39,000 → 19,900원', '오늘만 17,900원이에요', ''],
  ['라떼 5,800원, 쿠키 2,000원', '라떼 5,800원', '쿠키 2,000원이에요', ''],
  ['반값이에요', '39,000원 → 19,900원', '정말 반값이에요', '39,000원 → 19,900원'],
  ['반값이에요', '39,000원 → 19,900원', '17,900원이에요', ''],
  [
    '공구가는 59,000원이에요',
    '59,000원 (정가 89,000원)',
    '공구가는 49,000원이에요',
    '49,000원 (정가 89,000원)',
  ],
  ['공구가는 59,000원이에요', '59,000원 (정가 89,000원)', '공구가는 99,000원이에요', ''],
  ['오늘은 19,900원이에요', '케이스 19,900원', '타사는 29,900원이에요', ''],
])('after %s with the card %s, the line %s gives the card "%s"', (first, label, line, now) => {
  const planned = plannedOf(planOf([{ text: first, card: { kind: 'price', label } }], 'product'));
  expect(setSceneLine(planned, 0, line).plan.scenes[0]!.card?.label).toBe(now);
});

test.each([
  ['3위 돈가스는 잘 팔려요', '돈가스', '3위 돈까스는 잘 팔려요', '돈까스'],
  ['3위 돈가스는 잘 팔려요', '돈가스', '3위 돈가스는 꽤 잘 팔려요', '돈가스'],
  ['3위 돈가스는 잘 팔려요', '돈가스', '3위는 여름에 최고인 냉면이에요', ''],
  ['돼지고기 200g을 볶아요', '돼지고기 200g 볶기', '돼지고기 300g을 볶아요', '돼지고기 300g 볶기'],
  ['마늘 여덟 쪽을 썰어요', '마늘 8쪽 썰기', '마늘 열 쪽을 썰어요', '마늘 열 쪽 썰기'],
  ['마늘 열두 쪽을 썰어 주세요', '마늘 12쪽 썰기', '마늘 열두 쪽을 썰면 돼요', '마늘 12쪽 썰기'],
  ['할인은 삼십 퍼센트예요', '30% 할인', '할인은 이십 퍼센트예요', ''],
  ['5분 예열하고 15분 구워요', '15분 굽기', '7분 예열하고 15분 구워요', '15분 굽기'],
  ['5분 예열하고 15분 구워요', '15분 굽기', '5분 예열하고 15분 구우세요', '15분 굽기'],
  ['5분 구워요', '5분 굽기', '180도로 5분 구워요', '5분 굽기'],
  ['15분 구워요', '15분 굽기', '5분 예열하고 15분 구워요', '15분 굽기'],
  [
    '냄비에 간장 1큰술, 설탕 2큰술을 넣어요',
    '간장 1큰술, 설탕 2큰술',
    '냄비에 간장 2큰술, 설탕 4큰술을 넣어요',
    '간장 2큰술, 설탕 4큰술',
  ],
  ['간장 1큰술, 설탕 1큰술을 넣어요', '설탕 1큰술', '간장 2큰술, 설탕 1큰술을 넣어요', ''],
  ['대파를 썰어 주세요', '대파 썰기', '대파를 볶아 주세요', ''],
  ['대파를 썰어 주세요', '대파 썰기', '대파를 썰지 마세요', ''],
  ['하루 30분씩 걸어요', '하루 30분 걷기', '하루 40분씩 걸어요', '하루 40분 걷기'],
  ['2위 배는 달아요', '배', '2위 사과는 달아요', '사과'],
  ['시금치를 데쳐 주세요', '시금치 데치기', '시금치를 데워 주세요', ''],
  ['새우를 먼저 넣어 주세요', '새우 넣기', '먼저 새우를 넣어 주세요', '새우 넣기'],
  ['대망의 1위!', '커튼', '드디어 1위!', '커튼'],
  ['세게 문지르면 안되요', '문지르면 안되요', '세게 문지르면 안 돼요', '문지르면 안 돼요'],
  ['소금을 넣어 주세요', '소금 넣기', '소금 대신 간장을 넣어 주세요', ''],
  ['소금을 한 꼬집 넣어요', '소금 넣기', '소금 말고 간장이요', ''],
  ['설탕 대신 꿀을 넣어요', '설탕 대신 꿀 넣기', '설탕 대신 꿀을 넣으세요', '설탕 대신 꿀 넣기'],
])('after %s with the card %s, the line %s leaves the words "%s"', (first, label, line, now) => {
  const planned = plannedOf(planOf([{ text: first, card: { kind: 'rank', label } }], 'top5'));
  expect(setSceneLine(planned, 0, line).plan.scenes[0]!.card?.label).toBe(now);
});

test('cards and pictures follow lines that are swapped, and come back with them', () => {
  const scenes = [
    { text: '대파를 썰어 주세요', card: { kind: 'step', label: '대파 썰기' } },
    { text: '한 그릇에 5,000원이에요', card: { kind: 'price', label: '5,000원' } },
    { text: '맛있게 드세요' },
  ];
  const lines = scenes.map(({ text }) => text);
  const typed = (order: readonly number[], before: ScratchPlanned) =>
    order.reduce((planned, line, at) => setSceneLine(planned, at, lines[line]!), before);
  const cardsOf = ({ plan }: ScratchPlanned) => plan.scenes.map(({ card }) => card);
  const previews = lines.map((prompt, scene) => ({ scene, file: `${scene}.png`, requestId: '', prompt }));
  const planned = { ...plannedOf(planOf(scenes, 'store')), previews };
  const picturesOf = ({ previews }: ScratchPlanned) =>
    lines.map((_, at) => previews!.find(({ scene }) => scene === at)!.file);
  const swapped = typed([2, 0, 1], planned);
  expect(picturesOf(swapped)).toEqual(['2.png', '0.png', '1.png']);
  expect(picturesOf(typed([0, 1, 2], swapped))).toEqual(picturesOf(planned));
  expect(cardsOf(swapped)).toEqual([undefined, scenes[0]!.card, scenes[1]!.card]);
  expect(cardsOf(typed([0, 1, 2], swapped))).toEqual(cardsOf(planned));
  expect(setSceneLine(swapped, 2, '한 그릇에 6,000원이에요').plan.scenes[2]!.card?.label).toBe('6,000원');
});

test.each([
  [
    { price: 29_900 },
    ['한 달 커피값 12만 원, 아깝지 않으세요?', '지금 2만 9,900원에 만나요'],
    ['', '29,900원'],
  ],
  [
    { price: 39_000, sale: 29_900 },
    ['정가 39,000원!', '배송비 3,000원, 다 해서 29,900원'],
    ['', '39,000원 → 29,900원'],
  ],
  [{ price: 29_900 }, ['오늘은 19,900원 쿠폰도 드려요'], ['29,900원']],
  [{ price: 29_900 }, ['한 달에 29,900원'], ['한 달 29,900원'], '한 달 29,900원'],
  [{ price: 29_900 }, ['석 달에 79,000원', '부담 없어요'], ['29,900원', '석 달 79,000원'], '석 달 79,000원'],
  [{}, ['정가 39,000원인데 오늘만 29,000원'], ['']],
])('with the typed prices %j the script %j gets the cards %j', (product, lines, labels, told?: string) => {
  const card = told ? { kind: 'price', label: told } : undefined;
  const plan = planOf(
    lines.map((text) => ({ text, role: 'offer', card })),
    'product',
  );
  expect(addPriceCard(plan, product).scenes.map((scene) => scene.card?.label ?? '')).toEqual(labels);
});

test('what was heard and drawn stays with its scene when others are dropped', () => {
  const voices = [1, 3, 4, 5].map((scene) => ({
    scene,
    file: `${scene}.mp3`,
    requestId: '',
    voiceId: '',
    text: `장면 ${scene}`,
  }));
  const previews = [{ scene: 5, file: '5.png', requestId: '', prompt: '' }];
  const planned = {
    ...plannedOf(planOf([{}, {}, {}, {}, { card: { kind: 'step', label: '끝' } }, {}])),
    voices,
    previews,
  };
  for (const [edited, lines] of [
    [dropScene(planned, 1), '02345'],
    [trimScenes(planned, 4)!, '0145'],
  ] as const) {
    const { scenes } = edited.plan;
    expect(scenes.map(({ text }) => text.at(-1)).join('')).toBe(lines);
    expect(edited.voices!.map(({ scene }) => scenes[scene]!.text)).toEqual(
      edited.voices!.map(({ text }) => text),
    );
    expect([edited.voices!.length, edited.previews![0]!.scene, edited.picks.length]).toEqual([
      3,
      scenes.length - 1,
      scenes.length,
    ]);
  }
  const three = trimScenes(planned, 3)!;
  expect(dropScene(three, 1)).toBe(three);
  const carded = planOf(Array(5).fill({ card: { kind: 'rank', label: '1위' } }));
  expect(trimScenes(plannedOf(carded), 4)).toBeNull();
});

test('a brand gives way to its common word, with the particle that fits', () => {
  const lines = ['맑음은 달라요', '맑음 텀블러를 들고 맑음으로', '해맑음이 좋아요'];
  const plan = {
    ...planOf(lines.map((text) => ({ text }))),
    brandAsk: [{ name: '맑음', generic: '텀블러' }],
  };
  const { scenes, brandAsk } = genericBrand(plannedOf(plan), '맑음').plan;
  expect(scenes.map(({ text }) => text)).toEqual([
    '텀블러는 달라요',
    '텀블러를 들고 텀블러로',
    '해맑음이 좋아요',
  ]);
  expect(brandAsk).toEqual([]);
});

test('scenes reuse the likeliest picture that is not their neighbour’s, moved in a new way each time', () => {
  const { plan, picks } = plannedOf(
    planOf(
      ['red cup', 'a park', 'a road', 'blue sea', 'a tree', 'the sea', 'sea waves'].map((image) => ({
        image,
      })),
    ),
  );
  expect(imageReuse(plan.scenes.slice(0, 5), picks, [true, false, false, true])).toEqual({
    from: [0, 3, 0, 3, 0],
    motion: [0, 1, 1, 0, 2],
    count: 2,
  });
  expect(imageReuse(plan.scenes, picks, [false, true, false, true]).from[5]).toBe(3);
  expect(imageReuse(plan.scenes, picks, []).motion).toEqual([0, 1, 2, 3, 4, 1, 2]);
});

test.each([
  [
    'what is described in the same words is drawn once',
    ['red cup', 'a road', 'the red cup', 'a park'],
    9,
    '0 1 3',
  ],
  ['but a neighbour’s picture is never shown again', ['red cup', 'the red cup', 'a road'], 9, '0 1 2'],
  ['without room the likeliest are shared', ['red cup', 'a road', 'a blue cup', 'a tree'], 3, '0 1 3'],
])('%s', (_, images, room, drawn) => {
  const { plan, picks } = plannedOf(planOf(images.map((image) => ({ image }))));
  const own = ownPictures(plan.scenes, picks, room, []);
  expect(own.flatMap((mark, at) => (mark ? at : [])).join(' ')).toBe(drawn);
});
