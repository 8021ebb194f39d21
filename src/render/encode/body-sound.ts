/** The sound of a body: that of its cuts, exact to the sample, then everything mixed over the whole of it. */
import { join } from 'node:path';
import { type InTurn, sideBySide } from '#kit/side-by-side.ts';
import { graphArgs } from '#media/ffmpeg/graph-args.ts';
import { decimalText } from '#shared/numbers.ts';
import { rateOf } from '#timing/segment-speed.ts';
import { segmentAudioFilter } from '#timing/segment-timing.ts';
import type { BodyRequest, BodyServices } from './body-encode.ts';
import { type DrawCaches, drawCut, numbered, withoutEarlySound } from './draw-cut.ts';
import { concatInput, type JoinedClip, PCM_ARGS } from './encode-args.ts';

/** Taking the sound of a cut is over before its picture has begun. */
const CUTS_AT_ONCE = 2;

interface SoundOptions {
  caches: DrawCaches;
  /** Of each cut. */
  frames: readonly number[];
  hasAudio: boolean;
  /** Of the body as played. */
  seconds: number;
}

export async function mixBodySound(
  services: BodyServices,
  request: BodyRequest,
  { caches, frames, hasAudio, seconds }: SoundOptions,
  inTurn: InTurn,
): Promise<string> {
  const { runFfmpeg, resolveMediaBinary } = services;
  const { plan, settings, sound, soundArgs, tempDir } = request;

  async function takeCut(index: number, signal: AbortSignal): Promise<JoinedClip> {
    const { cut, input, early } = await drawCut(services, request, index, caches);
    const count = frames[index]!;
    const graph = segmentAudioFilter(count, settings.frameRate, undefined, rateOf(cut));
    const path = join(tempDir, `sound-${numbered(index)}.mov`);
    const taken = ['-filter_complex', withoutEarlySound(graph, early), '-map', '[sa]', ...PCM_ARGS];
    await runFfmpeg([...input, ...taken, path], { signal });
    return { path, seconds: count / settings.frameRate };
  }

  return inTurn(async (signal) => {
    const cuts = hasAudio
      ? await sideBySide(
          CUTS_AT_ONCE,
          frames.map((_count, index) => (soon) => soon(() => takeCut(index, signal))),
        )
      : [];
    const silence = `anullsrc=r=48000:cl=stereo:d=${decimalText(plan.durationSeconds)}`;
    const source = hasAudio
      ? await concatInput(join(tempDir, 'sounds.txt'), cuts)
      : ['-f', 'lavfi', '-i', silence];
    const path = join(tempDir, 'body-sound.mov');
    const graph = await graphArgs(
      resolveMediaBinary('ffmpeg'),
      sound.graph,
      join(tempDir, 'filter-sound.txt'),
    );
    const mixed = ['-map', '[a]', ...soundArgs, '-t', decimalText(seconds), path];
    await runFfmpeg([...source, ...sound.inputs, ...graph, ...mixed], { signal });
    return path;
  }, Infinity);
}
