// Edits of the publish form. The texts of a single video are saved immediately, so that no failure loses them.
import { parseTags, tagTextOf } from '#channel/publish/rules/platform-fit.ts';
import type { OwnText, PublishForm } from '#channel/publish/rules/upload-form.ts';
import { takeBack, withReplaced } from '#shared/earlier.ts';
import { same } from '#shared/project/checks/fields.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { COPY_FAILURES } from '#ui/features/copy/ask-copy.ts';
import { COPY_TEXTS } from '#ui/features/copy/ko-copy.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { askForOthers, giveBack, noteSaved } from '#ui/kit/state/kept-answers.ts';
import { changeItem, draftKeyOf, textsOf } from './hand-off.ts';
import { TEXTS } from './ko-publish.ts';
import {
  changeSet,
  type EarlierTexts,
  type PublishItem,
  type PublishSet,
  publishing,
} from './publish-store.ts';
import { saveEarlierTexts, saveUploadDraft } from './upload-drafts.ts';
import { mayWriteUnasked, prefill, readUploadText, uploadRequest } from './upload-texts.ts';

export const changeForm = (change: Partial<PublishForm>) =>
  changeSet({ form: { ...publishing.get().set!.form, ...change } });

function keepTexts(): void {
  const { items, form } = publishing.get().set!;
  if (items.length !== 1) return;
  const { row, title, aiTitle } = items[0]!;
  const hasAiTitle = title === aiTitle || undefined;
  const draftOf = ({ description, tagText }: OwnText) => ({
    title,
    hasAiTitle,
    description,
    tags: parseTags(tagText),
  });
  const slots = Object.entries({ all: form, ...form.own }).flatMap(([slot, texts]) =>
    texts ? [[slot, draftOf(texts)]] : [],
  );
  saveUploadDraft(draftKeyOf(row), Object.fromEntries(slots));
}

export function changeTexts(change: Partial<Pick<PublishForm, 'description' | 'tagText' | 'own'>>): void {
  changeForm(change);
  keepTexts();
}

export function changeTitle(index: number, title: string): void {
  changeItem(index, { title });
  keepTexts();
}

const subjectOf = ({ row, title }: PublishItem) => ({
  clipKey: draftKeyOf(row),
  text: row.text,
  title,
  language: row.language,
});

/** Fills in the empty form of a single video with AI texts, unless the user starts writing first. */
export async function fillEmptyTexts({ id, items, form, results }: PublishSet): Promise<void> {
  if (items.length !== 1 || results || form.description || form.tagText || !(await mayWriteUnasked())) return;
  await prefill(subjectOf(items[0]!), qxDesktop!.shorts.copy);
  const { set, sending } = publishing.get();
  // Texts must not change after the user has confirmed them.
  if (set?.id !== id || sending || set.form.agreed || set.form.description || set.form.tagText) return;
  const filled = textsOf([set.items[0]!.row], set.form);
  changeSet({ form: filled.form });
  const { title, aiTitle } = filled.items[0]!;
  if (mayReplaceTitle(set.items[0]!)) changeItem(0, { title, aiTitle });
}

/** A title that the user wrote isn't replaced. */
const mayReplaceTitle = ({ title, aiTitle }: PublishItem) => !title.trim() || title === aiTitle;

/** What written texts would replace. */
function textsNow(): EarlierTexts[number] | null {
  const { form, items } = publishing.get().set!;
  const { description, tagText } = form;
  const [item] = items;
  const title = item && mayReplaceTitle(item) ? item.title : undefined;
  return description || tagText ? { description, tagText, title } : null;
}

function showTexts({ title, ...texts }: EarlierTexts[number], earlierTexts: EarlierTexts): void {
  const [item] = publishing.get().set!.items;
  if (title !== undefined && mayReplaceTitle(item!)) changeItem(0, { title, aiTitle: title });
  changeSet({ earlierTexts });
  saveEarlierTexts(draftKeyOf(item!.row), earlierTexts);
  changeTexts(texts);
}

export function takeTextsBack(): void {
  const { latest, earlier } = takeBack(publishing.get().set!.earlierTexts, textsNow());
  if (latest) showTexts(latest, earlier);
}

function writtenTexts(result: object): EarlierTexts[number] | null {
  const texts = readUploadText(result);
  return texts && { title: texts.title, description: texts.description, tagText: tagTextOf(texts.tags) };
}

/** Writes texts on the user's request. They wait behind what he has typed meanwhile. */
export async function writeTexts({ id, items }: PublishSet): Promise<Outcome | null> {
  const before = textsNow();
  const subject = subjectOf(items[0]!);
  const request = { ...uploadRequest(subject), madeFor: subject.clipKey };
  const answer = await askForOthers(() => qxDesktop!.shorts.copy.generate(request)).catch(() => null);
  const { set, sending } = publishing.get();
  // The user may have left the page and opened the same video again.
  const isSameVideo =
    set?.items.length === 1 && draftKeyOf(set.items[0]!.row) === draftKeyOf(items[0]!.row) && !set.results;
  // The form shows what is being sent.
  if (!set || sending || (set.id !== id && (!isSameVideo || set.form.agreed))) {
    void giveBack(answer);
    return null;
  }
  if (answer && !answer.ok) {
    const text = COPY_FAILURES[answer.reason ?? 'failed'];
    if (text) return { text, failed: true };
    const refusal = await answerRefusal(answer.reason);
    return refusal.next === 'stop' ? { text: refusal.text, failed: true } : writeTexts(set);
  }
  const texts = answer?.ok && writtenTexts(answer.result);
  if (!texts) return { text: COPY_TEXTS.failed, failed: true };
  const now = textsNow();
  const isLate = now !== null && !same(now, before);
  if (isLate) showTexts(now, withReplaced(set.earlierTexts, texts));
  else showTexts(texts, withReplaced(set.earlierTexts, now));
  noteSaved(answer);
  return isLate ? { text: TEXTS.late } : null;
}
