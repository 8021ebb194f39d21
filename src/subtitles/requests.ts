import type { FailedAnswer } from '#shared/answer.ts';
import type { Revision } from '#shared/changes.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { CaptionRowsAnswer } from './stage/caption-rows.ts';
import type { StageBackdrop } from './stage/stage-backdrop.ts';
import type { StageCaptions } from './stage/stage-captions.ts';
import type { StageFonts } from './stage/stage-fonts.ts';

/** Requests for the stage. All of them throw when the payload can't be turned into a plan. */
export interface StageRequests {
  'qx:shorts:stage:captions': (payload: RenderPayload) => StageCaptions;
  /** The stage's captions for a revised payload. The page sends only what changed since its last request. */
  'qx:shorts:stage:captions-of-revision': (payload: Revision) => StageCaptions | FailedAnswer;
  /** The font files for the stage. They have tens of megabytes, so each page asks only once. */
  'qx:shorts:stage:fonts': (wanted?: string | readonly string[]) => StageFonts;
  'qx:shorts:stage:backdrop': (
    input: { payload: RenderPayload; sourceSecond?: SourceSeconds; large?: boolean } | RenderPayload,
  ) => StageBackdrop;
  /** `exportOffsetSeconds` is how much later the body begins in the finished file; null when unknown. */
  'qx:shorts:caption-rows': (
    payload: RenderPayload,
  ) => CaptionRowsAnswer & { exportOffsetSeconds: number | null };
}
