import { expect, test } from 'vitest';
import { getCaptionFontMetrics } from '#captions/caption-font-table.ts';
import type { CaptionAnimation } from '#shared/project/captions/caption-animations.ts';
import type { CaptionEvent, CaptionStyleOptions } from '#shared/render/caption-types.ts';
import { type CaptionScene, highlightLines, planCaptionOverlays, wordBoxLines } from './word-shapes.ts';

const CUE = '오늘은 정말\n중요해요';

const captionOf = (mode: CaptionAnimation): CaptionEvent => ({
  start: 1,
  end: 3,
  text: CUE,
  plainText: CUE,
  cueText: CUE,
  captionId: null,
  mergedCaptionIds: null,
  cueFromSeconds: 0,
  cueToSeconds: 2,
  cueIndex: 0,
  karaoke: {
    mode,
    cueText: CUE,
    words: [1, 1.5, 2].map((start) => ({ text: '', start, end: start + 0.5, source: 'aligned' })),
  },
});

const measure = Object.assign((text: string) => text.length * 900, { covers: () => true });
const STYLE = {
  fontSize: 80,
  outline: 8,
  borderStyle: 1,
  alignment: 2,
  marginL: 80,
  marginR: 80,
  marginV: 200,
};
const sceneWith = (scene: Partial<CaptionScene> = {}): CaptionScene => ({
  style: STYLE as CaptionStyleOptions,
  playRes: { x: 1080, y: 1920 },
  family: 'Jua',
  fonts: {
    metricsOf: getCaptionFontMetrics,
    advancesOf: (family) => (getCaptionFontMetrics(family) ? measure : null),
  },
  letterSpacing: 0,
  lineGap: 0,
  emphasisKeywords: [{ text: '정말\n중요', color: 'orange', style: 'highlight' }],
  textKeywords: [],
  emphasisTags: '',
  activeColor: '&H0000F5FF',
  wordTint: false,
  ...scene,
});

const timesOf = (lines: string[]) =>
  lines.map((line) =>
    line
      .split(',')
      .slice(1, 3)
      .map((time) => Number(time.slice(-5))),
  );

test('boxes follow the words, pile up, or unroll behind each line', () => {
  const scene = sceneWith();
  const [box, stream, line] = (['box', 'highlight-stream', 'box-line'] as const).map((mode) =>
    wordBoxLines(captionOf(mode), scene),
  ) as [string[], string[], string[]];
  expect(timesOf(box)).toEqual([
    [1, 1.5],
    [1.5, 2],
    [2, 2.5],
  ]);
  expect(timesOf(stream)).toEqual([
    [1, 3],
    [1.5, 3],
    [2, 3],
  ]);
  expect(timesOf(line)).toEqual([
    [1, 3],
    [1, 3],
  ]);
  // Only boxes that end together with their caption fade out with it.
  expect(
    [box, stream, line].map((lines) => lines.filter((text) => text.includes('\\fad(0,28)')).length),
  ).toEqual([0, 3, 2]);
});

test('nothing is drawn at places that are unknown or covered', () => {
  const userFont = sceneWith({ family: 'My Font' });
  const boxed = sceneWith({ style: { ...STYLE, borderStyle: 3 } as CaptionStyleOptions });
  expect(wordBoxLines(captionOf('box'), userFont)).toEqual([]);
  expect(wordBoxLines(captionOf('box'), boxed)).toEqual([]);
  expect(planCaptionOverlays(captionOf('pop'), userFont)).toBeNull();
  expect(planCaptionOverlays(captionOf('pop'), sceneWith({ emphasisTags: '\\fnHeavier' }))).toBeNull();
  expect(planCaptionOverlays(captionOf('pop'), boxed)).toHaveLength(3);
});

test('highlighter boxes arrive with their words, and stand still in a single frame', () => {
  const [first, second, ...more] = highlightLines(captionOf('stretch-group'), sceneWith());
  expect(first).toContain('\\fad(220,28)\\1c&H1C9FFF&');
  expect(second).toContain('Highlight');
  expect(more).toEqual([]);
  expect(highlightLines(captionOf('none'), sceneWith(), { still: true })[0]).not.toContain('\\fad');
});
