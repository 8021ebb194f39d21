import { expect, test, vi } from 'vitest';
import type { Project } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { askUntilFree, isLabelled, speakerMarks, wideSpeakerWindow } from './talk.ts';

const clip = sampleProject.clips[0]!;

test.each([
  [[[500, 520]], 1000, { from: 420, to: 600, same: false }],
  [[[980, 990]], 1000, { from: 820, to: 1000, same: false }],
  [[[10, 20]], 60, { from: 0, to: 60, same: false }],
  [
    [
      [0, 100],
      [101, 180],
    ],
    1000,
    { from: 0, to: 180, same: true },
  ],
  [
    [
      [0, 10],
      [500, 510],
    ],
    1000,
    null,
  ],
])('the voices of cuts %j in %d s are heard in %j', (cuts, seconds, window) => {
  const segments = cuts.map(([from, to]) => ({ ...clip.segments[0]!, sourceStart: from!, sourceEnd: to! }));
  expect(wideSpeakerWindow({ ...clip, segments }, seconds)).toEqual(window);
});

test("the server's labels take the place of the transcript's, for the source that they were made of", () => {
  const labelled = (sourcePath: string): Project => ({
    ...sampleProject,
    transcript: { ...sampleProject.transcript!, speakers: [[0, 30, '0:A']] },
    preciseSpeakers: { sourcePath, ranges: [[10, 20]], speakers: [[11, 19, 'p10:B']] },
  });
  const [own, foreign] = [labelled(sampleProject.source!.path), labelled('/other.mp4')];
  const ranges = [{ from: 10, to: 20 }];
  expect(speakerMarks(own, ranges)).toEqual([
    [0, 10, '0:A'],
    [20, 30, '0:A'],
    [11, 19, 'p10:B'],
  ]);
  expect(speakerMarks(foreign, ranges)).toEqual([[0, 30, '0:A']]);
});

test('a range that has grown is labelled anew, whole, and what is measured beside it stays', () => {
  const { path: sourcePath } = sampleProject.source!;
  const measure = (project: Project, from: number, to: number) =>
    edited(project, {
      ...{ type: 'set-precise-speakers', sourcePath, ranges: [[from, to]] },
      speakers: [[from, to, `p${from}:A`]],
    });
  const first = measure(sampleProject, 10, 20);
  expect([isLabelled(first, [{ from: 12, to: 20 }]), isLabelled(first, [{ from: 10, to: 21 }])]).toEqual([
    true,
    false,
  ]);
  const second = measure(first, 15, 25);
  expect(isLabelled(second, [{ from: 10, to: 25 }])).toBe(true);
  expect(second.preciseSpeakers!.speakers).toEqual([
    [10, 15, 'p10:A'],
    [15, 25, 'p15:A'],
  ]);
});

test('a busy core is asked again, but not for ever and not after a stop', async () => {
  const ask = vi.fn(async () => ({ ok: false as const, reason: 'busy' }));
  const end = async (stop: () => boolean) => [
    await askUntilFree(ask, async () => {}, stop),
    ask.mock.calls.length,
  ];
  expect(await end(() => false)).toMatchObject([{ reason: 'busy' }, 11]);
  expect(await end(() => ask.mock.calls.length > 11)).toMatchObject([{ reason: 'cancelled' }, 12]);
});
