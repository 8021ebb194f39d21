import { expect, test } from 'vitest';
import type { CutCaption } from '#shared/render/caption-types.ts';
import type { PlanSegment, RenderPlan } from '#shared/render/render-types.ts';
import {
  chooseScene,
  frameAtSourceSecond,
  frameCaptionAt,
  frameKindOf,
  getRepresentativeFrame,
} from './frame-scene.ts';

const line = (startSeconds: number, endSeconds: number, more: Partial<CutCaption> = {}): CutCaption => ({
  startSeconds,
  endSeconds,
  text: '말',
  ...more,
});
const cut = (captions: CutCaption[], more: Partial<PlanSegment> = {}): PlanSegment => ({
  id: 'a',
  startSeconds: 10,
  endSeconds: 20,
  durationSeconds: 10,
  text: '',
  purpose: '',
  captions,
  ...more,
});
const planOf = (...segments: PlanSegment[]) =>
  ({ segments, renderCandidate: { hook: '첫 마디' } }) as unknown as RenderPlan;

test.each([
  ['well into the caption', [line(2, 4)], 0, 10, 2.45],
  ['half of a short caption', [line(2, 2.6)], 0, 10, 2.3],
  ['a shifted caption where it is shown', [line(2, 4)], 0.73, 10, 3.2],
  ['a shift of at most a second', [line(2, 4)], 3, 10, 3.45],
  ['inside the cut', [line(0.3, 0.54)], -0.5, 10, 0.05],
  ['the first moments without a caption', [], 0, 10, 0.8],
  ['before the end of a short cut', [], 0, 0.4, 0.35],
])('a still shows %s', (_case, captions, offset, durationSeconds, second) => {
  const scene = getRepresentativeFrame(planOf(cut(captions, { durationSeconds })), offset);
  expect(scene?.relativeSecond).toBeCloseTo(second, 9);
  expect(scene?.captionText).toBe(captions.length > 0 ? '말' : '첫 마디');
});

test('a moment of the source is found in the cut that plays it, on the clock of its captions', () => {
  const fast = cut([line(1, 2)], { rate: 2, durationSeconds: 5 });
  const plan = planOf(fast, cut([], { startSeconds: 30, endSeconds: 40 }));
  expect(frameAtSourceSecond(plan, 13, { frameCaption: true }, 0)).toMatchObject({
    relativeSecond: 1.5,
    sourceSecond: 13,
    captionText: '말',
  });
  expect(frameAtSourceSecond(plan, 20, {}, 0)).toBeNull();
  expect(getRepresentativeFrame(plan, 0)?.sourceSecond).toBeCloseTo(12.9, 9);

  const at = (atSourceSecond: number, more = {}) =>
    chooseScene(plan, { atSourceSecond, frameCaption: true, ...more }, 0)?.sourceSecond;
  expect(at(35)).toBe(35);
  expect(at(35, { captionOrBack: true })).toBeCloseTo(12.9, 9);
  expect(at(25)).toBeCloseTo(12.9, 9);
  expect(chooseScene(plan, { frameSecond: 'segment-start' }, 0)?.sourceSecond).toBe(10);
});

test('a caption says what its pieces say at the moment', () => {
  const timed = [
    { text: '하나', fromSeconds: 0, toSeconds: 1 },
    { text: '둘', fromSeconds: 1.5, toSeconds: 3 },
  ];
  const said = (cues: CutCaption['cues'], second: number, offset = 0) =>
    frameCaptionAt(cut([line(2, 6, { cues })]), second, offset);
  expect([2.5, 3.2, 3.6, 5.5].map((second) => said(timed, second))).toEqual(['하나', '하나', '둘', '둘']);
  expect(said(timed, 3.6, 1)).toBe('하나');
  expect(said(['하나', { text: '둘' }], 3)).toBe('하나 둘');
  expect(said([], 3)).toBe('말');
  expect(said([], 6)).toBe('');
});

test('a card that the clip does not have is a moment of the clip', () => {
  const plan = { titlePayload: null, endingPayload: {} } as RenderPlan;
  expect(frameKindOf(plan, { frameKind: 'cover' })).toBe('body');
  expect(frameKindOf(plan, { frameKind: 'ending' })).toBe('ending');
  expect(frameKindOf(plan, { frameKind: 'ending', withoutText: true })).toBe('body');
});
