import { expect, test } from 'vitest';
import {
  captionEmphasisTags,
  captionSecondsInClip,
  escapeAssSpan,
  escapeAssText,
  formatAssTextWithEmphasis,
  formatAssTime,
  formatCaptionAssText,
  formatSrtSubtitleTime,
  formatSrtTime,
  getSafeCaptionBoxOutline,
  resolveCaptionFontConfig,
} from './ass-text.ts';

const HEAD = '{\\fad(18,28)\\fscx103\\fscy103\\blur0.35}';
const RESET = '{\\rDefault\\fscx103\\fscy103\\blur0.35}';

test('times round once and carry into the next unit', () => {
  const cases: [unknown, string, string][] = [
    [59.999, '0:01:00.00', '00:00:59,999'],
    [0.9996, '0:00:01.00', '00:00:01,000'],
    [0.125, '0:00:00.13', '00:00:00,125'],
    [12.345, '0:00:12.35', '00:00:12,345'],
    [3723.5, '1:02:03.50', '01:02:03,500'],
    [360000, '100:00:00.00', '100:00:00,000'],
    [-1, '0:00:00.00', '00:00:00,000'],
    ['abc', '0:00:00.00', '00:00:00,000'],
  ];
  for (const [seconds, ass, srt] of cases) {
    expect(formatAssTime(seconds)).toBe(ass);
    expect(formatSrtSubtitleTime(seconds)).toBe(srt);
    expect(formatSrtTime(seconds)).toBe(srt.replace(',', '.'));
  }
});

test('typed text can neither open a tag nor lose its line breaks', () => {
  expect(escapeAssText(' {\\an8}첫 줄\r\n둘째\n')).toBe('\\{\\\u2060an8\\}첫 줄\\N둘째\\N');
  expect(escapeAssSpan(' 말 ')).toBe(' 말 ');
  expect([null, 0, false, undefined, 12].map(escapeAssText)).toEqual(['', '', '', '', '12']);
});

test('an emphasised word keeps its spaces and hands the caption look back', () => {
  const keywords = [{ text: '바다', color: 'yellow' }];
  expect(formatCaptionAssText(' 푸른 바다로 가자\n함께 ', keywords, '\\b1')).toBe(
    `${HEAD}푸른 {\\c&H00F5FF&\\b1}바다로${RESET} 가자\\N함께`,
  );
  expect(formatCaptionAssText('a\nb')).toBe(`${HEAD}a\\Nb`);
  expect(formatCaptionAssText('   ', keywords)).toBe('');
});

test('title words carry their own size and font, and tags by their colour', () => {
  const keywords = [
    { text: '크게', color: 'white', scale: 1.25, fontPreset: 'gothic-a1' },
    { text: '그냥', color: '' },
  ];
  const options = { target: 'title', styleName: 'TitleMain', spanTags: (c: string) => `\\3c${c}` } as const;
  expect(formatAssTextWithEmphasis('크게 그냥', keywords, options)).toBe(
    '{\\c&HFFFFFF&\\3cwhite\\fscx125\\fscy125\\fnGothic A1 ExtraBold\\b1}크게{\\rTitleMain} 그냥',
  );
});

test('a font of the user is never thickened', () => {
  const options = { captionFontPreset: 'gothic-a1', fontPreset: 'jua', emphasisBold: true };
  expect(resolveCaptionFontConfig(options).family).toBe('Gothic A1');
  expect(captionEmphasisTags(options)).toBe('\\fnGothic A1 ExtraBold\\b0');
  const own = { ...options, captionFontFamily: 'My Font' };
  expect(resolveCaptionFontConfig(own)).toMatchObject({ family: 'My Font', captionBold: 0 });
  expect(captionEmphasisTags(own)).toBe('');
});

test('caption times of older projects move onto the clip', () => {
  expect([70, 20, 40, '70'].map((time) => captionSecondsInClip(time, 60, 90))).toEqual([10, 20, 40, 10]);
  expect(getSafeCaptionBoxOutline(200, 18)).toBe(18);
  expect(getSafeCaptionBoxOutline(30, 18)).toBe(4);
  expect(getSafeCaptionBoxOutline(0, 22)).toBe(7);
});
