import { expect, test } from 'vitest';
import type { CaptionAnimation } from '#shared/project/captions/caption-animations.ts';
import { resolveCaptionFontOverride } from './caption-font-override.ts';

test('a font of the user’s takes the place of the preset’s, without boxes that it can’t carry', () => {
  const pick = (captionFontFamily: string, captionAnimation?: CaptionAnimation) =>
    resolveCaptionFontOverride({ captionFontFamily, captionAnimation }, ['My Font']);
  expect(pick(' ', 'box')).toEqual({ extra: {}, warnings: [] });
  expect(pick('{,}')).toEqual({ extra: {}, warnings: ['invalid-font-family'] });
  expect(pick('Pretendard Light', 'box').warnings).toEqual([]);
  expect(pick('My Font', 'pop')).toEqual({ extra: { captionFontFamily: 'My Font' }, warnings: [] });
  expect(pick('My Font', 'box-line')).toEqual({
    extra: { captionFontFamily: 'My Font', captionAnimation: 'none' },
    warnings: ['box-unavailable'],
  });
  expect(pick('Noto Sans JP').extra).toEqual({ captionFontFamily: 'Hiragino Sans' });
});
