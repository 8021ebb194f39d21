/** Defines a scene after the bake has checked and measured it. Its paths are absolute. */
import type { Box } from '#geometry/crop-framing.ts';
import type { BakeScene } from '#shared/scratch/bake.ts';
import type { MaterialKind, ScenePhotoKind } from '#shared/scratch/plan.ts';
import type { ReelShot } from '#shared/scratch/shots.ts';

/** Pixels of the upright picture. */
export interface PictureSize {
  w: number;
  h: number;
}

export type RaisedPicture = Required<Pick<PictureFacts, 'path' | 'src' | 'textBoxes' | 'faces' | 'crop'>>;

/** Boxes are shares of the picture. */
export interface PictureFacts {
  path: string;
  /** Absent for generated and stock pictures. */
  photoKind?: ScenePhotoKind;
  src?: PictureSize;
  textBoxes?: Box[];
  faces?: Box[];
  /** The part that fills the frame. By default it is the middle. */
  crop?: Box;
  /** A copy with room above the head, for views in which the title would lie on a face. */
  raised?: RaisedPicture;
  /** The parts of an app's screen that its close views show, from top to bottom. */
  rows?: readonly Box[];
  /** Colour of the picture's edge, used for padding. */
  fill?: string;
  /**
   * Set when the subject has the colour of the background, such as a white cup on white. Removing the background would
   * remove it too.
   */
  blends?: boolean;
  /** Pictures and videos with the same origin count as one picture. */
  origin?: string;
}

export interface ReelScene extends Partial<PictureFacts>, Omit<BakeScene, 'pick' | 'file'> {
  kind: MaterialKind;
  /** Font for a card's word that the body font can't draw. */
  fontPath?: string;
  /** Set when another scene also shows this picture. This scene then begins with a close view. */
  again?: true;
  cuts?: ReelShot[];
}

export const isPictureKind = (kind: unknown): boolean =>
  kind === 'photo' || kind === 'stock' || kind === 'image';
export const isVideoKind = (kind: unknown): boolean => kind === 'video' || kind === 'own-video';

export const showsPicture = <Scene extends { kind: MaterialKind; path?: string }>(
  scene: Scene | undefined,
): scene is Scene & { path: string } => isPictureKind(scene?.kind) && Boolean(scene?.path);
