/** What a finished flow stores about pictures that the user changed in the editor. Times are in milliseconds. */
import type { CreditLine } from '../stock.ts';
import type { ScratchBuild } from './bake.ts';
import { isMovie } from './ids.ts';
import type { MaterialKind, ScratchLanguage } from './plan.ts';
import type { SceneClip, SceneFacts } from './run.ts';

/**
 * The pictures that the user chose in the project, by scene. `image` is a file in the flow's folder, `motion` is 0 to
 * 4.
 */
export type SwapTable = Record<number, { image: string; motion: number }>;

export interface SwapStep {
  key: string;
  scene: number;
  requestId: string;
  /** `lost` means that the server no longer has the result. */
  status: 'todo' | 'sent' | 'done' | 'failed' | 'lost';
  sentAt?: number;
  /** The id of the user who ordered it. Missing if the film itself has, whose user it then is. */
  account?: string;
  sends?: number;
  file?: string;
  reason?: string;
  /** The server has confirmed a job with this id. */
  reserved?: true;
  /** The result could not be used for the reel. */
  bad?: true;
  /** The result was used in the project. */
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
  /** The picture from which the video is made. */
  start: string;
  note?: string;
}

/** `file` is there once the video has arrived. `start` is null if it was made from words. */
export type OrderedVideo = Pick<RevideoStep, 'note' | 'file' | 'used'> & { start: string | null };

interface VideoWish {
  /** What the scene shows: a picture, or a video that is to be made again. */
  shown: string | null;
  wish?: string;
}

/** A video that is made again starts from the same picture as the shown one. */
export const videoStartOf = (videos: readonly OrderedVideo[], shown: string | null) =>
  isMovie(shown) ? (videos.find(({ file }) => file === shown)?.start ?? null) : shown;

/**
 * The video that a press gets instead of ordering another one, among those of a scene in the order of their making.
 * Without a wish it gets any, because after a restart nobody remembers the exact words. Which model makes it is the server's
 * choice, and can be another one by then. One that was in the project counts again when the user has gone back to what the
 * scene showed before.
 */
export function videoFor<Video extends OrderedVideo>(
  videos: readonly Video[],
  asked: VideoWish,
): Video | undefined {
  const start = videoStartOf(videos, asked.shown);
  const shownAt = videos.findIndex(({ file }) => file && file === asked.shown);
  const same = videos.filter(
    ({ start: from, note, used }, at) =>
      from === start && (!asked.wish || note === asked.wish) && (!used || at > shownAt),
  );
  return same.find(({ file, used }) => file && !used) ?? same.findLast(({ file }) => file) ?? same[0];
}

/** A new reel that waits until the page has accepted or refused it. */
export interface ScratchLanding {
  key: string;
  scene: number;
  image: string;
  motion: number;
  /** The fingerprint of the project's source at the time of the request. */
  base: string;
  build: Pick<ScratchBuild, 'file' | 'fingerprint' | 'reel' | 'words'>;
  sceneFacts: SceneFacts[];
  plan: { template: string; scenes: { text: string }[] };
  language: ScratchLanguage;
  projectId: string;
  at: number;
}

export type SwapResult = Omit<ScratchLanding, 'projectId' | 'at'>;

export interface SwapFailure {
  ok: false;
  reason: string;
  /** The request id is kept, so that the next press repeats the same request and isn't charged again. */
  held?: true;
  /** Why the picture can't be used as the start of a video. */
  why?: string;
}

/** `isEarlier`: the picture was ordered before, with another wish. */
export type SwapAnswer = ({ ok: true; isEarlier?: boolean } & SwapResult) | SwapFailure;

/** A reel whose cards say what their lines say now. The reason "same" means that they already do. */
export type CardsAnswer =
  { ok: true; build: Pick<ScratchBuild, 'file' | 'fingerprint' | 'words'> } | { ok: false; reason: string };

/**
 * How a scene gets another picture. `other` takes a picture or video that the flow already has, `new` draws a picture,
 * and `video` makes a video from the picture.
 */
export type SwapWay = 'other' | 'new' | 'video';

/** The longest text that describes a new picture or video, in characters. */
export const WISH_MAX = 200;

/** The flow's original materials. The project's choices replace them. */
export interface SwapInfo<Picture = string> {
  scenes: {
    got: MaterialKind;
    /** The line that is heard in the scene. */
    spoken?: string;
    file: string | null;
    /** A small copy of the scene's first picture, unless that is among `images`. */
    thumb?: string;
    /** A new picture was ordered. `sure` means that it has arrived or that the server confirmed the order. */
    pending?: 'sure' | 'unsure';
    /** The picture that was ordered last can no longer be fetched. */
    lost?: true;
    /** The film's own video, and those ordered in the editor that have arrived or that the server confirmed. */
    videos?: OrderedVideo[];
  }[];
  images: Picture[];
  /** The script is too old for drawing new pictures. */
  expired: boolean;
  /** The script has reached its limit of pictures. */
  full: boolean;
}

/** The picture that the scene had at first, also when a video was made from it. */
export const firstPictureOf = ({ file, videos = [] }: SwapInfo['scenes'][number]) =>
  videoStartOf(videos, file);

/**
 * The state of the changed pictures, for the page. `thumb` is a JPEG in base64, empty when the picture can't be read.
 */
export interface SwapState extends SwapInfo<{ file: string; thumb: string }> {
  /** The server can draw new pictures. */
  redraw: boolean;
  busy: boolean;
  busyScene?: number;
  landing?: SwapResult;
}

/**
 * What a new flow can reuse of a finished one, by scene. `file` lies in the new flow's folder; a stock photo has a `credit`. `photo` and `clip` are the
 * user's own, as the finished flow has kept them.
 */
export type Seeded = Readonly<
  Record<
    number,
    { kind: string; file?: string; credit?: CreditLine; photo?: string; clip?: SceneClip } | null
  >
>;
