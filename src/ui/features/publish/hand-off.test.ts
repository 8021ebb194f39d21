import { expect, test, vi } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { makeJobs } from '#ui/editor/controls/workspace-actions.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { goHome, placeNow } from '#ui/places/place.ts';
import { reuseOrReExport } from './hand-off.ts';

test('once the film is made, its post opens, but not over another clip that the user edits by now', async () => {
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
    marks: [],
  };
  const list = async () => ({ ok: true, items: [film] });
  vi.stubGlobal('localStorage', { getItem: () => null });
  vi.stubGlobal('qxDesktop', { shorts: { library: { list } } });
  const jobs = makeJobs.get();
  const screenAfter = async (clipId: string) => {
    goHome();
    editor.open(project, 'clip');
    vi.spyOn(makeJobs, 'exportOneClip').mockImplementation(async () => {
      editor.openClip(clipId);
      vi.spyOn(makeJobs, 'get').mockReturnValue({
        ...jobs,
        finished: { clipId: 'clip' } as typeof jobs.finished,
      });
    });
    await reuseOrReExport();
    return placeNow().screen;
  };
  expect(await screenAfter('other')).toBe('home');
  expect(await screenAfter('clip')).toBe('publish');
});
