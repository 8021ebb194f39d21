/*
 * Checks what the library record of a film tells about its contents. One test passes the payload
 * and the record on to the AI label; the other builds clips with varying picture paths and
 * compares the credit fields.
 */
import { expect, test } from 'vitest';
import { exportAiInfo } from '#shared/ai-label.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import type { Project } from '#shared/project/project-types.ts';
import { sampleProject } from '#shared/testing/sample-project.ts';
import { libraryRecord } from './bake.ts';

test.each([
  [true, ['scratch']],
  [false, []],
])('scenes made from scratch (by an AI: %s) reach the label through the record alone', (ai, kinds) => {
  // Copies the sample instead of changing it, as both tests share the object.
  const source = { ...sampleProject.source!, scratch: { template: 'story', ai, scenes: [] } };
  const project: Project = { ...sampleProject, source };
  const { id } = project.clips[0]!;
  const film = { payload: buildPayload(project, id)!, record: libraryRecord(project, id) };
  expect(exportAiInfo(film).kinds).toEqual(kinds);
});

test('a film tells of everything that may ask for a credit, wherever the clip shows it', () => {
  const [clip] = sampleProject.clips;
  const layer = (id: string, path: string) =>
    ({ id, kind: 'image', path, from: 0, to: 1, x: 0, y: 0, w: 0.2 }) as const;
  // Only the emoji path varies. Music and brand are cleared so that nothing from the sample's own
  // design can add to the paths.
  const recordOf = (emoji: string) => {
    const design = {
      ...clip!.design,
      layers: [layer('a', '/library/photo.jpg'), layer('b', emoji)],
      background: { kind: 'image', path: '/library/wall.jpg', dim: 0 } as const,
      bgm: undefined,
      brand: undefined,
    };
    return libraryRecord({ ...sampleProject, clips: [{ ...clip!, design }] }, clip!.id);
  };
  const moving = '/emoji/anim-512/emoji_u1f600.png';
  // The list must match in full and in order, layers before the background; other fields of the
  // record are ignored.
  expect(recordOf(moving)).toMatchObject({
    emojiCredit: true,
    stockPaths: ['/library/photo.jpg', moving, '/library/wall.jpg'],
  });
  // Neither asks for the credit: one lies in the animated folder under a `qx-` name, the other has
  // an ordinary name in the 3D folder. The folder alone or the name alone is not enough.
  const own = ['/emoji/anim-512/emoji_uqx-heart.png', '/emoji/3d-512/emoji_u1f600.png'];
  expect(own.map((path) => recordOf(path).emojiCredit)).toEqual([undefined, undefined]);
});
