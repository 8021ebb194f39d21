import { expect, test, vi } from 'vitest';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { forgetHistories, keepHistory, takeHistory } from '#ui/editor/project/kept-histories.ts';
import { failedPress } from '#ui/kit/popups/failed-press.ts';
import { createProjectList } from './project-list.ts';

function setUp() {
  const rows = [{ id: 'one' }, { id: 'two' }];
  const project = {
    list: async () => rows,
    remove: vi.fn(async (_: object): Promise<unknown> => ({ ok: true, sources: ['a.mp4', 'b.mp4'] })),
  };
  const keep = {
    get: vi.fn(async (): Promise<unknown> => ({ ok: true, projectTags: { one: ['강의'] } })),
    setProjectTags: vi.fn(async (_: object): Promise<unknown> => null),
  };
  const sources = {
    list: vi.fn(async (_: object) => ({
      ok: true,
      items: [
        { file: 'a.mp4', bytes: 2 ** 30, keep: null },
        { file: 'b.mp4', bytes: 1, keep: 'used' },
      ],
    })),
    clean: vi.fn(async (_: object) => ({ ok: true, freedBytes: 2 ** 30 })),
  };
  const list = createProjectList(() => ({ project, shorts: { keep, sources } }) as never);
  return { project, keep, sources, list };
}

test('only a second press on the same project removes it, and its unused videos may follow', async () => {
  const { project, sources, list } = setUp();
  // Other tests may have left histories. Since they were forgotten, new ones are kept only once a project has opened.
  forgetHistories();
  takeHistory(sampleProject);
  const past = [{ source: { path: '/library/c.mp4' } }];
  keepHistory({ past, present: { id: 'one' }, future: [] } as never);
  await list.refresh();
  await list.removeProjectWithSources('one');
  await list.removeProjectWithSources('two');
  expect(project.remove).not.toHaveBeenCalled();
  await list.removeProjectWithSources('two');
  expect(list.get()).toMatchObject({ rows: [{ id: 'one' }], armed: null, offer: { files: ['a.mp4'] } });
  expect(list.get().notice?.text).toContain('1.0GB');
  await list.cleanSources();
  // Undo in another project can bring this one back.
  const held = ['/library/c.mp4'];
  expect(sources.list).toHaveBeenCalledWith({ files: ['a.mp4', 'b.mp4'], held });
  expect(sources.clean).toHaveBeenCalledWith({ files: ['a.mp4'], held });

  project.remove.mockRejectedValueOnce(new Error('the disk refuses'));
  await list.removeProjectWithSources('one');
  await list.removeProjectWithSources('one');
  expect(list.get()).toMatchObject({ rows: [{ id: 'one' }], notice: { tone: 'fail' } });
});

test('tags show at once; the latest edit wins, and a failed one is taken back', async () => {
  const { keep, list } = setUp();
  await list.refresh();
  const answers: ((answer: unknown) => void)[] = [];
  keep.setProjectTags.mockImplementation(() => new Promise((done) => answers.push(done)));
  const edits = [list.setProjectTagsNow('one', ['면접']), list.setProjectTagsNow('one', ['면접', '특강'])];
  expect(list.get().tags.one).toEqual(['면접', '특강']);
  answers[1]!({ ok: true, projectTags: { one: ['면접', '특강'] } });
  answers[0]!({ ok: true, projectTags: { one: ['면접'] } });
  await Promise.all(edits);
  expect(list.get().tags.one).toEqual(['면접', '특강']);

  keep.get.mockRejectedValueOnce(new Error('gone'));
  const failing = list.setProjectTagsNow('one', []);
  answers[2]!({ ok: false, reason: 'invalid' });
  await failing;
  expect(list.get().tags.one).toEqual(['면접', '특강']);
  expect(failedPress.get().told?.text).toContain('저장하지 못했어요');
});
