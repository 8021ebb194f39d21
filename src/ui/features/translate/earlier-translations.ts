/**
 * The translations of a clip that others have replaced. They are paid for, too, and undo forgets them when the application is
 * closed.
 */
import { captionsOf, shownCaptions } from '#editing/translation/translate-captions.ts';
import { type Earlier, takeBack, withReplaced } from '#shared/earlier.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { CommandOf } from '#shared/project/edit-commands.ts';
import type { Caption, Clip } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { createStore } from '#ui/kit/state/store.ts';

type Lines = CommandOf<'set-caption-translations'>['entries'];

const KEY = 'earlier-translations';
/** By project, clip and language. */
export const earlierTranslations = createStore(readAnswers<Earlier<Lines>>(KEY));

const keyOf = (clip: Clip, language: string, projectId = editor.get().project.id) =>
  `${projectId} ${clip.id} ${language}`;

const linesOf = (clip: Clip, language: string): Lines =>
  captionsOf(clip).flatMap(({ captionId, text: of, translation }) =>
    translation?.language === language ? { captionId, ...translation, of } : [],
  );

/** The translations that the clip can have back instead of the present one. */
export const earlierOf = (
  clip: Clip,
  language: string,
  all = earlierTranslations.get(),
  key = keyOf(clip, language),
): Earlier<Lines> => (all[key] ?? []).filter((lines) => !same(lines, linesOf(clip, language)));

function keep(key: string, earlier: Earlier<Lines>): void {
  earlierTranslations.set({ [key]: earlier });
  keepAnswer(KEY, key, earlier);
}

/** Call this before another translation is ordered. */
export function keepTranslation(projectId: string, clip: Clip, language: string): void {
  const key = keyOf(clip, language, projectId);
  keep(key, withReplaced(earlierOf(clip, language, undefined, key), linesOf(clip, language)));
}

/** Call this before the clip is translated into another language, since a caption has only one translation. */
export function keepReplaced(projectId: string, clip: Clip, language: string): void {
  const replaced = captionsOf(clip).find(
    ({ translation }) => translation && translation.language !== language,
  );
  if (replaced) keepTranslation(projectId, clip, replaced.translation!.language);
}

/** Gives a clip back the translation that another language has replaced, if all of its lines still read the same. */
export function formerTranslation(
  projectId: string,
  clip: Clip,
  language: string,
): CommandOf<'set-caption-translations'>[] {
  const shown = shownCaptions(clip);
  const languages = new Set(shown.map(({ translation }) => translation?.language));
  // Where this language is still shown, or none, the latest earlier translation is one that the user has rejected.
  if (languages.has(language) || !shown.some(({ translation }) => translation)) return [];
  const entries = earlierTranslations.get()[keyOf(clip, language, projectId)]?.at(-1) ?? [];
  const isKnown = ({ captionId, text }: Caption) =>
    entries.some((line) => line.captionId === captionId && line.of === text);
  return shown.every(isKnown) ? [{ type: 'set-caption-translations', clipId: clip.id, entries }] : [];
}

export function takeTranslationBack(clip: Clip, language: string): void {
  const { latest, earlier } = takeBack(earlierOf(clip, language), linesOf(clip, language));
  if (!latest) return;
  keep(keyOf(clip, language), earlier);
  editor.dispatch({ type: 'set-caption-translations', clipId: clip.id, entries: latest });
}
