/** Prepares exports for other editors: the film's own plan, and the facts about the source. */
import { shownSize } from '#geometry/shown-picture.ts';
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
const UNKNOWN_SIZE: Size = { width: 1920, height: 1080 };

export interface EditServices {
  createShortsRenderPlan: CreateShortsRenderPlan;
  /** The path that the export should use for a source whose music was removed. Absent when this isn't possible. */
  gatherVoiceOnlyPlate?(videoPath: string, exportDir: string): Promise<string>;
  probeStreams: MediaProbe['probeStreams'];
  computeCaptionRows: ComputeCaptionRows;
  productName: string;
  /** Keeps the source from being cleaned up while the timeline exists. */
  noteSent?(source: string, timeline: string): Promise<void>;
}

interface PreparedEditExport {
  plan: RenderPlan;
  title: string;
  cuts: EditCut[];
  /** The facts from ffprobe. They are empty for a source that can't be read. */
  format: Record<string, unknown>;
  video: Record<string, unknown>;
  audio: Record<string, unknown> | null;
  /** The size in which players show the source, since phones store upright videos lying on their side. */
  size: Size;
  durationSeconds: number;
}

export function editTitleOf({ candidate }: RenderPayload, productName: string): string {
  const title = String(candidate?.title || productName).slice(0, MAX_TITLE_UNITS);
  return title.replace(/[\ud800-\udbff]$/, '');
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
    size: shownSize(video) ?? UNKNOWN_SIZE,
    durationSeconds: finiteNumber(format.duration) ?? 0,
  };
}

/** The clip's captions with the times of a timeline that has these cuts. */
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
