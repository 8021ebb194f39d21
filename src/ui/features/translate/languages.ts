import { useMemo } from 'react';
import { listOf } from '#shared/record.ts';
import { TRANSLATION_LANGUAGES, type TranslationLanguage } from '#shared/translation.ts';
import { useAnswer } from '#ui/kit/controls/form.tsx';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';

const RECENT_KEY = 'qx.recent-languages';
const MAX_RECENT = 3;
/** Languages assumed for a server that doesn't list its own. */
const USUAL_LANGUAGES = TRANSLATION_LANGUAGES.slice(0, 8);

function recentLanguages(): unknown[] {
  const kept = readKept(RECENT_KEY);
  return listOf(kept);
}

export function rememberLanguage(language: string): void {
  writeKept(RECENT_KEY, [...new Set([language, ...recentLanguages()])].slice(0, MAX_RECENT));
}

const readOffered = async () => (await qxDesktop!.shorts.translateLanguages()).translate;

/** Excludes the spoken language. Recently used ones come first. */
export function useTranslationLanguages(spoken: string | undefined): TranslationLanguage[] {
  const [told] = useAnswer(readOffered);
  return useMemo(() => {
    const offered = (told ?? USUAL_LANGUAGES).filter((language) => language !== spoken);
    const recent = recentLanguages().flatMap((used) => offered.filter((language) => language === used));
    return [...new Set([...recent, ...offered])];
  }, [told, spoken]);
}
