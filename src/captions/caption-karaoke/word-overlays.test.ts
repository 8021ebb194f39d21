/*
 * Checks the plan for redrawn words and the two texts made from it: the caption line that hides a
 * word, and the copy drawn above it. Both come from one plan, so their times have to agree.
 */
import { expect, test } from 'vitest';
import { getAssOverrideColor } from '#ass/ass-colour.ts';
import { escapeAssText } from '#ass/ass-text.ts';
import type { WordTiming } from '#shared/render/caption-types.ts';
import { getCaptionFontMetrics } from '../caption-font-table.ts';
import {
  formatOverlayBaseAssText,
  formatWordOverlays,
  overlayBounceTags,
  overlayScaleX,
  planWordOverlays,
} from './word-overlays.ts';

const TOOLS = { escapeAssText, getAssOverrideColor };

/**
 * Each UTF-16 unit is 1000 units wide, so widths depend only on the text's length. `covers`
 * rejects the emoji, which makes the last plan null.
 */
const measureAdvance = Object.assign((text: string) => text.length * 1000, {
  covers: (text: string) => !text.includes('😀'),
});
const GEOMETRY = {
  metrics: getCaptionFontMetrics('Jua'),
  measureAdvance,
  fontSize: 100,
  eventStart: 1,
  eventEnd: 3,
};
const WORDS: WordTiming[] = [
  { text: '오늘', start: 1, end: 1.5, source: 'aligned' },
  { text: '꼭', start: 2, end: 2.985, source: 'aligned' },
];

test('a word grows into a quarter of the space beside it at the most', () => {
  // For a width of 400 and a gap of 20, 103 * (1 + 10 / 400) = 105.575 is rounded down to 105.5.
  // The smallest gap decides, and without gaps the cap of 112 applies.
  const cases: [width: number, gaps: number[], percent: number][] = [
    [400, [20], 105.5],
    [200, [20, 30], 108.1],
    [1000, [10], 103.5],
    [400, [-5], 103],
    [400, [], 112],
  ];
  for (const [width, gaps, percent] of cases) expect(overlayScaleX(width, gaps)).toBe(percent);
  // A window of 100 ms moves the peak to 100 * 80 / 180 = 44 ms. From 180 ms on, the full times
  // apply.
  expect(overlayBounceTags(100, 110)).toBe('\\t(0,44,\\fscx110\\fscy118)\\t(44,100,\\fscx103\\fscy103)');
  expect(overlayBounceTags(900, 110)).toBe('\\t(0,80,\\fscx110\\fscy118)\\t(80,180,\\fscx103\\fscy103)');

  // Both words touch the edge of a caption's background box, so they have no room to grow.
  const plan = planWordOverlays('오늘 꼭', WORDS, { ...GEOMETRY, edgeSpace: 0 })!;
  expect(plan.map((entry) => entry?.scaleX)).toEqual([103, 103]);
});

test('the line hides a word in the frames in which its copy stands there', () => {
  const plan = planWordOverlays('오늘 꼭', WORDS, GEOMETRY)!;
  const line = formatOverlayBaseAssText('오늘 꼭', plan, {
    ...TOOLS,
    backColor: '&H99000000',
    layerTags: '\\3a&H20&',
  });
  const [hide, show] = ['\\1a&HFF&\\3a&HFF&\\4a&HFF&', '\\1a&H00&\\3a&H20&\\4a&H99&'];
  // The first word is lit from the event's start, so it begins hidden. The second is shown again
  // at 2000 ms, the event's end, instead of at its own end of 2.985 s.
  expect(line).toBe(
    `{${hide}\\t(1000,1000,${show})}오늘 {${show}\\t(1000,1000,${hide})\\t(2000,2000,${show})}꼭`,
  );

  const overlays = formatWordOverlays('karaoke-bounce', '오늘 꼭', plan, {
    ...TOOLS,
    activeColor: '&H0000F5FF',
    emphasisKeywords: [{ text: '꼭', color: 'green' }],
  });
  expect(overlays.map(({ start, end }) => [start, end])).toEqual([
    [1, 2],
    [2, 3],
  ]);
  expect(overlays[0]!.text).toMatch(/^\{\\fscx103.*\}\{\\c&H00F5FF&\\t\(0,80/);
  // The word is spoken until shortly before the caption fades out, so its copy stays visible and fades out, too.
  expect(overlays[1]!.text).toMatch(/^\{\\fad\(0,28\).*\}\{\\c&H77F032&\\t\(0,80/);
  expect(planWordOverlays('오늘 😀', WORDS, GEOMETRY)).toBeNull();
});
