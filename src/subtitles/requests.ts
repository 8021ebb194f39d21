import type { FailedAnswer } from '#shared/answer.ts';
import type { Revision } from '#shared/changes.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { CaptionRowsAnswer } from './stage/caption-rows.ts';
import type { StageBackdrop } from './stage/stage-backdrop.ts';
import type { StageCaptions } from './stage/stage-captions.ts';
import type { StageFonts } from './stage/stage-fonts.ts';

/** All reject when no plan can be made of the payload. */
export interface StageRequests {
  'qx:shorts:stage:captions': (payload: RenderPayload) => StageCaptions;
  /** The same for the stage, which sends only what has changed in the payload since it last asked. */
  'qx:shorts:stage:captions-of-revision': (payload: Revision) => StageCaptions | FailedAnswer;
  /** Tens of megabytes: asked once for each page. */
  'qx:shorts:stage:fonts': (wanted?: string | readonly string[]) => StageFonts;
  'qx:shorts:stage:backdrop': (
    input: { payload: RenderPayload; sourceSecond?: SourceSeconds; large?: boolean } | RenderPayload,
  ) => StageBackdrop;
  /** `exportOffsetSeconds`: how much later the body begins in the finished file; null when that can't be told. */
  'qx:shorts:caption-rows': (
    payload: RenderPayload,
  ) => CaptionRowsAnswer & { exportOffsetSeconds: number | null };
}
