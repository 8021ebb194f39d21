/** Creates the clip's sound: extracts that of each cut with sample accuracy, then mixes everything. */
import { join } from 'node:path';
import { type InTurn, sideBySide } from '#kit/side-by-side.ts';
import { graphArgs } from '#media/ffmpeg/graph-args.ts';
import { decimalText } from '#shared/numbers.ts';
import { rateOf } from '#timing/segment-speed.ts';
import { segmentAudioFilter } from '#timing/segment-timing.ts';
import { soundFrom } from '../cameras/cut-recording.ts';
import type { BodyRequest, BodyServices } from './body-encode.ts';
import { numbered } from './draw-cut.ts';
import { concatInput, type JoinedClip, PCM_ARGS } from './encode-args.ts';

/** Number of cuts whose sound is extracted in parallel. This is much faster than encoding pictures. */
const CUTS_AT_ONCE = 2;

type SoundRequest = Pick<BodyRequest, 'plan' | 'settings' | 'sound' | 'soundArgs' | 'tempDir'>;

interface SoundOptions {
  /** Number of frames of each cut. */
  frames: readonly number[];
  /** Length of the clip in played seconds. */
  seconds: number;
}

export async function mixBodySound(
  { runFfmpeg, resolveMediaBinary, probe }: Pick<BodyServices, 'runFfmpeg' | 'resolveMediaBinary' | 'probe'>,
  { plan, settings, sound, soundArgs, tempDir }: SoundRequest,
  { frames, seconds }: SoundOptions,
  inTurn: InTurn,
): Promise<JoinedClip> {
  const { segments, videoPath, durationSeconds } = plan;

  async function takeCut(index: number, signal: AbortSignal): Promise<JoinedClip> {
    const cut = segments[index]!;
    const count = frames[index]!;
    const path = join(tempDir, `sound-${numbered(index)}.mov`);
    const second = cut.startSeconds;
    const filter = segmentAudioFilter(count, settings.frameRate, undefined, rateOf(cut));
    // Seeking goes to a picture, so it would skip the sound before the first one.
    const isBeforePicture = second < (await probe.pictureStart(videoPath));
    await runFfmpeg(
      [
        ...[...(isBeforePicture ? [] : ['-ss', decimalText(second)]), '-i', videoPath],
        ...[
          '-filter_complex',
          isBeforePicture ? soundFrom(filter, second) : filter,
          '-map',
          '[sa]',
          ...PCM_ARGS,
          path,
        ],
      ],
      { signal },
    );
    return { path, seconds: count / settings.frameRate };
  }

  return inTurn(async (signal) => {
    const { hasAudio } = await probe.waveSourceInfo(videoPath);
    const cuts = hasAudio
      ? await sideBySide(
          CUTS_AT_ONCE,
          frames.map((_count, index) => (soon) => soon(() => takeCut(index, signal))),
        )
      : [];
    const silence = `anullsrc=r=48000:cl=stereo:d=${decimalText(durationSeconds)}`;
    const source = hasAudio
      ? await concatInput(join(tempDir, 'sounds.txt'), cuts)
      : ['-f', 'lavfi', '-i', silence];
    const path = join(tempDir, 'body-sound.mov');
    const script = join(tempDir, 'filter-sound.txt');
    const graph = await graphArgs(resolveMediaBinary('ffmpeg'), sound.graph, script);
    const mixed = ['-map', '[a]', ...soundArgs, '-t', decimalText(seconds), path];
    await runFfmpeg([...source, ...sound.inputs, ...graph, ...mixed], { signal });
    return { path, seconds };
  }, Infinity);
}
