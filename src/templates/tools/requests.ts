import type { Box } from '#geometry/crop-framing.ts';
import type { OkAnswer } from '#shared/answer.ts';
import type { SaveCause } from '#shared/save-cause.ts';
import type { Tool, ToolOptions } from '#shared/video-tools.ts';

/** The video used by the tools and the thumbnail board. */
export interface ToolInput {
  path: string;
  durationSeconds: number;
  hasAudio: boolean;
  /** Width as players show it, or null without a picture. */
  width: number | null;
  height: number | null;
  /** Whether a side of the stored picture is odd. */
  hasOddSide: boolean;
  /** Width of a pixel divided by its height in the upright picture. It is 1 for most videos. */
  pixelAspect: number;
}

/** The page identifies the video by its token and never sees its path. */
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
  /** `detail` is the end of ffmpeg's error message. */
  | { ok: false; reason: string; detail?: string; cause?: SaveCause };

export interface ToolRequests {
  'qx:shorts:tools:pick': () => OkAnswer<PickedVideo> | { canceled: true };
  'qx:shorts:tools:drop': (payload: { path: string }) => OkAnswer<PickedVideo>;
  'qx:shorts:tools:run': (payload: {
    token: string;
    tool: Tool;
    options: ToolOptions[Tool];
  }) => SaveAnswer<SavedFile & { sizeBytes: number }>;
  /** The faces at a few moments of the video. A crop keeps them in the picture. */
  'qx:shorts:tools:faces': (payload: { token: string }) => OkAnswer<{ faces: Box[] }>;
  'qx:shorts:tools:cancel': () => { ok: boolean };
  'qx:shorts:tools:reveal': (payload: { path: string }) => { ok: boolean };
}

export interface ToolPushes {
  'qx:shorts:tools:progress': { ratio: number };
}
