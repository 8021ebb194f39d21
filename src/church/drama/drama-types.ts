// Types of a sermon drama, shared by core and page.
import type { SourceSpan } from '#shared/project/project-types.ts';

export const STORIES = ['bible', 'modern'] as const;
export const STYLES = [
  'cinema',
  'watercolor',
  'picturebook',
  'sacred',
  'webtoon',
  'anime',
  'kids',
  'story',
] as const;
export const MODES = ['still', 'mix', 'video'] as const;
export const MODELS = ['basic', 'pro'] as const;
export const MOTIONS = ['in', 'out', 'up', 'down', 'left', 'right'] as const;
export const STEP_KINDS = ['cast', 'scene', 'clip'] as const;

/** Folder in the user-data folder. It has a folder for each run, with one folder for each episode. */
export const DRAMA_FOLDER = 'church/drama';
export const MAX_EPISODES = 4;
export const EPISODE_SECONDS = { min: 19.5, max: 90.5 } as const;
export const MAX_PICK_SENTENCES = 3000;
export const MAX_NOTE = 200;
/** The highest value of `try` for redrawn portraits, pictures and clips. */
export const REDRAW_CAP = { cast: 3, scene: 2, clip: 1 } as const;
export const RUN_ID_RE = /^[A-Za-z0-9_-]{8,64}$/;

export type DramaStory = (typeof STORIES)[number];
type Motion = (typeof MOTIONS)[number];
export type StepKind = (typeof STEP_KINDS)[number];

export interface DramaLook {
  style: (typeof STYLES)[number];
  mode: (typeof MODES)[number];
  model: (typeof MODELS)[number];
}

/**
 * A line that is said in an episode. Times count from the episode's start. Both ends of the word range are included.
 */
export interface DramaSegment {
  words: { text: string; start: number; end: number }[];
  sentences: { start: number; end: number; wordStart: number; wordEnd: number }[];
  seconds: number;
}

/** One episode as requested by the page. */
export interface EpisodeRequest extends DramaLook {
  projectId: string | null;
  clipId: string | null;
  title: string;
  scripture: string;
  story: DramaStory | null;
  veil?: boolean;
  /** True when the episode ends inside a sentence. Its sound then fades out more slowly. */
  midEnd: boolean;
  /** Caption settings of the page, which the core only stores. */
  caption: object | null;
  source: string;
  segment: DramaSegment;
  /** Parts of the source's sound, in playing order. */
  pieces: SourceSpan[];
}

export interface PlanScene {
  index: number;
  start: number;
  end: number;
  motion: Motion;
  /** People in the scene. The portraits of the first two are references for its picture. */
  cast: number[];
  video: boolean;
  wordStart: number;
  wordEnd: number;
  lineKo?: string;
}

/** The plan as the server made it. It has further fields and is sent back whole with every step. */
export interface DramaPlan extends DramaLook {
  cast: { name: string; label?: string }[];
  scenes: PlanScene[];
  kind: DramaStory;
  title: string;
  seconds: number;
}

export type SendStatus = 'todo' | 'sent' | 'done' | 'failed';

export interface DramaStep {
  step: StepKind;
  /** Index of the person or the scene. */
  index: number;
  try: number;
  /** Request id, stored before the request is sent. The server does the work only once for each id. */
  req: string;
  status: SendStatus;
  /** When it was first sent. Set as soon as the status is "sent". */
  sentAt?: number;
  file?: string;
  token?: string;
  /** False when the server found that the picture doesn't match its scene. */
  fit?: boolean;
  note?: string;
  /** True when the user requested the clip. It is then made even from a picture that doesn't match its scene. */
  asked?: boolean;
  jobId?: string;
  /** The redrawn portrait or picture because of which this one is made anew, as `stepKey` names it. */
  after?: string;
  /** The portraits of its people, or its picture, when it was ordered, as `stepKey` names them. */
  from?: string[];
  /** True when the clip's picture has been redrawn since, or the scene shows an earlier version again. */
  stale?: boolean;
  why?: string;
}

export interface DramaItem extends EpisodeRequest {
  planReq: string;
  planStatus: SendStatus;
  /** When the plan was first requested with its present id. */
  planSentAt?: number;
  plan: DramaPlan | null;
  planToken: string | null;
  steps: DramaStep[];
  status: 'todo' | 'running' | 'paused' | 'failed' | 'build-failed' | 'done';
  castOk: boolean;
  why?: string;
  /** Borrowed pictures, by the number of the scene that borrows one from a neighbour. */
  fallbacks?: Record<string, { from: number; motion: Motion }>;
  video?: string;
  /** Set when redrawn material must still be added to the video. */
  rebuild?: true;
  /** Redraws that aren't in the video with all that follows from them, as `stepKey` names them. */
  redrawn?: string[];
  doneAt?: number;
  projectMade?: string;
  /** The video that this project received. A redraw makes a newer one. */
  projectVideo?: string;
}

export interface DramaRun {
  v: 1;
  id: string;
  createdAt: number;
  /** The user who pays for it. Nobody else can fetch its results. */
  account?: string;
  status: 'running' | 'paused' | 'done' | 'partial' | 'failed';
  stopReason: string | null;
  items: DramaItem[];
}

/** A scene as it is drawn into the film. Scenes follow each other from 0 without gaps. */
export interface DramaScene {
  index: number;
  start: number;
  end: number;
  motion: string;
  image: string | null;
  clip: string | null;
}

export type EpisodeProgress =
  | { step: 'plan' | StepKind | 'build'; done: number; total: number; castWait?: true; waitMs?: number }
  | { step: 'build'; ratio: number }
  /** The server can't be reached, and is asked again. */
  | { step: 'wait'; done: 0; total: 1 }
  | { step: 'done'; done: 1; total: 1; video: string };

export type DramaProgress = { runId: string } & (
  | ({ item: number } & EpisodeProgress)
  | { step: 'all'; status: DramaRun['status'] }
  | { step: 'paused'; reason: string }
);
