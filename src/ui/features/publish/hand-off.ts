// Opens the publish page: from the list of exported videos, from the editor, or after a new export.
import { tagTextOf } from '#channel/publish/rules/platform-fit.ts';
import type { PublishForm } from '#channel/publish/rules/upload-form.ts';
import { givenTitle } from '#editing/copy/given-title.ts';
import type { LibraryItem } from '#exports/library/requests.ts';
import { withReplaced } from '#shared/earlier.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import { clipDigest, hasShape } from '#shared/project/clip-digest.ts';
import type { Aspect, Project } from '#shared/project/project-types.ts';
import { isSocialPlatform, POST_LIMITS } from '#shared/social.ts';
import { auth } from '#ui/account/auth-store.ts';
import { openSheet } from '#ui/account/sheets.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { type EditorState, editor } from '#ui/editor/project/editor-store.ts';
import { pushNotices } from '#ui/features/inbox/inbox-store.ts';
import { renderNotices } from '#ui/features/inbox/render-notices.ts';
import { go, placeNow } from '#ui/places/place.ts';
import { PUBLISH } from './ko-publish.ts';
import {
  changeSet,
  type PublishItem,
  type PublishSet,
  publishing,
  type ReExportTicket,
} from './publish-store.ts';
import { clipKeyOf, dropOutdatedDraft, readEarlierTexts, readUploadDrafts } from './upload-drafts.ts';
import { prefillUploadTexts, wordsKey } from './upload-texts.ts';

const NO_TEXTS = { description: '', tagText: '', own: {} };
const NEW_FORM: PublishForm = {
  ...NO_TEXTS,
  privacy: 'public',
  agreed: false,
  later: false,
  scheduledAt: '',
  spread: 'daily',
  tiktok: {},
};

let sets = 0;

export const isPublishable = ({ fileState }: LibraryItem) => fileState === 'ok';
export const draftKeyOf = ({ id, projectId, clipId }: LibraryItem) =>
  projectId && clipId ? clipKeyOf(projectId, clipId) : id;

/** Returns null when the project is missing or unreadable. */
export async function loadProject(id: string): Promise<Project | null> {
  if (editor.get().project.id === id) return editor.get().project;
  const answer = await qxDesktop!.project.load({ id }).catch(() => null);
  return answer?.ok ? normalizeProject(answer.project) : null;
}

/** Saved texts of a single video fill the form. With several videos, each uses its own texts. */
export function textsOf(rows: readonly LibraryItem[], form: PublishForm) {
  for (const row of rows) dropOutdatedDraft(draftKeyOf(row), wordsKey(row.text));
  const drafts = readUploadDrafts();
  const items = rows.map((row): PublishItem => {
    const draft = drafts.get(draftKeyOf(row))?.all;
    const aiTitle = draft?.prefilled || draft?.hasAiTitle ? draft.title : undefined;
    const ownTitle = (!aiTitle && draft?.title) || givenTitle(row.title);
    const title = (ownTitle || aiTitle || '').slice(0, POST_LIMITS.title);
    if (!draft || rows.length === 1) return { row, title, aiTitle };
    return { row, title, aiTitle, description: draft.description, tagText: tagTextOf(draft.tags) };
  });
  const filled = { ...form, own: { ...form.own } };
  for (const [slot, { description, tags }] of Object.entries(
    (rows.length === 1 && drafts.get(draftKeyOf(rows[0]!))) || {},
  )) {
    const texts = { description, tagText: tagTextOf(tags) };
    if (isSocialPlatform(slot)) filled.own[slot] = texts;
    else Object.assign(filled, texts);
  }
  return { items, form: filled };
}

const TYPED = ['title', 'description', 'tagText', 'creditsOff'] as const;

const isSameVideo = (one: PublishItem) => (other: PublishItem) =>
  draftKeyOf(one.row) === draftKeyOf(other.row);
const has = ({ items }: Pick<PublishSet, 'items'>, item: PublishItem) => items.some(isSameVideo(item));

/**
 * What was typed for several videos is stored nowhere else, so it stays with those that are chosen again, unless the user
 * has written other texts since. Their common texts and settings stay, too. `earlier` holds the sets, the latest first.
 */
function withTyped({ items, form }: Pick<PublishSet, 'items' | 'form'>, earlier: readonly PublishSet[]) {
  const earlierOf = (item: PublishItem) => {
    const versions = earlier.find((set) => has(set, item))?.items.filter(isSameVideo(item)) ?? [];
    return versions.find(({ row }) => row.id === item.row.id) ?? versions[0];
  };
  const isSingle = items.length === 1;
  const keptItems = items.map((item) => {
    const before = earlierOf(item);
    // The other texts of a single video are in the form.
    const typed = (isSingle ? (['title', 'creditsOff'] as const) : TYPED).filter(
      (field) =>
        before?.given &&
        before[field] !== before.given[field] &&
        (item.aiTitle || item[field] === before.given[field]),
    );
    return { ...item, ...Object.fromEntries(typed.map((field) => [field, before![field]])), given: item };
  });
  const common = isSingle ? undefined : earlier.find((set) => items.some((item) => has(set, item)))?.form;
  // Both must be chosen for each post.
  return { items: keptItems, form: common ? { ...common, tiktok: {}, agreed: false } : form };
}

/** The sets of several videos that wait to be posted, the latest first. */
function unpostedSets(): PublishSet[] {
  const { set, asides } = publishing.get();
  if (!set || set.items.length < 2) return [...asides];
  if (!set.results) return [set, ...asides];
  return asides.map((each) => ({ ...each, items: each.items.filter((item) => !has(set, item)) }));
}

/** While posts are being sent, the current videos stay. */
export async function publishFromLibrary(rows: readonly LibraryItem[]): Promise<void> {
  const { state } = auth.get();
  if (state?.loginConfigured && !state.signedIn && (await openSheet('sign-in')) !== 'yes') return;
  if (!publishing.get().sending) {
    const earlier = unpostedSets();
    const { items, form } = withTyped(textsOf(rows.filter(isPublishable), NEW_FORM), earlier);
    const [first, ...others] = items;
    const earlierTexts = first && others.length === 0 ? readEarlierTexts(draftKeyOf(first.row)) : [];
    const unread = {
      chosen: null,
      marks: null,
      areMarksBroken: false,
      oldNumbers: {},
      sent: [],
      results: null,
      note: null,
    };
    // A single video takes over only its title.
    const isReplaced = (set: PublishSet) =>
      items.length !== 1 && set.items.every((item) => has({ items }, item));
    publishing.set({
      set: { id: ++sets, items, form, earlierTexts, disclose: false, ...unread },
      asides: earlier.filter((set) => !isReplaced(set)),
      ticket: null,
    });
  }
  go({ screen: 'publish' });
}

export function changeItem(index: number, change: Partial<PublishItem>): void {
  const items = publishing.get().set?.items.map((item, at) => (at === index ? { ...item, ...change } : item));
  changeSet({ items });
}

/** Returns the films, newest first. */
async function listFilms(): Promise<LibraryItem[]> {
  const answer = await qxDesktop!.shorts.library.list().catch(() => null);
  return answer?.ok ? answer.items : [];
}

/** Returns a clip's newest film, or its newest one in a shape. Undefined when that can't be posted. */
async function newestFilm(projectId: string, clipId: string, aspect?: Aspect) {
  const isIt = (film: LibraryItem) =>
    film.projectId === projectId && film.clipId === clipId && hasShape(film, aspect);
  const row = (await listFilms()).find(isIt);
  return row && isPublishable(row) ? row : undefined;
}

/** Returns a batch's finished videos as rows of the library. */
export async function finishedUploads(projectId: string, clipIds: readonly string[]): Promise<LibraryItem[]> {
  const rows = (await listFilms()).filter(
    (row) => row.latest && row.projectId === projectId && isPublishable(row),
  );
  return clipIds.flatMap((id) => rows.find(({ clipId }) => clipId === id) ?? []);
}

/**
 * Exports the clip that was open when the user asked. Returns undefined when that failed or was cancelled. A posted file
 * is never overwritten.
 */
async function exportShown(shown: EditorState, earlier: LibraryItem | undefined) {
  const { project, clip } = shown;
  const replace = earlier?.marks.length === 0 ? earlier.path : undefined;
  if (!clip || !(await makeJobs.exportOneClip({ replace }, shown))) return undefined;
  const row = await newestFilm(project.id, clip.id);
  if (!row) editor.say(PUBLISH.notListed);
  return row;
}

/** Goes on after a clip's export. Whoever has left the clip meanwhile isn't taken away, but told that it is ready. */
function goOnAfter(
  { projectId, clipId }: Pick<ReExportTicket, 'projectId' | 'clipId'>,
  film: LibraryItem | undefined,
  goOn: () => unknown,
) {
  const { project, clip } = editor.get();
  if (project.id === projectId && clip?.id === clipId) return goOn();
  if (!film) return;
  const now = Date.now();
  pushNotices(renderNotices({ projectId, runKey: now, made: 1, failed: 0, title: film.title }, now));
  if (placeNow().projectId)
    editor.say(PUBLISH.ready(film.title), { action: { label: PUBLISH.title, onClick: goOn } });
}

/** Posts the open clip's video. It is exported first, unless the last export is still up to date. */
export async function reuseOrReExport(): Promise<void> {
  const shown = editor.get();
  const { project, clip } = shown;
  if (!clip) return;
  const earlier = await newestFilm(project.id, clip.id, clip.design.aspect ?? '9:16');
  const isCurrent = earlier && !earlier.differs && earlier.digest === clipDigest(project, clip.id);
  const row = isCurrent ? earlier : await exportShown(shown, earlier);
  if (row) await goOnAfter({ projectId: project.id, clipId: clip.id }, row, () => publishFromLibrary([row]));
}

export function openCheckClip(index: number): void {
  const { projectId, clipId, digest } = publishing.get().set!.items[index]!.row;
  if (!digest) changeItem(index, { unsure: true });
  go({ screen: 'editor', projectId: projectId!, clipId: clipId! });
}

export function startReExport(index: number): void {
  const { id, items } = publishing.get().set!;
  const { projectId, clipId } = items[index]!.row;
  if (!projectId || !clipId) return;
  changeItem(index, { reExportFailed: false });
  publishing.set({ ticket: { publishId: id, index, projectId, clipId } });
  go({ screen: 'editor', projectId, clipId });
}

/**
 * Puts a newly made film in the place of the earlier one. What an AI has written about the earlier one may tell the old
 * price, so the user confirms the texts anew.
 */
function replaceFilm(set: PublishSet, index: number, row: LibraryItem): void {
  const rows = set.items.map((item, at) => (at === index ? row : item.row));
  const given = textsOf(rows, rows.length === 1 ? { ...set.form, ...NO_TEXTS } : set.form);
  const film = withTyped(given, [set]).items[index]!;
  const { description, tagText } = set.form;
  const isReplaced = description !== given.form.description || tagText !== given.form.tagText;
  changeSet({
    items: set.items.map((item, at) => (at === index ? film : item)),
    form: { ...given.form, agreed: false },
    earlierTexts: withReplaced(set.earlierTexts, isReplaced ? { description, tagText } : null),
  });
}

/** Called in the editor once the ticket's clip is open. */
export async function finishReExport(ticket: ReExportTicket): Promise<void> {
  const { publishId, index, projectId, clipId } = ticket;
  if (publishing.get().ticket !== ticket) return;
  publishing.set({ ticket: null });
  const row = await exportShown(editor.get(), await newestFilm(projectId, clipId));
  const { set } = publishing.get();
  if (set?.id === publishId) {
    if (row) replaceFilm(set, index, row);
    else changeItem(index, { reExportFailed: true });
  }
  goOnAfter(ticket, row, () => go({ screen: 'publish' }));
}

/** A clip that is about to be posted may have been corrected and made anew in the editor. */
async function takeNewFilm(projectId: string, clipId: string): Promise<void> {
  const isIt = ({ row }: PublishItem) => row.projectId === projectId && row.clipId === clipId;
  const earlier = publishing.get().set?.items.find(isIt)?.row;
  const film = earlier && (await newestFilm(projectId, clipId, earlier.choices?.aspect));
  const { set, sending } = publishing.get();
  const index = set && !set.results && !sending ? set.items.findIndex(isIt) : -1;
  if (film && index >= 0) replaceFilm(set!, index, film);
}

export async function prefillExported({ projectId, clipId }: { projectId: string; clipId: string }) {
  await takeNewFilm(projectId, clipId);
  const project = await loadProject(projectId);
  if (project) await prefillUploadTexts(project, [clipId], qxDesktop!.shorts.copy);
}
