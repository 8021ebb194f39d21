// Translates the open clip, or makes a translated copy. Both continue when the tab or the clip is left.
import { languageName } from '#editing/translation/ko-languages.ts';
import {
  captionsOf,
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
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Caption, type Clip, newId } from '#shared/project/project-types.ts';
import { translationFontOf } from '#shared/translation.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { ensureTranslationFont } from '#ui/features/fonts/script-fonts.ts';
import { auth } from '#ui/features/sign-in/auth-store.ts';
import { answerRefusal } from '#ui/features/sign-in/sheets.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore } from '#ui/kit/state/store.ts';
import { TRANSLATE_TEXTS } from './ko-translate.ts';
import { rememberLanguage } from './languages.ts';

const TITLE_LINES = ['line1', 'line2', 'line3'] as const;

/** One translation runs at a time. `outcome` belongs to the clip in which it was started. */
export const translating = createStore({
  busy: null as 'clip' | 'copy' | null,
  clipId: '',
  outcome: null as Outcome | null,
});

/** The core gives no reason for a failure, so the page checks for a missing sign-in. */
export const translate: Translate = async (request) => {
  const answer = await qxDesktop!.shorts.translate(request);
  return answer.ok || answer.reason || auth.get().state?.signedIn !== false
    ? answer
    : { ok: false, reason: 'auth' };
};

const clipNow = (clipId: string) => editor.get().project.clips.find(({ id }) => id === clipId);
const failure = (text: string): Outcome => ({ text, failed: true });

async function run(busy: 'clip' | 'copy', language: string, work: (clip: Clip) => Promise<Outcome>) {
  const { clip } = editor.get();
  if (!clip || translating.get().busy) return;
  translating.set({ busy, clipId: clip.id, outcome: null });
  rememberLanguage(language);
  try {
    const outcome = await work(clip);
    translating.set({ outcome });
    const { clip: open, tab } = editor.get();
    const isSeen = open?.id === clip.id && tab === 'caption';
    if (outcome.failed && !isSeen && clipNow(clip.id)) editor.say(outcome.text, { tone: 'fail' });
  } finally {
    translating.set({ busy: null });
  }
}

/** After a refusal, tries again if the user signs in or agrees. */
export async function translateAsking(
  clipId: string,
  captions: readonly Caption[],
  language: string,
  onEntries: (entries: TranslationEntry[]) => void,
): Promise<TranslateRunResult & { why: string }> {
  for (;;) {
    const result = await translateCaptions({
      translate,
      captions,
      language,
      onEntries,
      alive: () => clipNow(clipId) !== undefined,
      beforeFirst: () => ensureTranslationFont(language),
    });
    const refusal = result.reason ? await answerRefusal(result.reason) : null;
    if (refusal?.next !== 'retry')
      return { ...result, why: refusal?.next === 'stop' ? refusal.text : TRANSLATE_TEXTS.failed };
  }
}

/** Translates only the missing lines if some are translated; otherwise all lines. */
export const translateClip = (language: string) =>
  run('clip', language, async (clip) => {
    const all = captionsOf(clip);
    const isBegun = lackingTranslation(clip, language).length > 0;
    const captions = isBegun ? all.filter(({ translation }) => translation?.language !== language) : all;
    const key = `translate:${clip.id}:${newId()}`;
    const { ok, partial, why } = await translateAsking(clip.id, captions, language, (entries) => {
      const now = clipNow(clip.id)!;
      const commands = translationCommands(now, captions, entries);
      if (commands.length > 0) commands.push(showTranslationCommand(now, language));
      for (const command of commands) editor.dispatchCoalesced(command, key, { goesOn: true });
    });
    if (ok) return { text: TRANSLATE_TEXTS.done(languageName(language)) };
    return failure(partial ? TRANSLATE_TEXTS.partial : why);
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

/** Makes the copy as one undo step after the translation has arrived. Without any translation, no copy is made. */
export const makeTranslatedCopy = (language: string) =>
  run('copy', language, async (clip) => {
    const captions = captionsOf(clip);
    const entries: TranslationEntry[] = [];
    const { ok, partial, why } = await translateAsking(clip.id, captions, language, (more) =>
      entries.push(...more),
    );
    if (!ok && !partial) return failure(why);
    const title = ok ? await translateTitle(clip, language) : {};
    const now = clipNow(clip.id);
    if (!now) return failure(TRANSLATE_TEXTS.failed);

    const name = languageName(language);
    const clipId = newId();
    const duplicate: EditCommand = {
      type: 'duplicate-clip',
      clipId: clip.id,
      newClipId: clipId,
      title: `${clip.title} · ${name}`,
    };
    // The copy's captions have new ids but the same order.
    const copy = applyCommand(editor.get().project, duplicate).clips.at(-1)!;
    const copied = captionsOf(copy);
    const copyIds = new Map(captionsOf(now).map(({ captionId }, at) => [captionId, copied[at]!.captionId]));
    const inCopy = <Line extends { captionId: string }>(lines: readonly Line[]) =>
      lines.flatMap((line) =>
        copyIds.has(line.captionId) ? { ...line, captionId: copyIds.get(line.captionId)! } : [],
      );
    editor.dispatchAll([
      duplicate,
      ...translationCommands(copy, inCopy(captions), inCopy(entries)),
      ...(Object.keys(title ?? {}).length > 0
        ? [{ type: 'set-title', clipId, title: title!, keepsName: true } as const]
        : []),
      { type: 'set-design', clipId, design: { captionBilingual: 'only', translation: { language } } },
    ]);
    const made = TRANSLATE_TEXTS.made(clip.title, name);
    editor.say(made, { action: { label: TRANSLATE_TEXTS.open, onClick: () => editor.openClip(clipId) } });
    if (!ok) return failure(TRANSLATE_TEXTS.madePartly);
    return title ? { text: made } : failure(TRANSLATE_TEXTS.madeWithoutTitle);
  });
