import { expect, test } from 'vitest';
import { CAPTIONS_FROM } from '#shared/scratch/bake.ts';
import type { SceneRole } from '#shared/scratch/plan.ts';
import type { ReelShot } from '#shared/scratch/shots.ts';
import { reelPlan } from '../reel-plan.ts';
import type { PictureFacts } from '../reel-scene.ts';
import { cardsOnPictures, endPictureScene } from './card-pictures.ts';
import type { CutScene } from './cutter.ts';
import { shotLengths } from './lengths.ts';
import { planShots } from './plan-shots.ts';
import { viewsOf } from './views.ts';

type Given = CutScene & { seconds: number };

const scene = (
  kind: CutScene['kind'],
  path: string | undefined,
  seconds: number,
  own: Partial<CutScene> = {},
) => ({ kind, path, seconds, voice: null, role: 'benefit', ...own }) satisfies Given;
const image = (path: string, seconds = 2, own?: Partial<CutScene>) => scene('image', path, seconds, own);
const card = (seconds = 2, own?: Partial<CutScene>) => scene('card', undefined, seconds, own);
const SPARE: PictureFacts[] = [{ path: 'spare', photoKind: 'lifestyle' }];

const planOf = (scenes: Given[], spares?: PictureFacts[]) =>
  planShots({
    scenes,
    spares,
    plan: reelPlan(scenes.map(({ seconds }) => ({ voiceSeconds: seconds - 0.3 }))),
  });
const told = (shots: ReelShot[] = []) =>
  shots
    .map((shot) => `${shot.kind === 'card' ? 'card' : `${shot.path} ${shot.view}`} ${shot.frames}`)
    .join(', ');

test.each<[number, SceneRole, number[], number[]]>([
  [2.3, 'hook', [], [2.3]],
  [2.5, 'hook', [], [1.25, 1.25]],
  [3, 'hook', [1.2], [1.2, 1.8]],
  [3, 'hook', [1.6], [1.4, 1.6]],
  [4, 'benefit', [2.3], [2.3, 1.7]],
  [5, 'benefit', [], [1.667, 1.666, 1.667]],
  [5, 'offer', [], [2.5, 2.5]],
  [12, 'benefit', [], [3, 3, 3, 3]],
])('%d s of a %s with pauses at %j', (seconds, role, pauses, lengths) => {
  expect(shotLengths(seconds, role, { first: true, pauses })).toEqual(lengths);
});

test('a picture has the close views that its kind and its size allow', () => {
  const namesOf = (facts: Partial<PictureFacts>) =>
    viewsOf({ path: '', ...facts }).views.map(({ name }) => name);
  const boxes = [{ x: 0.3, y: 0.3, w: 0.3, h: 0.1 }];
  expect(namesOf({ src: { w: 540, h: 960 } })).toEqual(['full']);
  expect(namesOf({ photoKind: 'lifestyle', textBoxes: boxes })).toEqual(['full', 'hands', 'upper']);
  expect(namesOf({ photoKind: 'product', textBoxes: boxes })).toEqual(['full', 'text', 'top', 'body']);
  expect(namesOf({ faces: boxes })).toEqual(['full', 'face']);
  const wide = { photoKind: 'lifestyle', src: { w: 1600, h: 1200 } } as const;
  expect(namesOf(wide)).toEqual(['whole', 'full', 'hands', 'upper']);
  const upright = { path: '', photoKind: 'lifestyle', src: { w: 1200, h: 1600 } } as const;
  const fits = ([undefined, true] as const).map(
    (priced) => viewsOf({ ...upright, priced }).views[0].place.fit,
  );
  expect(fits, 'a price has room beside the product').toEqual(['contain', 'price']);
  const family = [0.05, 0.35, 0.65].map((x) => ({ x, y: 0.4, w: 0.15, h: 0.2 }));
  const sign = { x: 0.2, y: 0.2, w: 0.6, h: 0.1 };
  expect(namesOf({ ...wide, faces: family })).toEqual(['whole']);
  expect(namesOf({ ...wide, textBoxes: [sign] })).toEqual(['whole']);
  const screen = { photoKind: 'screen', src: { w: 1080, h: 2340 } } as const;
  expect(namesOf(screen)).toEqual(['screen-full']);
  const rows = [0, 0.5].map((y) => ({ x: 0, y, w: 1, h: 0.5 }));
  expect(namesOf({ ...screen, rows })).toEqual(['screen-full', 'screen-rows', 'screen-rows']);
  const { area } = viewsOf({ path: '', ...screen }).views[0].place;
  expect(area.y + area.h, 'no caption covers a screen').toBeLessThanOrEqual(CAPTIONS_FROM);
});

const between = (middle: Given) => [card(), middle, card()];
const mention = (at: number) => ({ mention: { scene: 1, at }, voiceSeconds: 4 });
/** Two videos made from photo a use up its allowed showings, so its own scene shows the spare photo. */
const lending = [0, 1].map((k) => scene('video', `v${k}`, 4, { origin: 'a' }));

test.each<[string, Given[], PictureFacts[], number, string]>([
  ['a place is cut twice', between(image('a', 6)), [], 1, 'a full 90, a hands 90'],
  ['a long scene takes a spare', between(image('a', 6.2)), SPARE, 1, 'a full 62, spare spare 62, a hands 62'],
  [
    'a priced one does not',
    between(image('a', 6.2, { priced: true })),
    SPARE,
    1,
    'a full 62, a hands 62, a full 62',
  ],
  [
    'a picture shown again begins close',
    between(image('a', 4, { again: true })),
    [],
    1,
    'a hands 60, a full 60',
  ],
  ['a short product stays', [scene('photo', 'p', 2.8, { photoKind: 'product' })], [], 0, 'p full 84'],
  [
    'a long one is cut',
    [scene('photo', 'p', 5, { photoKind: 'product' })],
    [],
    0,
    'p full 50, p top 50, p full 50',
  ],
  ['a cut meets a pause', between(image('a', 4, { pauses: [2.15] })), [], 1, 'a full 69, a hands 51'],
  ['a pair is split', between(image('a', 4, { pairPath: 'b' })), [], 1, 'a full 60, a pair 60'],
  ['a long card borrows a picture', [image('a'), card(4)], [], 1, 'a full 54, card 66'],
  [
    'but none that two scenes show',
    [image('a', 2, { origin: 'x' }), lending[0]!, image('b', 2, { origin: 'x' }), card(4)],
    [],
    3,
    'card 120',
  ],
  ['a third showing takes a spare', [image('a'), image('a'), image('a')], SPARE, 2, 'spare full 60'],
  ['or an earlier picture', [image('b'), image('a'), image('a'), image('a')], [], 3, 'b hands 60'],
  ['unless it has a price', [image('a'), image('a'), image('a', 2, { priced: true })], SPARE, 2, 'a full 60'],
  [
    'a video gives way to an unused picture',
    [card(), ...lending, image('a', 2, { origin: 'a' })],
    SPARE,
    1,
    'v0 video 72, a full 48',
  ],
  [
    'and lends its end',
    [image('b', 4), ...lending, image('a', 2, { origin: 'a' })],
    SPARE,
    0,
    'b full 51, v0 video-rest 69',
  ],
  [
    'the place leads',
    [image('a', 4, { role: 'hook', lead: { scenes: [1] } }), image('b')],
    [],
    0,
    'b lead 42, a full 39, a hands 39',
  ],
  ['but not in a short scene', [image('a', 2.3, { lead: { scenes: [1] } }), image('b')], [], 0, 'a full 69'],
  [
    'a named menu comes on its word',
    [image('a', 4.3, mention(0.5)), image('b')],
    [],
    0,
    'a full 65, b mention 64',
  ],
  ['but not at the very end', [image('a', 4.3, mention(0.9)), image('b')], [], 0, 'a full 65, a hands 64'],
  [
    'a long end shows photos that no line uses',
    [image('a'), image('b'), image('c', 7, { role: 'cta' })],
    SPARE,
    2,
    'spare end-fill 66, spare end-fill 66, c end-hold 78',
  ],
])('%s', (_, scenes, spares, index, shots) => {
  expect(told(planOf(scenes, spares).cuts[index])).toBe(shots);
});

test('a video is shown as by two cameras, slowed when short, and shown again before it would stand still', () => {
  const clipsOf = (video: Given) =>
    planOf([video]).cuts[0]!.map((shot) => shot.kind === 'video' && shot.clip);
  expect(clipsOf(scene('own-video', 'v', 4, { focus: 0.2 }))).toEqual([
    { start: 0, length: 2, focus: 0.2 },
    { start: 2, length: 2, focus: 0.2, zoom: 1.35 },
  ]);
  expect(clipsOf(scene('own-video', 'v', 4, { carded: true }))).toEqual([{ start: 0, length: 4 }]);
  expect(clipsOf(scene('video', 'v', 6, { clipLength: 5 }))[1]).toEqual({
    start: 2.5,
    length: 2.5,
    zoom: 1.35,
    speed: 0.833,
  });
  expect(clipsOf(scene('video', 'v', 8, { clipLength: 5 }))[1]).toMatchObject({ start: 2, speed: 0.75 });
  expect(clipsOf(scene('own-video', 'v', 7, { clipLength: 2.5 }))[1]).toMatchObject({ start: 0 });
});

test('screens breathe in turn, a close product shows no padding, and three role changes get a whip', () => {
  const screen = (path: string, role: SceneRole) => scene('photo', path, 2, { photoKind: 'screen', role });
  const product = scene('photo', 'p', 4, { photoKind: 'product', src: { w: 2000, h: 2000 }, role: 'use' });
  const { cuts } = planOf([
    screen('a', 'hook'),
    product,
    screen('b', 'benefit'),
    screen('c', 'proof'),
    card(2, { role: 'offer' }),
    card(2, { role: 'cta' }),
  ]);
  const moves = cuts.flat().map((shot) => (shot.kind === 'picture' ? shot.motion : undefined));
  expect([0, 3, 4].map((k) => moves[k]?.id)).toEqual(['in', 'out', 'in']);
  expect(moves[2]).toMatchObject({
    z: [expect.toSatisfy((z) => z > 16 / 9), expect.toSatisfy((z) => z > 16 / 9)],
  });
  expect(cuts.flatMap(([first], index) => (first?.whip ? [index] : []))).toEqual([1, 3, 5]);
});

test('a priced card moves onto its menu, else like one without own words onto the nearest picture that is not used up', () => {
  const priced = (menuFrom?: number) => card(2, { priced: true, word: '가격', menuFrom });
  const pathsOf = (...scenes: Given[]) =>
    cardsOnPictures(scenes)
      .map(({ path }) => path ?? '-')
      .join('');
  expect(pathsOf(image('a'), image('a'), priced(), image('b'), priced())).toBe('aabb-');
  expect(pathsOf(image('a'), image('a'), priced(), scene('video', 'v', 2))).toBe('aaav');
  expect(pathsOf(image('a'), image('b'), priced(0))).toBe('aba');
  expect(pathsOf(image('a'), card(2, { titled: true }), card(2))).toBe('aa-');
  const echo = card(2, { echoes: true });
  expect(pathsOf(image('a'), echo, echo, echo, echo, echo), 'no picture is shown all the time').toBe(
    'a-a-a-',
  );
  expect(pathsOf(image('a'), image('b'), echo, image('c'))).toBe('abac');

  const stock = scene('stock', 's', 2);
  const ending = endPictureScene([
    image('a'),
    image('b'),
    image('h', 2, { role: 'hook' }),
    stock,
    image('c'),
    priced(),
  ]);
  expect(ending).toMatchObject({ kind: 'image', path: 'b', priced: true });
  expect(ending).not.toHaveProperty('word');
  expect(endPictureScene([image('a'), priced()])).toBeNull();
});

test('a face stays where it was when a card was placed, and is shown closer without one', () => {
  const faces = [{ x: 0.4, y: 0.3, w: 0.2, h: 0.15 }];
  const viewsWith = (own: Partial<CutScene>) =>
    planOf([image('a', 5, { faces, ...own })]).cuts[0]!.map(({ view }) => view);
  expect(viewsWith({})).toContain('face');
  const textBoxes = [{ x: 0.6, y: 0.8, w: 0.3, h: 0.1 }];
  const closer = planOf([image('a', 5, { faces, textBoxes })]).cuts[0]!.find(({ view }) => view === 'face');
  expect(closer).toMatchObject({ motion: { cx: [0.5, 0.5] } });
  expect(new Set(viewsWith({ carded: true }))).toEqual(new Set(['full']));
});

test.each<[string, Partial<CutScene>]>([
  ['a logo', { priced: true, textBoxes: [{ x: 0.3, y: 0.2, w: 0.4, h: 0.1 }] }],
  ['a product', { priced: true }],
  ['a room before it was tidied', { carded: true }],
])('%s stays where it was when the card was placed', (_, own) => {
  const { cuts } = planOf([scene('photo', 'p', 5, { photoKind: 'product', role: 'offer', ...own })]);
  const still = { cx: [0.5, 0.5], cy: [0.5, 0.5] };
  expect(cuts[0]).toMatchObject(['in', 'out'].map((id) => ({ view: 'full', motion: { id, ...still } })));
});
