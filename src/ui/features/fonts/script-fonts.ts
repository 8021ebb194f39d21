// Fonts for scripts that no built-in font supports. They are downloaded when a text needs them, and pickers don't show
// them.
import { translationFontOf } from '#shared/translation.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { fontShelf } from './font-shelf.ts';

/** The languages whose font couldn't be downloaded. */
export const fontTrouble = createStore({ languages: [] as readonly string[] });

/** Returns whether the language can be drawn now. Installed fonts aren't downloaded again. */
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

/** For each script, the languages whose fonts may contain its letters, most likely first. */
const SCRIPTS: readonly [RegExp, readonly string[]][] = [
  [/\p{Script=Han}/u, ['zh-Hans', 'zh-Hant', 'ja']],
  [/[\p{Script=Hiragana}\p{Script=Katakana}]/u, ['ja']],
  [/\p{Script=Arabic}/u, ['ar']],
  [/\p{Script=Hebrew}/u, ['he']],
  [/\p{Script=Devanagari}/u, ['hi']],
  [/\p{Script=Thai}/u, ['th']],
];
/** Each font is tried once per session, because a letter may be in none of them. */
const tried = new Set<string>();

/** Downloads a font for letters that no installed font has. The stage then checks again for missing letters. */
export async function fetchLetters(letters: string): Promise<void> {
  const languages = SCRIPTS.flatMap(([script, those]) => (script.test(letters) ? those : []));
  const next = languages.find((language) => !tried.has(language));
  if (!next) return;
  tried.add(next);
  await ensureTranslationFont(next);
}
