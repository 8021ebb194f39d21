import { expect, test } from 'vitest';
import { sourceWindowRect } from '#geometry/crop-framing.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Design, FaceSummary, Project } from '#shared/project/project-types.ts';
import { edited, sampleProject } from '#shared/testing/sample-project.ts';
import { framesForPeople, type KnownPeople } from './people-frames.ts';

const face = (cx: number, cy = 0.4, aspect = 16 / 9): FaceSummary => ({ cx, cy, h: 0.15, aspect });
const clipWith = (people: Record<string, KnownPeople>, design: Partial<Design>): Project =>
  edited(
    { ...sampleProject, clips: [] },
    {
      type: 'add-clip',
      clipId: 'clip',
      title: '',
      segments: Object.keys(people).map((id, at) => ({ id, sourceStart: at, sourceEnd: at + 1 })),
    },
    { type: 'set-design', clipId: 'clip', design },
  );
const framesIn = (people: Record<string, KnownPeople>, design: Partial<Design>) =>
  framesForPeople(clipWith(people, design).clips[0]!, ({ id }) => people[id]!);

test('a layout that crops the picture shows the person, wherever they sit', () => {
  const across = (cx: number, layout: Design['layout']) => {
    const { cut } = framesIn({ cut: { face: face(cx) } }, { layout });
    const targetAspect = layout === 'square-title' ? 1 : 9 / 16;
    const { x, w } = sourceWindowRect(cut ?? {}, { sourceAspect: 16 / 9, targetAspect });
    return (cx - x) / w;
  };
  for (const layout of ['top-gradient', 'square-title'] as const)
    for (const cx of [0.17, 0.33, 0.5, 0.67, 0.83]) {
      expect(across(cx, layout)).toBeGreaterThan(0.25);
      expect(across(cx, layout)).toBeLessThan(0.75);
    }
  // An upright video keeps the head that a square in its middle would cut off.
  const { cut } = framesIn({ cut: { face: face(0.5, 0.2, 9 / 16) } }, { layout: 'square-title' });
  expect(cut!.alignY).toBeLessThan(10);
  expect(framesIn({ cut: { face: face(0.1) } }, { layout: 'blur-background' })).toEqual({ cut: null });
});

test('the picture rests while a speaker sways, also in cuts that were not searched, and shows both of a pair', () => {
  const swaying = { a: { face: face(0.2) }, b: { face: face(0.22) }, c: { face: undefined } };
  const { a, b, c } = framesIn(swaying, { layout: 'top-gradient' });
  expect(a).not.toBeNull();
  expect([b, c]).toEqual([a, a]);
  const pair = [face(0.32), face(0.68)];
  expect(framesIn({ cut: { face: pair[0], pair } }, { layout: 'square-title' })).toEqual({ cut: null });
});

test('each shot of a cut shows its own person, and the picture rests where nobody has moved', () => {
  const shots = [0.2, 0.8, 0.81, 0.2].map((cx, index) => ({ start: index / 5, face: face(cx), pair: null }));
  const { cut, next } = framesIn(
    { cut: { face: face(0.5), shots }, next: { face: face(0.21) } },
    { layout: 'top-gradient' },
  );
  const [left, right] = [0.2, 0.8].map(
    (cx) => framesIn({ cut: { face: face(cx) } }, { layout: 'top-gradient' }).cut,
  );
  expect(cut).toEqual({
    ...left,
    shots: [
      { start: 0.2, ...right },
      { start: 0.6, ...left },
    ],
  });
  expect(next).toEqual(left);
});

test('a framing by the user takes the place of the found one', () => {
  const found = { zoom: 1, alignX: 0, alignY: 50 };
  const frameAfter = (...commands: EditCommand[]) => {
    const project = edited(
      clipWith({ cut: { face: face(0.1) } }, { layout: 'top-gradient' }),
      { type: 'set-segment-auto-frames', clipId: 'clip', frames: { cut: found } },
      ...commands,
    );
    return buildPayload(project, 'clip')!.candidate!.segments![0]!.frame;
  };
  expect(frameAfter()).toEqual(found);
  const own = { zoom: 1, alignX: 80, alignY: 50 };
  expect(frameAfter({ type: 'set-segment-frame', clipId: 'clip', segmentId: 'cut', frame: own })).toEqual(
    own,
  );
  expect(frameAfter({ type: 'set-design', clipId: 'clip', design: { videoAlignX: 50 } })).toBeUndefined();
  // A face is followed only where it is known.
  const follow: EditCommand = { type: 'set-design', clipId: 'clip', design: { faceFollow: 'track' } };
  expect(frameAfter(follow)).toEqual(found);
  const faces = { cut: face(0.1) };
  expect(frameAfter(follow, { type: 'set-segment-faces', clipId: 'clip', faces })).toBeUndefined();
});
