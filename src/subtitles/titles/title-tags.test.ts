import { expect, test } from 'vitest';
import type { TitleStyleOptions } from '#shared/render/caption-types.ts';
import {
  titleBlockBottom,
  titleTagsAss,
  titleTagsFit,
  titleTagsLine,
  titleTagsMaxWidth,
  titleTagsReserve,
  titleTagsSize,
  titleTagsTop,
  titleTagWords,
} from './title-tags.ts';

const style: TitleStyleOptions = {
  line1Size: 86,
  line2Size: 88,
  line1MarginV: 300,
  line2MarginV: 400,
  alignment: 8,
  offsetX: 0,
};
const on = { line1: true, line2: true };

test('up to four emphasis words become hashtags', () => {
  const words = (...texts: (string | object)[]) =>
    titleTagWords(texts.map((text) => (typeof text === 'string' ? { text } : text)));
  expect(words('여행', '#여행', '맛 집', { text: '카페', enabled: false }, '# ')).toEqual(['여행', '맛집']);
  expect(words({ text: '제목만', applyTo: 'title' }, '가'.repeat(13))).toEqual(['가'.repeat(12)]);
  expect(words('1', '2', '3', '4', '5')).toHaveLength(4);
  expect(titleTagWords(null)).toEqual([]);
});

test('the row stands under the title, its look and its enlarged words', () => {
  expect([titleTagsSize(style, on), titleTagsTop(style, on), titleTagsReserve(style, on)]).toEqual([
    69, 504, 85,
  ]);
  expect(titleTagsTop({ ...style, wordGrowBottom: 12 }, on, 0.5, 9.6)).toBe(518);
  const rows = { ...style, line2Rows: ['가', '나'].map((text, row) => ({ text, marginV: 400 + row * 95 })) };
  expect(titleBlockBottom(rows, on)).toBe(583);
  expect(titleBlockBottom(rows, { line1: true, line2: false })).toBe(386);
});

test('title and row are lifted, then shrunk together, until they end above the floor', () => {
  const aboveFloor = (floorY: number) => titleTagsFit(style, on, { floorY, minTop: 90 });
  expect(aboveFloor(573)).toBe(style);
  expect(aboveFloor(500)).toEqual({ ...style, line1MarginV: 227, line2MarginV: 327 });
  const shrunk = aboveFloor(300);
  expect(shrunk.line1MarginV).toBe(90);
  expect(titleBlockBottom(shrunk, on) + titleTagsReserve(shrunk, on)).toBeLessThanOrEqual(300);
  expect(shrunk.line1Size).toBeGreaterThan(50);
});

test('as many hashtags as the room at the title allows, and always the first', () => {
  const room = (alignment: number, x: number) =>
    titleTagsMaxWidth({ alignment, x, playResX: 1080, margin: 80 });
  expect([room(8, 540), room(7, 96), room(9, 984)]).toEqual([920, 904, 904]);
  // The estimated width of "#여행" is 123 pixels.
  expect(
    [122, 259, 400].map((width) => titleTagsLine(['여행', '맛집', '긴해시태그', '나'], 50, width)),
  ).toEqual(['#여행', '#여행', '#여행 #맛집']);

  const ass = (words: string[], maxWidth: number) =>
    titleTagsAss({
      color: '&H00FFFFFF',
      words,
      style,
      lines: on,
      font: 'Jua',
      outlineColour: '&H00000000',
      backColour: '&H00000000',
      outline: 5,
      margin: 80,
      maxWidth,
      start: 0,
      end: 10,
      position: (top) => `{${top}}`,
      escape: (text) => text,
    });
  expect(ass(['여행', '맛집'], 920)).toEqual({
    style:
      'Style: TitleTags,Jua,69,&H00FFFFFF,&H000000FF,&H00000000,&H00000000,0,0,0,0,100,100,0,0,1,5,0,8,80,80,504,1',
    event: 'Dialogue: 1,0:00:00.00,0:00:10.00,TitleTags,,0,0,0,,{504}#여행 #맛집',
  });
  expect(ass(['가'.repeat(12)], 500)?.style).toContain('Jua,41,');
  expect(ass([], 920)).toBeNull();
});
