/** How the picture of a cut is read and drawn from one of its moments on. */
import { join } from 'node:path';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { toDrawingColours } from '#media/ffmpeg/picture-colours.ts';
import { decimalText } from '#shared/numbers.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { PlanSegment, VideoFilterOptions } from '#shared/render/render-types.ts';
import { rateOf } from '#timing/segment-speed.ts';
import { recordingOf, withSourceSound } from '../cameras/cut-recording.ts';
import { cutPictureOptions } from '../cuts/cut-picture.ts';
import type { VideoFilters } from '../picture/video-filter.ts';
import type { SourceOptions } from '../source-options.ts';
import type { BodyRequest } from './body-encode.ts';

/** Looks for the person mask of a cut; an empty record when there is nothing to blur. */
export type PersonBlurOptions = (
  payload: RenderPayload,
  cut: PlanSegment,
  where: {
    angle: string | null;
    at: number;
    coverStart: number;
    coverEnd: number;
    cache: Map<string, unknown>;
    warn?: (code: string) => void;
  },
) => Promise<Pick<VideoFilterOptions, 'personBlur'>>;

export interface DrawServices {
  probe: Pick<
    MediaProbe,
    'frameSeconds' | 'pictureBefore' | 'pictureEnd' | 'sourceColours' | 'sourceMediaInfo'
  >;
  filters: VideoFilters;
  sourceOptions: SourceOptions;
  personBlurOptions: PersonBlurOptions;
}

interface CutMoment {
  /** In seconds of the joined cuts. Before 0 lies nothing of the cut: its first picture stands in. */
  from: number;
  /** Behind the cut's end for a transition that lets it move on. */
  to: number;
  /** Pictures for each second of the joined cuts. */
  pictures: number;
}

interface DrawnCut {
  /** For ffmpeg's first inputs. */
  input: string[];
  /** The framed picture, from input 0 to `[v]`, timed by the joined cuts from the cut's start. */
  graph: string;
  hidesPeople: boolean;
}

/**
 * Where a source changes its picture size, ffmpeg starts the graph anew, which draws the cut from its start once more.
 * Those frames are dropped, but by default the last two are kept and make all that follows late.
 */
const DROP_REPEATS = ['-frame_drop_threshold', '-0.5'];

/** Names of files end in the number of what they hold: 01, 02 … 100. */
export const numbered = (index: number) => String(index + 1).padStart(2, '0');

/** `masks` are looked for once for a render. */
export async function drawCut(
  services: DrawServices,
  { payload, plan, framings, warnings, tempDir }: BodyRequest,
  index: number,
  masks: Map<string, unknown>,
  moment: CutMoment,
): Promise<DrawnCut> {
  const { probe, filters, sourceOptions } = services;
  const { videoPath } = plan;
  const cut = plan.segments[index]!;
  const rate = rateOf(cut);
  const recording = await recordingOf(cut, videoPath, probe);
  const { path, offset, isAngle } = recording;
  if (cut.angle && !isAngle) warnings.add('angle-out-of-range');

  const from = Math.max(0, moment.from) * rate;
  const second = cut.startSeconds + from;
  const early = await shownBefore(probe, path, Math.max(0, second + offset), from > 0);
  const start = Math.max(0, second + offset - early);
  const blur = await services.personBlurOptions(payload, cut, {
    angle: isAngle ? path : null,
    at: start,
    coverStart: second,
    coverEnd: cut.startSeconds + moment.to * rate,
    cache: masks,
    warn: (code) => warnings.add(code),
  });
  const colours = toDrawingColours(
    probe.sourceColours(path),
    join(tempDir, `colours-${numbered(index)}.cube`),
  );
  const picture = filters.buildVideoFilter(cut.layout ?? payload.layout, null, {
    ...(await cutPictureOptions(sourceOptions, payload, plan, cut, recording, framings[index] ?? null)),
    ...blur,
    sourceColours: await colours,
    frameRate: moment.pictures,
    segmentRate: cut.rate,
    sourceFrames: {
      rate: moment.pictures / rate,
      from: second + offset - start + Math.min(0, moment.from) * rate,
    },
    ...(from > 0 && { cutSeconds: from }),
  });
  const sound = withSourceSound(picture, recording, { videoPath, second, early });
  return {
    input: [...DROP_REPEATS, '-ss', decimalText(start), '-i', path, ...sound.input],
    graph: sound.graph,
    hidesPeople: Boolean(blur.personBlur),
  };
}

/** The times of pictures are rounded, and a seek that comes late by a hair misses its picture. */
const SEEK_ROOM_SECONDS = 0.002;

/**
 * How long the picture stands there already that is on the screen at a moment. A seek finds the next one only, which
 * in the recording of a screen may be seconds away, and behind the picture's end it finds none.
 */
async function shownBefore(
  probe: DrawServices['probe'],
  path: string,
  second: number,
  isInside: boolean,
): Promise<number> {
  const [frameSeconds, end] = await Promise.all([probe.frameSeconds(path), probe.pictureEnd(path)]);
  // Of the cut before, nothing is to be seen.
  if (frameSeconds && end !== null && second < end - 2 * frameSeconds) return isInside ? frameSeconds : 0;
  const since = await probe.pictureBefore(path, second);
  return since === null ? 0 : second - since + SEEK_ROOM_SECONDS;
}
