import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { SideFiles } from './side-files.ts';

export type TimelineAnswer =
  ({ ok: true; outputPath: string; cuts: number } & SideFiles) | { ok: false; canceled?: true };

type ExportTimeline = (
  request: { payload: RenderPayload; sourceName?: string } | RenderPayload,
) => TimelineAnswer;

/** Both requests reject when the timeline can't be written. */
export interface TimelineRequests {
  'qx:shorts:export-xml': ExportTimeline;
  'qx:shorts:export-fcpxml': ExportTimeline;
}
