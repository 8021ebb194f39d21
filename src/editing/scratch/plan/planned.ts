// A script as the page holds it between the server's answer and the run.
import type { FitSeconds, PlanScene, ScenePick, ScratchLook, ScratchPlan } from '#shared/scratch/plan.ts';
import type { ScratchPhoto } from '../asking/input.ts';
import type { ShownAsk } from '../asking/wishes.ts';

export const SCENES_MIN = 3;
export const LIMITS = { title: 60, hook: 80, line: 120, label: 20 } as const;

/**
 * Each scene shows what its line tells, so none can stand in for another. Of the twelve pictures that the server draws
 * for one script, two are left for those that the user wants to have drawn again.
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
  /** Line and card label as the script brought them, while the user types over the line. */
  first?: { text: string; label: string };
}

export interface PagePlan extends ScratchPlan {
  scenes: ScratchScene[];
  asks?: ShownAsk[];
  /** Brand names that the user may exchange for a common word. */
  brandAsk?: { name: string; generic: string }[];
  /** By request photo: `item`, `sign`, `other`, or a word that means nothing here. */
  photoTags?: string[];
}

/** Photos are named by their place in the plan request. */
export type SceneSource =
  | { kind: 'photo'; index: number }
  | ({ kind: 'clip' } & ClipRef)
  /** A drawn picture of the place that the photo shows. */
  | { kind: 'place'; photo: number; feature?: true }
  /** A drawn picture of the product, from which a video starts. `was`: the photo that the scene had before. */
  | { kind: 'product-scene'; photo: 0; was?: number };

export interface Choices {
  picks: ScenePick[];
  source: (SceneSource | null)[];
}

interface ScenePreview {
  scene: number;
  file: string;
  requestId: string;
  prompt: string;
  thumb?: string;
}

interface HeardVoice {
  scene: number;
  file: string;
  text: string;
}

export interface ScratchPlanned {
  plan: PagePlan;
  picks: ScenePick[];
  source?: Choices['source'];
  /** The scenes that get a picture of their own. */
  own?: boolean[];
  previews?: ScenePreview[];
  voices?: HeardVoice[];
  planId?: string;
}

/** What scenes can be made of in this edition and with this server. */
export interface MaterialContext {
  photosOn: boolean;
  clipsOn: boolean;
  imageOn: boolean;
  stockOn: boolean;
  videoOn: boolean;
  i2vOn: boolean;
  look: ScratchLook;
}

/** By request photo. */
export type PhotoFacts = readonly (Pick<ScratchPhoto, 'product' | 'kind' | 'space'> | undefined)[];

export const isJunkTag = (tag?: string) => tag === 'sign' || tag === 'other';
