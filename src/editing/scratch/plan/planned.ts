// Types of a script as the page holds it, between the server's answer and the making of the video.
import type { AssetRequest } from '#scratch/channels/requests.ts';
import type { FitSeconds, PlanScene, ScenePick, ScratchLook, ScratchPlan } from '#shared/scratch/plan.ts';
import type { ScratchPhoto } from '../asking/input.ts';
import type { ShownAsk } from '../asking/wishes.ts';

export const SCENES_MIN = 3;
export const LIMITS = { title: 60, hook: 80, line: 120, label: 40 } as const;

/**
 * Most pictures drawn for one script. The server allows twelve; two are left for pictures that the user wants drawn
 * again.
 */
export const PICTURES_MAX = 10;
export const MOVING_BY_LENGTH: Record<FitSeconds, number> = { 30: 1, 45: 2, 60: 2 };

export interface ClipRef {
  video: number;
  clip: number;
}

export interface ScratchScene extends PlanScene {
  clip?: ClipRef;
  shots?: string[];
  /** The original line, card and description of the picture, kept while the user edits the line. */
  first?: Pick<ScratchScene, 'text' | 'image' | 'action' | 'video' | 'shots' | 'stock'> & {
    label: string;
    /** The card's kind, or an empty text without a card. */
    kind: string;
    isTyped?: boolean;
  };
}

export interface PagePlan extends ScratchPlan {
  scenes: ScratchScene[];
  asks?: ShownAsk[];
  /** Brand names that the user may exchange for a common word. */
  brandAsk?: { name: string; generic: string }[];
  /** One entry for each photo of the request: `item`, `sign` or `other`. Any other word is ignored. */
  photoTags?: string[];
}

/** Photos are identified by their position in the plan request. */
export type SceneSource =
  | { kind: 'photo'; index: number }
  | ({ kind: 'clip' } & ClipRef)
  /** A drawn picture of the place in the photo. */
  | { kind: 'place'; photo: number; feature?: true }
  /** A drawn picture of the product, from which a video starts. `was` is the photo that the scene showed before. */
  | { kind: 'product-scene'; photo: 0; was?: number };

export interface Choices {
  picks: ScenePick[];
  source: (SceneSource | null)[];
}

export interface ScenePreview {
  scene: number;
  file: string;
  requestId: string;
  prompt: string;
  thumb?: string;
}

interface HeardVoice {
  scene: number;
  file: string;
  requestId: string;
  text: string;
  /** Who speaks. Empty for the plain voice. */
  voiceId: string;
}

/** A request for a scene's picture, without its id. */
export type SceneOrder = Omit<Extract<AssetRequest, { pick: 'image' }>, 'requestId'>;

export interface ScratchPlanned {
  plan: PagePlan;
  picks: ScenePick[];
  source?: Choices['source'];
  /** Marks the scenes that get a picture of their own. */
  own?: boolean[];
  /** All are paid for. Of a scene's pictures, the first one is shown. */
  previews?: ScenePreview[];
  /** The pictures that were ordered before the run, the latest last, and when, in milliseconds. */
  ordered?: { scene: number; request: SceneOrder; at: number }[];
  /** The pictures of scenes that were taken out. They name the scene that has come to their place. */
  left?: Pick<ScratchPlanned, 'previews' | 'ordered'>;
  voices?: HeardVoice[];
  planId?: string;
}

/** Tells which materials are available in this edition and from this server. */
export interface MaterialContext {
  photosOn: boolean;
  clipsOn: boolean;
  imageOn: boolean;
  stockOn: boolean;
  videoOn: boolean;
  i2vOn: boolean;
  look: ScratchLook;
}

/** One entry for each photo of the request. */
export type PhotoFacts = readonly (Pick<ScratchPhoto, 'product' | 'kind' | 'space'> | undefined)[];

export const isJunkTag = (tag?: string) => tag === 'sign' || tag === 'other';
