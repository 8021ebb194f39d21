/** Reads and draws the picture of a cut from a given moment on. */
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

/** Finds the person mask of a cut. Returns an empty object when the background isn't changed. */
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
  /** In seconds of the joined cuts. For times before the cut's start, its first picture is repeated. */
  from: number;
  /** May be after the cut's end, for a transition during which the cut continues. */
  to: number;
  /** Pictures per second of the joined cuts. */
  pictures: number;
}

interface DrawnCut {
  input: string[];
  /** The graph from input 0 to the framed picture `[v]`. Times begin at the cut's start. */
  graph: string;
  hidesPeople: boolean;
}

/**
 * When a source changes its picture size, ffmpeg restarts the graph and draws the cut from its start again. This drops
 * the repeated frames. With the default value, two would remain and delay everything after them.
 */
const DROP_REPEATS = ['-frame_drop_threshold', '-0.5'];

/** Returns the number for a file name: 01, 02 … 100. */
export const numbered = (index: number) => String(index + 1).padStart(2, '0');

/** `masks` are searched once per render. */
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
    // The start of the last picture. Its end may be slightly after that of the source, because frames are whole.
    coverEnd: Math.max(second, cut.startSeconds + (moment.to - 1 / moment.pictures) * rate),
    cache: masks,
    warn: (code) => warnings.add(code),
  });
  const colours = toDrawingColours(
    probe.sourceColours(path),
    join(tempDir, `colours-${numbered(index)}.cube`),
  );
  const span = {
    from: cut.startSeconds + moment.from * rate,
    to: cut.startSeconds + moment.to * rate,
    since: start - offset,
  };
  const picture = filters.buildVideoFilter(cut.layout ?? payload.layout, null, {
    ...(await cutPictureOptions(sourceOptions, payload, plan, cut, recording, framings[index] ?? null, span)),
    ...blur,
    sourceColours: await colours,
    frameRate: moment.pictures,
    segmentRate: cut.rate,
    sourceFrames: {
      rate: moment.pictures / rate,
      from: second + offset - start + Math.min(0, moment.from) * rate,
    },
    ...(moment.from !== 0 && { cutSeconds: moment.from * rate }),
  });
  const sound = withSourceSound(picture, recording, { videoPath, second, early });
  return {
    input: [...DROP_REPEATS, '-ss', decimalText(start), '-i', path, ...sound.input],
    graph: sound.graph,
    hidesPeople: Boolean(blur.personBlur),
  };
}

/** Seeks slightly earlier, because rounded times could otherwise miss the wanted picture. */
const SEEK_ROOM_SECONDS = 0.002;

/**
 * Returns for how many seconds the picture at a moment has already been visible, because seeking finds only the next
 * picture, which may be seconds later in a screen recording.
 */
async function shownBefore(
  probe: DrawServices['probe'],
  path: string,
  second: number,
  isInside: boolean,
): Promise<number> {
  const [frameSeconds, end] = await Promise.all([probe.frameSeconds(path), probe.pictureEnd(path)]);
  // At a cut's start, no earlier picture may be shown.
  if (frameSeconds && end !== null && second < end - 2 * frameSeconds) return isInside ? frameSeconds : 0;
  const since = await probe.pictureBefore(path, second);
  return since === null ? 0 : second - since + SEEK_ROOM_SECONDS;
}
