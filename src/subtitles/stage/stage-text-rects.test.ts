/*
 * Checks the boxes that `stageTextRects` derives from small subtitle documents. The helpers build
 * event lines, put them behind fixed styles and measure with a simple width rule, so that each
 * expected number can be worked out by hand.
 */
import { expect, test } from 'vitest';
import { EVENT_FORMAT, STYLE_FORMAT } from '#ass/ass-lines.ts';
import { stageTextRects } from './stage-text-rects.ts';

const STYLES = [
  'Style: Default,Jua,80,a,b,c,d,0,0,0,0,100,100,0,0,1,4,0,2,60,60,200,1',
  'Style: Translation,Jua,60,a,b,c,d,0,0,0,0,100,100,0,0,1,0,0,2,60,60,100,1',
  'Style: TitleMain,Jua,100,a,b,c,d,0,0,0,0,100,100,0,0,1,0,0,8,80,80,0,1',
];
/**
 * The format lines must precede the styles and events, because the parser drops a `Style` or
 * `Dialogue` line whose format it hasn't read yet.
 */
const documentOf = (...events: string[]) =>
  ['PlayResX: 1080', 'PlayResY: 1920', STYLE_FORMAT, ...STYLES, EVENT_FORMAT, ...events].join('\r\n');
/**
 * The zeros are the event's margins. They count as not set, so the style's margins apply.
 */
const caption = (text: string, layer = 2, style = 'Default') =>
  `Dialogue: ${layer},0:00:01.00,0:00:02.50,${style},,0,0,0,,${text}`;
const title = (text: string, layer = 1) =>
  `Dialogue: ${layer},0:00:00.00,0:00:09.00,TitleMain,,0,0,0,,${text}`;
/** Every character is half as wide as the font size. */
const widthOf = (_: string, text: string, size: number) => (text.length * size) / 2;
const rects = (...events: string[]) => stageTextRects(documentOf(...events), { widthOf });

// Ten letters at size 80 are 400 wide, and the outline of 4 on both sides makes 408. The height is
// 80 × 1.22 + 8 = 105.6, and the top is 1920 - 200 - 97.6 - 4 = 1618.4.
test('a caption is boxed where its margins or its tags put it', () => {
  const box = { start: 1, end: 2.5, lines: 1 };
  expect(rects(caption('열글자로이루어진자막')).captions).toEqual([
    { ...box, x: 336, y: 1618, w: 408, h: 106 },
  ]);
  const moved = rects(caption('{\\an8\\move(540,2000,540,1700,0,150)}열글자로이루어진자막'));
  expect(moved.captions).toEqual([{ ...box, x: 336, y: 1696, w: 408, h: 106 }]);
  // The box would reach below the frame, so it is cut at 1920: 1920 - 1848.4 leaves 72.
  expect(rects(caption('{\\pos(540,1950)\\an2}열')).captions[0]).toMatchObject({ y: 1848, h: 72 });
  expect(rects(caption('{\\p1}m 0 0 l 9 9')).captions).toEqual([]);
  // Without measures a letter counts as 0.95 of the font size, a space as 0.3.
  expect(stageTextRects(documentOf(caption('다섯 글자다', 2, 'Translation'))).captions[0]?.w).toBe(303);
});

// The first two events differ only in tags that don't affect the box, so their two lines count
// once. The layer 3 event is skipped, and the translation adds one line.
test('the lines of a caption count once, whatever is drawn for them', () => {
  const { captions } = rects(
    caption('{\\bord9}첫 줄\\N둘째 줄'),
    caption('첫 줄\\N둘째 줄'),
    caption('{\\an5\\pos(9,9)}첫', 3),
    caption('Two lines', 2, 'Translation'),
  );
  expect(captions).toHaveLength(1);
  expect(captions[0]?.lines).toBe(3);
  expect(rects(caption('첫 줄\\N \\N')).captions[0]?.lines).toBe(1);
});

test('the title is one box around its own lines, enlarged words included', () => {
  expect(rects(title('{\\an8\\pos(540,100)}네글자다'), title('{\\an8\\pos(540,300)}넷')).title).toEqual({
    x: 440,
    y: 100,
    w: 200,
    h: 322,
  });
  expect(rects(title('{\\an8\\pos(540,100)}네글자다', 0)).title).toBeNull();
  // The first two letters are 100 × 1.2 wide and `\r` resets the scale for the other 100, hence
  // 220. The tallest word sets the height: 122 × 1.2 = 146.4.
  const grown = rects(title('{\\an8\\pos(540,100)}{\\fscx120\\fscy120}두자{\\rTitleMain}두자')).title;
  expect(grown).toEqual({ x: 430, y: 100, w: 220, h: 146 });
  expect(stageTextRects(null)).toEqual({ playRes: { x: 1080, y: 1920 }, title: null, captions: [] });
});
