/** What a finished flow keeps of the pictures that were changed in the editor. Times are in milliseconds. */
import type { ScratchBuild } from './bake.ts';
import type { MaterialKind, ScratchLanguage } from './plan.ts';
import type { SceneFacts } from './run.ts';

/** The project's choices, by scene. `image` is a file of the flow's folder, `motion` 0 to 4. */
export type SwapTable = Record<number, { image: string; motion: number }>;

export interface SwapStep {
  key: string;
  scene: number;
  requestId: string;
  /** `lost`: the server no longer keeps the result. */
  status: 'todo' | 'sent' | 'done' | 'failed' | 'lost';
  sentAt?: number;
  sends?: number;
  file?: string;
  reason?: string;
  /** The server is known to hold a job under this id. */
  reserved?: true;
  /** The bake refused the result. */
  bad?: true;
  /** The result was put into the project. */
  used?: true;
}

export interface RedrawStep extends SwapStep {
  kind: 'image';
  option: string;
  ref: boolean;
  ask?: string;
  refUrl?: string;
  refAt?: number;
}

export interface RevideoStep extends SwapStep {
  kind: 'video';
  model: string;
  /** The picture that it starts from. */
  start: string;
  note?: string;
}

/** A new reel, parked until the page has applied or refused it. */
export interface ScratchLanding {
  key: string;
  scene: number;
  image: string;
  motion: number;
  /** The fingerprint of the project's source when the page asked. */
  base: string;
  build: Pick<ScratchBuild, 'file' | 'fingerprint' | 'reel'>;
  sceneFacts: SceneFacts[];
  plan: { template: string; scenes: { text: string }[] };
  language: ScratchLanguage;
  projectId: string;
  /** The key of the step that it came from. */
  redraw?: string;
  revideo?: string;
  at: number;
}

export type SwapResult = Omit<ScratchLanding, 'projectId' | 'redraw' | 'revideo' | 'at'>;

export interface SwapFailure {
  ok: false;
  reason: string;
  /** The request id stays open: the next press sends it again, and buys nothing new. */
  held?: true;
  /** Why a picture may not start a video. */
  why?: string;
}

export type SwapAnswer = ({ ok: true } & SwapResult) | SwapFailure;

/** `other`: a picture that the flow has already. `new`: one that is drawn now. `video`: one made from the picture. */
export type SwapWay = 'other' | 'new' | 'video';

/** The longest wish for a new picture or video. */
export const WISH_MAX = 200;

/** The flow's own materials. The project's choices lie over them. */
export interface SwapInfo<Picture = string> {
  scenes: {
    got: MaterialKind;
    file: string | null;
    /** A new picture was asked for. `sure`: it is here, or the server has it. */
    pending?: 'sure' | 'unsure';
    /** The picture that was last asked for can't be fetched any more. */
    lost?: true;
  }[];
  images: Picture[];
  /** The script is too old for new pictures. */
  expired: boolean;
  /** The script has had all the pictures that it allows. */
  full: boolean;
}

/** `thumb` is a JPEG in Base64, empty for a picture that doesn't decode. */
export interface SwapState extends SwapInfo<{ file: string; thumb: string }> {
  /** The server draws new pictures. */
  redraw: boolean;
  busy: boolean;
  busyScene?: number;
  landing?: SwapResult;
}

/** By scene of the finished flow: what a new flow can reuse. `file` lies in the new flow's folder. */
export type Seeded = Readonly<Record<number, { kind: string; file?: string } | null>>;
