import type { OkAnswer } from '#shared/answer.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { ThumbAspect, ThumbMode } from '#shared/thumb-rules.ts';
import type { SaveAnswer, SavedFile } from '../tools/requests.ts';

/** A picture that can be saved by its ticket. `bundle`: the set that it belongs to, while that takes fixes. */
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

/** A request that was sent and whose pictures have not arrived. */
export interface HeldThumb {
  mode: ThumbMode;
  lines?: string[];
  second?: number;
  words?: string;
  /** Of a fix, which has nothing else. */
  bundle?: string;
}

export interface ThumbAiState {
  items: KeptThumb[];
  holds: HeldThumb[];
  /** Held requests that the server keeps no longer. Each is told once. */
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
  /** The ticket of the AI picture to start from. */
  from?: string;
  words?: string;
  /** Only fetches a held request, and never starts a new one. */
  resume?: boolean;
}

export type ThumbAiAnswer = { mode?: ThumbMode; words?: string } & (
  | {
      ok: true;
      items: ThumbItem[];
      missed?: number /** It was asked with an earlier prompt. */;
      resumed?: true;
    }
  | { ok: false; reason: string; held?: true }
);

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
