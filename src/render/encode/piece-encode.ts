/**
 * Encodes the cuts of a body as pieces of an exact number of frames and just as much uncompressed sound, side by side.
 * Captions and all that lies over the whole body are drawn when the pieces are joined.
 */
import { stat } from 'node:fs/promises';
import { availableParallelism, totalmem } from 'node:os';
import { join } from 'node:path';
import { type InTurn, sideBySide } from '#kit/side-by-side.ts';
import { escapeFilterPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import { graphArgs } from '#media/ffmpeg/graph-args.ts';
import { clamp, decimalText } from '#shared/numbers.ts';
import { rateOf, sourceDurationOf } from '#timing/segment-speed.ts';
import { segmentAudioFilter } from '#timing/segment-timing.ts';
import {
  appendFreezeTransition,
  appendSegmentTransition,
  buildSegmentTransitionFilter,
  freezeTransitionSeconds,
  isMoveTransition,
  moveTailFits,
  planSegmentTransitions,
} from '#timing/segment-transitions.ts';
import { assertRenderedSegment } from '../cameras/angle-input.ts';
import type { BodyRequest, BodyServices } from './body-encode.ts';
import { type DrawnCut, drawCut, newDrawCaches, numbered, withoutEarlySound } from './draw-cut.ts';
import { h264Args, type JoinedClip, PCM_ARGS, TELL_PROGRESS } from './encode-args.ts';
import { stderrTimeReader } from './render-progress.ts';

/** Each takes more than one core and some 0.6 GB: a machine with 8 of both has room for four. */
function piecesAtOnce(): number {
  const byMemory = Math.floor(totalmem() / 2 ** 31);
  return clamp(Math.min(byMemory, Math.floor(availableParallelism() / 2)), 1, 4);
}

/** `frames` are those of each cut. */
export async function encodePieces(
  services: BodyServices,
  request: BodyRequest,
  frames: readonly number[],
  hasAudio: boolean,
): Promise<JoinedClip[]> {
  const { runFfmpeg, resolveMediaBinary, filters, probe } = services;
  const { payload, plan, settings, tempDir, progress, warnings } = request;
  const { segments, renderSize } = plan;
  const { frameRate } = settings;
  const steps = planSegmentTransitions(segments);
  const places = Math.min(piecesAtOnce(), segments.length);
  const encoderThreads = ['-threads', String(Math.ceil((2 * availableParallelism()) / places))];
  const caches = newDrawCaches();
  const drawn = await sideBySide(
    places,
    segments.map((_cut, index) => (inTurn) => inTurn(() => drawCut(services, request, index, caches))),
  );
  const pieces: Promise<JoinedClip>[] = [];
  const ffmpegPath = resolveMediaBinary('ffmpeg');
  const total = frames.reduce((sum, count) => sum + count, 0);
  const encoded = frames.map(() => 0);
  const tellEncoded = (index: number, fraction: number) => {
    encoded[index] = frames[index]! * fraction;
    progress.segment(
      encoded.reduce((sum, count) => sum + count),
      total,
    );
  };

  const pictureOf = ({ cut, options, blur, early }: DrawnCut) =>
    filters.buildVideoFilter(cut.layout ?? payload.layout, null, {
      ...options,
      ...blur,
      segmentRate: cut.rate,
      sourceFrames: { rate: frameRate / rateOf(cut), from: early },
    });

  async function encodePiece(index: number, inTurn: InTurn): Promise<JoinedClip> {
    const { cut, input, early } = drawn[index]!;
    const step = steps[index]!;
    const seconds = frames[index]! / frameRate;
    const length = { durationSeconds: cut.durationSeconds, speed: plan.playbackSpeed };
    const change = buildSegmentTransitionFilter(step, { ...length, ...renderSize });
    const opened = appendSegmentTransition(pictureOf(drawn[index]!), change);

    const transitionSeconds = index > 0 ? freezeTransitionSeconds(step, length) : 0;
    const before = transitionSeconds > 0 ? await cutBefore(index, transitionSeconds, inTurn) : '';
    const blend = { transitionSeconds, ...renderSize, frameRate, before };
    const picture = appendFreezeTransition(opened, step, blend);
    const sound = segmentAudioFilter(frames[index]!, frameRate, undefined, rateOf(cut));

    const path = join(tempDir, `segment-${numbered(index)}.mov`);
    const args = [
      ...TELL_PROGRESS,
      // Its expression is computed for every pixel, which takes much longer than filters wait for each other.
      ...(step.in === 'flip' ? ['-filter_complex_threads', String(availableParallelism())] : []),
      // More decoding threads than that would only take them from the other pieces.
      ...['-threads', '2', ...input],
      ...(await graphArgs(
        ffmpegPath,
        withoutEarlySound(picture, early),
        join(tempDir, `filter-${numbered(index)}.txt`),
      )),
      // In a graph of its own: where the picture changes its size, ffmpeg starts the picture's graph anew.
      ...(hasAudio ? ['-filter_complex', withoutEarlySound(sound, early)] : []),
      ...['-map', '[v]', ...(hasAudio ? ['-map', '[sa]', ...PCM_ARGS] : [])],
      ...[...h264Args(settings, renderSize), ...encoderThreads],
      ...['-t', decimalText(seconds), path],
    ];
    const onStderr = stderrTimeReader(seconds, (fraction) => tellEncoded(index, fraction));
    await inTurn((signal) => runFfmpeg(args, { signal, onStderr }), seconds);
    await assertRenderedSegment(path, index, probe.probeMediaPath);
    tellEncoded(index, 1);
    return { path, seconds };
  }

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
    const { path } = await pieces[index - 1]!;
    const picture = join(tempDir, `freeze-${numbered(index)}.png`);
    // ffmpeg's quick way to RGB is two levels too dark, and the picture would dim as it stands still.
    const exact = ['-sws_flags', 'bicubic+accurate_rnd+full_chroma_int'];
    await inTurn(
      () => runFfmpeg(['-sseof', '-0.3', '-i', path, ...exact, '-update', '1', picture]),
      Infinity,
    );
    const still = `movie='${escapeFilterPath(picture)}':f=png_pipe,settb=AVTB`;
    const more = Math.ceil(seconds * frameRate) - 1;
    return `${still},loop=loop=${more}:size=1,setpts=N/(${decimalText(frameRate)}*TB)`;
  }

  /**
   * Draws what the cut before would have shown next. It is drawn from its own start, since a window that follows a face
   * is somewhere else at every moment.
   */
  async function bakeMoveTail(index: number, seconds: number, inTurn: InTurn): Promise<string | null> {
    const previous = drawn[index - 1]!;
    const { startSeconds } = previous.cut;
    const lead = frames[index - 1]! / frameRate;
    const end = lead + seconds + 2 / frameRate;
    let { blur } = previous;
    if (blur.personBlur) {
      blur = await services.personBlurOptions(payload, previous.cut, {
        angle: null,
        at: startSeconds - previous.early,
        coverStart: startSeconds,
        coverEnd: startSeconds + lead + seconds,
        ticksEnd: startSeconds + end,
        cache: caches.masks,
      });
      if (!blur.personBlur) return null;
    }
    const whole = pictureOf({ ...previous, blur }).replace(/\[v\]$/, '[vtl]');
    const rest = `trim=start=${decimalText(lead)}:end=${decimalText(end)},setpts=PTS-STARTPTS`;
    const graph = withoutEarlySound(`${whole};[vtl]${rest}[v]`, previous.early);
    const path = join(tempDir, `tail-${numbered(index)}.mp4`);
    const args = [
      ...previous.input,
      ...(await graphArgs(ffmpegPath, graph, join(tempDir, `filter-tail-${numbered(index)}.txt`))),
      ...['-map', '[v]', ...h264Args(settings, renderSize), '-t', decimalText(end - lead), path],
    ];
    await inTurn(() => runFfmpeg(args), Infinity);
    return (await stat(path)).size > 0 ? path : null;
  }

  return sideBySide(
    places,
    segments.map((_cut, index) => (inTurn) => {
      const piece = encodePiece(index, inTurn);
      pieces.push(piece);
      return piece;
    }),
  );
}
