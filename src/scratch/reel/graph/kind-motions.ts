/** Moves a sorted photo through a scene without cuts. In a long scene, the movement starts again several times. */
import type { ScenePhotoKind } from '#shared/scratch/plan.ts';
import type { Travel } from '#shared/scratch/shots.ts';
import { fitOf } from '../cuts/views.ts';
import { along, CENTRED, progressOf, ramp, type ZoomExpr } from '../moves/move-expr.ts';
import { PRODUCT_Y, REEL } from '../reel-plan.ts';
import type { PictureFacts } from '../reel-scene.ts';
import { type Chain, concatOf, fitFilter, type ReelGraph, through, zoompan } from './reel-graph.ts';

/** Seconds. A scene longer than the first value is divided into parts of at most the second. */
const CUT_AFTER = 5;
const CUT_EVERY = 2.5;
/** Frames for the rise of a product, and for the end of its punch movement. */
const RISE_FRAMES = 9;
const PUNCH = 0.08;
const PUNCH_AFTER = 3;

interface KindMotion {
  zoom: Travel;
  rise?: true;
  punch?: boolean;
  pan?: { axis: 'x' | 'y'; back: boolean };
}

function motionFor(kind: ScenePhotoKind, seconds: number, hasFaces: boolean, index: number): KindMotion {
  if (kind === 'product') return { zoom: [1.03, 1.08], rise: true, punch: seconds > PUNCH_AFTER };
  if (kind === 'detail') return { zoom: [1.06, 1.06], pan: { axis: 'y', back: false } };
  if (kind === 'screen') return { zoom: [1, 1.03] };
  // Scenes with an odd index zoom out and pan backwards, the others do the reverse.
  const back = index % 2 === 1;
  return { zoom: back ? [1.06, 1] : [1, 1.06], pan: hasFaces ? undefined : { axis: 'x', back } };
}

/**
 * Each part takes its share of the frames still left, so the parts add up to `frames`. At 30
 * frames per second, 151 frames are 5.03 seconds, which gives three parts of 50, 51 and 50.
 */
export function cutParts(frames: number): number[] {
  const seconds = frames / REEL.fps;
  // The tiny subtraction keeps a rounding error from adding a part when the length is a multiple
  // of 2.5 seconds.
  const count = seconds <= CUT_AFTER ? 1 : Math.ceil(seconds / CUT_EVERY - 1e-9);
  let left = frames;
  return Array.from({ length: count }, (_, part) => {
    const own = Math.round(left / (count - part));
    left -= own;
    return own;
  });
}

function kindZoomExpr({ zoom, rise, punch, pan }: KindMotion, frames: number, part: number): ZoomExpr {
  const time = progressOf(frames);
  const expr: ZoomExpr = { z: along(zoom, time), ...CENTRED };
  if (punch) {
    const at = Math.round((frames - 1) / 2);
    // `sgn` makes the factor 0 before frame `at`, 0.5 on it and 1 after it. The zoom therefore
    // jumps in the middle of the part, and the ramp's argument falls from 1 to 0 in nine frames.
    expr.z += `+${PUNCH}*(sgn(on-${at})+1)/2*${ramp(`1-(on-${at})/${RISE_FRAMES}`)}`;
  }
  if (pan) {
    const side = pan.axis === 'x' ? 'iw' : 'ih';
    // Odd parts pan the other way, so each begins at the side where the one before it ended.
    const goesBack = pan.back !== (part % 2 === 1);
    expr[pan.axis] = `(${side}-${side}/zoom)*${goesBack ? `(1-${time})` : time}`;
  }
  // At the starting zoom of 1.03, about 1.46% of the height lies above a centred view, so this
  // shift of 1.2% stays inside the picture.
  if (rise && part === 0) expr.y += `-ih*0.012*${ramp(`1-on/${RISE_FRAMES}`)}`;
  return expr;
}

export function kindPictureGraph(
  graph: ReelGraph,
  { path, photoKind, fill, faces, crop }: PictureFacts & { photoKind: ScenePhotoKind },
  index: number,
  frames: number,
): Chain {
  const motion = motionFor(photoKind, frames / REEL.fps, Boolean(faces?.length), index);
  const fit = fitFilter(fitOf(photoKind), fill, photoKind === 'product' ? PRODUCT_Y : 0.5, crop);
  // All parts pass the same path and fit, so `still` decodes and fits the photo once and splits
  // it.
  return concatOf(
    cutParts(frames).map((own, part) =>
      graph.exactly(through(graph.still(path, fit), zoompan(kindZoomExpr(motion, own, part), own)), own),
    ),
  );
}
