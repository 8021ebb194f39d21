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
  type PictureFraming,
  type ViewWindow,
} from '../moves/frame-places.ts';
import { TALL } from '../moves/pick-move.ts';
import { BELOW_TITLE, PRODUCT_Y, round3, TITLE_FLOOR } from '../reel-plan.ts';
import type { PictureFacts, ReelScene } from '../reel-scene.ts';

/** Close views never enlarge the picture's pixels by more than this factor. */
const UPSCALE_MAX = 2.4;
/** A picture that allows less zoom than this has no close views. */
const CLOSE_CAP_MIN = 1.3;
const CLOSE_MIN = 1.25;
/** With less zoom than this, a second cut of the same picture would look like an error. */
const CLOSE_AGAIN = 1.4;
const SCREEN_CLOSE_MIN = 1.15;
const FACE_WIDTH_MIN = 0.03;
/** A user's photo is first shown with borders if less than this share of it would fill the frame. */
const SHOWN_MIN = 0.8;
/** A picture up to this height, as a share of the frame's, can begin below the title. */
const BELOW_MAX = 0.57;

/** How the picture lies on the frame. Boxes and `area`, the part that the whole picture covers, are shares of the frame. */
export interface PicturePlace extends PictureFraming {
  path: string;
  boxes: Box[];
  faces: Box[];
  area: Box;
}

export interface View {
  name: string;
  place: PicturePlace;
  /** When absent, the whole frame is shown. */
  base?: ViewWindow;
  closeUp: boolean;
  focus?: Point;
  steady?: true;
  /** Set when the picture has to be seen whole, so that it hardly moves. */
  calm?: true;
}

export interface ViewFacts {
  views: [View, ...View[]];
  zoomCap: number;
}

/** A picture of a scene that may have a card. */
export type SeenPicture = PictureFacts & Pick<ReelScene, 'priced' | 'carded'>;

export function fitOf(kind: ScenePhotoKind | undefined): PictureFit {
  if (kind === 'screen') return 'screen';
  return kind === 'product' || kind === 'detail' ? 'contain' : 'cover';
}

function placeOf(
  { path, src = FRAME_SIZE, faces = [], textBoxes = [] }: PictureFacts,
  framing: PictureFraming,
): PicturePlace {
  const onFrame = (box: Box) => boxToFrame(box, src, framing);
  return {
    ...framing,
    path,
    boxes: bigBoxes(textBoxes.map(onFrame)),
    faces: faces.map(onFrame).filter(({ w }) => w >= FACE_WIDTH_MIN),
    area: onFrame({ x: 0, y: 0, w: 1, h: 1 }),
  };
}

/** Shows a user's photo with borders if much of it would be cut off without them. */
function wholeView(picture: SeenPicture): View | undefined {
  const { photoKind, src = FRAME_SIZE, crop, priced } = picture;
  const [wide, tall] = [src.w / FRAME_SIZE.w, src.h / FRAME_SIZE.h];
  const shown = crop ? crop.w * crop.h : Math.min(wide, tall) / Math.max(wide, tall);
  const isStrip = Math.max(src.w / src.h, src.h / src.w) > TALL;
  if (photoKind !== 'lifestyle' || shown >= SHOWN_MIN || isStrip) return undefined;

  const view = { name: 'whole', closeUp: false, calm: true } as const;
  const { area, faces, boxes } = placeOf(picture, { fit: 'contain', alignY: 0 });
  // A smaller photo has more room for the price above what it shows.
  if (priced && area.h > BELOW_MAX) return { ...view, place: placeOf(picture, { fit: 'price' }) };
  const highest = Math.min(...[...faces, ...boxes].map(({ y }) => y));
  const belowTitle = area.h <= BELOW_MAX ? BELOW_TITLE : TITLE_FLOOR - highest;
  const alignY = round3(clamp(belowTitle / (1 - area.h), PRODUCT_Y, 1));
  return { ...view, place: placeOf(picture, { fit: 'contain', alignY }) };
}

function screenViews(picture: PictureFacts, zoomCap: number): View[] {
  const place = placeOf(picture, { fit: 'screen' });
  const views: View[] = [{ name: 'screen-full', place, closeUp: false, calm: true }];
  for (const rows of picture.rows ?? []) {
    const closer = Math.min(1 / rows.h, 1 / place.area.w);
    if (closer >= SCREEN_CLOSE_MIN && closer <= zoomCap)
      views.push({ name: 'screen-rows', place: { ...place, crop: rows }, closeUp: true, calm: true });
  }
  return views;
}

const isCutOff = ({ x, w }: Box) => (x < 0 && x + w > 0) || (x < 1 && x + w > 1);
const isLeftOut = ({ x, w }: Box) => x < 0 || x + w > 1;

function photoViews(picture: SeenPicture, zoomCap: number): View[] {
  const { photoKind: kind } = picture;
  const filling = picture.raised ?? picture;
  const place = placeOf(filling, { fit: fitOf(kind), crop: filling.crop, alignY: PRODUCT_Y });
  const { faces, boxes, area } = place;
  const [first] = faces;
  const focus = first && { x: first.x + first.w / 2, y: first.y + first.h / 2 };
  const whole = wholeView(picture);
  // Neither everybody on a wide photo of a group nor a shop's name fits the frame. Without a face, nobody knows what the
  // photo is about, so nothing that was found in it may be missing.
  if (whole && [...faces, ...boxes].some(first ? isCutOff : isLeftOut)) return [whole];
  const views: View[] = [...(whole ? [whole] : []), { name: 'full', place, closeUp: false, focus }];
  if (zoomCap < CLOSE_CAP_MIN) return views;

  const close = (name: string, x: number, y: number, z: number) => {
    const [cx, cy] = [round3(clamp(x, 0, 1)), round3(clamp(y, 0, 1))];
    const base = { z: round3(clamp(z, CLOSE_MIN, zoomCap)), cx, cy };
    // A movement goes towards the picture's text by default. For a close view of a face it goes towards the face.
    views.push({ name, place, base, closeUp: true, ...(name === 'face' && { focus: { x: cx, y: cy } }) });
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

/** Lists the widest view first. */
export function viewsOf(picture: SeenPicture): ViewFacts {
  const { photoKind, src = FRAME_SIZE, crop } = picture;
  const fit = fitOf(photoKind);
  const zoomCap = Math.max(1.15, UPSCALE_MAX / Math.max(0.2, fitScale(src, fit, crop)));
  const views = (fit === 'screen' ? screenViews : photoViews)(picture, zoomCap);
  return { views: views as ViewFacts['views'], zoomCap };
}

/** Returns the view of a picture without cuts. It fills the frame, unless somebody would be missing from it. */
export function onlyView({ kind, ...picture }: PictureFacts & Pick<ReelScene, 'kind'>): View {
  const { views } = viewsOf({ ...picture, photoKind: kind === 'photo' ? 'lifestyle' : undefined });
  return views.find(({ name, place }) => name === 'full' && !place.faces.some(isLeftOut)) ?? views[0];
}

/** Chooses the view for cut number `k` of a picture. */
export type ViewOrder = (facts: ViewFacts, k: number) => View;

/** A screen begins with its rows, since nobody can read all of them at once on a phone. */
export const viewInTurn: ViewOrder = ({ views }, k) =>
  views[(views[0].name === 'screen-full' ? k + 1 : k) % views.length]!;

export const steadyView: ViewOrder = ({ views }) => ({
  ...views[0],
  steady: true,
  focus: { x: 0.5, y: 0.5 },
});

/** Alternates wide and close views: wide, close, wide, the next close one. */
export const againView: ViewOrder = (facts, k) => {
  const [wide, ...closer] = facts.views;
  if (wide.place.fit === 'screen') return viewInTurn(facts, k);
  const close = k % 2 === 1 ? closer[((k - 1) / 2) % closer.length] : undefined;
  if (!close?.base) return close ?? wide;
  const z = round3(Math.min(Math.max(close.base.z, CLOSE_AGAIN), facts.zoomCap));
  return { ...close, base: { ...close.base, z } };
};

export const calmMotion = (out: boolean): WindowMove => ({
  id: out ? 'out' : 'in',
  z: out ? [1.04, 1] : [1, 1.04],
  cx: [0.5, 0.5],
  cy: [0.5, 0.5],
});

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
