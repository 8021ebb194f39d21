import { expect, test, vi } from 'vitest';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { areFacesKnown, knownHeads, lookForFaces } from './known-faces.ts';

test('on a wide frame, titles avoid whoever is in each shot instead of a place between them', async () => {
  const project = edited(
    sampleProject,
    {
      type: 'add-clip',
      clipId: 'talk',
      title: '',
      segments: [{ id: 'cut', sourceStart: 0, sourceEnd: 5 }],
    },
    { type: 'set-design', clipId: 'talk', design: { aspect: '16:9' } },
  );
  const clip = project.clips.find(({ id }) => id === 'talk')!;
  const [left, middle, right] = [0.2, 0.5, 0.8].map((cx) => ({ cx, cy: 0.3, h: 0.2, aspect: 16 / 9 }));
  const shots = [
    { start: 0, face: left, pair: null },
    { start: 2, face: right, pair: null },
  ];
  const analyze = async ({ segments: [cut] }: { segments: { cutEnd?: number }[] }) => ({
    ...{ ok: true, people: null, faces: { cut: middle } },
    shots: cut!.cutEnd ? { cut: shots } : {},
  });
  vi.stubGlobal('qxDesktop', { shorts: { faces: { analyze } } });
  await lookForFaces(project, clip);
  const places = (from: number) =>
    knownHeads(project, clip, clip.segments, { start: from, end: 5 }).map(({ x, w }) => x + w / 2);
  expect(places(0)).toEqual([expect.closeTo(0.2), expect.closeTo(0.8)]);
  expect(places(3)).toEqual([expect.closeTo(0.8)]);

  // The camera may change again in what is added to the cut.
  const known = (sourceEnd: number) =>
    areFacesKnown(project, { ...clip, segments: [{ ...clip.segments[0]!, sourceEnd }] });
  expect([known(4), known(5.3), known(8)]).toEqual([true, true, false]);
  vi.unstubAllGlobals();
});
