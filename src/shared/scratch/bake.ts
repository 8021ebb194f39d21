/** What goes into the bake of a flow's scenes, and what comes out: the reel, which becomes a project's source. */
import type { QxVideoFile } from '#projects/sources/video-file.ts';
import type { MaterialKind, ScenePhotoKind, SceneRole, SpareKind } from './plan.ts';

/** Seconds of silence that every voice keeps at each end. The captions' times count on it. */
export const VOICE_EDGE = 0.05;
/** In seconds: what a scene lasts beyond its voice, and the shortest. */
export const SCENE_SECONDS = { pad: 0.3, min: 1.8 } as const;

/** All file names are those of the flow's folder. */
export interface BakeScene {
  pick: MaterialKind;
  file?: string;
  color?: string;
  word?: string;
  /** 1 to 4: how a picture that is shown more than once is cropped and moved here. */
  motion?: number;
  photoKind?: ScenePhotoKind;
  clip?: { start: number; end: number };
  /** Where the face is across the clip's frame, 0 to 1. */
  focus?: number;
  role?: SceneRole;
  /** The line names another scene's subject, at this share of its length. */
  mention?: { scene: number; at: number };
  /** Scenes that show the place, to open with. */
  lead?: { scenes: number[] };
  priced?: true;
  /** Another card may lie over it: the opening one, a step or a place. */
  carded?: true;
  /** The scene that shows what this card's price is for. */
  menuFrom?: number;
  /** The name of the user's photo that the material came from. */
  origin?: string;
  voice: string | null;
}

/** A photo that the script doesn't use, and that cuts may show. */
export interface SpareFile {
  file: string;
  kind: SpareKind;
  origin: string;
}

export interface BakeInput {
  flow: string;
  scenes: BakeScene[];
  mood?: string;
  title?: string;
  spares?: SpareFile[];
  /** The length to come near, in seconds. */
  fit?: number;
  voiceTempo?: number;
}

/** In seconds of the reel. */
export interface ReelPlan {
  scenes: { start: number; end: number; voiceAt: number }[];
  duration: number;
}

export const CUT_SFX = ['trans-swoosh', 'whoosh-high', 'pop'] as const;

export interface CutCue {
  sound: (typeof CUT_SFX)[number];
  at: number;
  volume: number;
}

export interface CutSummary {
  cuts: number;
  avg: number;
  longest: number;
  first: number;
  motions: string[];
  whips: number;
  onBeat: number;
  bounds: number;
  cues: CutCue[];
}

/** What a flow keeps of its bake, and a project is built from. */
export interface ScratchBuild {
  projectId: string;
  file: QxVideoFile;
  fingerprint: string;
  reel: ReelPlan;
  /** Of each scene; 0 for a silent one. */
  voiceSeconds: number[];
  bgmId: string | null;
  loudBgm?: true;
  /** For each scene the middle of the calm place for a price card, as a share of the height. */
  spots?: (number | null)[];
  cuts?: { cuts: number; cues?: CutCue[] };
}

export interface BakeResult extends ScratchBuild {
  ok: true;
  /** How long the bake took. */
  seconds: number;
  cuts?: CutSummary;
}

/** `scene` comes with the reason `material`. A full disk is `space`. */
export type BakeAnswer = BakeResult | { ok: false; reason: string; scene?: number };
