/** Measures the voices of a reel, fits them to the chosen length, and finds their pauses. */
import { join } from 'node:path';
import { replaceThrough } from '#kit/atomic-file.ts';
import { eachLimit } from '#kit/each-limit.ts';
import { hasRefused } from '#kit/process/run-process.ts';
import { BODY_FADE_SECONDS } from '#shared/limits.ts';
import { SCENE_SECONDS } from '#shared/scratch/bake.ts';
import { parseSilenceLog } from '#timing/silence-map.ts';
import { partPathOf } from '../../run/materials/place.ts';
import type { CutScene } from '../cuts/cutter.ts';
import { lengthOr0, round3 } from '../reel-plan.ts';
import { tempoArgs, type VoiceFit } from '../voice-fit.ts';
import type { BakeJob } from './types.ts';

const LANES = 4;
/** Seconds of silence after the last voice. The film's closing fade would otherwise cover its last words. */
const END_REST = BODY_FADE_SECONDS - SCENE_SECONDS.pad / 2;
/** Silence this close to the start or end of the voice is no pause. */
const EDGE_SECONDS = 0.2;

const voiced = (scenes: readonly CutScene[]) =>
  scenes.flatMap((scene, index) => (scene.voice ? [{ scene, index, voice: scene.voice }] : []));

/** For a sound that ffmpeg can't read. After any other failure, trying again helps. */
const noLength = (error: unknown) => (hasRefused(error) ? 0 : Promise.reject(error));

/** Returns 0 when the file has no length. */
async function secondsOf(path: string, { run }: BakeJob): Promise<number> {
  const args = ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', path];
  return run('ffprobe', args).then(({ stdout }) => lengthOr0(Number.parseFloat(stdout)), noLength);
}

/** Stores `voiceSeconds` on the scenes. Returns whether every voice has a length. */
export async function measureVoices(scenes: readonly CutScene[], job: BakeJob): Promise<boolean> {
  await eachLimit(voiced(scenes), LANES, async ({ scene, voice }) => {
    scene.voiceSeconds = await secondsOf(voice, job);
  });
  return scenes.every(({ voice, voiceSeconds }) => !voice || voiceSeconds);
}

/**
 * Replaces the scenes' voices and lengths. A voice that can't be converted stays unchanged. Returns how long each one
 * speaks.
 */
export async function scratchFitVoices(
  scenes: readonly CutScene[],
  fit: VoiceFit,
  job: BakeJob,
): Promise<number[]> {
  const spoken = scenes.map(({ voiceSeconds = 0 }) => voiceSeconds);
  await eachLimit(voiced(scenes), LANES, async ({ scene, index, voice }) => {
    if (job.signal.aborted) return;
    const pad = round3(index === scenes.length - 1 ? fit.pad + END_REST : fit.pad);
    const path = join(job.dir, `${`fit-${index}-${fit.tempo}-${pad}-t`.replaceAll('.', '_')}.wav`);
    const seconds = await replaceThrough(path, partPathOf(path), (partPath) =>
      job.run('ffmpeg', tempoArgs(voice, { ...fit, pad }, partPath)),
    )
      // A full disk or a stopped program ends the bake. Continuing with the original voice would give the reel other
      // times than a later attempt.
      .then(() => secondsOf(path, job), noLength);
    if (!seconds) return;
    Object.assign(scene, { voice: path, voiceSeconds: seconds });
    spoken[index] = pad > 0 ? Math.max(0.1, round3(seconds - pad)) : seconds;
  });
  return spoken;
}

/** Stores `pauses` on the scenes. */
export async function findPauses(scenes: readonly CutScene[], { run }: BakeJob): Promise<void> {
  await eachLimit(voiced(scenes), LANES, async ({ scene, voice }) => {
    const args = [
      '-hide_banner',
      '-nostats',
      '-i',
      voice,
      '-af',
      'silencedetect=noise=-35dB:d=0.15',
      '-f',
      'null',
      '-',
    ];
    const heard = await run('ffmpeg', args).catch(() => null);
    const { voiceSeconds = 0 } = scene;
    scene.pauses = parseSilenceLog(heard?.stderr ?? '', voiceSeconds)
      .filter(
        ({ startSeconds, endSeconds }) =>
          startSeconds > EDGE_SECONDS && endSeconds < voiceSeconds - EDGE_SECONDS,
      )
      .map(({ startSeconds, endSeconds }) => (startSeconds + endSeconds) / 2);
  });
}
