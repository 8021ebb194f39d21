/**
 * Encodes the clip proper: its cuts one after another, framed, with captions, layers and mixed sound. A single cut
 * takes one run. Several cuts become pieces of an exact number of frames, made side by side, which are joined in one
 * more run that draws what lies over the whole body.
 */
import { stat } from 'node:fs/promises';
import { availableParallelism, totalmem } from 'node:os';
import { join } from 'node:path';
import { withSilentSource, withSourceGaps } from '../audio/audio-graph.ts';
import { type InTurn, sideBySide } from '../kit/side-by-side.ts';
import { clamp, decimalText } from '../shared/numbers.ts';
import { alignXFor, dualFrameFor } from '../shared/orientation.ts';
import { angleFaceFraming } from './angle-framing.ts';
import { assertRenderedSegment, type createPrepareAngleInput } from './angle-input.ts';
import { buildClipSeekArgs, buildPreparedClipArgs } from './clip-seek.ts';
import {
  concatInput,
  FAST_START,
  graphArgs,
  h264Args,
  type JoinedClip,
  PCM_ARGS,
  type RunFfmpeg,
  TELL_PROGRESS,
} from './encode-args.ts';
import type { BodyEffects, EncodeSettings } from './encode-settings.ts';
import type { MediaProbe } from './media-probe.ts';
import { withDualTop } from './render-geometry.ts';
import type { RenderPayload } from './render-payload.ts';
import { type RenderProgressReporter, stderrTimeReader } from './render-progress.ts';
import { rateOf, sourceDurationOf } from './segment-speed.ts';
import { segmentAudioFilter, segmentFrameCounts } from './segment-timing.ts';
import {
  appendFreezeTransition,
  appendSegmentTransition,
  buildSegmentTransitionFilter,
  freezeFrameInputArgs,
  freezeTransitionSeconds,
  isMoveTransition,
  moveTailFits,
  moveTailInputArgs,
  planSegmentTransitions,
} from './segment-transitions.ts';
import type { SourceOptions } from './source-options.ts';
import type { FaceFraming, PlanSegment, RenderPlan, VideoFilterOptions } from './types.ts';
import type { VideoFilters } from './video-filter.ts';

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

export interface BodyServices {
  runFfmpeg: RunFfmpeg;
  filters: VideoFilters;
  probe: Pick<MediaProbe, 'probeMediaPath' | 'waveSourceInfo'>;
  sourceOptions: SourceOptions;
  prepareAngleInput: ReturnType<typeof createPrepareAngleInput>;
  personBlurOptions?: PersonBlurOptions;
  log?: (kind: string, message: string) => void;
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
  warnings: Set<string>;
  progress: RenderProgressReporter;
  tempDir: string;
  bodyPath: string;
  /** How the body's sound is written. */
  soundArgs: readonly string[];
}

/** How one cut is drawn from the source or its camera. */
interface DrawnCut {
  cut: PlanSegment;
  angleFile: string | null;
  blur: PersonBlurPart;
  options: VideoFilterOptions;
}

export type EncodeBody = ReturnType<typeof createBodyEncoder>;

/** Answers the exact length of the body as played. */
export function createBodyEncoder(services: BodyServices) {
  return async function encodeBody(request: BodyRequest): Promise<number> {
    const { plan, settings } = request;
    const { segments, playbackSpeed } = plan;
    const frames = segmentFrameCounts(
      segments.map(({ durationSeconds }) => durationSeconds),
      settings.frameRate,
    );
    const total = frames.reduce((sum, count) => sum + count, 0);
    const seconds = Math.max(1, Math.round(total / playbackSpeed)) / settings.frameRate;

    const { hasAudio } = await services.probe.waveSourceInfo(plan.videoPath);
    const graph = hasAudio
      ? request.sound.graph
      : withSilentSource(request.sound.graph, plan.durationSeconds);
    const body = { ...request, sound: { ...request.sound, graph } };
    const single = segments.length === 1 && segments[0]!.rate === undefined;
    if (single) await encodeAtOnce(services, body, seconds);
    else await joinPieces(services, body, await encodePieces(services, body, frames, hasAudio), seconds);
    return seconds;
  };
}

// ---- One cut ----------------------------------------------------------------------------------------------

async function encodeAtOnce(services: BodyServices, request: BodyRequest, seconds: number): Promise<void> {
  const { payload, plan, effects, subtitlePath, sound } = request;
  const drawn = await drawCut(services, request, 0, newCaches());
  const picture = services.filters.buildVideoFilter(drawn.cut.layout ?? payload.layout, subtitlePath, {
    ...effects,
    ...drawn.options,
    ...drawn.blur,
    // What the clip's speed is going to skip need not be drawn.
    sourceFrameRate: request.settings.frameRate / plan.playbackSpeed,
  });
  // The cut's length would stand before the next input and end the music with it.
  const source = cutInput(request, drawn, drawn.cut.durationSeconds).slice(0, -2);
  await writeBody(services, request, source, picture, withSourceGaps(sound.graph), seconds);
}

/**
 * Draws what lies over the body and mixes its sound. ffmpeg filters both on one thread, and the sound takes a third as
 * long as the picture: with a run of its own it costs no time.
 */
async function writeBody(
  { runFfmpeg }: BodyServices,
  { settings, plan, sound, progress, tempDir, bodyPath, soundArgs }: BodyRequest,
  source: readonly string[],
  picture: string,
  soundGraph: string,
  seconds: number,
): Promise<void> {
  const length = ['-t', decimalText(seconds)];
  const picturePath = join(tempDir, 'body-picture.mov');
  const soundPath = join(tempDir, 'body-sound.mov');
  const pictureArgs = [
    ...[...TELL_PROGRESS, ...source],
    ...(await graphArgs(picture, join(tempDir, 'filter-body.txt'))),
    ...['-map', '[v]', ...h264Args(settings, plan.renderSize), ...length, picturePath],
  ];
  const mixArgs = [
    ...[...source, ...sound.inputs],
    ...(await graphArgs(soundGraph, join(tempDir, 'filter-sound.txt'))),
    ...['-map', '[a]', ...soundArgs, ...length, soundPath],
  ];
  const onStderr = stderrTimeReader(seconds, progress.body);
  await sideBySide(2, [
    (inTurn) => inTurn((signal) => runFfmpeg(pictureArgs, { signal, onStderr })),
    (inTurn) => inTurn((signal) => runFfmpeg(mixArgs, { signal })),
  ]);
  const both = ['-i', picturePath, '-i', soundPath, '-map', '0:v', '-map', '1:a', '-c', 'copy'];
  await runFfmpeg([...both, ...FAST_START, bodyPath]);
}

// ---- Drawing a cut ----------------------------------------------------------------------------------------

/** What is measured once for a render. */
const newCaches = () => ({
  angleLengths: new Map<string, Promise<number>>(),
  masks: new Map<string, unknown>(),
});

/** Names of the files of one piece end in its number: 01, 02 … 100. */
const numbered = (index: number) => String(index + 1).padStart(2, '0');

async function drawCut(
  { prepareAngleInput, personBlurOptions, sourceOptions }: BodyServices,
  { payload, plan, effects, framings, warnings, tempDir }: BodyRequest,
  index: number,
  caches: ReturnType<typeof newCaches>,
): Promise<DrawnCut> {
  const { videoPath } = plan;
  const cut = plan.segments[index]!;
  const { startSeconds, angle } = cut;
  const durationSeconds = sourceDurationOf(cut);

  const span = { videoPath, startSeconds, durationSeconds, lengths: caches.angleLengths };
  const angleFile = angle
    ? await prepareAngleInput(tempDir, `angle-${numbered(index)}`, { ...span, angle })
    : null;
  if (angle && !angleFile) warnings.add('angle-out-of-range');

  const blur =
    (await personBlurOptions?.(payload, cut, {
      angle: angleFile,
      at: startSeconds,
      coverStart: startSeconds,
      coverEnd: startSeconds + durationSeconds,
      cache: caches.masks,
      warn: (code) => warnings.add(code),
    })) ?? {};

  // Crop, turn and mirror are the source's own; a second camera is shown as it is.
  const mirrored = !angleFile && cut.mirror === true;
  const clipMirrored = payload.mirror === true;
  const dual = payload.dualFrame && dualFrameFor(payload.dualFrame, clipMirrored, mirrored);
  const options: VideoFilterOptions = {
    dualFrame: angleFile ? dual : withDualTop(dual, cut.dualTop),
    videoAlignX: alignXFor(payload.videoAlignX, clipMirrored, mirrored),
    faceFraming: angleFaceFraming(cut, angleFile, framings[index] ?? null),
    ...(await sourceOptions.audioWaveOptions(payload, videoPath)),
    ...(await sourceOptions.videoPlaceSourceOptions(payload, angleFile ?? videoPath, angleFile !== null)),
    ...(!angleFile && {
      sourceCrop: payload.sourceCrop,
      segmentFrame: cut.frame,
      mirror: mirrored,
      rotate: payload.rotate,
      ...(await sourceOptions.focusSourceOptions(payload, cut, videoPath)),
    }),
  };
  return { cut, angleFile, blur, options: { ...framedPart(effects), ...options } };
}

/** Of the body's effects those that belong to each picture. The others run over the joined pieces. */
function framedPart(effects: BodyEffects): VideoFilterOptions {
  const { renderSize, playRes, frameRate, videoTone, videoZoom, videoAlignY, videoPlace } = effects;
  const { canvasBackground, backgroundImage, videoCard, squareRoom } = effects;
  return {
    ...{ renderSize, playRes, frameRate, videoTone, videoZoom, videoAlignY, videoPlace },
    ...{ canvasBackground, backgroundImage, videoCard, squareRoom },
  };
}

function cutInput({ plan }: BodyRequest, { cut, angleFile }: DrawnCut, durationSeconds: number): string[] {
  return angleFile
    ? buildPreparedClipArgs(angleFile, durationSeconds)
    : buildClipSeekArgs(plan.videoPath, { startSeconds: cut.startSeconds, durationSeconds });
}

// ---- Several cuts -----------------------------------------------------------------------------------------

/** Each piece takes more than one core and some 0.6 GB: a machine with 8 of both has room for four. */
function piecesAtOnce(): number {
  const byMemory = Math.floor(totalmem() / 2 ** 31);
  return clamp(Math.min(byMemory, Math.floor(availableParallelism() / 2)), 1, 4);
}

async function encodePieces(
  services: BodyServices,
  request: BodyRequest,
  frames: readonly number[],
  hasAudio: boolean,
): Promise<JoinedClip[]> {
  const { runFfmpeg, probe } = services;
  const { plan, settings, tempDir, progress } = request;
  const { segments, renderSize } = plan;
  const { frameRate } = settings;
  const steps = planSegmentTransitions(segments);
  const places = Math.min(piecesAtOnce(), segments.length);
  const threads = ['-threads', String(Math.ceil((2 * availableParallelism()) / places))];
  const decoderThreads = ['-threads', '2'];
  const caches = newCaches();
  const drawn = await sideBySide(
    places,
    segments.map((_cut, index) => (inTurn) => inTurn(() => drawCut(services, request, index, caches))),
  );
  const pieces: Promise<JoinedClip>[] = [];
  let done = 0;

  async function encodePiece(index: number, inTurn: InTurn): Promise<JoinedClip> {
    const { cut } = drawn[index]!;
    const step = steps[index]!;
    const seconds = frames[index]! / frameRate;
    const length = { durationSeconds: cut.durationSeconds, speed: plan.playbackSpeed };
    const change = buildSegmentTransitionFilter(step, { ...length, ...renderSize });
    let graph = appendSegmentTransition(pictureOf(services, request, drawn[index]!), change);

    const transitionSeconds = index > 0 ? freezeTransitionSeconds(step, length) : 0;
    const before = transitionSeconds > 0 ? await cutBefore(index, transitionSeconds, inTurn) : [];
    graph = appendFreezeTransition(graph, step, { transitionSeconds, ...renderSize, frameRate });
    if (hasAudio) graph += `;${segmentAudioFilter(frames[index]!, frameRate, undefined, rateOf(cut))}`;

    const path = join(tempDir, `segment-${numbered(index)}.mov`);
    const args = [
      ...decoderThreads,
      ...cutInput(request, drawn[index]!, seconds),
      ...before,
      ...(await graphArgs(graph, join(tempDir, `filter-${numbered(index)}.txt`))),
      ...['-map', '[v]', ...(hasAudio ? ['-map', '[sa]', ...PCM_ARGS] : [])],
      ...h264Args(settings, renderSize),
      ...threads,
      ...['-t', decimalText(seconds), path],
    ];
    await inTurn((signal) => runFfmpeg(args, { signal }), seconds);
    await assertRenderedSegment(path, index, probe.probeMediaPath);
    done += 1;
    progress.segment(done, segments.length);
    return { path, seconds };
  }

  /** The input that a blended transition begins with: the cut before, moving on or standing still. */
  async function cutBefore(index: number, seconds: number, inTurn: InTurn): Promise<string[]> {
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
        services.log?.('move-tail', error.message.slice(0, 2000));
        return null;
      });
      if (tail) return moveTailInputArgs(tail, seconds);
      request.warnings.add('move-tail-fallback');
    }
    const { path } = await pieces[index - 1]!;
    const picture = join(tempDir, `freeze-${numbered(index)}.png`);
    await inTurn(() => runFfmpeg(['-sseof', '-0.3', '-i', path, '-update', '1', picture]), Infinity);
    return freezeFrameInputArgs(picture, seconds, frameRate);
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
      blur = await services.personBlurOptions!(request.payload, previous.cut, {
        angle: null,
        at: startSeconds,
        coverStart: startSeconds,
        coverEnd: startSeconds + lead + seconds,
        ticksEnd: startSeconds + end,
        cache: caches.masks,
      });
      if (!blur.personBlur) return null;
    }
    const whole = pictureOf(services, request, { ...previous, blur }).replace(/\[v\]$/, '[vtl]');
    const graph = `${whole};[vtl]trim=start=${decimalText(lead)}:end=${decimalText(end)},setpts=PTS-STARTPTS[v]`;
    const path = join(tempDir, `tail-${numbered(index)}.mp4`);
    const args = [
      ...cutInput(request, previous, end),
      ...(await graphArgs(graph, join(tempDir, `filter-tail-${numbered(index)}.txt`))),
      ...['-map', '[v]', ...h264Args(settings, renderSize), path],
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

/** The graph of a piece as it is before transitions. Captions and all that lies over the body come at the join. */
function pictureOf(
  { filters }: BodyServices,
  { payload, settings }: BodyRequest,
  { cut, options, blur }: DrawnCut,
): string {
  return filters.buildVideoFilter(cut.layout ?? payload.layout, null, {
    ...options,
    ...blur,
    segmentRate: cut.rate,
    sourceFrameRate: settings.frameRate / rateOf(cut),
  });
}

async function joinPieces(
  services: BodyServices,
  request: BodyRequest,
  pieces: readonly JoinedClip[],
  seconds: number,
): Promise<void> {
  const { subtitlePath, effects, tempDir, sound } = request;
  const joined = await concatInput(join(tempDir, 'segments.txt'), pieces);
  const picture = services.filters.buildSubtitleOnlyFilter(subtitlePath, effects);
  await writeBody(services, request, joined, picture, sound.graph, seconds);
}
