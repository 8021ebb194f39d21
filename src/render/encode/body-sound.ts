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
/** A cut that was only divided goes on by less than this beside its end, since times are rounded. */
const ROUNDED_SECONDS = 0.001;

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

  /** Whether the sound jumps where this cut begins. After a cut with its own speed, it never goes on exactly. */
  function jumpsAt(index: number): boolean {
    const [before, cut] = [segments[index - 1], segments[index]];
    if (!before || !cut) return false;
    const end = before.startSeconds + frames[index - 1]! / settings.frameRate;
    return rateOf(before) !== 1 || Math.abs(end - cut.startSeconds) > ROUNDED_SECONDS;
  }

  async function takeCut(index: number, signal: AbortSignal): Promise<JoinedClip> {
    const cut = segments[index]!;
    const count = frames[index]!;
    const path = join(tempDir, `sound-${numbered(index)}.mov`);
    const second = cut.startSeconds;
    const jumps = { before: jumpsAt(index), after: jumpsAt(index + 1) };
    const filter = segmentAudioFilter(count, settings.frameRate, undefined, rateOf(cut), jumps);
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
