/** A scene as the bake has checked and measured it. Its paths are absolute. */
import type { Box } from '#geometry/crop-framing.ts';
import type { BakeScene } from '#shared/scratch/bake.ts';
import type { MaterialKind, ScenePhotoKind } from '#shared/scratch/plan.ts';
import type { ReelShot } from '#shared/scratch/shots.ts';

/** In pixels, upright. */
export interface PictureSize {
  w: number;
  h: number;
}

/** Boxes are shares of the picture. */
export interface PictureFacts {
  path: string;
  /** A generated or stock picture has none. */
  photoKind?: ScenePhotoKind;
  src?: PictureSize;
  textBoxes?: Box[];
  faces?: Box[];
  /** What fills the frame of it; its middle without one. */
  crop?: Box;
  /** The colour of its edge, which pads it. */
  fill?: string;
  /** It has that colour itself, as a white cup on white: keying out the ground would take it along. */
  blends?: boolean;
  /** Pictures and videos with one origin count as one picture. */
  origin?: string;
}

export interface ReelScene extends Partial<PictureFacts>, Omit<BakeScene, 'pick' | 'file'> {
  kind: MaterialKind;
  /** For a card's word that the body font can't draw. */
  fontPath?: string;
  /** Another scene shows its picture too, so this one begins close. */
  again?: true;
  cuts?: ReelShot[];
}

export const isPictureKind = (kind: unknown): boolean =>
  kind === 'photo' || kind === 'stock' || kind === 'image';
export const isVideoKind = (kind: unknown): boolean => kind === 'video' || kind === 'own-video';

export const showsPicture = <Scene extends { kind: MaterialKind; path?: string }>(
  scene: Scene | undefined,
): scene is Scene & { path: string } => isPictureKind(scene?.kind) && Boolean(scene?.path);
