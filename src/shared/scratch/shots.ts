/** One cut inside a scene of the reel. Places are shares of the 9:16 frame. */
import type { Box } from '#geometry/crop-framing.ts';
import type { SceneRole } from './plan.ts';

/** `cover` fills and crops, `contain` pads, `screen` keeps clear of title and captions. */
export type PictureFit = 'cover' | 'contain' | 'screen';

export type WindowMoveId = 'in' | 'out' | 'pan-lr' | 'pan-rl' | 'pan-tb' | 'rise' | 'punch' | 'focus';
/** These have a filter graph of their own. */
type GraphMoveId = 'scroll' | 'split' | 'parallax';
export type MoveId = WindowMoveId | GraphMoveId;

/** A value at the cut's first frame and at its last. */
export type Travel = readonly [from: number, to: number];

export interface WindowMove {
  id: WindowMoveId;
  z: Travel;
  cx: Travel;
  cy: Travel;
  /** Seconds into the cut. */
  punchAt?: number;
  /** Zoom that is added at the very end. */
  settle?: number;
}

export type MovePlan = WindowMove | { id: GraphMoveId };

export interface PictureShot {
  kind: 'picture';
  path: string;
  fit: PictureFit;
  /** The colour of the padding. */
  fill?: string;
  /** What `cover` shows of it, in shares of the picture; its middle without one. */
  crop?: Box;
  /** The share of the free height that lies above a padded picture. */
  alignY?: number;
  motion?: MovePlan;
  /** The lower picture of a split. */
  pair?: { path: string };
}

export interface VideoShot {
  kind: 'video';
  path: string;
  /** `start` and `length` are seconds of the material; `focus` is the crop's place across it. */
  clip: { start: number; length: number; focus?: number; zoom?: number; speed?: number };
}

interface CardShot {
  kind: 'card';
  color?: string;
  word?: string;
  fontPath?: string;
}

/** `role` and `view` only describe the plan. */
export type ShotContent = (PictureShot | VideoShot | CardShot) & { role?: SceneRole; view?: string };

export type ReelShot = ShotContent & {
  frames: number;
  /** It slides in over the cut before it. */
  whip?: true;
};
