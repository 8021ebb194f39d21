import type { OkAnswer } from '#shared/answer.ts';
import type { SaveCause } from '#shared/save-cause.ts';
import type { Tool, ToolOptions } from '#shared/video-tools.ts';

/** The one video that the tools and the thumbnail board work on. */
export interface ToolInput {
  path: string;
  durationSeconds: number;
  hasAudio: boolean;
  /** As players show it; null without a picture. */
  width: number | null;
  height: number | null;
  /** Of the picture as it is stored. */
  hasOddSide: boolean;
  /** Width over height of a pixel in the upright picture; 1 for most videos. */
  pixelAspect: number;
}

/** The page knows it by its token, never by its path. */
export interface PickedVideo extends Omit<ToolInput, 'path' | 'hasOddSide' | 'pixelAspect'> {
  token: string;
  name: string;
  sizeBytes: number;
}

export interface SavedFile {
  outputPath: string;
  name: string;
}

export type SaveAnswer<Saved extends object> =
  | ({ ok: true } & Saved)
  | { canceled: true }
  /** `detail`: the end of ffmpeg's own text. */
  | { ok: false; reason: string; detail?: string; cause?: SaveCause };

export interface ToolRequests {
  'qx:shorts:tools:pick': () => OkAnswer<PickedVideo> | { canceled: true };
  'qx:shorts:tools:drop': (payload: { path: string }) => OkAnswer<PickedVideo>;
  'qx:shorts:tools:run': (payload: {
    token: string;
    tool: Tool;
    options: ToolOptions[Tool];
  }) => SaveAnswer<SavedFile & { sizeBytes: number }>;
  'qx:shorts:tools:cancel': () => { ok: boolean };
  'qx:shorts:tools:reveal': (payload: { path: string }) => { ok: boolean };
}

export interface ToolPushes {
  'qx:shorts:tools:progress': { ratio: number };
}
