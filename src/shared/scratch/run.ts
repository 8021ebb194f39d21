/** One press of the make button is a flow: what the page asks for, the record on the disk, and what the page is told. */
import type { CreditLine } from '../stock.ts';
import type { ScratchBuild, SpareFile } from './bake.ts';
import type { TextCard } from './cards.ts';
import type {
  FitSeconds,
  MaterialKind,
  ScenePhotoKind,
  ScenePick,
  ScratchLanguage,
  ScratchLook,
  ScratchPlan,
  SpareKind,
} from './plan.ts';
import type { RedrawStep, RevideoStep, ScratchLanding } from './swap.ts';

export const PRODUCT_REFS_MAX = 3;
export const SPARES_MAX = 6;
export const CLIP_SECONDS_MAX = 60;

/** A stretch of one of the user's videos. */
export interface SceneClip {
  path: string;
  start: number;
  end: number;
  focus?: number;
}

/** What the page chose for a scene. */
export interface RunScene {
  prompt: string;
  videoPrompt: string;
  /** Search words for a stock photo. */
  query: string | null;
  /** The path of a photo that the user picked. */
  photo: string | null;
  /** The scene whose picture this one shows too, moved in the way of `motion` (0 to 4). */
  imageFrom?: number;
  motion?: number;
  photoKind?: ScenePhotoKind;
  clip?: SceneClip;
  /** A picture that was drawn ahead, or a video from an earlier result: a file of the flow's folder. */
  preview?: string;
  /** Whose that picture is, when it is a stock photo of an earlier result. */
  credit?: CreditLine;
  /** A voice that was heard ahead. It counts only while `text` is the scene's line. */
  voicePreview?: { file: string; text: string };
  /** The video starts from a drawn picture of the product, not from the photo. */
  productScene?: true;
  /** A picture of a place, which falls back to the photo itself. */
  place?: true;
  /** The picture shows people and the place, so it gets no product photos. */
  people?: true;
}

export interface ScratchRunRequest {
  flow: string;
  look: ScratchLook;
  language: ScratchLanguage;
  voiceId?: string;
  /** Of the music. */
  mood: string;
  template: { id: string; label: string };
  /** A stock photo may stand in for a picture that failed. */
  stockOn: boolean;
  plan: ScratchPlan;
  picks: ScenePick[];
  scenes: RunScene[];
  video?: { model: string };
  i2v?: { model: string };
  /** The request id of the script, to which the server binds the pictures. */
  planId?: string;
  productRefs?: string[];
  spares?: { photo: string; kind: SpareKind }[];
  fit?: FitSeconds;
  /** Pictures are asked for as scenes of a script, not as plain pictures. */
  bundle?: boolean;
  /** All lines are spoken in one call, and cut at the pauses. */
  voiceOne?: boolean;
  cheapImage?: boolean;
  /** Each picture is checked against its scene. */
  check?: boolean;
}

export const RUN_STATUSES = ['running', 'paused', 'built', 'done'] as const;
type RunStatus = (typeof RUN_STATUSES)[number];

export const STEP_STATUSES = ['todo', 'sent', 'done', 'failed'] as const;

export interface Material {
  kind: MaterialKind;
  file?: string;
  card?: TextCard;
  credit?: CreditLine;
}

/** The steps `bake` and `project` have only a key and a status. */
export interface ScratchStep {
  key: string;
  status: (typeof STEP_STATUSES)[number];
  /** `scratch` is a voice. It, `image` and `video` go to the server, under their `requestId`. */
  kind?: 'scratch' | MaterialKind;
  option?: string;
  scene?: number;
  requestId?: string;
  /** The scenes whose lines one call speaks. */
  lines?: number[];
  /** False for the first picture, true for one that is drawn after it. */
  ref?: boolean;
  product?: true;
  place?: true;
  from?: 'image';
  /** Of a line that is spoken alone since the one call could not be cut: that call's id, and the line's number. */
  set?: string;
  fix?: number;
  /** The user's wish for a picture that is drawn anew. */
  ask?: string;

  reason?: string;
  file?: string;
  /** The one call's sound by lines; null when it could not be cut. */
  parts?: string[] | null;
  tempo?: number;
  card?: TextCard;
  credit?: CreditLine;
  /** Why a picture may not start a video. */
  unfit?: string;
  /** Why the check refused a picture. */
  checked?: string;
  startOk?: true;
  /** The server holds a job under this id, although the step failed. */
  reserved?: true;
  /** What stands in for a failed material. */
  fell?: Material | null;
  /** How many runs ended without a result that the server had ready. */
  fetchRounds?: number;
  retried?: true;
  /** Where the reference picture or the product photos were uploaded to, and when. */
  refUrl?: string;
  refUrls?: string[];
  refAt?: number;
}

/** `run.json`, a flow's only memory. Times are in milliseconds. */
export interface ScratchRun extends ScratchRunRequest {
  v: 1;
  at: number;
  status: RunStatus;
  steps: ScratchStep[];
  build: ScratchBuild | null;
  projectId: string | null;
  /** The copies that the bake was given. A new bake gets the same, so that it changes no other scene. */
  spareFiles?: SpareFile[];
  planExpired?: true;
  /** When the clean-up put off the folder's removal. */
  stalledAt?: number;
  redraws?: RedrawStep[];
  revideos?: RevideoStep[];
  landing?: ScratchLanding;
}

export interface SceneFacts {
  want: ScenePick;
  got: ScenePick;
  file: string | null;
  videoSeconds: number | null;
}

export interface ScratchResult {
  flow: string;
  build: ScratchBuild | null;
  plan: ScratchPlan;
  /** What the scenes really got. */
  picks: ScenePick[];
  language: ScratchLanguage;
  /** How many scenes show something else than was chosen. */
  fellBack: number;
  /** The scenes, from 0, whose line has no voice because the server refused it. Absent when there are none. */
  silent?: number[];
  credits: CreditLine[];
  done: number;
  all: number;
  sceneFacts: SceneFacts[];
  /** How many scenes got no picture because their script had expired. */
  expired?: number;
  projectId?: string;
}

/**
 * A pause's reason is `cancelled` (a stop), `space` (a full disk), `fetch` (a finished result did not arrive),
 * `unavailable`, `auth`, `canceled`, `busy`, `upstream`, one of the bake, or `failed`.
 */
export type RunAnswer =
  | ({ ok: true; build: ScratchBuild } & ScratchResult)
  | { ok: true; flow: string; done: true; projectId: string | null; build: ScratchBuild | null }
  | ({ ok: false; paused: true; reason: string } & ScratchResult)
  | { ok: false; paused?: undefined; reason: string };

/** An unfinished flow. */
export interface RunRow {
  flow: string;
  done: number;
  all: number;
  at: number;
  running: boolean;
  /** Its reel is ready, and its folder will soon be removed. */
  stalled?: true;
  broken?: true;
}

export type BoardGroup = 'voice' | 'scene' | 'move' | 'build';

export interface BoardCard {
  said: string;
  kind: ScenePick;
  state: 'wait' | 'drawing' | 'moving' | 'failed' | 'done';
  moved?: true;
  fell?: true;
}

/** In the core a card names a file of the flow; the page gets a small picture of it as a data URL. */
export interface ScratchBoard<Picture = { image: string | null }> {
  current: BoardGroup | 'done';
  /** How far the current group is, 0 to 1. */
  ratio: number;
  rail: BoardGroup[];
  cards: (BoardCard & Picture)[];
}

/** Counts, or the bake's percent, or `made`. The church edition sends no board. */
export interface RunProgress {
  flow: string;
  done?: number;
  all?: number;
  fellBack?: number;
  status?: RunStatus;
  phase?: 'bake';
  percent?: number;
  board?: ScratchBoard;
  made?: true;
}
