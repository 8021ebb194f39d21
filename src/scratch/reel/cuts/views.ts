/** Lists the framings for a picture: the whole picture first, then close views. */
import type { Box } from '#geometry/crop-framing.ts';
import { clamp } from '#shared/numbers.ts';
import type { Point } from '#shared/render/caption-types.ts';
import type { ScenePhotoKind } from '#shared/scratch/plan.ts';
import type { PictureFit, Travel, WindowMove } from '#shared/scratch/shots.ts';
import {
  bigBoxes,
  boxesCenter,
  boxToFrame,
  FRAME_SIZE,
  fitScale,
  insideFrame,
  type ViewWindow,
} from '../moves/frame-places.ts';
import { round3, SCREEN_BAND } from '../reel-plan.ts';
import type { PictureFacts } from '../reel-scene.ts';

/** Close views never enlarge the picture's pixels by more than this factor. */
const UPSCALE_MAX = 2.4;
/** A picture that allows less zoom than this has no close views. */
const CLOSE_CAP_MIN = 1.3;
const CLOSE_MIN = 1.25;
/** With less zoom than this, a second cut of the same picture would look like an error. */
const CLOSE_AGAIN = 1.4;
const SCREEN_CLOSE = 1.6;
const FACE_WIDTH_MIN = 0.03;

export interface View {
  name: string;
  /** When absent, the whole frame is shown. */
  base?: ViewWindow;
  closeUp: boolean;
  focus?: Point;
  steady?: true;
}

/** Boxes and `area` are shares of the frame. `area` is the part that the whole picture covers. */
export interface ViewFacts {
  views: View[];
  boxes: Box[];
  faces: Box[];
  area: Box;
  fit: PictureFit;
  zoomCap: number;
}

export function fitOf(kind: ScenePhotoKind | undefined): PictureFit {
  if (kind === 'screen') return 'screen';
  return kind === 'product' || kind === 'detail' ? 'contain' : 'cover';
}

/**
 * Places a screen capture that is larger than the space between title and captions, so that it fills that space with
 * its texts in the middle.
 */
function screenBase(z: number, { area, boxes }: Pick<ViewFacts, 'area' | 'boxes'>): ViewWindow {
  const [top, bottom] = [SCREEN_BAND.top, 1 - SCREEN_BAND.bottom];
  const middle = boxesCenter(boxes)?.y ?? area.y + area.h / 2;
  const lowest = area.y + area.h - (bottom - 0.5) / z;
  const cy = Math.min(lowest, Math.max(area.y + (0.5 - top) / z, middle - ((top + bottom) / 2 - 0.5) / z));
  return { z: round3(z), cx: 0.5, cy: round3(insideFrame(cy, z)) };
}

function screenViews(facts: Pick<ViewFacts, 'area' | 'boxes' | 'zoomCap'>): View[] {
  const close = Math.min(SCREEN_CLOSE, facts.zoomCap, 1 / Math.max(0.3, facts.area.w));
  const views: View[] = [{ name: 'screen-full', base: screenBase(1, facts), closeUp: false }];
  if (close > 1.05) views.push({ name: 'screen-close', base: screenBase(close, facts), closeUp: true });
  return views;
}

function photoViews(kind: ScenePhotoKind | undefined, { boxes, faces, area, zoomCap }: ViewFacts): View[] {
  const [first] = faces;
  const focus = first && { x: first.x + first.w / 2, y: first.y + first.h / 2 };
  const views: View[] = [{ name: 'full', closeUp: false, focus }];
  if (zoomCap < CLOSE_CAP_MIN) return views;

  const close = (name: string, x: number, y: number, z: number) => {
    const [cx, cy] = [round3(clamp(x, 0, 1)), round3(clamp(y, 0, 1))];
    const base = { z: round3(clamp(z, CLOSE_MIN, zoomCap)), cx, cy };
    // A movement goes towards the picture's text by default. For a close view of a face it goes towards the face.
    views.push({ name, base, closeUp: true, ...(name === 'face' && { focus: { x: cx, y: cy } }) });
  };
  const [face] = faces.toSorted((one, other) => other.w * other.h - one.w * one.h);
  const text = boxesCenter(boxes);
  const showsPlace = !kind || kind === 'lifestyle';

  if (face) close('face', face.x + face.w / 2, face.y + 0.7 * face.h, 1 + 0.5 / Math.max(0.12, 1.6 * face.w));
  if (text && !showsPlace) close('text', text.x, text.y, 1.6);
  if (kind === 'product') {
    close('top', 0.5, area.y + 0.22 * area.h, 1.7);
    close('body', 0.5, area.y + 0.62 * area.h, 1.55);
  }
  if (kind === 'detail') close('detail', 0.5, area.y + 0.35 * area.h, 1.5);
  if (showsPlace && !face) {
    close('hands', 0.5, 0.62, 1.25);
    close('upper', 0.5, 0.38, 1.28);
  }
  return views;
}

export function viewsOf({
  photoKind,
  src = FRAME_SIZE,
  faces = [],
  textBoxes = [],
  crop,
}: PictureFacts): ViewFacts {
  const fit = fitOf(photoKind);
  const onFrame = (box: Box) => boxToFrame(box, src, fit, crop);
  const facts: ViewFacts = {
    views: [],
    boxes: bigBoxes(textBoxes.map(onFrame)),
    faces: faces.map(onFrame).filter(({ w }) => w >= FACE_WIDTH_MIN),
    area: onFrame({ x: 0, y: 0, w: 1, h: 1 }),
    fit,
    zoomCap: Math.max(1.15, UPSCALE_MAX / Math.max(0.2, fitScale(src, fit, crop))),
  };
  return { ...facts, views: fit === 'screen' ? screenViews(facts) : photoViews(photoKind, facts) };
}

/** Chooses the view for cut number `k` of a picture. */
export type ViewOrder = (facts: ViewFacts, k: number) => View;

export const viewInTurn: ViewOrder = ({ views }, k) => views[k % views.length]!;

export const steadyView: ViewOrder = ({ views }) => ({
  ...views[0]!,
  steady: true,
  focus: { x: 0.5, y: 0.5 },
});

/** Alternates wide and close views: wide, close, wide, the next close one. */
export const againView: ViewOrder = (facts, k) => {
  if (facts.fit === 'screen') return viewInTurn(facts, k);
  const [wide, ...closeUps] = facts.views;
  const close = k % 2 === 1 ? closeUps[((k - 1) / 2) % closeUps.length] : undefined;
  if (!close?.base) return wide!;
  const z = round3(Math.min(Math.max(close.base.z, CLOSE_AGAIN), facts.zoomCap));
  return { ...close, base: { ...close.base, z } };
};

/** A screen capture moves only slightly, because it has to be read. */
export function screenMotion(base: ViewWindow | undefined, out: boolean, facts: ViewFacts): WindowMove {
  const far = base?.z ?? 1;
  const { z: near, cy } = screenBase(round3(far * 1.04), facts);
  return { id: out ? 'out' : 'in', z: out ? [near, far] : [far, near], cx: [0.5, 0.5], cy: [cy, cy] };
}

/** Returns the same movement, limited so that the padding around the picture is never visible. */
export function keepInside(move: WindowMove, area: Box): WindowMove {
  if (!(area.w > 0 && area.h > 0)) return move;
  const needed = Math.max(1 / area.w, 1 / area.h) * 1.01;
  const z: Travel = [round3(Math.max(move.z[0], needed)), round3(Math.max(move.z[1], needed))];
  const held = (centres: Travel, from: number, size: number): Travel => {
    const at = (end: 0 | 1) => round3(clamp(centres[end], from + 0.5 / z[end], from + size - 0.5 / z[end]));
    return [at(0), at(1)];
  };
  return { ...move, z, cx: held(move.cx, area.x, area.w), cy: held(move.cy, area.y, area.h) };
}
