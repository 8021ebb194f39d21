/**
 * A flow is the work that one press of the make button starts. This file describes the page's request, the record on
 * the disk, and the progress that the page gets.
 */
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

/** A part of one of the user's videos. */
export interface SceneClip {
  path: string;
  start: number;
  end: number;
  focus?: number;
}

/** What the user chose on the page for a scene. */
export interface RunScene {
  prompt: string;
  videoPrompt: string;
  /** Search words for a stock photo. */
  query: string | null;
  /** The path of a photo that the user picked. */
  photo: string | null;
  /** The number of another scene whose picture this scene shows too, with the movement `motion` (0 to 4). */
  imageFrom?: number;
  motion?: number;
  photoKind?: ScenePhotoKind;
  clip?: SceneClip;
  /**
   * A file in the flow's folder that is used as it is: a picture that was drawn ahead, or a video from an earlier
   * result.
   */
  preview?: string;
  /** The photographer, when the preview is a stock photo from an earlier result. */
  credit?: CreditLine;
  /**
   * A voice file that was made ahead, when the user listened to it. It is used only while `text` still equals the
   * scene's line. `tempo` is that of its recording.
   */
  voicePreview?: { file: string; text: string; tempo?: number };
  /**
   * The ids under which the picture and the voice were ordered ahead. Their answers were lost, and these ids still get
   * them.
   */
  ordered?: { image?: string; voice?: string };
  /** The video starts from a drawn picture of the product instead of its photo. */
  productScene?: true;
  /** The picture shows a place. When drawing it fails, the photo itself is used. */
  place?: true;
  /** The picture shows people in the place, so it is drawn without product photos as a reference. */
  people?: true;
}

/** A picture that was ordered before the run, at this time in milliseconds. Without `file`, its answer was lost. */
export interface DrawnAhead {
  scene: number;
  requestId: string;
  file?: string;
  at?: number;
}

export interface ScratchRunRequest {
  flow: string;
  look: ScratchLook;
  language: ScratchLanguage;
  voiceId?: string;
  /** The mood of the music. */
  mood: string;
  template: { id: string; label: string };
  /** A stock photo may replace a picture that failed. */
  stockOn: boolean;
  plan: ScratchPlan;
  picks: ScenePick[];
  scenes: RunScene[];
  video?: { model: string };
  i2v?: { model: string };
  /** The request id of the script. The server ties the pictures to it. */
  planId?: string;
  productRefs?: string[];
  spares?: { photo: string; kind: SpareKind }[];
  fit?: FitSeconds;
  /** The server is asked for pictures as scenes of a script, not as single pictures. */
  bundle?: boolean;
  /** One request speaks all lines, and the sound is split at its pauses. */
  voiceOne?: boolean;
  cheapImage?: boolean;
  /** Each picture is checked against the description of its scene. */
  check?: boolean;
  /** All are paid for. Those that no scene shows can be chosen in the editor. */
  drawn?: DrawnAhead[];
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

/** One step of a flow. The steps `bake` and `project` have only a key and a status. */
export interface ScratchStep {
  key: string;
  status: (typeof STEP_STATUSES)[number];
  /**
   * The material that the step makes; `scratch` is a voice. Voices, images and videos are ordered from the server with
   * the step's `requestId`.
   */
  kind?: 'scratch' | MaterialKind;
  option?: string;
  scene?: number;
  requestId?: string;
  /** When it was first sent. */
  sentAt?: number;
  /** The scenes whose lines are spoken in one request. */
  lines?: number[];
  /** True when the picture is drawn after the first one, which then is its reference. */
  ref?: boolean;
  product?: true;
  place?: true;
  from?: 'image';
  /**
   * Set for a line that is spoken alone, because the sound of the shared request could not be split: that request's id,
   * and the line's number.
   */
  set?: string;
  fix?: number;
  /** The user's wish for redrawing a picture. */
  ask?: string;

  reason?: string;
  file?: string;
  /** The sound files of the single lines; null when the shared sound could not be split. */
  parts?: string[] | null;
  tempo?: number;
  card?: TextCard;
  credit?: CreditLine;
  /** Why the picture can't be used as the start of a video. */
  unfit?: string;
  /** Why the check rejected the picture. */
  checked?: string;
  startOk?: true;
  /** The server has a job with this id, although the step failed. */
  reserved?: true;
  /** The material that replaces one that failed. */
  fell?: Material | null;
  /** How many runs ended before a finished result could be fetched from the server. */
  fetchRounds?: number;
  retried?: true;
  /** The addresses of the uploaded reference picture and product photos, and the time of the upload. */
  refUrl?: string;
  refUrls?: string[];
  refAt?: number;
}

/** The content of `run.json`, the only record of a flow. Times are in milliseconds. */
export interface ScratchRun extends ScratchRunRequest {
  v: 1;
  at: number;
  /** The user who pays for it. Nobody else can fetch its results. */
  account?: string;
  status: RunStatus;
  steps: ScratchStep[];
  build: ScratchBuild | null;
  projectId: string | null;
  /**
   * The spare photos that the reel was made with. Making it again uses the same ones, so that no other scene changes.
   */
  spareFiles?: SpareFile[];
  planExpired?: true;
  /** When the clean-up postponed deleting the flow's folder. */
  stalledAt?: number;
  redraws?: RedrawStep[];
  revideos?: RevideoStep[];
  landing?: ScratchLanding;
  /** How the film was before its script was corrected, the last version first. All that was ordered then is paid for. */
  earlier?: ScratchRun[];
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
  /** The materials that the scenes finally got. */
  picks: ScenePick[];
  language: ScratchLanguage;
  /** How many scenes show another material than the chosen one. */
  fellBack: number;
  /** The indexes of scenes without a voice because the server refused their line. Absent when there are none. */
  silent?: number[];
  credits: CreditLine[];
  done: number;
  all: number;
  sceneFacts: SceneFacts[];
  /** How many scenes got no picture because their script had expired on the server. */
  expired?: number;
  projectId?: string;
}

/**
 * The result of a run. A paused run has the reason `cancelled` (the user stopped it), `space` (the disk is full),
 * `fetch` (a finished result did not arrive), `account` (another user is signed in), `unavailable`, `auth`, `canceled`, `busy`, `upstream`, one of the bake's
 * reasons, or `failed`. With the reason `moved`, one of the user's videos isn't there. Without `paused`, nothing was begun.
 */
export type RunAnswer =
  | ({ ok: true; build: ScratchBuild } & ScratchResult)
  | ({ ok: true; done: true; build: ScratchBuild } & Omit<ScratchResult, 'done'>)
  | ({ ok: false; paused: true; reason: string } & ScratchResult)
  | { ok: false; paused?: undefined; reason: string };

/** An unfinished flow, as the page lists it. */
export interface RunRow {
  flow: string;
  done: number;
  all: number;
  at: number;
  running: boolean;
  /** The flow's reel is ready, and its folder will soon be deleted. */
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

/**
 * The pictures of a running flow. In the core a card names a file of the flow; the page gets a small data URL instead.
 */
export interface ScratchBoard<Picture = { image: string | null }> {
  current: BoardGroup | 'done';
  /** The progress of the current group of steps, 0 to 1. */
  ratio: number;
  rail: BoardGroup[];
  cards: (BoardCard & Picture)[];
}

/** The progress of a run: counts of steps, the percentage of the reel, or `made`. The church edition gets no board. */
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
  /** Why the run waits for the server; null when it goes on. */
  waiting?: string | null;
}
