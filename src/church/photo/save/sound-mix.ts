/** Adds the clips' sound and the music to a baked film. The picture is copied without encoding. */
import { getBgmFadeSeconds, LIMIT, MIX_TAIL_PAD_SECONDS, musicLevel } from '#audio/audio-graph.ts';
import { mixAll } from '#audio/mix-all.ts';
import { ProcessFailure } from '#kit/process/run-process.ts';
import { loopedMusic, loopSeconds } from '#media/music/music-loop.ts';
import { fixedText } from '#shared/numbers.ts';
import { IN_STEREO } from '#shared/render/in-stereo.ts';
import type { StageSound } from '../../photo-stage/plan/stage-plan.ts';
import { type PhotoTools, QUIETLY, timeoutFor } from '../tools.ts';

const SOUND_FADE = 0.15;
const SHORTEST_SOUND = 0.05;
/** The highest volume of music in the editor, for music under a clip's sound. */
const MUSIC_BED_VOLUME = 0.35;
const MUSIC_ALONE = musicLevel({ volume: MUSIC_BED_VOLUME, isAlone: true });
/** Sound that begins later than the picture stays in sync. */
const IN_ITS_PLACE = 'aresample=48000:async=1:first_pts=0';
const SOUND_FORMAT = `aformat=sample_fmts=fltp:sample_rates=48000,${IN_STEREO}`;
const DUCK = 'sidechaincompress=threshold=0.03:ratio=6:attack=20:release=400';

export interface MixInput {
  video: string;
  /** Each `id` is the path of the clip. */
  clips: readonly StageSound[];
  music: string | null;
  /** The track's id. The user's own track may have the file name of one of ours, but not its loop. */
  musicId: string;
  out: string;
}

const fixed = (value: number) => fixedText(value, 3);

function clipChain({ seconds, at }: StageSound): string {
  const fade = Math.min(SOUND_FADE, seconds / 2);
  return [
    `${IN_ITS_PLACE},atrim=duration=${fixed(seconds)},${SOUND_FORMAT}`,
    `afade=t=in:st=0:d=${fixed(fade)},afade=t=out:st=${fixed(seconds - fade)}:d=${fixed(fade)}`,
    `adelay=delays=${Math.round(at * 1000)}:all=1`,
  ].join(',');
}

/** The music's volume goes down before each clip's sound and comes back after it. */
function musicVolume(clips: readonly StageSound[]): string {
  const under = clips.map(
    ({ at, seconds }) => `clip(1+min(t-${fixed(at)},${fixed(at + seconds)}-t)/${SOUND_FADE},0,1)`,
  );
  const lowered = `${fixed(MUSIC_ALONE - MUSIC_BED_VOLUME)}*min(1,${['0', ...under].join('+')})`;
  return `volume='${fixed(MUSIC_ALONE)}-${lowered}':eval=frame`;
}

function mixArgs({ video, clips, music, musicId, out }: MixInput, duration: number): string[] {
  const [padded, ended] = [`apad=whole_dur=${fixed(duration)}`, `atrim=end=${fixed(duration)}`];
  const graph = clips.map((clip, index) => `[${index + 1}:a:0]${clipChain(clip)}[clip${index}]`);
  if (clips.length > 0) {
    const sum = clips.length > 1 ? `${mixAll(clips.length)},` : '';
    graph.push(`${clips.map((_, index) => `[clip${index}]`).join('')}${sum}${padded}[voice]`);
  }
  const looped = music ? loopedMusic(music, loopSeconds(musicId, duration)) : null;
  if (looped) {
    // The music fades out like music in the editor, so that it doesn't stop abruptly.
    const fade = getBgmFadeSeconds(duration, true);
    const fades = `afade=t=in:d=${fixed(fade)},afade=t=out:st=${fixed(duration - fade)}:d=${fixed(fade)}`;
    graph.push(
      `[${clips.length + 1}:a:0]${looped?.filters}${SOUND_FORMAT},${musicVolume(clips)},${ended},${fades}[bed]`,
    );
  }

  let sound = 'anullsrc=r=48000:cl=stereo';
  if (music && clips.length > 0) {
    // The ducking filter ends with its first ended input and drops buffered sound of the other. So the voice that
    // controls it is extended.
    graph.push('[voice]asplit[said][key]', `[key]apad=pad_dur=${MIX_TAIL_PAD_SECONDS}[longer]`);
    graph.push(`[bed][longer]${DUCK}[ducked]`);
    sound = `[ducked][said]amix=inputs=2:duration=first:normalize=0,${LIMIT}`;
  } else if (music) sound = `[bed]${padded},${LIMIT}`;
  else if (clips.length > 0) sound = `[voice]${LIMIT}`;
  graph.push(`${sound},${ended}[sound]`);

  return [
    ...[...QUIETLY, '-i', video],
    ...clips.flatMap(({ id, start }) => ['-ss', fixed(start), '-i', id]),
    ...(looped?.input ?? []),
    ...['-filter_complex', graph.join(';'), '-map', '0:v:0', '-map', '[sound]'],
    ...['-c:v', 'copy', '-c:a', 'aac', '-b:a', '192k', '-movflags', '+faststart', '-f', 'mp4', out],
  ];
}

/** Reads the facts that ffmpeg prints about an input. ffmpeg then exits with an error, because it has no output. */
async function headOf(file: string, tools: PhotoTools, signal: AbortSignal) {
  const { stderr = '' } = await tools
    .ffmpeg(['-hide_banner', '-i', file], { signal, timeoutMs: timeoutFor(0) })
    .catch((error) => {
      // If ffmpeg printed nothing, the clip must not be treated as one without sound.
      if (error instanceof ProcessFailure && error.code !== undefined) return error;
      throw error;
    });
  const time = /^ *Duration: (\d+):(\d\d):(\d\d(?:\.\d+)?)/m.exec(stderr);
  return {
    duration: time ? time.slice(1).reduce((sum, part) => sum * 60 + Number(part), 0) : null,
    hasAudio: /Stream #\d+:\d+.*: Audio:/.test(stderr),
  };
}

/** Leaves out clips and music without sound. Returns whether the result contains the music. */
export async function mixSound(
  input: MixInput,
  tools: PhotoTools,
  signal: AbortSignal,
): Promise<{ music: boolean }> {
  const { duration } = await headOf(input.video, tools, signal);
  if (!duration) throw new Error('mix:duration');
  const heads = new Map<string, Awaited<ReturnType<typeof headOf>>>();
  const clips: StageSound[] = [];
  for (const clip of input.clips) {
    const head = heads.get(clip.id) ?? (await headOf(clip.id, tools, signal));
    heads.set(clip.id, head);
    const seconds = Math.min(clip.seconds, (head.duration ?? Infinity) - clip.start);
    if (head.hasAudio && seconds >= SHORTEST_SOUND) clips.push({ ...clip, seconds });
  }
  const music = input.music && (await headOf(input.music, tools, signal)).hasAudio ? input.music : null;
  await tools.ffmpeg(mixArgs({ ...input, clips, music }, duration), {
    signal,
    timeoutMs: timeoutFor(duration),
  });
  return { music: music !== null };
}
