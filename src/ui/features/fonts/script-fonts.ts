// Fonts for scripts that no built-in font writes. They are fetched when a text needs them, and no picker shows them.
import { translationFontOf } from '#shared/translation.ts';
import { createStore } from '#ui/kit/store.ts';
import { fontShelf } from './font-shelf.ts';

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

/** The languages whose fonts may have a letter of the script, the likeliest first. */
const SCRIPTS: readonly [RegExp, readonly string[]][] = [
  [/\p{Script=Han}/u, ['zh-Hans', 'zh-Hant', 'ja']],
  [/[\p{Script=Hiragana}\p{Script=Katakana}]/u, ['ja']],
  [/\p{Script=Arabic}/u, ['ar']],
  [/\p{Script=Hebrew}/u, ['he']],
  [/\p{Script=Devanagari}/u, ['hi']],
  [/\p{Script=Thai}/u, ['th']],
];
/** Each is tried once a run: a letter may be in none of them. */
const tried = new Set<string>();

/** Fetches one font for letters that no font here has. The stage then asks anew, and tells what is still missing. */
export async function fetchLetters(letters: string): Promise<void> {
  const languages = SCRIPTS.flatMap(([script, those]) => (script.test(letters) ? those : []));
  const next = languages.find((language) => !tried.has(language));
  if (!next) return;
  tried.add(next);
  await ensureTranslationFont(next);
}
