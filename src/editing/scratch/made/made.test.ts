import { expect, test } from 'vitest';
import { BGM_CATALOG } from '#media/music/bgm-catalog.ts';
import { readEvent } from '#motion/kit/read-events.ts';
import { motionBoxOf } from '#motion/motion-box.ts';
import { drawPlainly } from '#motion/motion-size.ts';
import { motionRow } from '#motion/rows.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Design, MotionLayer, Project, TextLayer } from '#shared/project/project-types.ts';
import { CAPTIONS_FROM, type ScratchBuild } from '#shared/scratch/bake.ts';
import { CARD_COLORS } from '#shared/scratch/cards.ts';
import type { ScratchRunRequest } from '#shared/scratch/run.ts';
import { edited } from '#shared/testing/sample-project.ts';
import { followCuts } from '../../layers/follow-cuts.ts';
import { SCRATCH_TEMPLATES } from '../ko-templates.ts';
import type { PagePlan, ScratchScene } from '../plan/planned.ts';
import { planOf } from '../testing.ts';
import { isVoiceOld, sceneLine, withFilmLines } from './film-lines.ts';
import { followFrame } from './follow-frame.ts';
import { followPlaces } from './follow-places.ts';
import { leaveOutSlides } from './left-out-slides.ts';
import { projectFromRun, spreadWords } from './made-project.ts';
import { reviewNotes } from './review-notes.ts';
import { applyCards } from './swap-panel.ts';
import { showsCards } from './template-motion.ts';
import { lookOf, moodOf } from './title-card.ts';

const credits = [{ text: '사진: 누군가', url: 'https://a.test/1', sourceUrl: 'https://a.test' }];
const reelOf = (count: number) => ({
  scenes: Array.from({ length: count }, (_, at) => ({
    start: at * 4,
    end: at * 4 + 4,
    voiceAt: at * 4 + 0.15,
  })),
  duration: count * 4,
});

const FILE = {
  path: '/reel.mp4',
  name: 'reel.mp4',
  playbackUrl: '',
  mediaInfo: null,
} as ScratchBuild['file'];

function projectOf(plan: PagePlan, more: Partial<ScratchBuild> = {}) {
  const voiceSeconds = plan.scenes.map(() => 3.7);
  const build = {
    projectId: 'p',
    file: FILE,
    fingerprint: 'f',
    reel: reelOf(plan.scenes.length),
    kinds: plan.scenes.map(() => 'photo' as const),
    words: [],
    voiceSeconds,
    bgmId: 'a.ogg',
    ...more,
  };
  return projectFromRun(
    { plan, picks: plan.scenes.map(() => 'photo'), language: 'ko', credits, build },
    'p',
    '2026-01-01T00:00:00.000Z',
  );
}

const layersOf = (scenes: Partial<ScratchScene>[], template: string, more?: Partial<ScratchBuild>) =>
  projectOf(planOf(scenes, template), more).clips[0]!.design.layers;
const carded = (kind: string, ...labels: string[]) => labels.map((label) => ({ card: { kind, label } }));

test('every template has its colour, its music and its graphic, and the project keeps its whole design', () => {
  expect(SCRATCH_TEMPLATES.map(({ id }) => id).sort()).toEqual([...Object.keys(CARD_COLORS), 'app'].sort());
  for (const { id, mood, motion = 'rank', design, title } of SCRATCH_TEMPLATES) {
    expect(
      BGM_CATALOG.some((row) => row.mood === mood && !row.remote),
      id,
    ).toBe(true);
    expect(['rank', 'step'].includes(motion) || motionRow(motion), id).toBeTruthy();
    expect(projectOf(planOf(3, id)).clips[0]!.design, id).toMatchObject({ ...design, title });
  }
});

test.each(SCRATCH_TEMPLATES)('the script of $label announces the cards that its film shows', ({ id }) => {
  const cards = [
    ...carded('price', '7,700원'),
    ...carded('rank', '2위 포도', '1위 사과'),
    ...carded('step', '1단계 씻기', '2단계 굽기'),
    ...carded('before', '굽은 허리'),
    ...carded('after', '펴진 어깨'),
  ];
  const words = JSON.stringify(layersOf(cards, id) ?? []);
  const plan = planOf(cards, id);
  for (const { card } of cards)
    expect(showsCards(plan, card.kind), card.label).toBe(words.includes(card.label.slice(-2)));
});

test('a reel becomes a project that loads as it was made, with a caption in every scene', () => {
  const asks = [{ kind: 'captions', said: '자막 없이', kept: true } as const];
  const cues = Array.from({ length: 8 }, (_, at) => ({ sound: 'pop', at: at + 1, volume: 0.5 }) as const);
  const plan = { ...planOf([{}, ...carded('price', '9,900원'), {}], 'product'), asks };
  const project = projectOf(plan, { voiceSeconds: [3.7, 0, 3.7], cuts: { cuts: 3, cues } });
  expect(normalizeProject(JSON.parse(JSON.stringify(project)))).toEqual(project);
  const [{ segments, design }] = project.clips as [(typeof project.clips)[0]];
  expect(project.source!.scratch).toMatchObject({ ai: true, credits, cuts: true, scenes: { length: 3 } });
  expect(
    segments.map(({ id, boundaryEditedByUser, captions }) => [id, boundaryEditedByUser, captions[0]?.text]),
  ).toEqual([0, 1, 2].map((at) => [`p-s${at + 1}`, true, `장면 ${at}`]));
  expect(design).toMatchObject({ captionStyle: 'none', bgm: { id: 'a.ogg' }, title: { line1: '첫마디' } });
  expect(design.sfx!.map(({ sound, at }) => `${sound} ${at}`).join()).toBe(
    'pop 1,pop 2,pop 3,pop 4,ding 4.35,pop 5',
  );
  expect(projectOf(plan).clips[0]!.design.sfx).toBeUndefined();
  // This template draws no price.
  const told = projectOf({ ...plan, template: 'summary' }, { cuts: { cuts: 3 } });
  expect(told.clips[0]!.design.sfx).toBeUndefined();
});

test.each([
  ['꽃다발, 만 원대로도 됩니다', '꽃다발,', '만 원대로도 됩니다'],
  ['노을빛 에스프레소 잔, 이건 몰랐죠?', '노을빛 에스프레소 잔,', '이건 몰랐죠?'],
  ['망원동에서 줄 서는 순두부집', '망원동에서', '줄 서는 순두부집'],
  ['귤 한 박스, 아직도 마트에서 사세요?', '귤 한 박스, 아직도', '마트에서 사세요?'],
  ['강릉 1박 2일, 18만 원으로 다녀왔어요', '강릉 1박 2일,', '18만 원으로 다녀왔어요'],
  ['다음 달부터 투명 페트병, 따로 버립니다', '다음 달부터 투명 페트병,', '따로 버립니다'],
  ['엄마가 만든 김치찌개 비법', '엄마가 만든', '김치찌개 비법'],
  ['남편이 사 온 이상한 선물', '남편이 사 온', '이상한 선물'],
])('the title %s tears no word and keeps to two lines', (hook, line1, line2) => {
  expect(projectOf({ ...planOf(3), hook }).clips[0]!.design.title).toMatchObject({ line1, line2 });
});

test('a line that its card says whole is no caption, unless the card is covered, out of date or not enough', () => {
  const project = projectOf(planOf([{ text: '식빵은 30% 할인이에요.' }, { text: '내일 만나요' }]), {
    words: ['식빵: 30% 할인', '내일'],
  });
  const hidden = (...commands: EditCommand[]) => {
    const now = edited(project, ...commands);
    const ids = buildPayload(now, 'p-clip')!.captionsOnCards ?? [];
    const captions = now.clips[0]!.segments.flatMap((segment) => segment.captions);
    return captions.flatMap(({ captionId, text }) => (ids.includes(captionId) ? text : []));
  };
  expect(hidden()).toEqual(['식빵은 30% 할인이에요.']);
  const { captionId } = project.clips[0]!.segments[0]!.captions[0]!;
  const photo = { id: 'own', kind: 'image', path: '/a.png', x: 0, y: 0, w: 1, fill: true } as const;
  const shown: EditCommand[] = [
    { type: 'edit-caption-text', clipId: 'p-clip', captionId, text: '식빵은 20% 할인이에요.' },
    { type: 'edit-caption-text', clipId: 'p-clip', captionId, text: '식빵은 30% 할인이에요?' },
    { type: 'add-layer', clipId: 'p-clip', layer: { ...photo, from: 1, to: 3 } },
    { type: 'set-design', clipId: 'p-clip', design: { videoZoom: 1.5 } },
    { type: 'set-design', clipId: 'p-clip', design: { captionBilingual: 'below' } },
    // The scene now has a picture.
    {
      type: 'set-source',
      source: applyCards(project.source!, { file: FILE, fingerprint: 'g', words: [] }, []),
    },
  ];
  expect(shown.map((command) => hidden(command))).toEqual(shown.map(() => []));
});

test('words share their voice by their weight', () => {
  const { words, sentences } = spreadWords(
    [
      { text: ' ', at: 0, voiceSeconds: 1 },
      { text: '물 마시세요', at: 2, voiceSeconds: 1.1 },
      { text: '끝', at: 5, voiceSeconds: 0 },
    ],
    'ko',
  );
  expect(words.flatMap(({ start, end }) => [start, end])).toEqual([2.05, 2.25, 2.25, 3.05, 5.05, 5.45]);
  expect(sentences).toMatchObject([
    { wordStart: 0, wordEnd: 1 },
    { index: 1, wordStart: 2 },
  ]);
});

test('the price stands whole at its scene’s calm place, and turns when the new one is said', () => {
  const priced = (text: string, label: string, spot = 0.3) =>
    layersOf([{}, { text, card: { kind: 'price', label } }], 'store', {
      spots: spot === undefined ? undefined : [null, spot],
    });
  expect(priced('세트가 1만 9,900원', '2인 세트 1만9,900원')).toMatchObject([
    { lines: ['1만9,900원'], from: 4, to: 8, y: 0.3, still: true },
    { kind: 'text', text: '2인 세트', from: 4, to: 8 },
  ]);
  // With the old price above it, the card would reach the title there.
  const [struck] = priced('오늘은 1.5만 원', '3만원→1.5만원')! as MotionLayer[];
  expect(struck!.lines).toHaveLength(2);
  expect(struck!.y).toBeGreaterThan(0.3);
  // At the lowest place, it would reach the captions.
  const [low] = priced('오늘은 1.5만 원', '3만원→1.5만원', 0.7)! as MotionLayer[];
  const box = motionBoxOf(drawPlainly(low!, { x: 1080, y: 1920 }).events, { x: 1080, y: 1920 })!;
  expect(box.y + box.h).toBeLessThan(0.675);
  expect(priced('지금은 1.5만 원', '1.5만원', 0.9)).toMatchObject([{ y: 0.4 }]);
  // The new price comes when it is said.
  const [old, sale] = priced('정가 3만 원인데, 지금은 1.5만 원', '3만 원 → 1.5만 원')!;
  expect([old, sale]).toMatchObject([
    { lines: ['3만 원'], from: 4 },
    { lines: ['1.5만 원', '3만 원'], from: old!.to, to: 8 },
  ]);
});

const placesIn = (
  kind: string,
  lines: readonly (readonly [text: string, label: string])[],
  template: string,
) =>
  layersOf(
    lines.map(([text, label]) => ({ text, card: { kind, label } })),
    template,
  )?.map((layer) => (layer.kind === 'text' ? `${layer.from} ${layer.text}` : layer.kind));

test('each place of a ranking and each step stands with its own line, under the number that is said', () => {
  const countdown = [
    ['3위는 멀티탭이에요', '멀티탭'],
    ['다음은 밥솥이에요', '2위 밥솥'],
    ['대망의 1위!', '커튼'],
  ] as const;
  expect(placesIn('rank', countdown, 'top5')).toEqual(['0 3위 멀티탭', '4 2위 밥솥', '8 1위 커튼']);
  const silent = [countdown[0], ['작년 1위였어요', '밥솥'], ['마지막이에요', '커튼']] as const;
  expect(placesIn('rank', silent, 'top5')).toEqual(['0 3위 멀티탭', '4 2위 밥솥', '8 1위 커튼']);
  expect(placesIn('rank', [['하나', '하나']], 'top5')).toBeUndefined();
  for (const labels of [
    ['3등 멀티탭', '2등: 밥솥', '1등은 커튼'],
    ['세 번째, 멀티탭', '두 번째, 밥솥', '첫 번째, 커튼'],
    ['③ 멀티탭', '2위 - 밥솥', 'TOP 1 커튼'],
    ['3 멀티탭', '2 밥솥', '1 커튼'],
  ])
    expect(
      placesIn(
        'rank',
        labels.map((label) => ['다음은요', label] as const),
        'top5',
      ),
    ).toEqual(['0 3위 멀티탭', '4 2위 밥솥', '8 1위 커튼']);
  const method = ['1단계: 씻기', 'STEP 2 2번 헹구기', '10분 말리기'].map(
    (label) => ['이렇게요', label] as const,
  );
  expect(placesIn('step', method, 'cooking')).toEqual(['0 1. 씻기', '4 2. 2번 헹구기', '8 3. 10분 말리기']);
  const amounts = ['1 큰술 간장 넣기', '2 큰술 설탕 넣기'].map((label) => ['이렇게요', label] as const);
  expect(placesIn('step', amounts, 'cooking')).toEqual(['0 1. 1 큰술 간장 넣기', '4 2. 2 큰술 설탕 넣기']);
  // A rewritten line leaves its card empty. The others keep their numbers.
  const gap = ['1 씻기', '', '3 말리기'].map((label) => ['이렇게요', label] as const);
  expect(placesIn('step', gap, 'cooking')).toEqual(['0 1. 씻기', '8 3. 말리기']);
  expect(placesIn('step', gap.slice(0, 2), 'cooking')).toEqual(['0 1. 씻기']);
  const steps = [...'가나다라마바사'].map((name) => [name, name] as const);
  expect(placesIn('step', steps, 'cooking')).toEqual(
    steps.map(([name], at) => `${at * 4} ${at + 1}. ${name}`),
  );
});

test('a step without a picture is a drawn card between title and captions', () => {
  const names = ['씻기', '미지근한 물에 베이킹소다를 풀어 30분 동안 담그기'];
  const cards = names.map((label) => ({ text: label, card: { kind: 'step', label } }));
  for (const { id } of SCRATCH_TEMPLATES.filter(({ motion }) => motion === 'step')) {
    const layers = layersOf(cards, id, { kinds: ['card', 'card'] }) as MotionLayer[];
    expect(layers.map(({ lines }) => lines)).toEqual(names.map((name, at) => [`${at + 1}`, name]));
    for (const layer of layers) {
      const frame = { x: 1080, y: 1920 };
      const { y, h } = motionBoxOf(drawPlainly(layer, frame).events, frame)!;
      expect([y >= 0.23, y + h <= CAPTIONS_FROM + 0.005], id).toEqual([true, true]);
    }
  }
});

test.each([
  ['card', ['2', '대파 3분 볶기']],
  ['image', '2. 대파 3분 볶기'],
] as const)('on a scene with the material %s, a step follows its corrected line', (kind, shown) => {
  const scenes = ['김치를 썰어요', '대파를 2분 볶아요'].map((text, at) => ({
    text,
    card: { kind: 'step', label: ['김치 썰기', '대파 2분 볶기'][at]! },
  }));
  const film = projectOf(planOf(scenes, 'cooking'), { kinds: [kind, kind] });
  const [clip] = film.clips;
  const cardsAfter = (scene: number, text: string) => {
    const { captionId } = clip!.segments[scene]!.captions[0]!;
    const typed = edited(film, { type: 'edit-caption-text', clipId: clip!.id, captionId, text });
    const { layers = [] } = edited(typed, ...followPlaces(film, typed)).clips[0]!.design;
    return layers.map((layer) => (layer.kind === 'motion' ? layer.lines : (layer as TextLayer).text));
  };
  expect(cardsAfter(1, '대파를 3분 볶아요')[1]).toEqual(shown);
  expect(cardsAfter(1, '대파가 숨이 죽을 때까지 볶아요'), 'the old time is gone').toHaveLength(1);
  expect(cardsAfter(1, '대파를 두 분쯤 볶아요'), 'the same time in words').toHaveLength(2);
  expect(cardsAfter(0, '이제 불을 꺼 주세요')).toEqual(cardsAfter(0, '김치를 썰어요'));

  const { id: segmentId, sourceStart } = clip!.segments[1]!;
  const cut = { type: 'trim-segment', clipId: clip!.id, segmentId, sourceStart, sourceEnd: 5.5 } as const;
  expect(followPlaces(film, edited(film, cut)), 'a trimmed cut may get its words back').toEqual([]);
});

test('a price card goes when its line names another price, maybe for the same, and stays while none contradicts it', () => {
  const layersAfter = (text: string, label: string, line: string) => {
    const film = projectOf(planOf([{ text, card: { kind: 'price', label } }], 'store'));
    const captionId = film.clips[0]!.segments[0]!.captions[0]!.captionId;
    const typed = edited(film, { type: 'edit-caption-text', clipId: 'p-clip', captionId, text: line });
    return edited(typed, ...followPlaces(film, typed)).clips[0]!.design.layers!.length;
  };
  const lesson = (line: string) =>
    layersAfter('정가 4만 원, 첫 수업은 2만 5천 원이에요.', '첫 수업 4만 원 → 2만 5천 원', line);
  expect(['이제 첫 수업도 3만 원이에요.', '첫 수업에 오세요.', '첫 수업이 2만 5천 원!'].map(lesson)).toEqual([
    0, 3, 3,
  ]);
  const cake = (line: string) => layersAfter('커피 5,000원, 케이크 5,000원이에요.', '케이크 5,000원', line);
  expect(['커피 5,000원, 케이크 6,000원이에요.', '커피 대신 케이크만 5,000원이에요.'].map(cake)).toEqual([
    0, 2,
  ]);
});

test('the name above a price stays clear of it in a lower frame, and returns with the old one', () => {
  const scenes = [
    {},
    { text: '흑임자라떼는 6,300원이에요.', card: { kind: 'price', label: '흑임자라떼 6,300원' } },
  ];
  const film = projectOf(planOf(scenes, 'store'));
  const inFrame = (before: Project, aspect: '9:16' | '1:1') => {
    const now = edited(before, { type: 'set-design', clipId: 'p-clip', design: { aspect } });
    return edited(now, ...followFrame(before, now));
  };
  const apart = ({ clips }: Project, height: number) => {
    const [price, name] = clips[0]!.design.layers!;
    return Math.round((price!.y - name!.y) * height);
  };
  const square = inFrame(film, '1:1');
  expect(apart(square, 1080)).toBe(apart(film, 1920));
  expect(apart(inFrame(square, '9:16'), 1920)).toBe(apart(film, 1920));

  const [{ id: layerId }] = film.clips[0]!.design.layers! as [MotionLayer];
  const moved = edited(film, { type: 'update-layer', clipId: 'p-clip', layerId, patch: { y: 0.3 } });
  expect(apart(edited(moved, ...followFrame(film, moved)), 1920), 'the price moves').toBe(apart(film, 1920));
});

test("a place's name in a row of its own reaches neither the captions nor the title", () => {
  const names = ['콜드브루', '바질 토마토 샌드위치'];
  const cards = names.map((label) => ({ text: label, card: { kind: 'rank', label } }));
  const rowsAt = (spot: number | null) =>
    layersOf(cards, 'top5', { spots: [spot, spot] })!.map((layer) => [(layer as TextLayer).text, layer.y]);
  expect(rowsAt(null)).toEqual([
    ['1위 콜드브루', 0.59],
    ['2위\n바질 토마토 샌드위치', 0.56],
  ]);
  expect(rowsAt(0.25).map(([, y]) => y)).toEqual([0.22, 0.22]);
});

test('two states are compared by a chart or as words, clear of title, captions and faces', () => {
  const compared = (before: string, after: string, spot?: number | null) =>
    layersOf([...carded('before', before), ...carded('after', after)], 'before-after', {
      spots: spot === undefined ? undefined : [null, spot],
    });
  const told = 'with the line that tells the second, which then leaves the result to be seen';
  expect(compared('좁은 방', '넓은 방'), told).toMatchObject([{ template: 'vs', from: 4, to: 6 }]);
  expect(compared('좁은 방', '넓은 방', null), 'no place is free').toBeUndefined();
  expect(compared('2~3만 원', '1만 원대')).toMatchObject([{ template: 'vs' }]);
  const [chart] = compared('3만 원', '1만 5천 원') as [MotionLayer];
  expect(chart).toMatchObject({ template: 'before-after', lines: ['전 30,000원', '후 15,000원'] });
  const numbers = drawPlainly(chart, { x: 1080, y: 1920 }).events.flatMap(
    (line) => readEvent(line)?.text ?? [],
  );
  expect(numbers.filter((text) => /\d/.test(text)).join(), 'no price counts up').not.toMatch(
    /(?<!\d)1\d,[1-9]/,
  );
  expect(compared('3만 원', '1만 5천 원', 0.68), 'a chart has no room beside a face').toMatchObject([
    { template: 'vs', lines: ['3만 원', '1만 5천 원'] },
  ]);
  const frame = { x: 1080, y: 1920 };
  const box = motionBoxOf(drawPlainly(chart, frame).events, frame)!;
  expect(box.y).toBeGreaterThan(0.22);
  expect(box.y + box.h).toBeLessThan(0.78);
});

test('a funeral is announced on a dark ground without music and effects, not in the colours of a template', () => {
  const cues = [{ sound: 'pop' as const, at: 1, volume: 0.5 }];
  const lookAt = (text: string, template = 'beauty') => {
    const plan = planOf([{}, {}, { text }], template);
    const { title, sfx } = projectOf(plan, { cuts: { cuts: 3, cues } }).clips[0]!.design;
    return { boxColor: title?.boxColor, sounds: sfx?.length, mood: moodOf(plan) };
  };
  const [funeral, service] = [lookAt('빈소는 한빛병원 2호실입니다'), lookAt('예배는 본당에서 드립니다')];
  expect(funeral).toMatchObject({ sounds: undefined, mood: '' });
  expect(service).toMatchObject({ sounds: 1, mood: '몽환적' });
  expect(funeral.boxColor).not.toBe(service.boxColor);
  expect(lookAt('특별세일 마지막 날, 내일 출발인데 중부고속도로가 막혀요')).toEqual(service);
  expect(lookAt('발인 날 비가 왔어요', 'story'), 'a tale').toMatchObject({ sounds: 1, mood: '감성' });
});

test('an opening card says the title and nothing else, and is left out where it repeats the hook or answers it', () => {
  const cards = (title: string, hook: string) =>
    projectOf({ ...planOf(3, 'news'), title, hook }).clips[0]!.design.layers;
  expect(cards('분리배출이 달라집니다', '다음 달부터 분리배출이 달라집니다')).toBeUndefined();
  expect(cards('부고', '삼가 고인의 명복을 빕니다'), 'no headline').toBeUndefined();
  const tale = planOf([{}, {}, { text: '까만 우산을 쥐여 주셨어요' }], 'story');
  const told = { ...tale, title: '버스 기사님의 우산', hook: '기사님이 건넨 것' };
  expect(projectOf(told).clips[0]!.design.layers, 'the answer').toBeUndefined();
  const taxes = { title: '연말정산, 이거 놓치지 마세요', hook: '연말정산, 세 가지만 보세요' };
  const asked = { ...planOf([{ text: '연말정산 하셨나요?' }, {}, {}], 'news'), ...taxes };
  expect(projectOf(asked).clips[0]!.design.layers, 'the third text with one word').toBeUndefined();
  const [card, ...more] = cards('지갑을 찾아 준 할머니', '첫 출근 날, 지갑을 잃어버렸어요') as [MotionLayer];
  expect([card.template, card.kicker, more.length]).toEqual(['intro-news', '', 0]);
  const shown = drawPlainly(card, { x: 1080, y: 1920 }).events.flatMap((line) => readEvent(line)?.text || []);
  expect(shown).toEqual(['NEWS', '지갑을 찾아 준 할머니']);
});

test('review notes point at the scenes that went wrong', () => {
  const plan = planOf([{}, { text: '가'.repeat(50) }, {}, { text: '좋습니다' }]);
  const fact = { want: 'image', got: 'image', file: 'a.png', videoSeconds: null } as const;
  const facts = [
    { ...fact, got: 'video', file: 'v.mp4', videoSeconds: 2 },
    { ...fact, got: 'card' },
    fact,
    fact,
  ] as const;
  expect(reviewNotes(plan, 'ko', reelOf(4), facts)).toEqual([
    { scene: 0, kinds: ['length'], at: 0.15 },
    { scene: 1, kinds: ['card', 'caption'], at: 4.15 },
    { scene: 3, kinds: ['repeat', 'tone'], at: 12.15 },
  ]);
  expect(reviewNotes({ ...plan, template: 'news' }, 'ko', reelOf(4), facts.slice(1))).toMatchObject([
    { kinds: ['caption'] },
  ]);
});

test('an invitation to a wedding looks like a story, and a notice about marriages like news', () => {
  const lookAs = (title: string) => lookOf({ ...planOf([{}], 'news'), title });
  expect(['준호와 서연의 결혼식', '결혼 지원금 안내'].map(lookAs)).toEqual(['story', 'news']);
});

test('a film knows that its voice says an old price, until that is corrected back, dubbed or muted', () => {
  const plan = planOf([{ text: '커피는 3,000원이에요.' }, { text: '밤 10시에 닫아요.' }], 'product');
  const film = projectOf(plan);
  const clipId = film.clips[0]!.id;
  const { captionId } = film.clips[0]!.segments[0]!.captions[0]!;
  const rewrite = (text: string): EditCommand => ({ type: 'edit-caption-text', clipId, captionId, text });
  const design = (change: Design): EditCommand => ({ type: 'set-design', clipId, design: change });
  const isOld = (...commands: EditCommand[]) => {
    const now = edited(film, ...commands);
    return isVoiceOld(now, now.clips[0]!, [{ spoken: plan.scenes[0]!.text }, {}]);
  };
  const corrected = rewrite('커피는 3,500원이에요.');
  const recording = { path: '/dub.wav', lang: 'en', lines: [] };
  const narration = { path: '/dub.wav', from: 0 as never, volume: 1, recording };
  expect([isOld(), isOld(corrected), isOld(corrected, rewrite('한국 커피는 3천 원!'))]).toEqual([
    false,
    true,
    false,
  ]);
  expect(isOld(corrected, design({ sourceVolume: 0 }))).toBe(false);
  expect(isOld(corrected, design({ narration }))).toBe(false);
});

test('another version begins with the lines as they were corrected in the film', () => {
  const lines = [
    '정가 3만 원, 지금 27,900원이에요.',
    '색은 세 가지예요.',
    '매장은 밤 11시에 닫아요.',
    '가방에 쏙 들어가요.',
  ];
  const plan = planOf(
    lines.map((text, at) => ({ text, ...(at === 0 && { card: { kind: 'price', label: '27,900원' } }) })),
    'product',
  );
  const run = { plan } as ScratchRunRequest;
  const film = projectOf(plan);
  expect(withFilmLines(run, film)).toBe(run);
  const [clip] = film.clips;
  const rewrite = (scene: number, text: string): EditCommand => ({
    type: 'edit-caption-text',
    clipId: clip!.id,
    captionId: clip!.segments[scene]!.captions[0]!.captionId,
    text,
  });
  const corrected = edited(
    film,
    rewrite(0, '정가 3만 원, 지금 2만 4,900원이에요.'),
    rewrite(1, '색은'),
    rewrite(2, '매장은 밤 10시 30분에 닫아요.'),
    rewrite(3, '선물 상자에 담아 드려요.'),
  );
  expect(withFilmLines(run, corrected).plan.scenes).toMatchObject([
    { text: '정가 3만 원, 지금 2만 4,900원이에요.', card: { label: '2만 4,900원' } },
    { text: lines[1] },
    { text: '매장은 밤 10시 30분에 닫아요.' },
    { text: '선물 상자에 담아 드려요.' },
  ]);
  const short = { plan: planOf([{ text: '안녕하세요!' }]) } as ScratchRunRequest;
  expect(withFilmLines(short, { ...film, clips: [] })).toBe(short);
  const [scene, last] = [0, 2].map((at) => film.source!.scratch!.scenes[at]!);
  expect([scene!, last!].map((each) => sceneLine(corrected.clips[0]!, each))).toEqual([
    '정가 3만 원, 지금 2만 4,900원이에요.',
    '매장은 밤 10시 30분에 닫아요.',
  ]);
});

test('a scene whose neighbour was deleted doesn’t begin with its picture, and elements and sounds stay on their scenes', () => {
  const early = { sound: 'trans-swoosh', at: reelOf(2).scenes[1]!.start - 0.12, volume: 0.3 } as const;
  const made = projectOf(planOf(['하나예요.', '둘이에요.', '셋이에요.'].map((text) => ({ text }))), {
    cuts: { cuts: 3, cues: [early] },
  });
  const scratch = { ...made.source!.scratch!, cuts: true as const };
  const [clip] = made.clips;
  const [first, second, third] = clip!.segments;
  const at = third!.sourceStart - first!.sourceStart;
  const layer = { id: 'word', kind: 'text', text: '셋', from: at + 1, to: at + 2, x: 0, y: 0 } as const;
  const film = edited(
    { ...made, source: { ...made.source!, scratch } },
    { type: 'add-layer', clipId: clip!.id, layer },
  );
  const after = (project: Project, ...commands: EditCommand[]) =>
    [followCuts, leaveOutSlides].reduce(
      (now, rule) => edited(now, ...rule(project, now)),
      edited(project, ...commands),
    );
  const without = (segmentId: string) =>
    after(film, { type: 'remove-segment', clipId: clip!.id, segmentId }).clips[0]!;
  const begun = without(first!.id);
  expect(begun.segments[0]!.sourceStart).toBeCloseTo(second!.sourceStart + 0.2);
  expect(begun.segments[1]!.sourceStart).toBe(third!.sourceStart);
  expect([clip!, begun].map(({ design }) => design.sfx![0]!.at)).toEqual([
    second!.sourceStart,
    begun.segments[0]!.sourceStart,
  ]);
  // With the pause before it, a scene has also lost the beginning of its slide.
  const [from, to] = [first!.sourceEnd - 0.5, second!.sourceStart + 0.067];
  const pause = [
    { segmentId: first!.id, fromSourceSeconds: from, toSourceSeconds: first!.sourceEnd },
    { segmentId: second!.id, fromSourceSeconds: second!.sourceStart, toSourceSeconds: to },
  ].map((range) => ({ type: 'delete-word-range', clipId: clip!.id, newSegmentId: 'new', ...range }) as const);
  const short = after(film, ...pause);
  expect(short.clips[0]).toMatchObject({
    segments: [first!.sourceStart, to, third!.sourceStart].map((sourceStart) => ({ sourceStart })),
    design: { sfx: [{ at: to }] },
  });
  const { segments, design } = after(short, {
    type: 'remove-segment',
    clipId: clip!.id,
    segmentId: first!.id,
  }).clips[0]!;
  expect([segments[0]!.sourceStart, design.sfx![0]!.at]).toEqual([
    begun.segments[0]!.sourceStart,
    begun.segments[0]!.sourceStart,
  ]);
  const shown = begun.design.layers!.find(({ id }) => id === 'word');
  const length = begun.segments[0]!.sourceEnd - begun.segments[0]!.sourceStart;
  expect(shown!.from).toBeCloseTo(length + 1);
  expect(without(third!.id).segments).toEqual([first, second]);
});
