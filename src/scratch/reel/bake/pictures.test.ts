/*
 * Checks how a photo is framed when text was found on it. A plain tan JPEG goes through the spot
 * finder with a fake text detector, and then through the shot planner. The finder stores its
 * results on the scene that the planner reads, so it has to run first.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { Box } from '#geometry/crop-framing.ts';
import type { PictureShot, ReelShot } from '#shared/scratch/shots.ts';
import type { CutScene } from '../cuts/cutter.ts';
import { planShots } from '../cuts/plan-shots.ts';
import { boxToFrame } from '../moves/frame-places.ts';
import { reelPlan, TITLE_FLOOR } from '../reel-plan.ts';
import type { PictureSize } from '../reel-scene.ts';
import { createSpotFinder } from './pictures.ts';

/** The cuts of a photo on which one text was found. */
async function shotsOf(src: PictureSize, text: Box) {
  const workDir = mkdtempSync(join(tmpdir(), 'pictures-test-'));
  const finder = createSpotFinder(
    {
      newTextDetector: () => ({ detect: async () => [{ boxes: [text] }], dispose() {} }) as never,
      // Without faces, the text alone decides the crop.
      newFaceDetector: () => undefined,
    },
    { signal: new AbortController().signal, workDir, plain: false },
  );
  const bytes = await sharp({ create: { width: src.w, height: src.h, channels: 3, background: 'tan' } })
    .jpeg()
    .toBuffer();
  const scene: CutScene = { kind: 'photo', path: 'shop.jpg', photoKind: 'lifestyle', src, voice: null };
  await finder.spotOf(scene, { bytes, src, path: 'shop.jpg' });
  rmSync(workDir, { recursive: true });
  const { cuts } = planShots({ scenes: [scene], plan: reelPlan([{ voiceSeconds: 11 }]) });
  expect(cuts.flat().length).toBeGreaterThan(2);
  return { scene, shots: cuts.flat() as (ReelShot & PictureShot)[] };
}

test.each([
  [540, 960],
  [720, 960],
])("a shop's name at the top of a photo of %d by %d pixels stays below the title", async (w, h) => {
  const sign = { x: 0.2, y: 0.1, w: 0.6, h: 0.1 };
  const { scene, shots } = await shotsOf({ w, h }, sign);
  for (const shot of shots) {
    // A raised copy is taller and its boxes have moved down, so box and size must both come from
    // the copy when the shot shows it.
    const raised = shot.path === scene.raised?.path && scene.raised;
    const { y } = boxToFrame(raised ? raised.textBoxes[0]! : sign, raised ? raised.src : { w, h }, shot);
    const move = shot.motion;
    if (!move || !('z' in move)) throw new Error(`${shot.path} doesn't move`);
    // Checks both ends of the zoom, which grows distances from its centre. With y 0.4, centre 0.5
    // and zoom 1.1, the text lands at 0.39. It may pass the title's edge by less than 0.015.
    for (const end of [0, 1] as const)
      expect((y - move.cy[end]) * move.z[end] + 0.5).toBeGreaterThan(TITLE_FLOOR - 0.015);
  }
});

test('a wide photo with a clock on its right is shown as a whole', async () => {
  const { shots } = await shotsOf({ w: 1920, h: 1080 }, { x: 0.66, y: 0.2, w: 0.16, h: 0.26 });
  expect(new Set(shots.map(({ view }) => view))).toEqual(new Set(['whole']));
});
