/**
 * Lines that were translated since the page was opened, and those of clips, titles, cards and replaced languages also from
 * before. Undo may take a translation back, a clip may be made of a card's scene later, and its captions may get their first
 * language again. None of it is paid for again.
 */
import { captionsOf } from '#editing/translation/translate-captions.ts';
import { readLines, sentOf } from '#editing/translation/translate-lines.ts';
import { RecentMap } from '#kit/recent-map.ts';
import type { CaptionTranslation, Clip, Project } from '#shared/project/project-types.ts';
import { listOf } from '#shared/record.ts';
import type { TranslateLine } from '#shared/translation.ts';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';

const MOST_KNOWN = 5000;
const CARDS_KEY = 'translated-scenes';
const REPLACED_KEY = 'replaced-translations';

const keyOf = (projectId: string, language: string, text: string) =>
  JSON.stringify([projectId, language, text]);

type Translated = Omit<CaptionTranslation, 'language'>;

const known = new RecentMap<string, Translated>(MOST_KNOWN);
/** Has its own limit, because the lines of a few long talks would fill the room that the page has on this computer. */
const replaced = new RecentMap<string, Translated>(MOST_KNOWN);
for (const [key, text, whole] of listOf(readKept(REPLACED_KEY)) as [string, string, string?][]) {
  known.set(key, { text, whole });
  replaced.set(key, { text, whole });
}
for (const lines of Object.values(readAnswers<[string, string][]>(CARDS_KEY)))
  for (const [key, text] of lines) known.set(key, { text });

export const knownLine = (projectId: string, language: string, text: string) =>
  known.get(keyOf(projectId, language, text));

export const rememberLine = (projectId: string, language: string, text: string, translated: string) =>
  void known.set(keyOf(projectId, language, text), { text: translated });

/** The clips of a project have translations from before the page was opened. */
export function rememberClips({ id, clips }: Project, language: string): void {
  for (const { text, translation } of clips.flatMap(captionsOf))
    if (translation?.language === language && !knownLine(id, language, translation.whole ?? text))
      rememberLine(id, language, translation.whole ?? text, translation.text);
}

/** Returns the known translations, under the ids of their lines. */
export const knownLines = (
  projectId: string,
  language: string,
  lines: readonly TranslateLine[],
): TranslateLine[] =>
  lines.flatMap(({ id, text }) => {
    const translated = knownLine(projectId, language, text);
    return translated && !translated.whole ? { id, text: translated.text } : [];
  });

/** Returns the translation of a card, or null when a line is missing. */
export const knownCard = (projectId: string, language: string, lines: readonly string[]) =>
  readLines(lines, knownLines(projectId, language, sentOf(lines)));

/** Keeps the translation of a card or a title for the next start. Those of captions lie in their project. */
export function keepLines(projectId: string, language: string, lines: readonly string[]): void {
  const keys = sentOf(lines).map(({ text }) => keyOf(projectId, language, text));
  const own = [...known].flatMap(([key, { text }]) => (keys.includes(key) ? [[key, text]] : []));
  keepAnswer(CARDS_KEY, keyOf(projectId, language, lines.join('\n')), own);
}

/** Keeps the translations that those into another language are about to replace, since a caption has only one. */
export function keepReplaced(projectId: string, clip: Clip, language: string): void {
  for (const { text, translation } of captionsOf(clip)) {
    if (!translation || translation.language === language) continue;
    const key = keyOf(projectId, translation.language, text);
    known.set(key, translation);
    replaced.set(key, translation);
  }
  const kept = [...replaced].map(([key, { text, whole }]) => (whole ? [key, text, whole] : [key, text]));
  writeKept(REPLACED_KEY, kept);
}
