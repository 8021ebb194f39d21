/**
 * Encodes the clip without cards: its cuts in order, framed, with captions, layers and mixed sound. Parts of it are
 * encoded in parallel and joined without encoding them again.
 */
import { join } from 'node:path';
import { type InTurn, sideBySide } from '#kit/side-by-side.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { FaceFraming, RenderPlan } from '#shared/render/render-types.ts';
import { segmentFrameCounts } from '#timing/segment-timing.ts';
import { mixBodySound } from './body-sound.ts';
import type { DrawServices } from './draw-cut.ts';
import { concatInput, FAST_START, type RunFfmpeg } from './encode-args.ts';
import type { BodyEffects, EncodeSettings } from './encode-settings.ts';
import type { RenderProgressReporter } from './render-progress.ts';
import { createStretchEncoder } from './stretch-encode.ts';
import { divideBody } from './stretches.ts';

export type { PersonBlurOptions } from './draw-cut.ts';

export interface BodyServices extends DrawServices {
  runFfmpeg: RunFfmpeg;
  resolveMediaBinary: ResolveMediaBinary;
  probe: MediaProbe;
  log(kind: string, message: string): void;
}

export interface BodyRequest {
  payload: RenderPayload;
  plan: RenderPlan;
  settings: EncodeSettings;
  effects: BodyEffects;
  /** The subtitle file to draw, if any. */
  subtitlePath: string | null;
  /** The ffmpeg inputs after the source, and the graph that mixes all sound into `[a]`. */
  sound: { inputs: readonly string[]; graph: string };
  /** One framing for each cut. */
  framings: readonly (FaceFraming | null)[];
  warnings: Set<string>;
  progress: RenderProgressReporter;
  tempDir: string;
  bodyPath: string;
  soundArgs: readonly string[];
  /** How many parts are encoded at the same time. */
  encoders: number;
}

/** Returns the exact length of the encoded clip in played seconds. */
export function createBodyEncoder(services: BodyServices) {
  return async function encodeBody(request: BodyRequest): Promise<number> {
    const { plan, settings, progress, tempDir, bodyPath, encoders: places } = request;
    const { segments, playbackSpeed: speed } = plan;
    const { frameRate } = settings;
    const lengths = segments.map(({ durationSeconds }) => durationSeconds);
    const frames = segmentFrameCounts(lengths, frameRate);
    const stretches = divideBody(frames, { speed, frameRate, places });
    const total = stretches.reduce((sum, { played }) => sum + played.frames, 0);
    const seconds = total / frameRate;

    const encodeStretch = createStretchEncoder(services, request, { frames, places });
    const encoded = stretches.map(() => 0);
    const pictureJobs = stretches.map((stretch, place) => (inTurn: InTurn) => {
      const tellFrames = (done: number) => {
        encoded[place] = done;
        progress.body(encoded.reduce((sum, count) => sum + count) / total);
      };
      return inTurn((signal) => encodeStretch(stretch, place, { signal, tellFrames }), stretch.frames);
    });
    const soundJob = (inTurn: InTurn) => mixBodySound(services, request, { frames, seconds }, inTurn);
    // The sound is encoded in parallel, because it is ready long before the pictures.
    const [sound, ...pictures] = await sideBySide(places + 1, [soundJob, ...pictureJobs]);
    const joined = await concatInput(join(tempDir, 'stretches.txt'), pictures);
    const both = ['-i', sound!.path, '-map', '0:v', '-map', '1:a', '-c', 'copy'];
    await services.runFfmpeg([...joined, ...both, ...FAST_START, bodyPath]);
    return seconds;
  };
}
