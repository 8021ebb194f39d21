import { expect, test } from 'vitest';
import type { CaptionEvent, CutCaption } from '#shared/render/caption-types.ts';
import type { PlanSegment, RenderPlan } from '#shared/render/render-types.ts';
import {
  buildFrameCandidate,
  chooseScene,
  filmCaptions,
  frameAtSourceSecond,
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
/** Each caption is one event, with the same time offset as in the export. */
const planOf = (segments: PlanSegment[], offset = 0) => {
  let before = 0;
  const captions = segments.flatMap(({ captions: lines, durationSeconds }) => {
    const from = before + offset;
    before += durationSeconds;
    return lines.map(({ startSeconds, endSeconds, text }) => ({
      ...{ start: from + startSeconds, end: from + endSeconds, cueText: text, captionId: 'a' },
      mergedCaptionIds: null,
    }));
  });
  const renderCandidate = { hook: '첫 마디' };
  return { segments, captions, renderCandidate } as unknown as RenderPlan & { captions: CaptionEvent[] };
};

test.each([
  ['well into the caption', [line(2, 4)], 0, 10, 2.45],
  ['half of a short caption', [line(2, 2.6)], 0, 10, 2.3],
  ['a shifted caption where it is shown', [line(2, 4)], 0.75, 10, 3.2],
  ['inside the cut', [line(0.3, 0.54)], -0.5, 10, 0.05],
  ['the first moments without a caption', [], 0, 10, 0.8],
  ['before the end of a short cut', [], 0, 0.4, 0.35],
])('a still shows %s', (_case, captions, offset, durationSeconds, second) => {
  const scene = getRepresentativeFrame(planOf([cut(captions, { durationSeconds })], offset), offset);
  expect(scene?.relativeSecond).toBeCloseTo(second, 9);
  expect(scene?.captionText).toBe(captions.length > 0 ? '말' : '첫 마디');
});

test('a moment of the source is found in the cut that plays it, on the clock of its captions', () => {
  const fast = cut([line(1, 2)], { rate: 2, durationSeconds: 5 });
  const plan = planOf([fast, cut([], { startSeconds: 30, endSeconds: 40 })]);
  expect(frameAtSourceSecond(plan, 13, { frameCaption: true })).toMatchObject({
    relativeSecond: 1.5,
    sourceSecond: 13,
    captionText: '말',
  });
  expect(frameAtSourceSecond(plan, 20, {})).toBeNull();
  expect(getRepresentativeFrame(plan, 0)?.sourceSecond).toBeCloseTo(12.9, 9);

  const at = (atSourceSecond: number, more = {}) =>
    chooseScene(plan, { atSourceSecond, frameCaption: true, ...more }, 0)?.sourceSecond;
  expect(at(35)).toBe(35);
  expect(at(35, { captionOrBack: true })).toBeCloseTo(12.9, 9);
  expect(at(25)).toBeCloseTo(12.9, 9);
  expect(chooseScene(plan, { frameSecond: 'segment-start' }, 0)?.sourceSecond).toBe(10);
});

test('a line that the film shows in pieces says in each still what is on the screen then', () => {
  const text = '많은 분들이 물어보셔서 오늘은 제대로 알려 드릴게요 정말 쉬워요';
  const candidate = { captions: [{ id: 'a', startSeconds: 0, endSeconds: 8, text }], speechGaps: [] };
  const plan = {
    ...planOf([cut([line(0, 8, { text })])]),
    ...{ renderCandidate: candidate, durationSeconds: 10, playRes: { x: 1080, y: 1920 } },
  } as unknown as RenderPlan;
  const clip = { ...plan, captions: filmCaptions(plan, {}, {}) };
  const stills = [11, 17].map(
    (second) => chooseScene(clip, { atSourceSecond: second, frameCaption: true }, 0)!,
  );
  const said = stills.map(({ captionText }) => captionText.replace('\n', ' '));
  expect(text.startsWith(said[0]!) && text.endsWith(said[1]!)).toBe(true);
  expect(said[0]).not.toBe(said[1]);
  expect(buildFrameCandidate(plan, stills[1]!, 2, {}).captions).toMatchObject([
    { id: 'a', cues: [stills[1]!.captionText] },
  ]);
});

test('a card that the clip does not have is a moment of the clip', () => {
  const plan = { titlePayload: null, endingPayload: {} } as RenderPlan;
  expect(frameKindOf(plan, { frameKind: 'cover' })).toBe('body');
  expect(frameKindOf(plan, { frameKind: 'ending' })).toBe('ending');
  expect(frameKindOf(plan, { frameKind: 'ending', withoutText: true })).toBe('body');
});
