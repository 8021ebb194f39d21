// The languages for translated captions, and the limits of one translation request.
import { asRecord } from './record.ts';

/** Every list of languages keeps this order. */
export const TRANSLATION_LANGUAGES = [
  'en',
  'ja',
  'zh-Hans',
  'zh-Hant',
  'es',
  'vi',
  'id',
  'th',
  'fr',
  'de',
  'pt',
  'it',
  'ru',
  'tr',
  'pl',
  'nl',
  'ms',
  'hi',
  'ar',
  'he',
  'ko',
] as const;
export type TranslationLanguage = (typeof TRANSLATION_LANGUAGES)[number];

export const RTL_LANGUAGES: readonly string[] = ['ar', 'he'];
export const MAX_TRANSLATE_LINES = 200;
const MAX_TRANSLATE_LINE_CHARS = 300;
const MAX_ID_CHARS = 200;

/** Fonts for scripts that no built-in font covers: id in the font catalogue, and family. */
const TRANSLATION_FONT_OF = new Map([
  ['ar', { id: 'notosansarabic', family: 'Noto Sans Arabic' }],
  ['he', { id: 'notosanshebrew', family: 'Noto Sans Hebrew' }],
  ['hi', { id: 'notosansdevanagari', family: 'Noto Sans Devanagari' }],
  ['th', { id: 'notosansthai', family: 'Noto Sans Thai' }],
  ['ja', { id: 'notosansjp', family: 'Noto Sans JP' }],
  ['zh-Hans', { id: 'notosanssc', family: 'Noto Sans SC' }],
  ['zh-Hant', { id: 'notosanstc', family: 'Noto Sans TC' }],
]);
export const TRANSLATION_FAMILIES = [...TRANSLATION_FONT_OF.values()].map(({ family }) => family);
export const translationFontOf = (language: string) => TRANSLATION_FONT_OF.get(language);

/** How much a font must be enlarged. The Arabic font has very tall lines, so its letters would appear half as large. */
export const sizeBoostOf = (family: string | undefined) =>
  family === translationFontOf('ar')!.family ? 1.5 : 1;

export interface TranslateLine {
  id: string;
  text: string;
}

export interface TranslateRequest {
  language: string;
  lines: TranslateLine[];
}

export const isTranslationLanguage = (value: unknown): value is TranslationLanguage =>
  TRANSLATION_LANGUAGES.includes(value as TranslationLanguage);

const isFilled = (value: unknown, max: number) =>
  typeof value === 'string' && value.length > 0 && value.length <= max;

function isLine(value: unknown): value is TranslateLine {
  const { id, text } = asRecord(value) ?? {};
  return isFilled(id, MAX_ID_CHARS) && isFilled(text, MAX_TRANSLATE_LINE_CHARS);
}

export function isTranslateRequest(value: unknown): value is TranslateRequest {
  const { language, lines } = asRecord(value) ?? {};
  if (!isTranslationLanguage(language) || !Array.isArray(lines) || !lines.every(isLine)) return false;
  const ids = new Set(lines.map(({ id }) => id));
  return lines.length > 0 && lines.length <= MAX_TRANSLATE_LINES && ids.size === lines.length;
}
