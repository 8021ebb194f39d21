/** The first half of every export for another editor: the film's own plan, and what the source is. */
import { isStoredLying, pixelAspectOf } from '#geometry/video-place.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { isSourceFileOrGone } from '#media/source-path.ts';
import type { CreateShortsRenderPlan } from '#render/render-plan.ts';
import { FAST_PREVIEW_RENDER_SIZE } from '#shared/limits.ts';
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderPlan, Size } from '#shared/render/render-types.ts';
import type { ComputeCaptionRows } from '#subtitles/stage/caption-rows.ts';
import { cuesOfRows, type SubtitleCue } from '#subtitles/subtitle-files.ts';
import { type EditCut, xmlCaptionCues } from './edit-cuts.ts';

const MAX_TITLE_UNITS = 120;

export interface EditServices {
  createShortsRenderPlan: CreateShortsRenderPlan;
  /** The path by which an export in this folder names its video. Absent where there are no plates. */
  gatherVoiceOnlyPlate?(videoPath: string, exportDir: string): Promise<string>;
  probeStreams: MediaProbe['probeStreams'];
  computeCaptionRows: ComputeCaptionRows;
  productName: string;
}

interface PreparedEditExport {
  plan: RenderPlan;
  title: string;
  cuts: EditCut[];
  /** ffprobe's records. A source that can't be read has empty ones, and no sound. */
  format: Record<string, unknown>;
  video: Record<string, unknown>;
  audio: Record<string, unknown> | null;
  /** As players show the source: a phone stores its upright videos lying. */
  size: Size;
  durationSeconds: number;
}

/** Some requests wrap the payload in a record, others are it. */
export const payloadIn = (request: unknown) =>
  (asRecord(asRecord(request)?.payload) ?? asRecord(request) ?? {}) as RenderPayload;

export function editTitleOf({ candidate }: RenderPayload, productName: string): string {
  const title = String(candidate?.title || productName).slice(0, MAX_TITLE_UNITS);
  return title.replace(/[\ud800-\udbff]$/, '');
}

function shownSize(video: Record<string, unknown>): Size {
  const width = Math.round((finiteNumber(video.width) || 1920) * pixelAspectOf(video));
  const height = finiteNumber(video.height) || 1080;
  return isStoredLying(video) ? { width: height, height: width } : { width, height };
}

/** Null for a clip without a source or without cuts. */
export async function prepareEditExport(
  services: EditServices,
  payload: RenderPayload,
): Promise<PreparedEditExport | null> {
  const plan = await services
    .createShortsRenderPlan(payload, { renderSize: FAST_PREVIEW_RENDER_SIZE })
    .catch(() => null);
  if (!plan || plan.segments.length === 0 || !(await isSourceFileOrGone(plan.videoPath))) return null;

  const probed = asRecord(await services.probeStreams(plan.videoPath).catch(() => null));
  const streams = Array.isArray(probed?.streams) ? probed.streams.map(asRecord) : [];
  const streamOf = (type: string) => streams.find((stream) => stream?.codec_type === type) ?? null;
  const format = asRecord(probed?.format) ?? {};
  const video = streamOf('video') ?? {};
  return {
    plan,
    title: editTitleOf(payload, services.productName),
    cuts: plan.segments.map(({ startSeconds: start, endSeconds: end, rate }) => ({ start, end, rate })),
    format,
    video,
    audio: streamOf('audio'),
    size: shownSize(video),
    durationSeconds: finiteNumber(format.duration) ?? 0,
  };
}

/** The clip's captions at the times of a timeline with these cuts. */
export async function sequenceCues(
  { computeCaptionRows }: EditServices,
  payload: RenderPayload,
  cuts: readonly EditCut[],
  rateText: string,
): Promise<SubtitleCue[]> {
  if (payload.captionStyle === 'none') return [];
  const { rows, playbackSpeed } = await computeCaptionRows(payload);
  return xmlCaptionCues(cuesOfRows(rows), cuts, rateText, playbackSpeed);
}
