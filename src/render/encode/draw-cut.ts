/** How one cut of a film is read and drawn, from the source or from a second camera. */

import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { decimalText } from '#shared/numbers.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { PlanSegment, VideoFilterOptions } from '#shared/render/render-types.ts';
import { sourceDurationOf } from '#timing/segment-speed.ts';
import type { createPrepareAngleInput } from '../cameras/angle-input.ts';
import { cutPictureOptions } from '../cuts/cut-picture.ts';
import type { SourceOptions } from '../source-options.ts';
import type { BodyRequest } from './body-encode.ts';

type PersonBlurPart = Pick<VideoFilterOptions, 'personBlur'>;

/** Looks for the person mask of a cut; an empty record when there is nothing to blur. */
export type PersonBlurOptions = (
  payload: RenderPayload,
  cut: PlanSegment,
  where: {
    angle: string | null;
    at: number;
    coverStart: number;
    coverEnd: number;
    ticksEnd?: number;
    cache: Map<string, unknown>;
    warn?: (code: string) => void;
  },
) => Promise<PersonBlurPart>;

export interface DrawServices {
  probe: Pick<MediaProbe, 'frameSeconds' | 'pictureBefore' | 'pictureEnd'>;
  sourceOptions: SourceOptions;
  prepareAngleInput: ReturnType<typeof createPrepareAngleInput>;
  personBlurOptions: PersonBlurOptions;
}

/** What is measured once for a render. */
export const newDrawCaches = () => ({
  angleLengths: new Map<string, Promise<number>>(),
  masks: new Map<string, unknown>(),
  cuts: new Map<number, Promise<DrawnCut>>(),
});
export type DrawCaches = ReturnType<typeof newDrawCaches>;

export interface DrawnCut {
  cut: PlanSegment;
  /** Reads from where it is drawn or a little earlier; how much is taken is up to the output. */
  input: string[];
  /** How much earlier. */
  early: number;
  options: VideoFilterOptions;
  blur: PersonBlurPart;
}

/**
 * Where a source changes its picture size, ffmpeg starts the graph anew, which draws the cut from its start once more.
 * Those frames are dropped, but by default the last two are kept and make all that follows late.
 */
const DROP_REPEATS = ['-frame_drop_threshold', '-0.5'];

/** Names of the files of one piece end in its number: 01, 02 … 100. */
export const numbered = (index: number) => String(index + 1).padStart(2, '0');

interface CutSpan {
  /** How far into the cut it is drawn from, in seconds of the source. */
  from: number;
  seconds: number;
}

/** Without a span, the whole cut: sound and picture then read the same input, which may have to be made first. */
export function drawCut(
  services: DrawServices,
  request: BodyRequest,
  index: number,
  caches: DrawCaches,
  span?: CutSpan,
): Promise<DrawnCut> {
  const known = span ? undefined : caches.cuts.get(index);
  const drawn = known ?? drawSpan(services, request, index, caches, span);
  if (!span) caches.cuts.set(index, drawn);
  return drawn;
}

async function drawSpan(
  services: DrawServices,
  { payload, plan, effects, framings, sourceColours, warnings, tempDir }: BodyRequest,
  index: number,
  caches: DrawCaches,
  span?: CutSpan,
): Promise<DrawnCut> {
  const { videoPath } = plan;
  const cut = plan.segments[index]!;
  const { from, seconds: durationSeconds } = span ?? { from: 0, seconds: sourceDurationOf(cut) };
  const { angle } = cut;
  const startSeconds = cut.startSeconds + from;

  const filmed = { videoPath, startSeconds, durationSeconds, lengths: caches.angleLengths };
  const angleFile = angle
    ? await services.prepareAngleInput(tempDir, `angle-${numbered(index)}`, { ...filmed, angle })
    : null;
  if (angle && !angleFile) warnings.add('angle-out-of-range');

  const early = angleFile ? 0 : await shownBefore(services.probe, videoPath, startSeconds);
  const start = Math.max(0, startSeconds - early);
  const blur = await services.personBlurOptions(payload, cut, {
    angle: angleFile,
    at: start,
    coverStart: startSeconds,
    coverEnd: startSeconds + durationSeconds,
    cache: caches.masks,
    warn: (code) => warnings.add(code),
  });
  const framing = framings[index] ?? null;
  return {
    cut,
    // Even a seek to 0 would drop the camera file's first sound, which begins before its first picture.
    input: angleFile ? ['-i', angleFile] : [...DROP_REPEATS, '-ss', decimalText(start), '-i', videoPath],
    early: startSeconds - start,
    options: {
      ...(await cutPictureOptions(services.sourceOptions, payload, plan, cut, angleFile, framing)),
      ...(!angleFile && { sourceColours }),
      frameRate: effects.frameRate,
      ...(from > 0 && { cutSeconds: from }),
    },
    blur,
  };
}

/** The times of pictures are rounded, and a seek that comes late by a hair misses its picture. */
const SEEK_ROOM_SECONDS = 0.002;

/**
 * How long the picture stands there already that is on the screen at a moment. A seek finds the next one only, which
 * in the recording of a screen may be seconds away, and behind the picture's end it finds none.
 */
async function shownBefore(probe: DrawServices['probe'], videoPath: string, second: number): Promise<number> {
  const [frameSeconds, end] = await Promise.all([probe.frameSeconds(videoPath), probe.pictureEnd(videoPath)]);
  if (frameSeconds && end !== null && second < end - 2 * frameSeconds) return 0;
  const since = await probe.pictureBefore(videoPath, second);
  return since === null ? 0 : second - since + SEEK_ROOM_SECONDS;
}

/** The sound of a graph's source without what was read too early. */
export function withoutEarlySound(graph: string, early: number): string {
  if (early === 0) return graph;
  const start = decimalText(early);
  return graph.replaceAll('[0:a]', `[0:a]atrim=start=${start},asetpts=PTS-${start}/TB,`);
}
