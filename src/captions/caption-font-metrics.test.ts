import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { heavierAdvanceFor } from '#ass/word-advance.ts';
import { fontCovers } from '#media/font-coverage.ts';
import { fontTable, glyphOf, parseFontFamily } from '#media/font-file.ts';
import { copyFonts } from '../../scripts/fonts.mjs';
import { loadFontAdvances, measuredFontsIn, textWidthMeasurer } from './caption-font-metrics.ts';
import { CAPTION_FONT_METRICS } from './caption-font-table.ts';

let fonts: string;
beforeAll(async () => {
  fonts = mkdtempSync(join(tmpdir(), 'fonts-'));
  await copyFonts(join(fonts, 'all'));
  fonts = join(fonts, 'all');
});
afterAll(() => rmSync(join(fonts, '..'), { recursive: true }));

test('every built-in font tells its widths and what it lacks', () => {
  for (const family of CAPTION_FONT_METRICS.keys()) {
    const measure = loadFontAdvances(fonts, family)!;
    expect(measure('가나')).toBe(measure('가') + measure('나'));
    expect([measure.covers('가 A1\n'), measure.covers('가😀')]).toEqual([true, false]);
  }
  // Another font reader also gives 838 units of 1000 for this letter.
  expect(loadFontAdvances(fonts, 'Jua')!('안')).toBe(838);
  expect(textWidthMeasurer(fonts, 'Jua')!('안', 60)).toBeCloseTo((838 * 0.9253 * 60) / 1030);
  const heavier = heavierAdvanceFor(measuredFontsIn(fonts), 'Gothic A1')!;
  expect(heavier('가') / loadFontAdvances(fonts, 'Gothic A1')!('가')).toBeCloseTo(1.014, 3);
});

test('a font that nobody measured is taken to be as wide as libass draws it', () => {
  for (const family of CAPTION_FONT_METRICS.keys()) {
    const { measure, upem, emPx } = measuredFontsIn(fonts).ownWidthsOf!(family)!;
    const drawn = textWidthMeasurer(fonts, family)!('제목', 103);
    expect(((measure('제목') / upem) * emPx) / drawn, family).toBeCloseTo(1, 1);
  }
});

test('the coverage table tells what the font files hold', () => {
  const sample = Array.from({ length: 750 }, (_, index) => String.fromCodePoint(33 + index * 87));
  const letters = [...sample, ...'·…°똠辛❤'].filter(
    (letter) => /[\p{L}\p{P}\p{S}]/u.test(letter) && /\P{DI}/u.test(letter),
  );
  for (const file of readdirSync(fonts)) {
    const bytes = readFileSync(join(fonts, file));
    const [family, cmap] = [parseFontFamily(bytes)!, fontTable(bytes, 'cmap')!];
    const wrong = letters.filter(
      (letter) => fontCovers(family, letter) !== Boolean(glyphOf(cmap, letter.codePointAt(0)!)),
    );
    expect(wrong, file).toEqual([]);
  }
});

test('a letter from a fallback font is as wide as that font draws it', () => {
  const [jua, pretendard] = ['Jua', 'Pretendard'].map((family) => textWidthMeasurer(fonts, family)!);
  expect(jua!('똠', 100)).toBeCloseTo(pretendard!('똠', 100), 0);
  expect(jua!('👨‍👩‍👧', 100)).toBeCloseTo(108, 0);
});

test('a font that was not measured or is not there is no error', () => {
  expect(loadFontAdvances(fonts, 'pretendard')).toBeNull();
  expect(loadFontAdvances(null, 'Jua')).toBeNull();
  expect(textWidthMeasurer(join(fonts, 'nowhere'), 'Jua')).toBeNull();
});
