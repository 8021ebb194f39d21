import { isTranslationLanguage, type TranslationLanguage } from '#shared/translation.ts';

const LANGUAGE_NAMES: Record<TranslationLanguage, string> = {
  en: '영어',
  ja: '일본어',
  'zh-Hans': '중국어 간체',
  'zh-Hant': '중국어 번체',
  es: '스페인어',
  vi: '베트남어',
  id: '인도네시아어',
  th: '태국어',
  fr: '프랑스어',
  de: '독일어',
  pt: '포르투갈어',
  it: '이탈리아어',
  ru: '러시아어',
  tr: '튀르키예어',
  pl: '폴란드어',
  nl: '네덜란드어',
  ms: '말레이어',
  hi: '힌디어',
  ar: '아랍어',
  he: '히브리어',
  ko: '한국어',
};

export const languageName = (language: string) =>
  isTranslationLanguage(language) ? LANGUAGE_NAMES[language] : language;

/** Names a translated clip: 첫 출근 · 영어. */
export const withLanguage = (title: string, language: string) => `${title} · ${languageName(language)}`;

/** Returns the name without its language, which viewers shouldn't see. */
export function withoutLanguage(title: string): string {
  const name = Object.values(LANGUAGE_NAMES).find((each) => title.endsWith(` · ${each}`));
  return name ? title.slice(0, -` · ${name}`.length) : title;
}
