import type { SourceSeconds } from '#shared/clocks.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderResult } from '#shared/render/render-types.ts';
import type { RenderProgress } from './encode/render-progress.ts';
import type { FrameOptions } from './stills/frame-scene.ts';
import type { FrameResult } from './stills/render-frame.ts';
import type { ThumbnailExport, ThumbnailFrame } from './stills/thumbnail.ts';

export interface PreviewAnswer
  extends Pick<
    RenderResult,
    | 'durationSeconds'
    | 'segmentsCount'
    | 'renderPlanPath'
    | 'renderSize'
    | 'frameRate'
    | 'videoPreset'
    | 'videoCrf'
    | 'audioBitrate'
    | 'warnings'
  > {
  previewPath: string;
  previewUrl: string;
  previewFileSize: number;
  previewMode: 'quick' | 'segment' | 'full';
  previewProfile: 'fast' | 'legacy';
}

export interface SampleImageAnswer
  extends Pick<RenderResult, 'durationSeconds' | 'segmentsCount' | 'renderPlanPath'> {
  samplePath: string;
  sampleUrl: string;
  sampleFileSize: number;
  /** Length of the rendered sample in seconds. */
  sampleSecond: number;
}

/**
 * "thumbnail": the picture saved when the user exports the cover. "look": a small one for choosing a layout. "photo": a
 * small one of exactly the given moment, even without a caption.
 */
export interface FrameRequest extends RenderPayload {
  frameKind?: 'thumbnail' | 'look' | 'photo' | FrameOptions['frameKind'];
  atSourceSecond?: SourceSeconds;
}

/** All requests except the last reject with a message for the user when nothing can be drawn. */
export interface RenderRequests {
  'qx:shorts:render-preview': (payload: RenderPayload) => PreviewAnswer;
  'qx:shorts:render-sample-image': (payload: RenderPayload) => SampleImageAnswer;
  'qx:shorts:render-frame': (payload: FrameRequest) => FrameResult | ThumbnailFrame;
  'qx:shorts:export-thumbnail': (payload: { payload: RenderPayload } | RenderPayload) => ThumbnailExport;
  'qx:shorts:save-cover-image': (
    payload: RenderPayload,
  ) => { canceled: true } | { canceled: false; outputPath: string };
}

export interface RenderPushes {
  /** `index` and `count` refer to a batch. */
  /** Only a batch sends `runKey`, because a single export may run between two clips of a batch. */
  'qx:shorts:render-progress': RenderProgress & { index: number; count: number; runKey?: number | null };
}
