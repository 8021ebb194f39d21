import { commandsThatFit } from '#editing/merge/unchanged-since.ts';
import { languageName } from '#editing/translation/ko-languages.ts';
import {
  captionsOf,
  fillClipTranslations,
  lackingTranslation,
  showTranslationCommand,
  translationLanguageOf,
} from '#editing/translation/translate-captions.ts';
import type { AutomaticCommand, EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import { REFUSALS } from '#ui/account/ko-sign-in.ts';
import { amendProject, latestProject } from '#ui/editor/project/change-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { ensureTranslationFont } from '#ui/features/fonts/script-fonts.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import type { NewClipStep, RenderStep } from '#ui/places/steps.ts';
import { formerTranslation, keepReplaced } from './earlier-translations.ts';
import { TRANSLATE_TEXTS } from './ko-translate.ts';
import { translate, translating, translationTurn } from './translate-clip.ts';

/** New clips that are being translated. An export waits for them, so that no line is sent twice. */
let newClipRuns: Promise<unknown> = Promise.resolve();

export const translateNewClips: NewClipStep = {
  commands: ({ project, clipIds }, { translate: wish }) =>
    project.clips.flatMap((clip) =>
      wish && clipIds.includes(clip.id) ? showTranslationCommand(clip, wish.language) : [],
    ),

  start({ project, clipIds }, { translate: wish, exportNow }) {
    // A batch translates its clips itself and shows the progress.
    if (!wish || exportNow) return;
    // Translations arrive by themselves, so they are no undo step. They also reach clips that were left meanwhile.
    const isOpen = () => editor.get().project.id === project.id;
    const fill = async (clipId: string) => {
      const placed: unknown[] = [];
      const latest = await latestProject(project.id);
      if (!latest) return true;
      // While this clip waited for its turn, the user may have had it translated into another language.
      const clip = latest.clips.find(({ id }) => id === clipId);
      if (!clip || (translationLanguageOf(clip) ?? wish.language) !== wish.language) return true;
      const { ok } = await fillClipTranslations({
        clipId,
        language: wish.language,
        project: () => latest,
        translate,
        onCommand: (command) => void placed.push(amendProject(project.id, () => [command])),
        beforeFirst: () => ensureTranslationFont(wish.language),
      });
      await Promise.all(placed);
      return ok;
    };
    newClipRuns = newClipRuns.then(async () => {
      for (const clipId of clipIds) {
        if (await translationTurn(() => fill(clipId))) continue;
        if (isOpen()) editor.say(TRANSLATE_TEXTS.newClipsFailed, { tone: 'fail' });
        return;
      }
    });
  },
};

/** Returns null for a clip that shows no translation, because nothing can be missing. */
const shownLanguageOf = (clip: Clip) =>
  clip.design.captionBilingual && clip.design.captionStyle !== 'none' ? translationLanguageOf(clip) : null;

/**
 * Translations that the project has received since the film was asked for, of lines that still read the same.
 * `languageOf` tells which one a clip shows in the film.
 */
async function arrivedMeanwhile(
  { id, clips }: Project,
  clipIds: readonly string[],
  languageOf: (clip: Clip) => string | null,
): Promise<AutomaticCommand[]> {
  const latest = await latestProject(id);
  return clips.flatMap((clip) => {
    const now = latest?.clips.find((each) => clipIds.includes(clip.id) && each.id === clip.id);
    if (!now || now === clip) return [];
    const language = languageOf(clip);
    const lines = captionsOf(clip);
    const entries = captionsOf(now).flatMap(({ captionId, text, translation }) => {
      const seen = lines.find((line) => line.captionId === captionId);
      const isNews = (!seen || seen.text === text) && seen?.translation?.language !== language;
      return isNews && translation?.language === language ? { captionId, ...translation, of: text } : [];
    });
    return entries.length > 0 ? { type: 'set-caption-translations', clipId: clip.id, entries } : [];
  });
}

function whyMissing(reason: string | undefined): string {
  if (!reason) return TRANSLATE_TEXTS.missing;
  const text = REFUSALS[reason] ?? reasonText(reason);
  return reason === 'space' ? text : TRANSLATE_TEXTS.refused(text);
}

export const fillTranslationsBeforeBake: RenderStep = async ({
  project,
  clipIds,
  translateTo = {},
  onTranslating,
  signal,
}) => {
  await newClipRuns;
  const languageOf = (clip: Clip) => translateTo[clip.id] ?? shownLanguageOf(clip);
  const measured = await arrivedMeanwhile(project, clipIds, languageOf);
  const commands: EditCommand[] = [];
  const held: Record<string, string> = {};
  const latest = () => [...measured, ...commands].reduce(applyCommand, project);
  const wanted = () => latest().clips.filter(({ id }) => clipIds.includes(id));
  for (const clip of wanted()) {
    const language = languageOf(clip);
    if (language && language !== shownLanguageOf(clip)) commands.push(showTranslationCommand(clip, language));
  }
  const shown = wanted().flatMap((clip) => {
    const language = shownLanguageOf(clip);
    return language ? { clip, language } : [];
  });

  const due = shown.filter(({ clip, language }) => lackingTranslation(clip, language).length > 0);
  /** After a failure the other clips are skipped, because each would wait for the same unreachable server. */
  let why: string | null = null;
  for (const [at, { clip, language }] of due.entries()) {
    if (why === null && !signal?.aborted) {
      onTranslating?.(at + 1, due.length);
      measured.push(...formerTranslation(project.id, clip, language));
      keepReplaced(project.id, clip, language);
      const { ok, reason } = await translationTurn(async () => {
        measured.push(...(await arrivedMeanwhile(latest(), [clip.id], languageOf)));
        const placed: unknown[] = [];
        const end = await fillClipTranslations({
          clipId: clip.id,
          language,
          project: latest,
          translate,
          signal,
          onCommand(command) {
            measured.push(command);
            // It is paid for. If the application ended while the other clips are translated, it would be lost. A clip
            // that was deleted meanwhile has it when undo brings it back. Without ids, it reaches lines that were split.
            const byText = command.entries.map((entry) => ({ ...entry, captionId: '' }));
            const fitting = (now: Project) =>
              now.clips.some(({ id }) => id === clip.id)
                ? [...commandsThatFit([command], project, now), { ...command, entries: byText }]
                : [command];
            placed.push(amendProject(project.id, fitting));
          },
          beforeFirst: () => ensureTranslationFont(language),
        });
        await Promise.all(placed);
        return end;
      });
      if (!ok) why = whyMissing(reason);
    }
    const now = wanted().find(({ id }) => id === clip.id);
    if (now && lackingTranslation(now, language).length > 0) held[clip.id] = why ?? TRANSLATE_TEXTS.missing;
  }

  // Clears an earlier error message, which is no longer true.
  if (due.length > 0 && why === null) translating.set({ outcome: null });

  const drawn = shown.filter(({ clip }) => !(clip.id in held) && !clip.design.translationFontFamily);
  for (const language of new Set(drawn.map((each) => each.language))) {
    if (!(await ensureTranslationFont(language)))
      editor.say(TRANSLATE_TEXTS.noFont(languageName(language)), { tone: 'fail' });
  }
  return { measured, commands, held };
};
