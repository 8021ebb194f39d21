/**
 * Encodes the stretches of a body side by side. Each is read from the source, framed, and drawn over with all that runs
 * over the body, so that every picture is encoded once.
 */
import { stat } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import type { InTurn } from '#kit/side-by-side.ts';
import { escapeFilterPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import { graphArgs } from '#media/ffmpeg/graph-args.ts';
import { toFilmColours } from '#media/ffmpeg/picture-colours.ts';
import { decimalText } from '#shared/numbers.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { rateOf, sourceDurationOf } from '#timing/segment-speed.ts';
import {
  appendFreezeTransition,
  appendSegmentTransition,
  buildSegmentTransitionFilter,
  freezeTransitionSeconds,
  isFreezeTransition,
  isMoveTransition,
  moveTailFits,
  planSegmentTransitions,
} from '#timing/segment-transitions.ts';
import { assertRenderedSegment } from '../cameras/angle-input.ts';
import type { BodyRequest, BodyServices } from './body-encode.ts';
import { type DrawCaches, type DrawnCut, drawCut, numbered, withoutEarlySound } from './draw-cut.ts';
import { h264Args, type JoinedClip, TELL_PROGRESS } from './encode-args.ts';
import { stderrTimeReader } from './render-progress.ts';
import type { Stretch } from './stretches.ts';

/** Keeps the last picture of a cut for the next one. ffmpeg's quick way to RGB is two levels too dark. */
const TO_PICTURE = 'scale=flags=bicubic+accurate_rnd+full_chroma_int,format=rgb24';

const LOSSLESS = ['-c:v', 'libx264', '-preset', 'ultrafast', '-qp', '0', '-pix_fmt', 'yuv420p'];

/** What is left of a cut from this second of it on. */
function restOf(cut: PlanSegment, seconds: number) {
  const from = seconds * rateOf(cut);
  return { from, seconds: sourceDurationOf(cut) - from };
}

export function createStretchEncoder(
  services: BodyServices,
  request: BodyRequest,
  stretches: readonly Stretch[],
  { caches, places }: { caches: DrawCaches; places: number },
) {
  const runs: Promise<JoinedClip>[] = [];
  const { runFfmpeg, resolveMediaBinary, filters, probe } = services;
  const { payload, plan, settings, effects, subtitlePath, tempDir, warnings } = request;
  const { segments, renderSize, playbackSpeed } = plan;
  const { frameRate } = settings;
  const steps = planSegmentTransitions(segments);
  const encoderThreads = ['-threads', String(Math.ceil((2 * availableParallelism()) / places))];
  const ffmpegPath = resolveMediaBinary('ffmpeg');
  const lastPictureOf = (cut: number) => join(tempDir, `last-${numbered(cut)}.png`);

  /** `rate` is that of the joined cuts: pictures that the clip's speed skips need not be drawn. */
  const pictureOf = ({ cut, options, blur, early }: DrawnCut, rate: number, late = 0) =>
    filters.buildVideoFilter(cut.layout ?? payload.layout, null, {
      ...options,
      ...blur,
      frameRate: rate,
      segmentRate: cut.rate,
      sourceFrames: { rate: rate / rateOf(cut), from: early + late * rateOf(cut) },
    });

  /**
   * What a blended transition begins with: the cut before, moving on or standing still. The graph reads it itself. From
   * an input that has ended, newer releases of ffmpeg wait for ever when a change of size starts the graph anew.
   */
  async function cutBefore(index: number, seconds: number, inTurn: InTurn): Promise<string> {
    const previous = segments[index - 1]!;
    const moves =
      isMoveTransition(steps[index]!.in) &&
      moveTailFits({
        previousEnd: previous.startSeconds + sourceDurationOf(previous),
        sourceDuration: plan.sourceMediaInfo?.durationSeconds,
        seconds,
        rate: previous.rate,
        angle: previous.angle,
      });
    if (moves) {
      const tail = await bakeMoveTail(index, seconds, inTurn).catch((error: Error) => {
        services.log('move-tail', error.message.slice(0, 2000));
        return null;
      });
      if (tail) return `movie='${escapeFilterPath(tail)}',trim=duration=${decimalText(seconds)}`;
      warnings.add('move-tail-fallback');
    }
    await runs[stretches.findLastIndex(({ cut }) => cut === index - 1)];
    const still = `movie='${escapeFilterPath(lastPictureOf(index - 1))}':f=png_pipe,settb=AVTB`;
    const more = Math.ceil(seconds * frameRate) - 1;
    return `${still},loop=loop=${more}:size=1,setpts=N/(${decimalText(frameRate)}*TB)`;
  }

  /** Draws what the cut before would have shown next. */
  async function bakeMoveTail(index: number, seconds: number, inTurn: InTurn): Promise<string | null> {
    const from = sourceDurationOf(segments[index - 1]!);
    const length = seconds + 2 / frameRate;
    const quiet = { ...request, warnings: new Set<string>() };
    const [tail, before] = await Promise.all([
      drawCut(services, quiet, index - 1, caches, { from, seconds: length }),
      drawCut(services, quiet, index - 1, caches),
    ]);
    if (before.blur.personBlur && !tail.blur.personBlur) return null;
    const drawn = pictureOf(tail, frameRate).replace(/\[v\]$/, '[vtail];[vtail]setpts=PTS-STARTPTS[v]');
    const graph = withoutEarlySound(drawn, tail.early);
    const path = join(tempDir, `tail-${numbered(index)}.mov`);
    const args = [
      ...tail.input,
      ...(await graphArgs(ffmpegPath, graph, join(tempDir, `filter-tail-${numbered(index)}.txt`))),
      ...['-map', '[v]', ...LOSSLESS, '-t', decimalText(length), path],
    ];
    await inTurn(() => runFfmpeg(args), Infinity);
    return (await stat(path)).size > 0 ? path : null;
  }

  async function encodeStretch(
    place: number,
    inTurn: InTurn,
    tellFrames: (frames: number) => void,
  ): Promise<JoinedClip> {
    const { cut: index, from, frames, at, played } = stretches[place]!;
    const isFirst = from === 0;
    const isLast = stretches[place + 1]?.cut !== index;
    const step = steps[index]!;
    const { durationSeconds } = segments[index]!;
    const length = { durationSeconds, speed: playbackSpeed };
    const change = buildSegmentTransitionFilter(step, { ...length, ...renderSize });
    const transitionSeconds = index > 0 && isFirst ? freezeTransitionSeconds(step, length) : 0;
    const blends = transitionSeconds > 0;
    // With a speed, the first picture that is taken lies up to half a frame beside the stretch's start.
    const late = blends ? 0 : (played.at * playbackSpeed - at) / frameRate;
    const drawn = await drawCut(
      services,
      request,
      index,
      caches,
      isFirst ? undefined : restOf(segments[index]!, from / frameRate + late),
    );
    const opened = appendSegmentTransition(
      blends
        ? pictureOf(drawn, frameRate)
        : pictureOf(drawn, frameRate / playbackSpeed, isFirst ? Math.max(0, late) : 0),
      change,
    );
    const before = blends ? await cutBefore(index, transitionSeconds, inTurn) : '';
    const picture = appendFreezeTransition(opened, step, {
      transitionSeconds,
      ...renderSize,
      frameRate,
      before,
    });

    const staysToBeSeen = isLast && isFreezeTransition(steps[index + 1]?.in);
    const end = decimalText((frames - 1.5) / frameRate);
    const keepLast =
      'setpts=PTS-STARTPTS,split[vlast][vkept];' +
      `[vlast]select='gte(t\\,${end})',${TO_PICTURE}[last];[vkept]null[v]`;
    const body = filters.drawBody(
      staysToBeSeen ? picture.replace(/\[v\]$/, `[vkeep];[vkeep]${keepLast}`) : picture,
      subtitlePath,
      effects,
      { at: at / frameRate + late, playedAt: played.at / frameRate, seconds: frames / frameRate },
    );

    const path = join(tempDir, `stretch-${numbered(place)}.mov`);
    const seconds = played.frames / frameRate;
    const args = [
      ...TELL_PROGRESS,
      // Its expression is computed for every pixel, which takes much longer than filters wait for each other.
      ...(step.in === 'flip' && isFirst ? ['-filter_complex_threads', String(availableParallelism())] : []),
      // More decoding threads than that would only take them from the other stretches.
      ...['-threads', '2', ...drawn.input],
      ...(await graphArgs(
        ffmpegPath,
        toFilmColours(withoutEarlySound(body, drawn.early)),
        join(tempDir, `filter-${numbered(place)}.txt`),
      )),
      ...['-map', '[v]', ...h264Args(settings, renderSize), ...encoderThreads],
      ...['-frames:v', String(played.frames), path],
      ...(staysToBeSeen ? ['-map', '[last]', '-frames:v', '1', '-update', '1', lastPictureOf(index)] : []),
    ];
    const onStderr = stderrTimeReader(seconds, (fraction) => tellFrames(fraction * played.frames));
    await inTurn((signal) => runFfmpeg(args, { signal, onStderr }), seconds);
    await assertRenderedSegment(path, index, probe.probeMediaPath);
    tellFrames(played.frames);
    return { path, seconds };
  }

  /** To be called for one after the other: a transition waits for the picture of the cut before. */
  return (place: number, ...rest: [InTurn, (frames: number) => void]): Promise<JoinedClip> => {
    const run = encodeStretch(place, ...rest);
    runs.push(run);
    return run;
  };
}
