/**
 * Lists the fonts for a clip's captions and titles. Families have the names in the fonts' own name tables. The folder
 * of built-in fonts has a file for each.
 */

import { isMemberOf } from '#shared/project/project-types.ts';

/**
 * Bold flag of ASS styles. -1 selects a family's only Bold file, and 0 keeps libass from thickening a family with a
 * single weight.
 */
export type AssBold = -1 | 0;

const FONT_PRESET_CONFIGS = {
  'pretendard-bold': ['Pretendard', -1, 'Pretendard Black', -1],
  'gothic-a1': ['Gothic A1', -1, 'Gothic A1 ExtraBold', -1],
  'pretendard-black': ['Pretendard Black', -1, 'Pretendard Black', -1],
  'black-han': ['Black Han Sans', 0, 'Black Han Sans', 0],
  jua: ['Jua', 0, 'Jua', 0],
  'do-hyeon': ['Do Hyeon', 0, 'Do Hyeon', 0],
  'nanum-myeongjo': ['NanumMyeongjoExtraBold', -1, 'NanumMyeongjoExtraBold', -1],
  'pretendard-light': ['Pretendard Light', 0, 'Pretendard Light', 0],
  'gowun-batang': ['Gowun Batang', 0, 'Gowun Batang', 0],
  'nanum-pen': ['Nanum Pen', 0, 'Nanum Pen', 0],
} as const satisfies Record<string, readonly [string, AssBold, string, AssBold]>;

/** Font names in older projects. They are all drawn as `pretendard-bold`, so that those projects keep their look. */
const LEGACY_FONT_PRESETS = ['default', 'rounded', 'heavy', 'clean'] as const;

const DEFAULT_FONT_PRESET = 'default';

export type CurrentFontPreset = keyof typeof FONT_PRESET_CONFIGS;
type LegacyFontPreset = (typeof LEGACY_FONT_PRESETS)[number];
type FontPreset = CurrentFontPreset | LegacyFontPreset;

export interface FontPresetConfig {
  readonly preset: FontPreset;
  /** For captions, the third line of a cover card, and text layers. */
  readonly family: string;
  /** For title lines, the first two lines of a cover card, and single words of a title. */
  readonly titleFamily: string;
  readonly captionBold: AssBold;
  readonly titleBold: AssBold;
}

interface FontPresetOption {
  readonly value: CurrentFontPreset;
  readonly label: string;
  /** Short name for the narrow picker at the top of a caption card. */
  readonly short: string;
  readonly fontName: string;
  readonly description: string;
}

/** The fonts that the page offers, in this order. */
export const FONT_PRESET_OPTIONS: readonly FontPresetOption[] = [
  {
    value: 'pretendard-bold',
    label: '기본',
    short: '기본',
    fontName: '프리텐다드',
    description: '지금까지 쓰던 글꼴입니다. 무난하게 읽힙니다.',
  },
  {
    value: 'gothic-a1',
    label: '반듯하게',
    short: '반듯',
    fontName: '고딕 A1',
    description: '획이 반듯한 고딕입니다. 긴 문장에 안정적입니다.',
  },
  {
    value: 'pretendard-black',
    label: '또렷하게',
    short: '또렷',
    fontName: '프리텐다드 Black',
    description: '굵고 또렷합니다. 밝은 화면에서도 잘 읽힙니다.',
  },
  {
    value: 'black-han',
    label: '아주 굵게',
    short: '굵게',
    fontName: '검은고딕',
    description: '가장 굵습니다. 짧은 자막에 힘이 실립니다.',
  },
  {
    value: 'jua',
    label: '둥글게',
    short: '둥글',
    fontName: '주아체',
    description: '둥글고 친근한 인상입니다.',
  },
  {
    value: 'do-hyeon',
    label: '부드럽게',
    short: '부드',
    fontName: '도현체',
    description: '둥글면서 차분합니다.',
  },
  {
    value: 'nanum-myeongjo',
    label: '진중하게',
    short: '진중',
    fontName: '나눔명조',
    description: '붓끝이 살아 있는 명조입니다. 말씀·인용에 어울립니다.',
  },
  {
    value: 'pretendard-light',
    label: '가늘게',
    short: '가늘',
    fontName: '프리텐다드 Light',
    description: '가는 획입니다. 제목 윗줄처럼 힘을 뺄 자리에 어울립니다.',
  },
  {
    value: 'gowun-batang',
    label: '정갈하게',
    short: '정갈',
    fontName: '고운바탕',
    description: '획이 가늘고 단정한 명조입니다. 추모·말씀처럼 조용한 글에 어울립니다.',
  },
  {
    value: 'nanum-pen',
    label: '손글씨로',
    short: '손글',
    fontName: '나눔손글씨 펜',
    description: '펜으로 쓴 손글씨입니다. 이름·날짜·한 줄 추억에 어울립니다.',
  },
];

export const FONT_PRESET_ORDER: readonly CurrentFontPreset[] = FONT_PRESET_OPTIONS.map(({ value }) => value);

interface HeavierFont {
  readonly family: string;
  readonly bold: AssBold;
}

/** The next heavier family, used for emphasised words. Families without an entry show emphasis only by colour. */
const HEAVIER_FAMILIES: ReadonlyMap<string, HeavierFont> = new Map([
  ['Pretendard Light', { family: 'Pretendard', bold: -1 }],
  ['Pretendard', { family: 'Pretendard Black', bold: -1 }],
  ['Gothic A1', { family: 'Gothic A1 ExtraBold', bold: 0 }],
]);

const DEFAULT_FAMILY = 'Pretendard';

/**
 * Fonts for languages that Pretendard can't write. The names after the first are system fonts, which exist only on some
 * machines.
 */
const TRANSLATION_FONT_FALLBACKS: ReadonlyMap<string, readonly string[]> = new Map([
  ['ja', ['Noto Sans JP', 'Noto Sans CJK', 'Apple SD Gothic Neo', 'Microsoft YaHei']],
  ['zh-Hans', ['Noto Sans SC', 'Noto Sans CJK', 'Apple SD Gothic Neo', 'Microsoft YaHei']],
  ['zh-Hant', ['Noto Sans TC', 'Noto Sans CJK', 'Apple SD Gothic Neo', 'Microsoft YaHei']],
  ['th', ['Noto Sans Thai', 'Thonburi']],
  ['hi', ['Noto Sans Devanagari']],
  ['ar', ['Noto Sans Arabic']],
  ['he', ['Noto Sans Hebrew']],
]);

/** Fonts that exist only after the user has downloaded them. */
const DOWNLOAD_ONLY_FAMILIES: ReadonlySet<string> = new Set(['Noto Sans JP', 'Noto Sans SC', 'Noto Sans TC']);

/** System fonts that were used before the translation fonts could be downloaded. */
const LEGACY_ONLY_TRANSLATION_FAMILIES: ReadonlyMap<string, string> = new Map([
  ['Noto Sans JP', 'Hiragino Sans'],
  ['Noto Sans SC', 'PingFang SC'],
  ['Noto Sans TC', 'PingFang TC'],
  ['Noto Sans Thai', 'Thonburi'],
]);

function isLegacyFontPreset(value: unknown): value is LegacyFontPreset {
  return isMemberOf(LEGACY_FONT_PRESETS, value);
}

export function normalizeFontPreset(value: unknown): FontPreset {
  return isLegacyFontPreset(value) || isMemberOf(FONT_PRESET_ORDER, value) ? value : DEFAULT_FONT_PRESET;
}

/** Returns the font to mark as selected in the page. */
export function toDisplayFontPreset(value: unknown): FontPreset {
  return isLegacyFontPreset(value) ? 'pretendard-bold' : normalizeFontPreset(value);
}

export function getShortsFontConfig(value: unknown): FontPresetConfig {
  const preset = normalizeFontPreset(value);
  const [family, captionBold, titleFamily, titleBold] =
    FONT_PRESET_CONFIGS[isLegacyFontPreset(preset) ? 'pretendard-bold' : preset];
  return { preset, family, titleFamily, captionBold, titleBold };
}

export function heavierFontFor(family: string): HeavierFont | null {
  return HEAVIER_FAMILIES.get(family) ?? null;
}

/** Returns the override tags that begin an emphasised part, or an empty string when the family has no heavier font. */
export function heavierFontTags(family: string): string {
  const heavier = heavierFontFor(family);
  return heavier ? `\\fn${heavier.family}\\b${boldTagValue(heavier.bold)}` : '';
}

/** The `\b` tag uses 1 where a style line uses -1. */
export function boldTagValue(bold: AssBold): 0 | 1 {
  return bold === -1 ? 1 : 0;
}

/**
 * Returns the font family of a translation line.
 */
export function getTranslationFontFamily(
  language: string,
  override?: string,
  presentFamilies: readonly string[] = [],
): string {
  if (override) return override;
  const listed = TRANSLATION_FONT_FALLBACKS.get(language) ?? [DEFAULT_FAMILY];
  const usable = listed.filter(
    (family) => presentFamilies.includes(family) || !DOWNLOAD_ONLY_FAMILIES.has(family),
  );
  return usable.find((family) => presentFamilies.includes(family)) ?? usable[0] ?? DEFAULT_FAMILY;
}

/** Whether a font for translations has this name. The system may have it. */
export const isTranslationFamily = (family: string): boolean =>
  [...TRANSLATION_FONT_FALLBACKS.values()].some((families) => families.includes(family)) ||
  [...LEGACY_ONLY_TRANSLATION_FAMILIES.values()].includes(family);

/** Returns the caption font for clips that show only the translation. */
export function onlyTranslationFamilyFor(family: string, installed: readonly string[] = []): string {
  return installed.includes(family) ? family : (LEGACY_ONLY_TRANSLATION_FAMILIES.get(family) ?? family);
}
