// Translates the open clip, or makes a translated copy. Both go on when the clip or the project is left.
import type { TranslateAnswer } from '#ai/translate/requests.ts';
import { languageName, withLanguage } from '#editing/translation/ko-languages.ts';
import {
  captionsOf,
  captionsWithout,
  lackingTranslation,
  showTranslationCommand,
  type TranslateRunResult,
  type TranslationEntry,
  translateCaptions,
  translationCommands,
} from '#editing/translation/translate-captions.ts';
import {
  answerReader,
  askTranslation,
  requestLinesOf,
  type Translate,
} from '#editing/translation/translate-lines.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import {
  type Caption,
  type Clip,
  newId,
  type Project,
  type TitleBlock,
} from '#shared/project/project-types.ts';
import { translationFontOf } from '#shared/translation.ts';
import { auth, forOneUser } from '#ui/account/auth-store.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { SAVE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import {
  amendProject,
  changeProject,
  latestProject,
  type Placed,
} from '#ui/editor/project/change-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { ensureTranslationFont } from '#ui/features/fonts/script-fonts.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { askForOthers } from '#ui/kit/state/kept-answers.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { formerTranslation, keepReplaced, keepTranslation } from './earlier-translations.ts';
import { TRANSLATE_TEXTS } from './ko-translate.ts';
import { rememberLanguage } from './languages.ts';

const TITLE_LINES = ['line1', 'line2', 'line3'] as const;

/** One translation runs at a time. `outcome` belongs to the clip in which it was started. */
export const translating = createStore({
  busy: null as 'clip' | 'copy' | null,
  clipId: '',
  outcome: null as Outcome | null,
});

/** The core doesn't name a missing sign-in, so the page checks for it. */
export const translate: Translate = async (request) => {
  const answer = await qxDesktop!.shorts.translate(request);
  return answer.ok || answer.reason || auth.get().state?.signedIn !== false
    ? answer
    : { ok: false, reason: 'auth' };
};

/** The clip that a translation was ordered for. Its project may be closed meanwhile. */
export interface AskedClip {
  projectId: string;
  clip: Clip;
}

const clipIn = ({ clips }: Project, clipId: string) => clips.find(({ id }) => id === clipId);
const isOpen = (projectId: string) => editor.get().project.id === projectId;
const failure = (text: string): Outcome => ({ text, failed: true });

function askedNow(): AskedClip | null {
  const { clip, project } = editor.get();
  return clip && { projectId: project.id, clip };
}

async function run(busy: 'clip' | 'copy', language: string, work: (asked: AskedClip) => Promise<Outcome>) {
  const asked = askedNow();
  if (!asked || translating.get().busy) return;
  const { projectId, clip } = asked;
  translating.set({ busy, clipId: clip.id, outcome: null });
  rememberLanguage(language);
  try {
    const outcome = await work(asked);
    translating.set({ outcome });
    const { clip: open, tab } = editor.get();
    const isSeen = open?.id === clip.id && tab === 'caption';
    if (outcome.failed && !isSeen && isOpen(projectId)) editor.say(outcome.text, { tone: 'fail' });
  } finally {
    translating.set({ busy: null });
  }
}

/**
 * One translation follows the other, wherever they were ordered: in two panels, for new clips or for a film. Each sends
 * only what the ones before it have left.
 */
export const translationTurn = createSerialQueue();

/** Leaves out the captions that have been translated into this language since they were asked for. */
async function stillLacking({ projectId, clip }: AskedClip, captions: readonly Caption[], language: string) {
  const project = await latestProject(projectId);
  const now = project && clipIn(project, clip.id);
  const translations = new Map(now && captionsOf(now).map((line) => [line.captionId, line.translation]));
  return captions.filter(({ captionId, translation }) => {
    const latest = translations.get(captionId);
    return latest?.language !== language || same(latest, translation);
  });
}

/** After a refusal, tries again if the user signs in or agrees. */
async function translateAsking(
  asked: AskedClip,
  captions: readonly Caption[],
  language: string,
  onEntries: (entries: TranslationEntry[]) => unknown,
): Promise<TranslateRunResult & { why: string | null }> {
  const { projectId, clip } = asked;
  const mayOrder = forOneUser();
  for (;;) {
    const result = await translationTurn(async () => {
      const laid: unknown[] = [];
      const lacking = await stillLacking(asked, captions, language);
      const shown = lacking.flatMap(({ translation }) =>
        translation?.language === language ? translation.text : [],
      );
      const isShown = (answer: TranslateAnswer) =>
        answer.ok && answer.lines.every(({ text }) => shown.some((line) => line.includes(text)));
      const end = await translateCaptions({
        translate: (request) => askForOthers(() => translate(request), isShown),
        captions: lacking,
        language,
        onEntries: (entries) => void laid.push(onEntries(entries)),
        alive: () =>
          mayOrder() && (!isOpen(projectId) || clipIn(editor.get().project, clip.id) !== undefined),
        beforeFirst: () => ensureTranslationFont(language),
      });
      await Promise.all(laid);
      return end;
    });
    const refusal = result.reason ? await answerRefusal(result.reason) : null;
    if (refusal?.next === 'retry' && mayOrder()) continue;
    const why = refusal?.next === 'stop' ? refusal.text : TRANSLATE_TEXTS.failed;
    return { ...result, why: result.ok ? null : result.partial ? TRANSLATE_TEXTS.partial : why };
  }
}

/**
 * Gives a paid translation to the states in which the clip still has these lines. If it was deleted meanwhile, undo
 * brings it back with them.
 */
const keepForUndo = (
  { projectId, clip }: AskedClip,
  captions: readonly Caption[],
  entries: readonly TranslationEntry[],
) => amendProject(projectId, () => translationCommands(clip, captions, entries));

/**
 * Translates these captions and lays each answer into the clip at once, as one undo step. Returns why that failed, or
 * null.
 */
export async function translateInto(
  asked: AskedClip,
  captions: readonly Caption[],
  language: string,
  alsoDo: (clip: Clip) => EditCommand[] = () => [],
): Promise<string | null> {
  keepReplaced(asked.projectId, asked.clip, language);
  const step = `translate:${asked.clip.id}:${newId()}`;
  const ends: Placed[] = [];
  const place = (project: Project, entries: readonly TranslationEntry[]) => {
    const clip = clipIn(project, asked.clip.id);
    const commands = translationCommands(clip, captions, entries);
    return clip && commands.length > 0 ? [...commands, ...alsoDo(clip)] : null;
  };
  const lay = async (entries: readonly TranslationEntry[]) => {
    const end = await changeProject(asked.projectId, (project) => place(project, entries), step);
    if (end === 'unfit') await keepForUndo(asked, captions, entries);
    ends.push(end);
  };
  const { why } = await translateAsking(asked, captions, language, lay);
  if (ends.includes('waiting')) return SAVE_TEXTS.waiting;
  return ends.includes('unfit') ? TRANSLATE_TEXTS.changed : why;
}

/** Translates these captions and leaves the clip as it is. */
export async function translateAside(asked: AskedClip, captions: readonly Caption[], language: string) {
  const entries: TranslationEntry[] = [];
  const result = await translateAsking(asked, captions, language, (more) => entries.push(...more));
  return { ...result, entries };
}

/** A dub translates the lines as well, and leaves their captions as they are. */
export const isHiddenOnly = (clip: Clip, language: string): boolean =>
  !clip.design.captionBilingual && lackingTranslation(clip, language).length === 0;

/**
 * Translates only the missing lines if some are translated; otherwise all lines. Those that are hidden are only shown, and
 * those that another language has replaced come back.
 */
export const translateClip = (language: string) =>
  run('clip', language, async (asked) => {
    const former = formerTranslation(asked.projectId, asked.clip, language);
    if (isHiddenOnly(asked.clip, language) || former.length > 0) {
      if (former.length > 0) keepReplaced(asked.projectId, asked.clip, language);
      await ensureTranslationFont(language);
      const placed = await changeProject(asked.projectId, (project) => {
        const clip = clipIn(project, asked.clip.id);
        return clip ? [...former, showTranslationCommand(clip, language)] : null;
      });
      if (placed === 'placed') return { text: TRANSLATE_TEXTS.done(languageName(language)) };
      return failure(placed === 'waiting' ? SAVE_TEXTS.waiting : TRANSLATE_TEXTS.changed);
    }
    const isBegun = lackingTranslation(asked.clip, language).length > 0;
    if (!isBegun) keepTranslation(asked.projectId, asked.clip, language);
    const captions = isBegun ? captionsWithout(asked.clip, language) : captionsOf(asked.clip);
    const why = await translateInto(asked, captions, language, (now) => [
      showTranslationCommand(now, language),
    ]);
    if (why) return failure(why);
    const now = clipIn(editor.get().project, asked.clip.id);
    // Lines that were changed meanwhile still lack their translation.
    return now && lackingTranslation(now, language).length > 0
      ? failure(TRANSLATE_TEXTS.partial)
      : { text: TRANSLATE_TEXTS.done(languageName(language)) };
  });

/** Returns the title's translated lines; null when the request failed. */
async function translateTitle({ design: { title } }: Clip, language: string) {
  const sent = TITLE_LINES.map((name, at) => ({
    name,
    lines: requestLinesOf(`title-${at + 1}`, title?.[name] ?? ''),
  }));
  const lines = sent.flatMap((line) => line.lines);
  if (lines.length === 0) return {};
  const answer = await askTranslation(translate, { language, lines });
  if (!answer.ok) return null;
  const read = answerReader(answer.lines);
  const came = Object.fromEntries(
    sent.map(({ name, lines: own }) => [name, read(own)]).filter(([, text]) => text),
  );
  // No built-in font supports these scripts, and a title must not depend on the computer's fonts.
  const fontFamily = Object.keys(came).length > 0 && translationFontOf(language)?.family;
  return fontFamily
    ? { ...came, fontFamily, line1FontPreset: null, line2FontPreset: null, line3FontPreset: null }
    : came;
}

interface Translated {
  language: string;
  /** The captions that were sent. */
  captions: readonly Caption[];
  entries: readonly TranslationEntry[];
  title: Patch<TitleBlock>;
}

/** Returns null when the clip was deleted. */
function copyCommands(
  project: Project,
  { id }: Clip,
  newClipId: string,
  { language, captions, entries, title }: Translated,
): EditCommand[] | null {
  const now = clipIn(project, id);
  if (!now) return null;
  const duplicate: EditCommand = {
    type: 'duplicate-clip',
    clipId: id,
    newClipId,
    title: withLanguage(now.title, language),
  };
  // The copy's captions have new ids but the same order.
  const copy = applyCommand(project, duplicate).clips.at(-1)!;
  const copied = captionsOf(copy);
  const copyIds = new Map(captionsOf(now).map(({ captionId }, at) => [captionId, copied[at]!.captionId]));
  // A line that a split has given a new id since is known by its text.
  const inCopy = <Line extends { captionId: string }>(lines: readonly Line[]) =>
    lines.map((line) => ({ ...line, captionId: copyIds.get(line.captionId) ?? line.captionId }));
  return [
    duplicate,
    ...translationCommands(copy, inCopy(captions), inCopy(entries)),
    ...(Object.keys(title).length > 0
      ? [{ type: 'set-title', clipId: newClipId, title, keepsName: true } as const]
      : []),
    {
      type: 'set-design',
      clipId: newClipId,
      design: { captionBilingual: 'only', translation: { language } },
    },
  ];
}

/** Makes the copy as one undo step after the translation has arrived. Without any translation, no copy is made. */
export const makeTranslatedCopy = (language: string) =>
  run('copy', language, (asked) => makeCopy(asked, language));

async function makeCopy(asked: AskedClip, language: string): Promise<Outcome> {
  const { clip, projectId } = asked;
  const clipId = newId();
  const mayOrder = forOneUser();
  // The copy takes the translations that the clip has.
  const captions = captionsWithout(clip, language);
  const { ok, partial, why, entries } = await translateAside(asked, captions, language);
  if (why && !partial) return failure(why);
  const titleOrNone = async () => (mayOrder() ? translateTitle(clip, language) : null);
  const title = ok ? await titleOrNone() : {};
  const translated = { language, captions, entries, title: title ?? {} };
  const placed = await changeProject(projectId, (project) => copyCommands(project, clip, clipId, translated));
  if (placed === 'unfit') await keepForUndo(asked, captions, entries);
  if (placed !== 'placed')
    return failure(placed === 'waiting' ? SAVE_TEXTS.waiting : TRANSLATE_TEXTS.changed);

  const made = TRANSLATE_TEXTS.made(clip.title, languageName(language));
  if (isOpen(projectId))
    editor.say(made, { action: { label: TRANSLATE_TEXTS.open, onClick: () => editor.openClip(clipId) } });
  if (!ok) return failure(TRANSLATE_TEXTS.madePartly);
  return title ? { text: made } : failure(TRANSLATE_TEXTS.madeWithoutTitle);
}
