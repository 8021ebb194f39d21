// The records of a sermon drama, for core and page.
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

/** In the user-data folder: a folder for each run, and in it one for each episode. */
export const DRAMA_FOLDER = 'church/drama';
export const MAX_EPISODES = 4;
export const EPISODE_SECONDS = { min: 19.5, max: 90.5 } as const;
export const MAX_PICK_SENTENCES = 3000;
export const MAX_NOTE = 200;
/** The highest `try` that a redraw may make. */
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

/** What is said in an episode. Times count from its start, and both ends of a word range are included. */
export interface DramaSegment {
  words: { text: string; start: number; end: number }[];
  sentences: { start: number; end: number; wordStart: number; wordEnd: number }[];
  seconds: number;
}

/** One episode, as the page asks for it. */
export interface EpisodeRequest extends DramaLook {
  projectId: string | null;
  clipId: string | null;
  title: string;
  scripture: string;
  story: DramaStory | null;
  veil?: boolean;
  /** It ends inside a sentence, so its sound fades more slowly. */
  midEnd: boolean;
  /** The page's caption settings; the core only keeps them. */
  caption: object | null;
  source: string;
  segment: DramaSegment;
  /** Of the source's sound, in playing order. */
  pieces: SourceSpan[];
}

export interface PlanScene {
  index: number;
  start: number;
  end: number;
  motion: Motion;
  /** The first two are the picture's references. */
  cast: number[];
  video: boolean;
  wordStart: number;
  wordEnd: number;
  lineKo?: string;
}

/** The server's. It has more fields, and goes back whole with every step. */
export interface DramaPlan extends DramaLook {
  cast: { name: string; label?: string }[];
  scenes: PlanScene[];
  kind: DramaStory;
  title: string;
  seconds: number;
}

type SendStatus = 'todo' | 'sent' | 'done' | 'failed';

export interface DramaStep {
  step: StepKind;
  /** Of the cast member or the scene. */
  index: number;
  try: number;
  /** On the disk before it is sent: the server performs an id once, however often it arrives. */
  req: string;
  status: SendStatus;
  file?: string;
  token?: string;
  /** False: the server found that the picture misses its scene. */
  fit?: boolean;
  note?: string;
  /** A clip that the user asked for is made also from an unfit picture. */
  asked?: boolean;
  jobId?: string;
  /** A clip of a picture that has been redrawn since. */
  stale?: boolean;
  why?: string;
}

export interface DramaItem extends EpisodeRequest {
  planReq: string;
  planStatus: SendStatus;
  plan: DramaPlan | null;
  planToken: string | null;
  steps: DramaStep[];
  status: 'todo' | 'running' | 'paused' | 'failed' | 'build-failed' | 'done';
  castOk: boolean;
  why?: string;
  /** By the scene that borrows a neighbour's picture. */
  fallbacks?: Record<string, { from: number; motion: Motion }>;
  /** The server's address of each picture that was uploaded, by its file's name. */
  uploads?: Record<string, string>;
  video?: string;
  /** Redrawn material waits to be joined into the video. */
  rebuild?: true;
  doneAt?: number;
  projectMade?: string;
  /** The video that this project was given. A redraw makes a newer one. */
  projectVideo?: string;
}

export interface DramaRun {
  v: 1;
  id: string;
  createdAt: number;
  status: 'running' | 'paused' | 'done' | 'partial' | 'failed';
  stopReason: string | null;
  items: DramaItem[];
}

/** What the assembly draws. Scenes follow each other from 0 without gaps. */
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
  | { step: 'done'; done: 1; total: 1; video: string };

export type DramaProgress = { runId: string } & (
  | ({ item: number } & EpisodeProgress)
  | { step: 'all'; status: DramaRun['status'] }
  | { step: 'paused'; reason: string }
);
