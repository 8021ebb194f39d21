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

test('the last of many small cuts shows the speaker where the camera has changed', async () => {
  const changesAt = 17;
  const project = edited(
    sampleProject,
    { type: 'set-source', source: { ...sampleProject.source!, path: '/interview.mp4' } },
    {
      type: 'add-clip',
      clipId: 'talk',
      title: '면담',
      segments: Array.from({ length: 10 }, (_, at) => ({
        id: `${at}`,
        sourceStart: 2 * at,
        sourceEnd: 2 * at + 1.5,
      })),
    },
    { type: 'set-design', clipId: 'talk', design: { layout: 'top-gradient' } },
  );
  const shotAt = (start: number) => {
    const face = { cx: Number(start >= changesAt), cy: 0.4, h: 0.2, aspect: 16 / 9 };
    return { start, face, pair: null };
  };
  const analyze = async ({ segments }: { segments: { id: string; start: number; cutEnd: number }[] }) => ({
    ok: true,
    people: null,
    faces: Object.fromEntries(segments.map(({ id, start }) => [id, shotAt(start).face])),
    shots: Object.fromEntries(
      segments.map(({ id, start, cutEnd }) => [
        id,
        start < changesAt && cutEnd > changesAt ? [shotAt(start), shotAt(changesAt)] : [],
      ]),
    ),
  });
  vi.stubGlobal('qxDesktop', { shorts: { faces: { analyze } } });
  const { measured } = await framePeople({ project, clipIds: ['talk'] });
  expect(measured).toMatchObject([{ frames: { 0: { alignX: 0 }, 7: { alignX: 0 }, 9: { alignX: 100 } } }]);
});
