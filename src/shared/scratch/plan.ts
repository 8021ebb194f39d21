/** The script of a video that is made without filmed material, and the words for what its scenes show. */

export const SCENES_MAX = 12;

export const LOOKS = ['photo', 'cartoon', 'clay'] as const;
export type ScratchLook = (typeof LOOKS)[number];

export const SCRATCH_LANGUAGES = ['ko', 'en', 'ja'] as const;
export type ScratchLanguage = (typeof SCRATCH_LANGUAGES)[number];

/** The materials from which a scene can be made. */
export const MATERIAL_KINDS = ['photo', 'stock', 'image', 'video', 'card', 'own-video'] as const;
export type MaterialKind = (typeof MATERIAL_KINDS)[number];

/** The materials that the user can choose for a scene. `i2v` is a video that an AI makes from a picture. */
export const PICKS = [...MATERIAL_KINDS, 'i2v'] as const;
export type ScenePick = (typeof PICKS)[number];

export const SCENE_ROLES = ['hook', 'problem', 'use', 'benefit', 'proof', 'offer', 'cta'] as const;
export type SceneRole = (typeof SCENE_ROLES)[number];

export const PHOTO_KINDS = ['product', 'lifestyle', 'detail', 'screen'] as const;
export type ScenePhotoKind = (typeof PHOTO_KINDS)[number];

export const SPARE_KINDS = ['lifestyle', 'product', 'screen'] as const;
export type SpareKind = (typeof SPARE_KINDS)[number];

export const ASK_KINDS = ['seconds', 'captions', 'look', 'other'] as const;

export const FIT_SECONDS = [30, 45, 60] as const;
export type FitSeconds = (typeof FIT_SECONDS)[number];

export interface PlanScene {
  /** Tells the scene apart after others were taken out. A script's scenes get it once they are all there. */
  id?: number;
  /** The line that is spoken in the scene. */
  text: string;
  seconds: number;
  /** A description of the picture for the scene. */
  image: string;
  video?: string;
  /** Search words for a stock photo. */
  stock?: string;
  /** The index of one of the user's photos. */
  photo?: number;
  /** `isTyped` marks the price that the user has typed. */
  card?: { kind: string; label: string; isTyped?: boolean };
  showsProduct?: boolean;
  role?: SceneRole;
  action?: string;
}

/** A wish that the server found in the user's text, and whether the script fulfils it. */
export interface PlanAsk {
  kind: (typeof ASK_KINDS)[number];
  said: string;
  kept: boolean;
}

/** The style that all pictures of a flow share. */
export interface ShotNote {
  light: string;
  lens: string;
  place: string;
  palette: string;
}

export interface ScratchPlan {
  template: string;
  title: string;
  hook: string;
  hashtags: string[];
  /** Phrases from the user's text. They aren't stored in a flow's record. */
  facts: string[];
  scenes: PlanScene[];
  asks?: PlanAsk[];
  look?: ShotNote;
}
