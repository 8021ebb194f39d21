/** Measures the pictures of a reel as they are seen, and prepares them so that ffmpeg draws them correctly. */
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Box } from '#geometry/crop-framing.ts';
import { eachLimit } from '#kit/each-limit.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { unlessAborted } from '#kit/time-limit.ts';
import {
  bitmapOf,
  isPlainPicture,
  jpegOfWidth,
  uprightSize,
  withRoomAbove,
} from '#media/pictures/upright.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { type ScenePhotoKind, SPARE_KINDS } from '#shared/scratch/plan.ts';
import type { FaceDetector } from '#vision/detect/face-sample.ts';
import type { TextDetector } from '#vision/finders/text-detector.ts';
import { scratchFileIn } from '../../intake/flow-files.ts';
import { blendsIn, calmSpotOf, edgeColorOf } from '../../intake/photos/photo-measures.ts';
import type { CutScene } from '../cuts/cutter.ts';
import { fitOf, onlyView, viewsOf } from '../cuts/views.ts';
import { cropFor } from '../moves/face-places.ts';
import { rowHalves } from '../moves/screen-rows.ts';
import { TITLE_FLOOR } from '../reel-plan.ts';
import {
  isVideoKind,
  type PictureFacts,
  type PictureSize,
  type RaisedPicture,
  showsPicture,
} from '../reel-scene.ts';
import { originOf } from './check-scenes.ts';
import type { BakeJob } from './types.ts';

const LANES = 3;
const SPARES_MAX = 6;
/** Widths in pixels of the copies that are measured. */
const FILL_WIDTH = 64;
const ROWS_WIDTH = 180;
const SPOT_WIDTH = 108;
const TEXT_WIDTH = 720;
/** Less than this share of a picture's height isn't worth a copy. */
const ROOM_MIN = 0.005;
/** What a card must leave free above and below a detected face, as shares of its height: the hair and the chin. */
const HEAD = { hair: 0.3, chin: 0.15 };
/** ffmpeg holds all pictures of a reel in memory at once. The canvas has half as many pixels. */
const DRAWN_PIXELS_MAX = 16_000_000;

interface Picture {
  bytes: Buffer;
  src: PictureSize;
  /** Path of the file that ffmpeg reads. */
  path: string;
}

/**
 * Returns null for a file that is no picture. Each file is read once, so that scenes with the same picture share a
 * path.
 */
type ReadPicture = (path: string) => Promise<Picture | null>;

export function createPictureReader({ workDir }: BakeJob): ReadPicture {
  const known = new Map<string, Promise<Picture | null>>();

  async function read(path: string, copyPath: string): Promise<Picture | null> {
    const bytes = await readFile(path);
    const size = uprightSize(bytes);
    if (!size) return null;
    const src = { w: size.width, h: size.height };
    const scale = Math.min(1, Math.sqrt(DRAWN_PIXELS_MAX / (src.w * src.h)));
    if (scale === 1 && (await isPlainPicture(bytes))) return { bytes, src, path };
    const copy = await jpegOfWidth(bytes, src.w * scale, 95);
    if (!copy) return null;
    await writeFile(copyPath, copy);
    return { bytes: copy, src, path: copyPath };
  }

  return (path) => {
    if (!known.has(path)) known.set(path, read(path, join(workDir, `picture-${known.size}.jpg`)));
    return known.get(path)!;
  };
}

async function groundOf(
  { bytes }: Picture,
  kind: ScenePhotoKind,
): Promise<Pick<PictureFacts, 'fill' | 'blends' | 'rows'>> {
  const small = await bitmapOf(bytes, FILL_WIDTH);
  if (!small) return {};
  const fill = edgeColorOf(small.bitmap, small.width, small.height);
  const screen = kind === 'screen' ? await bitmapOf(bytes, ROWS_WIDTH) : null;
  return {
    fill,
    blends: blendsIn(small.bitmap, small.width, small.height, fill),
    ...(screen && { rows: rowHalves(screen) }),
  };
}

/** Returns a picture of a video's first moments, which show under the card. It is cropped as in the reel. */
async function videoPicture(
  { path, focus = 0.5 }: CutScene,
  outPath: string,
  { run }: BakeJob,
): Promise<Picture | null> {
  if (!path) return null;
  const crop = `crop=w='min(iw,ih*9/16)':h='min(ih,iw*16/9)':x='clip(iw*${focus}-ow/2,0,iw-ow)'`;
  const args = ['-v', 'error', '-y', '-ss', '0.5', '-i', path, '-frames:v', '1', '-vf', crop, outPath];
  try {
    await run('ffmpeg', args);
    const bytes = await readFile(outPath);
    const size = uprightSize(bytes);
    return size && { bytes, src: { w: size.width, h: size.height }, path: outPath };
  } catch {
    return null;
  }
}

const headOf = (face: Box): Box => ({
  ...face,
  y: face.y - HEAD.hair * face.h,
  h: face.h * (1 + HEAD.hair + HEAD.chin),
});

/** Adds room for the title above a picture, as much as the crop begins above it. The boxes move down with it. */
async function raise(
  { bytes, src: { w, h } }: Picture,
  { texts, faces }: Found,
  crop: Box,
  path: string,
): Promise<(Picture & { facts: RaisedPicture }) | null> {
  const room = Math.ceil(-crop.y * h);
  const copy = await withRoomAbove(bytes, room, 95).catch(() => null);
  if (!copy) return null;
  await writeFile(path, copy);
  const src = { w, h: h + room };
  const lower = (box: Box) => ({ ...box, y: (box.y * h + room) / src.h, h: (box.h * h) / src.h });
  const boxes = { textBoxes: texts.map(lower), faces: faces.map(lower), crop: lower(crop) };
  return { bytes: copy, src, path, facts: { path, src, ...boxes } };
}

export interface SpotDetectors {
  newTextDetector(): TextDetector | undefined;
  newFaceDetector(): FaceDetector | undefined;
}

interface Found {
  texts: Box[];
  faces: Box[];
}

/**
 * Finds the height at which a card covers the least of a scene's picture and neither text nor a face, or null if it
 * would cover a face everywhere. Also stores the
 * text boxes on the scene. The detectors process one picture at a time, and find nothing on machines that don't support
 * them.
 */
export function createSpotFinder(
  { newTextDetector, newFaceDetector }: SpotDetectors,
  { signal, workDir, plain }: Pick<BakeJob, 'signal' | 'workDir' | 'plain'>,
) {
  const inTurn = createSerialQueue();
  const found = new Map<Picture, Promise<Found>>();
  /** Scenes with the same picture share its copy. */
  const raised = new Map<Picture, ReturnType<typeof raise>>();
  let detectors: { text?: TextDetector; face?: FaceDetector } = {};
  let isDisposed = false;
  const isOver = () => isDisposed || signal.aborted;

  async function lookAt({ bytes }: Picture): Promise<Found> {
    const { text, face } = detectors;
    const jpeg = (text ?? face) && (await jpegOfWidth(bytes, TEXT_WIDTH, 85));
    // A detector must not be used after it was disposed of, because that would start it again.
    const texts = jpeg && !isOver() ? await text?.detect([jpeg]).catch(() => null) : null;
    const faces = jpeg && !isOver() ? await face?.detect([jpeg]).catch(() => null) : null;
    return { texts: texts?.[0]?.boxes ?? [], faces: faces?.[0]?.faces ?? [] };
  }

  function foundOn(picture: Picture): Promise<Found> {
    if (found.size === 0) detectors = { text: newTextDetector(), face: newFaceDetector() };
    const boxes = found.get(picture) ?? inTurn(() => lookAt(picture));
    found.set(picture, boxes);
    return boxes;
  }

  function raisedOf(picture: Picture, boxes: Found, crop: Box | undefined) {
    if (!crop || crop.y > -ROOM_MIN) return null;
    const copy =
      raised.get(picture) ?? raise(picture, boxes, crop, join(workDir, `raised-${raised.size}.jpg`));
    raised.set(picture, copy);
    return copy;
  }

  return {
    async spotOf(scene: CutScene, picture: Picture): Promise<number | null> {
      const seen = await unlessAborted(foundOn(picture), signal);
      let [shown, { texts, faces }]: [Picture, Found] = [picture, seen];
      let place = {};
      if (showsPicture(scene)) {
        // What is written at the top, such as a shop's name, would lie under the title, too. The frame isn't moved to its
        // side, since it may be the label of something in the background.
        const written = texts
          .filter(({ y }) => y < TITLE_FLOOR)
          .map((box) => ({ ...box, x: (1 - box.w) / 2 }));
        const kept = faces.length > 0 ? faces : written;
        const crop = fitOf(scene.photoKind) === 'cover' ? cropFor(kept, picture.src) : undefined;
        const higher = await raisedOf(picture, seen, crop);
        const inside = crop && { ...crop, y: Math.max(0, crop.y) };
        Object.assign(scene, { textBoxes: texts, faces, crop: inside, raised: higher?.facts });
        const first = plain ? onlyView(scene) : viewsOf(scene).views[0];
        place = first.place;
        if (higher?.path === first.place.path) {
          shown = higher;
          ({ textBoxes: texts, faces } = higher.facts);
        }
      }
      const small = await bitmapOf(shown.bytes, SPOT_WIDTH);
      signal.throwIfAborted();
      if (!small) return null;
      const boxes = { textBoxes: texts, faces: faces.map(headOf) };
      const { y, scores } = calmSpotOf(small.bitmap, small.width, small.height, { ...place, ...boxes });
      if (scores.some(({ face }) => !face)) return y;
      // A price is shown in any case. The lowest place covers the least of a face.
      return scene.priced ? scores.at(-1)!.y : null;
    },
    dispose() {
      isDisposed = true;
      detectors.text?.dispose();
      detectors.face?.dispose();
    },
  };
}

/**
 * Stores size, fill colour and path on every scene with a picture. Returns the positions of the cards, including those
 * on videos.
 */
export const preparePictures = (
  scenes: readonly CutScene[],
  readPicture: ReadPicture,
  job: BakeJob,
  finder: ReturnType<typeof createSpotFinder>,
): Promise<(number | null)[]> =>
  eachLimit(scenes, LANES, async (scene) => {
    if (isVideoKind(scene.kind)) {
      const still = await videoPicture(scene, join(job.workDir, `still-${scenes.indexOf(scene)}.jpg`), job);
      return still && finder.spotOf(scene, still);
    }
    const picture = showsPicture(scene) ? await readPicture(scene.path) : null;
    if (!picture) return null;
    Object.assign(scene, { path: picture.path, src: picture.src });
    if (scene.kind === 'photo') Object.assign(scene, await groundOf(picture, scene.photoKind ?? 'lifestyle'));
    return finder.spotOf(scene, picture);
  });

/** Skips files that are missing or no pictures. */
export async function sparePhotos(
  given: unknown,
  dir: string,
  readPicture: ReadPicture,
): Promise<PictureFacts[]> {
  const listed = listOf(given)
    .slice(0, SPARES_MAX)
    .map((each) => asRecord(each) ?? {});
  const spares = await eachLimit(listed, LANES, async ({ file, kind, origin }) => {
    const path = await scratchFileIn(dir, file);
    const picture = path && (await readPicture(path));
    const photoKind = SPARE_KINDS.find((each) => each === kind) ?? 'lifestyle';
    const ground = picture ? await groundOf(picture, photoKind) : {};
    if (!picture || !ground.fill) return [];
    return [{ path: picture.path, src: picture.src, photoKind, ...ground, origin: originOf(origin) }];
  });
  return spares.flat();
}
