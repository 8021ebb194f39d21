/**
 * Encodes one part of the clip: reads it from its recording, frames it, and draws everything over it, so that every
 * picture is encoded only once. The parts don't depend on each other.
 */
import { stat } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { ProcessFailure } from '#kit/process/run-process.ts';
import { escapeFilterPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import { graphArgs } from '#media/ffmpeg/graph-args.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { toFilmColours } from '#media/ffmpeg/picture-colours.ts';
import { decimalText, roundTo } from '#shared/numbers.ts';
import { sourceDurationOf } from '#timing/segment-speed.ts';
import {
  appendFreezeTransition,
  appendSegmentTransition,
  buildSegmentTransitionFilter,
  freezeTransitionSeconds,
  isMoveTransition,
  moveTailFits,
  planSegmentTransitions,
} from '#timing/segment-transitions.ts';
import type { BodyRequest, BodyServices } from './body-encode.ts';
import { drawCut, numbered } from './draw-cut.ts';
import { h264Args, type JoinedClip, TELL_PROGRESS } from './encode-args.ts';
import { stderrTimeReader } from './render-progress.ts';
import type { Stretch } from './stretches.ts';

const LOSSLESS = ['-c:v', 'libx264', '-preset', 'ultrafast', '-qp', '0', '-pix_fmt', 'yuv420p'];

interface EncodeOptions {
  signal: AbortSignal;
  tellFrames(frames: number): void;
}

/** `frames` is the number of frames of each cut, `places` how many parts are encoded in parallel. */
export function createStretchEncoder(
  services: BodyServices,
  request: BodyRequest,
  { frames, places }: { frames: readonly number[]; places: number },
) {
  const { runFfmpeg, resolveMediaBinary, filters, probe } = services;
  const { plan, settings, effects, subtitlePath, tempDir, warnings } = request;
  const { segments, renderSize, playbackSpeed } = plan;
  const { frameRate } = settings;
  const steps = planSegmentTransitions(segments);
  const encoderThreads = ['-threads', String(Math.ceil((2 * availableParallelism()) / places))];
  const masks = new Map<string, unknown>();
  /** Pictures that are skipped because of the clip's speed are never drawn. */
  const pictures = frameRate / playbackSpeed;

  const graphIn = (name: string, graph: string) =>
    graphArgs(resolveMediaBinary('ffmpeg'), graph, join(tempDir, `filter-${name}.txt`));
  const playedLength = (cut: number) => ({
    durationSeconds: segments[cut]!.durationSeconds,
    speed: playbackSpeed,
  });
  const secondsOf = (cut: number) => frames[cut]! / frameRate;

  /** Draws a cut from this second on, with the transitions that affect only the cut itself. */
  async function drawFrom(cut: number, from: number, to = secondsOf(cut), told = request) {
    const drawn = await drawCut(services, told, cut, masks, { from, to, pictures });
    const change = buildSegmentTransitionFilter(steps[cut]!, { ...playedLength(cut), ...renderSize });
    return { ...drawn, graph: appendSegmentTransition(drawn.graph, change) };
  }

  /**
   * Provides the previous cut, moving or still, for a transition that blends both. It is read inside the graph, because
   * newer ffmpeg versions hang when an input has ended and a changed picture size restarts the graph.
   */
  async function cutBefore(index: number, seconds: number, signal: AbortSignal): Promise<string> {
    const previous = segments[index - 1]!;
    const end = secondsOf(index - 1);
    const moves =
      isMoveTransition(steps[index]!.in) &&
      moveTailFits({
        previousEnd: previous.startSeconds + sourceDurationOf(previous),
        sourceDuration: plan.sourceMediaInfo?.durationSeconds,
        seconds,
        rate: previous.rate,
        angle: previous.angle,
      });
    const movie = (path: string) => `movie='${escapeFilterPath(path)}'`;
    if (moves) {
      const tail = await drawAhead(index - 1, end, end + seconds, signal).catch((error: Error) => {
        signal.throwIfAborted();
        services.log('move-tail', error.message.slice(0, 2000));
        return null;
      });
      if (tail) return `${movie(tail)},trim=duration=${decimalText(seconds)}`;
      warnings.add('move-tail-fallback');
    }
    const last = await drawAhead(index - 1, end - 1 / frameRate, end, signal);
    const more = Math.ceil(seconds * pictures) - 1;
    return `${movie(last)},loop=loop=${more}:size=1,setpts=N/(${decimalText(pictures)}*TB)`;
  }

  async function drawAhead(cut: number, from: number, to: number, signal: AbortSignal): Promise<string> {
    const quiet = { ...request, warnings: new Set<string>() };
    const drawn = await drawFrom(cut, from, to, quiet);
    const { hidesPeople } = await drawFrom(cut, 0, undefined, quiet);
    if (hidesPeople && !drawn.hidesPeople) throw new Error('the mask ends with the cut');
    const name = `end-${numbered(cut)}`;
    const path = join(tempDir, `${name}.mov`);
    const graph = drawn.graph.replace(/\[v\]$/, '[ahead];[ahead]setpts=PTS-STARTPTS[v]');
    const count = ['-frames:v', String(Math.ceil((to - from) * pictures - 1e-6))];
    const args = [...drawn.input, ...(await graphIn(name, graph)), '-map', '[v]', ...LOSSLESS, ...count];
    await runFfmpeg([...args, path], { signal });
    return path;
  }

  return async function encodeStretch(
    stretch: Stretch,
    place: number,
    { signal, tellFrames }: EncodeOptions,
  ): Promise<JoinedClip> {
    const { cut, from, played } = stretch;
    const before = frames.slice(0, cut).reduce((sum, count) => sum + count, 0) / frameRate;
    const step = steps[cut]!;
    const isFirst = from === 0;
    // At other speeds, the first picture may be up to half a frame away from the part's start.
    const moment = roundTo(played.at / pictures - before, 9);
    const drawn = await drawFrom(cut, moment);
    const transitionSeconds = cut > 0 && isFirst ? freezeTransitionSeconds(step, playedLength(cut)) : 0;
    const picture = appendFreezeTransition(drawn.graph, step, {
      transitionSeconds,
      ...renderSize,
      frameRate: pictures,
      before: transitionSeconds > 0 ? await cutBefore(cut, transitionSeconds, signal) : '',
    });
    const body = filters.drawBody(picture, subtitlePath, effects, {
      at: played.at / pictures,
      cutAt: before,
      playedAt: played.at / frameRate,
      seconds: stretch.frames / frameRate,
    });

    const path = join(tempDir, `stretch-${numbered(place)}.mov`);
    const seconds = played.frames / frameRate;
    const args = [
      ...TELL_PROGRESS,
      // This transition computes an expression for every pixel, so several threads are worth their overhead.
      ...(step.in === 'flip' && isFirst ? ['-filter_complex_threads', String(availableParallelism())] : []),
      // More decoding threads would slow down the other parts.
      ...['-threads', '2', ...drawn.input],
      ...(await graphIn(numbered(place), toFilmColours(body))),
      ...['-map', '[v]', ...h264Args(settings, renderSize), ...encoderThreads],
      ...['-frames:v', String(played.frames), path],
    ];
    const onStderr = stderrTimeReader(seconds, (fraction) => tellFrames(fraction * played.frames));
    await runFfmpeg(args, { signal, onStderr });
    await requirePicture(path, cut, probe);
    tellFrames(played.frames);
    return { path, seconds };
  };
}

const LEAST_BYTES = 1024;

/** ffmpeg may succeed without having written any picture. */
async function requirePicture(
  path: string,
  cut: number,
  { probeMediaPath }: Pick<MediaProbe, 'probeMediaPath'>,
) {
  const name = `편집안 ${cut + 1}번째 컷`;
  if ((await stat(path)).size < LEAST_BYTES) {
    throw new ProcessFailure(
      `${name}이 비어 있습니다. AI가 원본 영상 길이를 벗어난 시간을 제안했을 수 있습니다. 자동 편집안을 다시 만들어 주세요.`,
      { code: 0 },
    );
  }
  const { width, durationSeconds } = await probeMediaPath(path);
  if (!width || !durationSeconds) {
    throw new ProcessFailure(`${name}에서 영상 스트림을 찾지 못했습니다. 자동 편집안을 다시 만들어 주세요.`, {
      code: 0,
    });
  }
}
