import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { SilenceInterval } from '#shared/render/render-types.ts';
import type { TrimSummary } from '#timing/plan-length.ts';
import type { AudioLevels } from './level-curve.ts';

export interface AudioRequests {
  'qx:shorts:silence-map': (payload: { videoPath: string }) => { intervals: SilenceInterval[] };
  'qx:shorts:audio-levels': (payload: { videoPath: string }) => AudioLevels;
  /** Returns what each level of pause trimming would do to a clip, or null when this can't be determined. */
  'qx:shorts:silence:estimate': (payload: RenderPayload) => TrimSummary | null;
}
