/*
 * Checks how the user's font choice becomes caption options and warnings. One invented family, `My
 * Font`, is registered as the user's own for the whole file and removed at the end, since that
 * coverage is shared state. The first test compares the resulting options and warnings; the second
 * looks only for the warning about absent fonts.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { setOwnFontCoverage } from '#media/font-coverage.ts';
import type { CaptionAnimation } from '#shared/project/captions/caption-animations.ts';
import type { TextLayer } from '#shared/project/project-types.ts';
import { resolveCaptionFontOverride } from './caption-font-override.ts';

beforeAll(() => setOwnFontCoverage(new Map([['My Font', { file: 'my.ttf', has: () => true }]])));
afterAll(() => setOwnFontCoverage(null));

test('a font of the user’s takes the place of the preset’s, without boxes that it can’t carry', () => {
  const pick = (captionFontFamily: string, captionAnimation?: CaptionAnimation) =>
    resolveCaptionFontOverride({ captionFontFamily, captionAnimation }, ['My Font']);
  expect(pick(' ', 'box')).toEqual({ extra: {}, warnings: [] });
  expect(pick('{,}')).toEqual({ extra: {}, warnings: ['invalid-font-family'] });
  expect(pick('Pretendard Light', 'box').warnings).toEqual([]);
  expect(pick('My Font', 'pop')).toEqual({ extra: { captionFontFamily: 'My Font' }, warnings: [] });
  // The family has no row of measures, so the box animation falls back to `none` while the font
  // itself is kept.
  expect(pick('My Font', 'box-line')).toEqual({
    extra: { captionFontFamily: 'My Font', captionAnimation: 'none' },
    warnings: ['box-unavailable'],
  });
  expect(pick('Noto Sans JP').extra).toEqual({ captionFontFamily: 'Hiragino Sans' });
});

test('a chosen font that is gone is told, whichever text has it', () => {
  const told = (payload: Parameters<typeof resolveCaptionFontOverride>[0]) =>
    resolveCaptionFontOverride(payload, ['My Font']).warnings.includes('font-unavailable');
  const layer = { kind: 'text', fontFamily: 'Gone' } as TextLayer;
  expect(told({ captionFontFamily: 'Gone' })).toBe(true);
  expect(told({ title: { mode: 'fixed', fontFamily: 'Gone' } })).toBe(true);
  expect(told({ layers: [layer] })).toBe(true);
  // With caption style `none` the caption's family isn't looked at, and this title names no font,
  // so nothing counts as absent.
  expect(told({ captionFontFamily: 'Gone', captionStyle: 'none', title: { mode: 'fixed' } })).toBe(false);
  expect(told({ captionFontFamily: 'My Font', layers: [{ ...layer, fontFamily: 'Jua' }] })).toBe(false);
});
