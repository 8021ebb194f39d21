// The languages on offer, the ones used last, and the fonts that some of them need.
import { useMemo } from 'react';
import { TRANSLATION_LANGUAGES, type TranslationLanguage, translationFontOf } from '#shared/translation.ts';
import { fontShelf } from '#ui/features/fonts/font-shelf.ts';
import { useAnswer } from '#ui/kit/form.tsx';
import { readKept, writeKept } from '#ui/kit/page-storage.ts';
import { createStore } from '#ui/kit/store.ts';

const RECENT_KEY = 'qx.recent-languages';
const MAX_RECENT = 3;
/** What a server translates that doesn't say. */
const USUAL_LANGUAGES = TRANSLATION_LANGUAGES.slice(0, 8);

function recentLanguages(): unknown[] {
  const kept = readKept(RECENT_KEY);
  return Array.isArray(kept) ? kept : [];
}

export function rememberLanguage(language: string): void {
  writeKept(RECENT_KEY, [...new Set([language, ...recentLanguages()])].slice(0, MAX_RECENT));
}

const readOffered = async () => (await qxDesktop!.shorts.translateLanguages()).translate;

/** Without the one that is spoken; those used last come first. */
export function useTranslationLanguages(spoken: string | undefined): TranslationLanguage[] {
  const [told] = useAnswer(readOffered);
  return useMemo(() => {
    const offered = (told ?? USUAL_LANGUAGES).filter((language) => language !== spoken);
    const recent = recentLanguages().flatMap((used) => offered.filter((language) => language === used));
    return [...new Set([...recent, ...offered])];
  }, [told, spoken]);
}

/** The languages whose font could not be fetched. */
export const fontTrouble = createStore({ languages: [] as readonly string[] });

/** Answers whether the language can be drawn now. A font that is there already costs no download. */
export async function ensureTranslationFont(language: string): Promise<boolean> {
  const font = translationFontOf(language);
  if (!font) return true;
  const answer = await qxDesktop!.shorts.fonts.install({ id: font.id }).catch(() => null);
  const { languages } = fontTrouble.get();
  const others = languages.filter((other) => other !== language);
  fontTrouble.set({ languages: answer?.ok ? others : [...others, language] });
  if (!answer?.ok) return false;
  const { translationFonts } = fontShelf.get();
  if (!translationFonts.includes(font.id))
    fontShelf.set({ translationFonts: [...translationFonts, font.id] });
  return true;
}
