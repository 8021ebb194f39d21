import { beforeEach, expect, test, vi } from 'vitest';
import type { LibraryItem } from '#exports/library/requests.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { libraryRecord } from '#ui/editor/films/bake.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { inbox } from '#ui/features/inbox/inbox-store.ts';
import { go, placeNow } from '#ui/places/place.ts';
import { changeForm, changeTexts, fillEmptyTexts } from './form-actions.ts';
import { finishReExport, publishFromLibrary, reuseOrReExport, startReExport } from './hand-off.ts';
import { publishing } from './publish-store.ts';
import { prefillUploadTexts } from './upload-texts.ts';

test('once the film is made, its post opens; who edits another clip by now stays there and is told', async () => {
  const project = edited(sampleProject, {
    type: 'duplicate-clip',
    clipId: 'clip',
    newClipId: 'other',
    title: '',
  });
  const film = {
    projectId: project.id,
    clipId: 'clip',
    latest: true,
    fileState: 'ok',
    title: '바다',
    text: '오늘은 바다에 왔어요',
    marks: [],
  };
  const list = async () => ({ ok: true, items: [film] });
  vi.stubGlobal('qxDesktop', { shorts: { library: { list } } });
  const screenAfter = async (clipId: string) => {
    go({ screen: 'editor', projectId: project.id });
    editor.open(project, 'clip');
    const made = { clipId: 'clip' } as Awaited<ReturnType<typeof makeJobs.exportOneClip>>;
    const make = vi.spyOn(makeJobs, 'exportOneClip').mockResolvedValue(made);
    const opened = reuseOrReExport();
    // The list of films is still being read.
    editor.openClip(clipId);
    await opened;
    expect(make.mock.lastCall![1]!.clip!.id).toBe('clip');
    return placeNow().screen;
  };
  expect(await screenAfter('clip')).toBe('publish');
  expect(await screenAfter('other')).toBe('editor');
  expect(inbox.get().notices).toMatchObject([{ text: '「바다」 영상을 다 만들었어요' }]);
  await editor.get().notice!.action!.onClick();
  expect(placeNow().screen).toBe('publish');
});

const kept = new Map<string, string>();
vi.stubGlobal('localStorage', { getItem: kept.get.bind(kept), setItem: kept.set.bind(kept) });
beforeEach(() => kept.clear());

const at = '2027-01-01';
const consent = { get: async () => ({ meta: { qx_terms: { v: at, at, age14: true }, qx_age18_at: at } }) };
const result = { uploads: [{ title: '바다', description: '김밥이 4,500원이에요', hashtags: [] }] };
const copy = { generate: async () => ({ ok: true, result }), prefillSupported: async () => true } as never;

test.each([
  ['an AI has written goes, and can be taken back', undefined, ''],
  ['the user has written stays', '내 설명', '내 설명'],
])('once a film was made anew, its post is confirmed anew, and a text that %s', async (_, typed, after) => {
  const film = {
    ...{ id: 'old', projectId: sampleProject.id, clipId: 'clip', title: '바다' },
    ...{ text: '김밥 4,500원', latest: true, fileState: 'ok', marks: [] },
  } as unknown as LibraryItem;
  let items = [film];
  vi.stubGlobal('qxDesktop', {
    shorts: { library: { list: async () => ({ ok: true, items }) }, consent, copy },
  });
  await publishFromLibrary(items);
  if (typed) changeTexts({ description: typed });
  await fillEmptyTexts(publishing.get().set!);
  const before = publishing.get().set!.form.description;
  changeForm({ agreed: true });
  startReExport(0);
  editor.open(sampleProject, 'clip');
  vi.spyOn(makeJobs, 'exportOneClip').mockImplementation(async () => {
    items = [{ ...film, id: 'new', text: '김밥 3,800원' }, film];
    return { clipId: 'clip' } as Awaited<ReturnType<typeof makeJobs.exportOneClip>>;
  });
  await finishReExport(publishing.get().ticket!);
  const { form, earlierTexts } = publishing.get().set!;
  expect([form.description, form.agreed]).toEqual([after, false]);
  expect(earlierTexts.map(({ description }) => description)).toEqual(typed ? [] : [before]);
});

test('a text that was written ahead is found again although its film hides a caption', async () => {
  vi.stubGlobal('qxDesktop', { shorts: { consent, copy } });
  const { captionId } = sampleProject.clips[0]!.segments[0]!.captions[1]!;
  const hidden = edited(sampleProject, {
    type: 'set-caption-hidden',
    clipId: 'clip',
    captionId,
    hidden: true,
  });
  const project = {
    ...hidden,
    clips: hidden.clips.map((clip) => ({ ...clip, pick: { score: 1 } as never })),
  };
  await prefillUploadTexts(project, ['clip'], copy);
  await publishFromLibrary([{ id: 'film', fileState: 'ok', ...libraryRecord(project, 'clip') } as never]);
  expect(publishing.get().set!.form.description).toBe(result.uploads[0]!.description);
});
