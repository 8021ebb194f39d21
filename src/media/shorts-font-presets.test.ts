import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { copyFonts } from '../../scripts/fonts.mjs';
import {
  FONT_PRESET_ORDER,
  getShortsFontConfig,
  getTranslationFontFamily,
  heavierFontFor,
  heavierFontTags,
  onlyTranslationFamilyFor,
  toDisplayFontPreset,
} from './shorts-font-presets.ts';

test('libass finds every built-in family under its name and never takes another font', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'font-presets-'));
  try {
    await copyFonts(join(folder, 'fonts'));
    const faces = FONT_PRESET_ORDER.flatMap((preset) => {
      const { family, captionBold, titleFamily, titleBold } = getShortsFontConfig(preset);
      const heavier = heavierFontFor(family);
      return [[family, captionBold] as const, [titleFamily, titleBold] as const].concat(
        heavier ? [[heavier.family, heavier.bold] as const] : [],
      );
    });
    const lines = faces.map(
      ([family, bold]) => `Dialogue: 0,0:00:00.00,0:00:01.00,Default,,0,0,0,,{\\fn${family}\\b${-bold}}가`,
    );
    writeFileSync(
      join(folder, 'fonts.ass'),
      `[Script Info]\nScriptType: v4.00+\n[V4+ Styles]\nFormat: Name, Fontname\nStyle: Default,Jua\n[Events]\nFormat: Layer, Start, End, Style, Name, MarginL, MarginR, MarginV, Effect, Text\n${lines.join('\n')}\n`,
    );
    const graph = ['-f', 'lavfi', '-i', 'color=s=64x64:d=0.04', '-vf', 'ass=fonts.ass:fontsdir=fonts'];
    const { stderr } = spawnSync('ffmpeg', ['-loglevel', 'verbose', ...graph, '-f', 'null', '-'], {
      cwd: folder,
      encoding: 'utf8',
    });
    const bare = (name: string) => name.replace(/[ -]|Regular|Bold$/g, '');
    const found = new Map(
      [...stderr.matchAll(/fontselect: \((.+), \d+, 0\) -> ([^,]+),/g)].map(([, asked, got]) => [asked, got]),
    );
    for (const [family] of faces) expect(bare(found.get(family) ?? 'nothing')).toBe(bare(family));
  } finally {
    rmSync(folder, { recursive: true });
  }
});

test('keys of older projects and unknown keys draw as the basic preset', () => {
  const basic = getShortsFontConfig('pretendard-bold');
  expect(basic).toMatchObject({ family: 'Pretendard', titleFamily: 'Pretendard Black' });
  expect(getShortsFontConfig('heavy')).toEqual({ ...basic, preset: 'heavy' });
  for (const unknown of ['Jua', '', undefined, 3, 'constructor']) {
    expect(getShortsFontConfig(unknown)).toEqual({ ...basic, preset: 'default' });
  }
  expect(toDisplayFontPreset('clean')).toBe('pretendard-bold');
  expect(heavierFontTags('Gothic A1')).toBe('\\fnGothic A1 ExtraBold\\b0');
  expect(heavierFontTags('Jua')).toBe('');
});

test('a translation line gets one family that the machine is likely to have', () => {
  const cases: [string, string | undefined, string[], string][] = [
    ['ja', undefined, [], 'Noto Sans CJK'],
    ['ja', undefined, ['Apple SD Gothic Neo'], 'Apple SD Gothic Neo'],
    ['ja', undefined, ['Apple SD Gothic Neo', 'Noto Sans JP'], 'Noto Sans JP'],
    ['th', undefined, [], 'Noto Sans Thai'],
    ['xx', undefined, [], 'Pretendard'],
    ['ja', 'Jua', [], 'Jua'],
  ];
  for (const [language, chosen, present, expected] of cases) {
    expect(getTranslationFontFamily(language, chosen, present)).toBe(expected);
  }
  expect(onlyTranslationFamilyFor('Noto Sans JP')).toBe('Hiragino Sans');
  expect(onlyTranslationFamilyFor('Noto Sans JP', ['Noto Sans JP'])).toBe('Noto Sans JP');
  expect(onlyTranslationFamilyFor('Jua')).toBe('Jua');
});
