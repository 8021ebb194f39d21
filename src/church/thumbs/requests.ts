import type { FailedAnswer, OkAnswer } from '#shared/answer.ts';
import type { ThumbStepBody } from './ai/steps.ts';
import type { ThumbSize } from './thumb-limits.ts';

/** Pixels of the whole picture. */
export interface PersonBox {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Place of a person in shares of the picture's sides. */
export interface ShareBox {
  x: number;
  y: number;
  w: number;
  h: number;
}

export interface ThumbLook {
  id: string;
  name: string;
  /** Only the page reads this document. The core just searches its text for photo ids. */
  doc: object;
  at: number;
}

export interface ThumbPreacher {
  id: string;
  role: string;
  name: string;
  photoId: string | null;
  cutoutId: string | null;
  at: number;
  box?: ShareBox;
}

export interface ThumbStore {
  looks: ThumbLook[];
  preachers: ThumbPreacher[];
  defaultLookId: string | null;
}

export interface ThumbCardView {
  id: string;
  /** When null, the list shows the title. */
  name: string | null;
  title: string;
  sermonId: string | null;
  size: ThumbSize;
  createdAt: number;
  updatedAt: number;
  /** Time at which the thumbnail was last exported as a file. */
  savedAt: number | null;
  ai: boolean;
  preview: boolean;
  previewAt: number;
}

export interface SermonLinkMeta {
  url: string;
  title: string;
  channel: string;
  description: string;
  uploadDate: string;
  durationSeconds: number;
  thumbnail: string;
}

export interface SermonSpan {
  start: number;
  end: number;
}

export interface SermonStill {
  t: number;
  bytes: Uint8Array;
}

export type CutoutAnswer =
  { ok: true; id: string; box: PersonBox } | (FailedAnswer & { modelReason?: string });

type ThumbStepAnswer =
  | { ok: true; status: number; body: unknown }
  | { ok: false; reason?: string; status?: number; code?: string };

type CardAnswer = OkAnswer<{ card: ThumbCardView }>;
type PictureAnswer = OkAnswer<{ bytes: Uint8Array; mime: string }>;

export interface ChurchThumbRequests {
  'church:thumb-photo': (payload: { bytes: Uint8Array; kind: 'photo' | 'bg' }) => OkAnswer<{ id: string }>;
  'church:thumb-read': (payload: { id: string } | { path: string }) => PictureAnswer;
  'church:thumb-frame': (payload: {
    projectId: string;
    videoPath: string;
    second: number;
  }) => OkAnswer<{ id: string }>;
  'church:thumb-cutout': (payload: { id: string }) => CutoutAnswer;
  'church:thumb-model': (payload: {
    action: 'status';
  }) => OkAnswer<{ state: 'ready' | 'partial' | 'missing'; sizeBytes: number }>;
  'church:thumb-save': (payload: {
    title: string;
    format: 'png' | 'jpg';
    files: { size: ThumbSize; bytes: Uint8Array }[];
  }) => OkAnswer<{ paths: string[] }>;
  'church:thumb-reveal': (payload: { path: string }) => OkAnswer;
  'church:thumb-store': (
    payload: { action: 'get' } | ({ action: 'set' } & Partial<ThumbStore>),
  ) => OkAnswer<ThumbStore>;

  'church:thumb-cards': () => OkAnswer<{ cards: ThumbCardView[] }>;
  'church:thumb-card-save': (payload: {
    id: string;
    doc: object;
    size?: ThumbSize;
    ai?: boolean;
    saved?: boolean;
    preview?: Uint8Array | null;
  }) => CardAnswer;
  'church:thumb-card-open': (payload: { id: string }) => OkAnswer<{ card: ThumbCardView; doc: object }>;
  'church:thumb-card-preview': (payload: { id: string }) => PictureAnswer;
  'church:thumb-card-copy': (payload: { id: string; name?: string | null }) => CardAnswer;
  'church:thumb-card-rename': (payload: { id: string; name: string | null }) => CardAnswer;
  'church:thumb-card-remove': (payload: { id: string }) => OkAnswer;

  'church:thumb-ai-source': (payload: {
    url: string;
  }) => OkAnswer<{ meta: SermonLinkMeta; range: SermonSpan | null; captions: string | null }>;
  'church:thumb-ai-audio': (payload: {
    url: string;
    start: number;
  }) => OkAnswer<{ mime: string; base64: string; seconds: number }>;
  'church:thumb-ai-frames': (
    payload: { url: string; count: number } & SermonSpan,
  ) => OkAnswer<{ frames: SermonStill[] }>;
  'church:thumb-ai-frame': (payload: { url: string; t: number }) => OkAnswer<{ bytes: Uint8Array }>;
  'church:thumb-ai-call': (payload: { body: ThumbStepBody }) => ThumbStepAnswer;
}

export type CutoutProgress = { phase: 'model' | 'cutout'; ratio: number };
export type FramesProgress = { stage: 'frames'; done: number; total: number };

export interface ChurchThumbPushes {
  'church:thumb-progress': CutoutProgress | FramesProgress;
}
