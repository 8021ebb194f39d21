import { expect, test, vi } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { inbox } from '#ui/features/inbox/inbox-store.ts';
import { go, placeNow } from '#ui/places/place.ts';
import { reuseOrReExport } from './hand-off.ts';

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
    vi.spyOn(makeJobs, 'exportOneClip').mockImplementation(async () => {
      editor.openClip(clipId);
      return { clipId: 'clip' } as Awaited<ReturnType<typeof makeJobs.exportOneClip>>;
    });
    await reuseOrReExport();
    return placeNow().screen;
  };
  expect(await screenAfter('clip')).toBe('publish');
  expect(await screenAfter('other')).toBe('editor');
  expect(inbox.get().notices).toMatchObject([{ text: '「바다」 영상을 다 만들었어요' }]);
  await editor.get().notice!.action!.onClick();
  expect(placeNow().screen).toBe('publish');
});
