/** One cut inside a scene of the reel. Positions are shares of the 9:16 frame. */
import type { Box } from '#geometry/crop-framing.ts';
import type { SceneRole } from './plan.ts';

/**
 * How a picture fills the frame: `cover` crops it, `contain` adds borders. `price` is smaller, so that a price has room, and
 * `screen` stands between title and captions.
 */
export type PictureFit = 'cover' | 'contain' | 'price' | 'screen';

export type WindowMoveId = 'in' | 'out' | 'pan-lr' | 'pan-rl' | 'pan-tb' | 'rise' | 'punch' | 'focus';
/** Movements that need their own filter graph. */
type GraphMoveId = 'scroll' | 'split' | 'parallax';
export type MoveId = WindowMoveId | GraphMoveId;

/** The value at the cut's first frame and at its last one. */
export type Travel = readonly [from: number, to: number];

export interface WindowMove {
  id: WindowMoveId;
  z: Travel;
  cx: Travel;
  cy: Travel;
  /** When the sudden zoom starts, in seconds of the cut. */
  punchAt?: number;
  /** An additional zoom at the very end. */
  settle?: number;
}

export type MovePlan = WindowMove | { id: GraphMoveId };

export interface PictureShot {
  kind: 'picture';
  path: string;
  fit: PictureFit;
  /** The colour of the borders. */
  fill?: string;
  /**
   * The part that is shown, in shares of the picture. Without it `cover` shows the middle and the others show everything.
   */
  crop?: Box;
  /** The share of the free height that lies above a picture with borders. */
  alignY?: number;
  motion?: MovePlan;
  /** The lower picture when the frame is split in two. */
  pair?: { path: string };
}

export interface VideoShot {
  kind: 'video';
  path: string;
  /** `start` and `length` are in seconds of the video; `focus` is the horizontal place of the crop. */
  clip: { start: number; length: number; focus?: number; zoom?: number; speed?: number };
}

interface CardShot {
  kind: 'card';
  color?: string;
  word?: string;
  fontPath?: string;
}

/** `role` and `view` only describe the plan, and don't change the picture. */
export type ShotContent = (PictureShot | VideoShot | CardShot) & { role?: SceneRole; view?: string };

export type ReelShot = ShotContent & {
  frames: number;
  /** The cut slides in over the previous one. */
  whip?: true;
};
