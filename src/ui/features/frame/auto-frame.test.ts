import { afterEach, expect, test, vi } from 'vitest';
import { failed } from '#shared/answer.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { framePeople } from './auto-frame.ts';

afterEach(() => vi.unstubAllGlobals());

test('a speaker stays in the picture when the faces cannot be searched again before a film', async () => {
  const atTheSide = { zoom: 1, alignX: 0, alignY: 50 };
  const project = edited(
    sampleProject,
    { type: 'set-design', clipId: 'clip', design: { layout: 'top-gradient' } },
    { type: 'set-segment-auto-frames', clipId: 'clip', frames: { a: atTheSide } },
  );
  const analyze = vi.fn(async (): Promise<unknown> => failed('busy'));
  vi.stubGlobal('qxDesktop', { shorts: { faces: { analyze } } });
  const measured = async (...commands: EditCommand[]) =>
    (await framePeople({ project: edited(project, ...commands), clipIds: ['clip'] })).measured;
  expect(await measured()).toEqual([]);
  // A layout that shows the whole picture needs no search.
  expect(
    await measured({ type: 'set-design', clipId: 'clip', design: { layout: 'blur-background' } }),
  ).toMatchObject([{ frames: { a: null, b: null } }]);
  expect(analyze).toHaveBeenCalledTimes(1);

  analyze.mockResolvedValue({ ok: true, faces: { a: null, b: null }, people: null });
  expect(await measured()).toMatchObject([{ frames: { a: null, b: null } }]);
});
