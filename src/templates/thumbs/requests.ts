import type { OkAnswer } from '#shared/answer.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { ThumbAspect, ThumbMode } from '#shared/thumb-rules.ts';
import type { SaveAnswer, SavedFile } from '../tools/requests.ts';

/** A picture that can be saved by its ticket. `bundle` names its set while the set can still be corrected. */
export interface ThumbItem {
  ticket: string;
  url: string;
  bundle?: string;
}

export interface KeptThumb extends ThumbItem {
  mode: ThumbMode;
  seq: number;
  lines: string[];
  second: number;
}

/** A request that was sent but whose pictures haven't arrived. `bundle` names the set of a correction. */
export interface HeldThumb extends Omit<ThumbAiRequest, 'token' | 'aspect' | 'resume'> {
  bundle?: string;
}

export interface ThumbAiState {
  items: KeptThumb[];
  holds: HeldThumb[];
  /** Number of open requests whose results the server no longer keeps. It is reported only once. */
  lost: number;
  running: boolean;
}

export interface ThumbAiRequest {
  token: string;
  second: number;
  prompt: string;
  mode: ThumbMode;
  lines: string[];
  aspect?: ThumbAspect;
  /** Ticket of the AI picture to start from. */
  from?: string;
  words?: string;
  /** Only continues an open request, and never starts a new one. */
  resume?: boolean;
}

export type ThumbAiAnswer =
  { ok: true; items: ThumbItem[]; missed?: number } | { ok: false; reason: string; held?: true };

export interface ThumbRequests {
  'qx:shorts:tools:thumb': (payload: {
    token: string;
    payload: RenderPayload;
    second: number;
  }) => OkAnswer<ThumbItem>;
  'qx:shorts:tools:thumb-save': (payload: { ticket: string }) => SaveAnswer<SavedFile>;
  'qx:shorts:tools:thumb-ai': (payload: ThumbAiRequest) => ThumbAiAnswer;
  'qx:shorts:tools:thumb-ai-state': (payload: { token: string; wait?: boolean }) => OkAnswer<ThumbAiState>;
}
