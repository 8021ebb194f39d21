import { expect, test } from 'vitest';
import { FIT_SECONDS, type FitSeconds } from '#shared/scratch/plan.ts';
import { EMPTY_INPUT, type ScratchInput } from '../asking/input.ts';
import { planRequest } from '../asking/plan-request.ts';
import { fallbackPick, planWithPicks } from '../plan/picks.ts';
import { setProductScene, setSceneLine } from '../plan/plan-edits.ts';
import type { PagePlan, ScratchPlanned } from '../plan/planned.ts';
import { photo, planOf, video } from '../testing.ts';
import { feelChoices, feelRunRequest } from './feels.ts';
import {
  productScenePrompt,
  promptSubject,
  promptWithNote,
  scenePicturePrompt,
  scenePrompts,
} from './prompts.ts';
import { picturesToDraw, prepareRun } from './run-request.ts';

const ALL_ON = { photosOn: true, clipsOn: true, imageOn: true, stockOn: true, videoOn: true, i2vOn: true };
const SETTINGS = { flow: 'flow', stockOn: true, videoModel: 'text-1', i2vModel: 'still-1' };

function runOf(
  plan: PagePlan,
  given: Partial<ScratchInput> = {},
  seconds: FitSeconds = 30,
  edit = (planned: ScratchPlanned) => planned,
) {
  const input = { ...EMPTY_INPUT, ...given };
  const request = planRequest(plan.template, seconds, input);
  return prepareRun(
    edit(planWithPicks(plan, request, ALL_ON, 'no id', input.photos)!),
    request,
    input,
    SETTINGS,
  );
}

test('each scene is drawn, two pictures are left to draw again, and the length decides how much moves', () => {
  const wishes = Array.from({ length: 12 }, (_, at) => ({
    video: 'it moves',
    role: at === 1 ? ('problem' as const) : ('use' as const),
  }));
  const photos = [photo('cup', { product: true, kind: 'product' })];
  for (const [plan, input] of [
    [planOf(wishes), {}],
    [planOf(wishes, 'product'), { photos }],
  ] as const) {
    const runs = FIT_SECONDS.map((seconds) => runOf(plan, input, seconds));
    expect(runs.map(picturesToDraw)).toEqual([10, 10, 10]);
    expect(
      runs.map(({ picks }) => picks.filter((pick) => pick === 'video' || pick === 'i2v').length),
    ).toEqual([1, 2, 2]);
  }
  expect(
    picturesToDraw(
      runOf(planOf(12, 'product'), { photos }, 45, (planned) => setProductScene(planned, 11, true)),
    ),
  ).toBe(10);
  const tale = runOf(planOf(8, 'cartoon'));
  expect(tale).toMatchObject({ look: 'cartoon', picks: Array(8).fill('image') });
  expect(picturesToDraw(tale)).toBe(8);
});

test('a product’s run: the trouble is drawn without it, a displaced photo finds another scene, and the price has the item', () => {
  const plan = planOf(
    [
      { role: 'hook', photo: 0, video: 'steam rises' },
      { role: 'problem' },
      { role: 'benefit', photo: 1 },
      { role: 'cta' },
      { role: 'offer', card: { kind: 'price', label: '9,900원' } },
    ],
    'product',
  );
  const photos = [
    photo('cup', { product: true, kind: 'product' }),
    photo('desk', { kind: 'lifestyle' }),
    photo('sale', { kind: 'banner' }),
  ];
  const run = runOf(plan, { photos });
  expect(run).toMatchObject({
    picks: ['i2v', 'image', 'image', 'photo', 'photo'],
    i2v: { model: 'still-1' },
    productRefs: ['/photos/cup.jpg'],
    fit: 30,
  });
  expect(run.scenes).toMatchObject([
    { productScene: true, photo: null },
    { people: true, imageFrom: 1 },
    { place: true, photo: '/photos/desk.jpg', prompt: expect.stringContaining('The feature: "장면 2"') },
    { photo: '/photos/cup.jpg', photoKind: 'product' },
    { photo: '/photos/cup.jpg' },
  ]);
  expect(Object.keys(run).filter((key) => ['video', 'planId', 'spares', 'voiceId'].includes(key))).toEqual(
    [],
  );
});

test('own clips are shown once each, stock comes before drawing, and what is left over is spare', () => {
  const named = { clip: { video: 0, clip: 1 } };
  const run = runOf(planOf([{}, named, named, { stock: 'sea' }], 'travel'), { videos: [video('trip', 2)] });
  expect(run.picks).toEqual(['own-video', 'own-video', 'image', 'stock']);
  expect(run.scenes.map(({ clip }) => clip?.start)).toEqual([0, 5, undefined, undefined]);

  const photos = [
    ...[...'abcd'].map((name) => photo(name)),
    photo('sign'),
    photo('app', { kind: 'screen' }),
    photo('box', { kind: 'product' }),
  ];
  const tagged = { ...planOf(3, 'travel'), photoTags: ['', '', '', '', 'sign'] };
  expect(runOf(tagged, { photos }).spares).toEqual([{ photo: '/photos/d.jpg', kind: 'lifestyle' }]);
  const [scene, context] = [planOf([{ stock: 'sea' }]).scenes[0]!, { ...ALL_ON, look: 'photo' } as const];
  expect([fallbackPick('stock', scene, context), fallbackPick('i2v', scene, context, ['image'])]).toEqual([
    'card',
    'stock',
  ]);
});

test('a heard voice counts only while its line stands', () => {
  const heard = (text: string) =>
    runOf(planOf(3), {}, 30, (planned) => ({
      ...planned,
      voices: [{ scene: 1, file: 'v.mp3', requestId: '', text, voiceId: '' }],
    }));
  expect([heard('장면 1').scenes[1]!.voicePreview?.file, heard('장면 1').voiceOne]).toEqual([
    'v.mp3',
    undefined,
  ]);
  expect([heard('옛 대사').scenes[1]!.voicePreview, heard('옛 대사').voiceOne]).toEqual([undefined, true]);
});

test('titles follow a line that was corrected in the script, letter by letter', () => {
  const [before, after] = [
    '소금빵을 1월 8일 하루만 2,500원에 드려요',
    '소금빵을 1월 15일 하루만 2,300원에 드려요',
  ];
  const named = { ...planOf([{ text: before }, {}, {}]), title: '1월 8일 소금빵', hook: '소금빵이 2,500원?' };
  const { plan } = runOf(named, {}, 30, (planned) =>
    [before.slice(0, 7), after].reduce((now, line) => setSceneLine(now, 0, line), planned),
  );
  expect([plan.title, plan.hook]).toEqual(['1월 15일 소금빵', '소금빵이 2,300원?']);
});

test('no prompt passes the limit or loses its style, and no screen is drawn', () => {
  const scene = {
    text: '가'.repeat(120),
    image: 'word '.repeat(120),
    action: 'act '.repeat(40),
    video: 'move '.repeat(120),
  };
  const kinds = [{}, { screen: true }, { wide: true, phone: true }].map((switches) =>
    scenePrompts(scene, 'cartoon', switches),
  );
  const prompts = [
    ...kinds.flatMap(({ imagePrompt, videoPrompt }) => [imagePrompt, videoPrompt]),
    scenePrompts({ ...scene, role: 'problem' }, 'clay', { screen: true }).imagePrompt,
    scenePicturePrompt(scene, 'cartoon', true, true),
    productScenePrompt(scene, 'proof', 'photo', { phone: true }).imagePrompt,
  ];
  expect(
    prompts.filter(
      (prompt) => prompt.length > 500 || !/text/.test(prompt) || /\b(wor|mov|ac)\b/.test(prompt),
    ),
  ).toEqual([]);
  expect(promptWithNote(prompts[0]!, ' 더 밝게. ', true)).toMatch(/^더 밝게\. .{200,264}$/);
  expect(
    promptSubject(
      'a woman smiles at her desk, app screen showing a chart; a man checks notifications on Ledgerly',
      '',
    ),
  ).toBe('a woman smiles at her desk, a man checks');
  expect(promptSubject('앱 화면의 버튼', '앱으로 영수증을 찍어요')).toMatch(
    /^a person.*is about: "영수증을 찍어요"$/,
  );
});

test('another feel reuses what was made, and draws nothing', () => {
  const made = runOf(planOf([{ photo: 0 }, {}, {}, {}], 'product'), {
    photos: [photo('cup', { product: true })],
  });
  const scenes = [3, 0, 1, 9, 2].map((from) => ({ from, text: `${from}번 장면입니다` }));
  const raw = [
    { id: 'calm', top: '차분히', scenes },
    { id: 'calm', top: '둘째', scenes },
    { id: 'punchy', top: '짧게', scenes: scenes.slice(2) },
  ];
  expect(feelChoices('punchy', raw, made).map(({ key }) => key)).toEqual(['calm', 'base']);
  const [choice, ...others] = feelChoices('base', raw, made);
  expect([choice, others]).toMatchObject([{ top: '차분히', said: '3번 장면이에요', seconds: 12 }, []]);

  const run = feelRunRequest(
    made,
    choice!,
    {
      0: { kind: 'photo', photo: '/flow/own/cup.jpg' },
      1: { kind: 'video', file: 'seed-1.mp4' },
      2: null,
      3: { kind: 'image', file: 'seed-3.png' },
    },
    'next',
  );
  expect(run).toMatchObject({
    flow: 'next',
    plan: { hook: '차분히' },
    picks: ['image', 'photo', 'video', 'card'],
  });
  expect(run.scenes.map(({ preview, photo: path }) => preview ?? path)).toEqual([
    'seed-3.png',
    '/flow/own/cup.jpg',
    'seed-1.mp4',
    null,
  ]);
  // The user has put a drawn picture in place of his photo.
  const drawn = { ...choice!, scenes: [choice!.scenes[1]!] };
  expect(feelRunRequest(made, drawn, { 0: { kind: 'image', file: 'seed-0.png' } }, 'next')).toMatchObject({
    picks: ['image'],
    scenes: [{ preview: 'seed-0.png' }],
  });
  expect([run.check, run.productRefs]).toEqual([undefined, undefined]);
});

test.each([
  ['the father of a proof', 'unboxing', 'proof', ['lifestyle'], 0, 'image', null],
  ['the father, with a video of the chair', 'unboxing', 'proof', ['lifestyle'], 1, 'own-video', null],
  ['the product in use', 'unboxing', 'use', ['lifestyle'], 0, 'photo', '/photos/0.jpg'],
  ['the door of a shop', 'store', 'use', ['lifestyle'], 0, 'image', null],
  [
    'the door, and a photo without a line',
    'store',
    'use',
    ['lifestyle', 'lifestyle'],
    0,
    'photo',
    '/photos/1.jpg',
  ],
  ['an app’s screen', 'app', 'use', ['screen'], 0, 'photo', '/photos/0.jpg'],
] as const)('given %s, a price stands on what is sold', (_, template, role, kinds, clips, pick, path) => {
  const price = { role: 'offer', card: { kind: 'price', label: '59,000원' } } as const;
  const run = runOf(planOf([{ role, photo: 0 }, price, { role: 'problem' }], template), {
    photos: kinds.map((kind, at) => photo(`${at}`, { kind })),
    videos: clips ? [video('chair', clips)] : [],
  });
  expect([run.picks[1], run.scenes[1]!.photo]).toEqual([pick, path]);
});

test('of two things for sale, the price without a photo doesn’t stand on the one with its own price', () => {
  const lines = [
    { photo: 0, text: '한라봉은 39,000원이고요' },
    { role: 'offer', text: '혼합세트는 48,000원이에요', card: { kind: 'price', label: '48,000원' } },
  ] as const;
  const photos = [photo('orange', { kind: 'product' }), photo('set', { kind: 'lifestyle' })];
  expect(runOf(planOf([...lines, { role: 'problem' }], 'product'), { photos }).scenes[1]!.photo).toBe(
    '/photos/set.jpg',
  );
});
