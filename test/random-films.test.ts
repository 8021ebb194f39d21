// A small part of what `scripts/compare-films.mjs` compares.
import { rmSync } from 'node:fs';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { designFields } from '#shared/project/checks/design-normalize.ts';
import type { Clip, Design, Project } from '#shared/project/project-types.ts';
import { clipNumber, momentNumber } from './films/any-clip.ts';
import { filmDifferences } from './films/film-frames.ts';
import { soundDifferences } from './films/film-sound.ts';
import { createFilmWorld, type FilmWorld } from './films/film-world.ts';
import { stageDifferences } from './films/stage-and-film.ts';
import { newFolder } from './harness.ts';

const numbers = Array.from({ length: 25 }, (_, at) => at + 1);
/** These settings of a project are replaced by others before a film is made, or only the editor uses them. */
const UNSEEN =
  'pauseAuto autoLayout hiddenCaptionStyle thumbnail subtitleCover removeMusic musicLevel translation';

let world: FilmWorld;
beforeAll(async () => {
  world = await createFilmWorld(newFolder('random-films'));
});
afterAll(() => rmSync(world.folder, { recursive: true }));

test('random clips use every setting of a design that changes the film', () => {
  const used = new Set(
    Array.from({ length: 200 }, (_, number) => clipNumber(world.media, number)).flatMap(({ clips }) =>
      Object.keys(clips[0]!.design),
    ),
  );
  expect(Object.keys(designFields).filter((field) => !used.has(field))).toEqual(UNSEEN.split(' '));
});

test('the stage shows of random clips what their films show', async () => {
  const cases = numbers.map((number) => ({
    project: clipNumber(world.media, number),
    moment: momentNumber(number),
  }));
  const found = await stageDifferences(world, cases);
  expect(
    found.flatMap((differences, at) => differences.map((told) => `clip ${numbers[at]}: ${told}`)),
  ).toEqual([]);
});

/** With music and narration, six channels, at another speed, in less than a second, and without sound. */
const HEARD = [268, 125, 104, 124, 135];

test.each(HEARD)('the stage plays clip %i as loud as its film', async (number) => {
  expect(await soundDifferences(world, clipNumber(world.media, number))).toEqual([]);
});

test('two frames show a full-range video in its own colours', async () => {
  const source = world.media.sources.find(({ path }) => path.endsWith('full.mp4'))!;
  const project = clipNumber(world.media, 1);
  const [clip] = project.clips as [Clip];
  const design: Design = { ...clip.design, dualFrame: { split: 0.5, top: {}, bottom: { zoom: 2 } } };
  const segments = clip.segments.map(({ angle: _angle, focus: _focus, ...segment }) => segment);
  const shown = { ...project, source, clips: [{ ...clip, design, segments }] };
  expect(await stageDifferences(world, [{ project: shown, moment: 0.5 }])).toEqual([[]]);
});

/**
 * The video of one cut is encoded in parts, over a picture that is there from the film's first moment on. At this speed,
 * the cut begins between two frames, and what turns above it shows each frame that is late. Another picture has gone
 * before the second part begins.
 */
function onPicture(project: Project): Project {
  const [clip] = project.clips as [Clip];
  const [path, other] = world.media.pictures as [string, string];
  const background = { kind: 'image', path, dim: 0 } as const;
  const picture = { kind: 'image', path: other, from: 0, x: 0.2, w: 0.6 } as const;
  const segments = clip.segments.map(({ layout: _own, ...segment }) => ({
    ...segment,
    transitionIn: 'dissolve' as const,
  }));
  const design: Design = {
    ...clip.design,
    layout: 'original-fit',
    background,
    dualFrame: undefined,
    speed: 1.5,
    layers: [
      { ...picture, id: 'turning', y: 0.1, to: 20, anim: 'spin' },
      { ...picture, id: 'gone', y: 0.6, to: 2 },
    ],
  };
  return { ...project, clips: [{ ...clip, design, segments }] };
}

test('a film is the same in one piece and in parts, and none of its frames flashes', async () => {
  const project = onPicture(clipNumber(world.media, 1, 'long'));
  expect(await filmDifferences(world, project, 'film')).toEqual([]);
});
