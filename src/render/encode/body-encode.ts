/**
 * Encodes the clip proper: its cuts one after another, framed, with captions, layers and mixed sound. A single cut is
 * drawn at once; several become pieces first, which are then joined. Either way one last run draws what lies over the
 * whole body.
 */
import { join } from 'node:path';
import { withSilentSource, withSourceGaps } from '#audio/audio-graph.ts';
import { sideBySide } from '#kit/side-by-side.ts';
import { graphArgs } from '#media/ffmpeg/graph-args.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { toFilmColours } from '#media/ffmpeg/picture-colours.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { decimalText } from '#shared/numbers.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { FaceFraming, RenderPlan } from '#shared/render/render-types.ts';
import { segmentFrameCounts } from '#timing/segment-timing.ts';
import type { VideoFilters } from '../picture/video-filter.ts';
import { type DrawServices, drawCut, newDrawCaches, withoutEarlySound } from './draw-cut.ts';
import { concatInput, FAST_START, h264Args, type RunFfmpeg, TELL_PROGRESS } from './encode-args.ts';
import type { BodyEffects, EncodeSettings } from './encode-settings.ts';
import { encodePieces } from './piece-encode.ts';
import { type RenderProgressReporter, stderrTimeReader } from './render-progress.ts';

export type { PersonBlurOptions } from './draw-cut.ts';

export interface BodyServices extends DrawServices {
  runFfmpeg: RunFfmpeg;
  resolveMediaBinary: ResolveMediaBinary;
  filters: VideoFilters;
  probe: MediaProbe;
  log(kind: string, message: string): void;
}

export interface BodyRequest {
  payload: RenderPayload;
  plan: RenderPlan;
  settings: EncodeSettings;
  effects: BodyEffects;
  /** The captions to burn in. */
  subtitlePath: string | null;
  /** The inputs behind the source, and the graph that mixes them all into `[a]`. */
  sound: { inputs: readonly string[]; graph: string };
  /** One for each cut. */
  framings: readonly (FaceFraming | null)[];
  sourceColours: string;
  warnings: Set<string>;
  progress: RenderProgressReporter;
  tempDir: string;
  bodyPath: string;
  /** How the body's sound is written. */
  soundArgs: readonly string[];
}

/** What the last run reads, and how it draws and mixes it. */
interface LastRun {
  source: readonly string[];
  picture: string;
  sound: string;
}

/** Answers the exact length of the body as played. */
export function createBodyEncoder(services: BodyServices) {
  const { filters, probe, runFfmpeg, resolveMediaBinary } = services;

  return async function encodeBody(request: BodyRequest): Promise<number> {
    const { plan, settings, sound } = request;
    const { segments, playbackSpeed, durationSeconds, videoPath } = plan;
    const lengths = segments.map((cut) => cut.durationSeconds);
    const frames = segmentFrameCounts(lengths, settings.frameRate);
    const total = frames.reduce((sum, count) => sum + count, 0);
    const seconds = Math.max(1, Math.round(total / playbackSpeed)) / settings.frameRate;

    const { hasAudio } = await probe.waveSourceInfo(videoPath);
    const single = segments.length === 1 && segments[0]!.rate === undefined;
    const last = single ? await drawAtOnce(request) : await joinPieces(request, frames, hasAudio);
    const mix = hasAudio ? last.sound : withSilentSource(sound.graph, durationSeconds);
    await writeBody(request, { ...last, sound: mix }, seconds);
    return seconds;
  };

  async function drawAtOnce(request: BodyRequest): Promise<LastRun> {
    const { payload, plan, settings, effects, subtitlePath, sound } = request;
    const { cut, input, early, options, blur } = await drawCut(services, request, 0, newDrawCaches());
    const picture = filters.buildVideoFilter(cut.layout ?? payload.layout, subtitlePath, {
      ...effects,
      ...options,
      ...blur,
      // What the clip's speed is going to skip need not be drawn.
      sourceFrames: { rate: settings.frameRate / plan.playbackSpeed, from: early },
    });
    return {
      source: input,
      picture: withoutEarlySound(picture, early),
      sound: withoutEarlySound(withSourceGaps(sound.graph, plan.durationSeconds), early),
    };
  }

  async function joinPieces(
    request: BodyRequest,
    frames: readonly number[],
    hasAudio: boolean,
  ): Promise<LastRun> {
    const { subtitlePath, effects, tempDir, sound } = request;
    const pieces = await encodePieces(services, request, frames, hasAudio);
    return {
      source: await concatInput(join(tempDir, 'segments.txt'), pieces),
      picture: filters.buildSubtitleOnlyFilter(subtitlePath, effects),
      sound: sound.graph,
    };
  }

  /**
   * ffmpeg filters picture and sound on one thread, and the sound takes a third as long as the picture: with a run of
   * its own it costs no time.
   */
  async function writeBody(request: BodyRequest, { source, picture, sound }: LastRun, seconds: number) {
    const { settings, plan, progress, tempDir, bodyPath, soundArgs } = request;
    const length = ['-t', decimalText(seconds)];
    const ffmpegPath = resolveMediaBinary('ffmpeg');
    const picturePath = join(tempDir, 'body-picture.mov');
    const soundPath = join(tempDir, 'body-sound.mov');
    const draw = [
      ...[...TELL_PROGRESS, ...source],
      ...(await graphArgs(ffmpegPath, toFilmColours(picture), join(tempDir, 'filter-body.txt'))),
      ...['-map', '[v]', ...h264Args(settings, plan.renderSize), ...length, picturePath],
    ];
    const mix = [
      ...[...source, ...request.sound.inputs],
      ...(await graphArgs(ffmpegPath, sound, join(tempDir, 'filter-sound.txt'))),
      ...['-map', '[a]', ...soundArgs, ...length, soundPath],
    ];
    const onStderr = stderrTimeReader(seconds, progress.body);
    await sideBySide(2, [
      (inTurn) => inTurn((signal) => runFfmpeg(draw, { signal, onStderr })),
      (inTurn) => inTurn((signal) => runFfmpeg(mix, { signal })),
    ]);
    const both = ['-i', picturePath, '-i', soundPath, '-map', '0:v', '-map', '1:a', '-c', 'copy'];
    await runFfmpeg([...both, ...FAST_START, bodyPath]);
  }
}
