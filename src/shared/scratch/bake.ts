/**
 * What is needed to join a flow's scenes into one video (the reel), and what results. The reel becomes a project's
 * source.
 */
import type { QxVideoFile } from '#projects/sources/video-file.ts';
import type { MaterialKind, ScenePhotoKind, SceneRole, SpareKind } from './plan.ts';

/** Seconds of silence at both ends of every voice file. Caption times depend on it. */
export const VOICE_EDGE = 0.05;
/** Some scenes slide in over the one before. Their first word is spoken after that. */
export const SLIDE_SECONDS = 0.2;
/** Seconds that a scene lasts beyond its voice, and the shortest length of a scene. */
export const SCENE_SECONDS = { pad: 0.3, min: 1.8 } as const;

/**
 * Captions of a new film begin below this share of the frame's height, and end where platforms write. Cards and pictures with
 * something to read end above it.
 */
export const CAPTIONS_FROM = 0.67;

/** One scene for the reel. All file names are relative to the flow's folder. */
export interface BakeScene {
  pick: MaterialKind;
  file?: string;
  color?: string;
  word?: string;
  /** How a picture that several scenes share is cropped and moved in this one, 1 to 4. */
  motion?: number;
  photoKind?: ScenePhotoKind;
  clip?: { start: number; end: number };
  /** The horizontal place of the face in the clip's frame, 0 to 1. */
  focus?: number;
  role?: SceneRole;
  /** The line mentions the subject of another scene. `at` is the moment as a share of the line's length. */
  mention?: { scene: number; at: number };
  /** Scenes that show the place, used for the opening. */
  lead?: { scenes: number[] };
  priced?: true;
  /** A card without words of its own shows the film's title, unless another scene has a picture for it. */
  titled?: true;
  /** A card that only repeats its line. Another scene's picture is better, unless it is shown right before or after. */
  echoes?: true;
  /** Another card may lie over the scene: the title card, a step or a place. */
  carded?: true;
  /** The number of the scene that shows what the card's price belongs to. */
  menuFrom?: number;
  /** Identifies the user's photo from which the material was made. */
  origin?: string;
  voice: string | null;
}

/** One of the user's photos that the script doesn't use, but that extra cuts may show. */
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
  /** The wanted length of the reel, in seconds. */
  fit?: number;
  voiceTempo?: number;
}

/** The times of scenes and voices, in seconds of the reel. */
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

/** What a flow stores about its finished reel. Its project is built from this. */
export interface ScratchBuild {
  projectId: string;
  file: QxVideoFile;
  fingerprint: string;
  reel: ReelPlan;
  /** What each scene shows. A card may have got the picture of another scene. */
  kinds: MaterialKind[];
  /** What each scene's text card says, or null for a scene that shows anything else. */
  words: (string | null)[];
  /** The length of each scene's voice; 0 for a silent scene. */
  voiceSeconds: number[];
  bgmId: string | null;
  loudBgm?: true;
  /** For each scene a calm place for a card: its middle as a share of the frame's height. Null when there is none. */
  spots?: (number | null)[];
  cuts?: { cuts: number; cues?: CutCue[] };
}

export interface BakeResult extends ScratchBuild {
  ok: true;
  /** How long making the reel took. */
  seconds: number;
  cuts?: CutSummary;
}

/** `scene` is set together with the reason `material`. A full disk has the reason `space`. */
export type BakeAnswer = BakeResult | { ok: false; reason: string; scene?: number };
