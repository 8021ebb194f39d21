/**
 * Builds the single ffmpeg run that makes an episode: moving pictures and fitted clips that fade into each other, over
 * the sermon's voice.
 */
import { escapeFilterPath } from '#media/ffmpeg/ffmpeg-paths.ts';
import { toFilmColours } from '#media/ffmpeg/picture-colours.ts';
import { decimalText, positiveOr, roundTo } from '#shared/numbers.ts';
import type { SourceSpan } from '#shared/project/project-types.ts';
import { IN_STEREO } from '#shared/render/in-stereo.ts';
import type { DramaScene } from '../drama-types.ts';

const DRAMA_VIDEO = { width: 1080, height: 1920, fps: 30, crf: 18, audioKbps: 192, audioRate: 48000 };
/** Length of each cross-fade in seconds. */
const TRANSITION = 0.5;
/** `zoompan` moves by whole pixels, so the picture is enlarged first to keep slow movements smooth. */
const PRESCALE = 2;
const STRETCH = { clip: 5.04, maxSlow: 1.2, maxHold: 1.5, holdZoom: 1.04, maxStretch: 7.5 };
const AI_MARK = { text: 'AI로 만든 영상', size: 30, alpha: 0.75, right: 48, top: 64 };
const SHORTEST_SCENE = 0.2;
const TOLERANCE = 1e-9;

const { width, height, fps } = DRAMA_VIDEO;
const SIZE = `${width}x${height}`;
const CENTRE = { x: 'iw/2-(iw/zoom/2)', y: 'ih/2-(ih/zoom/2)' };
const JOINABLE = 'format=yuv420p,settb=AVTB';
/** JPEG pictures use the full range of values. ffmpeg 5 converts them automatically when needed, ffmpeg 9 doesn't. */
const FILM_RANGE = 'scale=out_range=tv,format=yuv420p';

const n = (value: number) => decimalText(roundTo(value, 3));
const framesOf = (seconds: number) => Math.max(1, Math.round(seconds * fps));

function cover(scale: number): string {
  const size = `${width * scale}:${height * scale}`;
  return `scale=${size}:force_original_aspect_ratio=increase,crop=${size},setsar=1`;
}

/**
 * Fills a scene with a clip: its first `take` seconds are slowed by `speed`, then its last frame stays for `hold`
 * seconds. `still` is the time that the clip can't fill.
 */
function stretchOf(drawn: number) {
  const { clip, maxSlow, maxHold, maxStretch } = STRETCH;
  const length = positiveOr(drawn, 0);
  const rest = length - clip * maxSlow;
  if (length <= 5 + TOLERANCE) return { take: length, speed: 1, hold: 0, still: 0 };
  if (length <= 6 + TOLERANCE) return { take: clip, speed: length / clip, hold: 0, still: 0 };
  if (length <= maxStretch + TOLERANCE) return { take: clip, speed: maxSlow, hold: rest, still: 0 };
  return { take: clip, speed: maxSlow, hold: maxHold, still: rest - maxHold };
}

function zoomOf(motion: string, frames: number): { z: string; x: string; y: string } {
  const t = `on/${Math.max(1, frames - 1)}`;
  const pan = { z: '1.08', ...CENTRE };
  switch (motion) {
    case 'out':
      return { z: `1.10-0.10*${t}`, ...CENTRE };
    case 'up':
      return { ...pan, y: `(ih-ih/zoom)*(1-${t})` };
    case 'down':
      return { ...pan, y: `(ih-ih/zoom)*${t}` };
    case 'left':
      return { ...pan, x: `(iw-iw/zoom)*(1-${t})` };
    case 'right':
      return { ...pan, x: `(iw-iw/zoom)*${t}` };
    default:
      return { z: `1+0.10*${t}`, ...CENTRE };
  }
}

const zoompan = ({ z, x, y }: ReturnType<typeof zoomOf>, frames: number) =>
  `zoompan=z='${z}':x='${x}':y='${y}':d=${frames}:s=${SIZE}:fps=${fps}`;

function clipFilters(drawn: number): string[] {
  const { take, speed, hold } = stretchOf(drawn);
  // The last frame is always repeated, because a clip shorter than expected would end the whole film early.
  const fitted = [
    `${cover(1)},fps=${fps}`,
    `trim=0:${n(take)},setpts=(PTS-STARTPTS)*${n(speed)},fps=${fps}`,
    `tpad=stop_mode=clone:stop_duration=${n(drawn)}`,
  ];
  if (hold <= 0) return fitted;
  const from = Math.round(take * speed * fps);
  const z = `if(gte(on,${from}),1+${n(STRETCH.holdZoom - 1)}*(on-${from})/${framesOf(hold)},1)`;
  return [...fitted, `scale=${width * PRESCALE}:${height * PRESCALE}`, zoompan({ z, ...CENTRE }, 1)];
}

interface DrawnScene extends DramaScene {
  /** The filter that converts the clip's colours for the graph. */
  clipColours?: string;
}

function sceneOf({ start, end, motion, image, clip, clipColours }: DrawnScene, isLast: boolean) {
  // Every scene except the last continues through the fade into the next one.
  const drawn = Math.max(SHORTEST_SCENE, end - start) + (isLast ? 0 : TRANSITION);
  // Newer releases of ffmpeg lose the frame rate after `setpts` and then refuse to fade, so `fps` is repeated.
  const look = `trim=0:${n(drawn)},setpts=PTS-STARTPTS,fps=${fps},eq=saturation=0.9,vignette=PI/6,${JOINABLE}`;
  if (clip && stretchOf(drawn).still <= 0) {
    return {
      input: ['-i', clip],
      filters: [...(clipColours ? [clipColours] : []), ...clipFilters(drawn), look],
    };
  }
  if (!image) {
    return {
      input: ['-f', 'lavfi', '-t', n(drawn), '-i', `color=c=black:s=${SIZE}:r=${fps}`],
      filters: [JOINABLE],
    };
  }
  const frames = framesOf(drawn);
  return {
    input: ['-i', image],
    filters: [cover(PRESCALE), FILM_RANGE, zoompan(zoomOf(motion, frames), frames), look],
  };
}

function markFilter(fontPath: string): string {
  const { text, size, alpha, right, top } = AI_MARK;
  return `drawtext=fontfile='${escapeFilterPath(fontPath)}':text='${text}':fontsize=${size}:fontcolor=white@${alpha}:x=w-tw-${right}:y=${top}`;
}

export interface DramaFilm {
  scenes: readonly DrawnScene[];
  source: string;
  pieces: readonly SourceSpan[];
  seconds: number;
  outPath: string;
  /** When null, the film has no label. */
  fontPath: string | null;
  midEnd?: boolean;
}

/** Joins pieces of an input's sound to the stream [aj]. */
export function joinedSound(pieces: readonly SourceSpan[], input: number): string[] {
  const form = `asetpts=PTS-STARTPTS,aresample=${DRAMA_VIDEO.audioRate},${IN_STEREO}`;
  const joiner = pieces.length > 1 ? `concat=n=${pieces.length}:v=0:a=1` : 'anull';
  return [
    ...pieces.map(({ start, end }, at) => `[${input}:a]atrim=${n(start)}:${n(end)},${form}[p${at}]`),
    `${pieces.map((_, at) => `[p${at}]`).join('')}${joiner}[aj]`,
  ];
}

function soundChains({ scenes, pieces, seconds, midEnd }: DramaFilm): string[] {
  const tail = midEnd ? 0.8 : 0.15;
  return [
    ...joinedSound(pieces, scenes.length),
    `[aj]atrim=0:${n(seconds)},afade=t=in:d=0.2,afade=t=out:st=${n(Math.max(0, seconds - tail))}:d=${tail}[aout]`,
  ];
}

export function dramaArgs(film: DramaFilm): string[] {
  const { scenes, source, seconds, outPath, fontPath } = film;
  const { crf, audioKbps, audioRate } = DRAMA_VIDEO;
  const drawn = scenes.map((scene, at) => sceneOf(scene, at === scenes.length - 1));
  const joinedUpTo = (at: number) => (at === 0 ? '[v0]' : `[x${at}]`);
  const fades = scenes
    .slice(1)
    .map(
      ({ start }, at) =>
        `${joinedUpTo(at)}[v${at + 1}]xfade=transition=fade:duration=${TRANSITION}:offset=${n(start)}${joinedUpTo(at + 1)}`,
    );
  const mark = fontPath ? `,${markFilter(fontPath)}` : '';
  const graph = [
    ...drawn.map(({ filters }, at) => `[${at}:v]${filters.join(',')}[v${at}]`),
    ...fades,
    toFilmColours(`${joinedUpTo(fades.length)}trim=0:${n(seconds)},setpts=PTS-STARTPTS${mark}[v]`),
    ...soundChains(film),
  ];
  return [
    ...['-y', '-hide_banner', '-nostats', '-loglevel', 'error'],
    ...drawn.flatMap(({ input }) => input),
    ...['-i', source, '-filter_complex', graph.join(';'), '-map', '[v]', '-map', '[aout]'],
    ...['-c:v', 'libx264', '-preset', 'medium', '-crf', `${crf}`, '-pix_fmt', 'yuv420p', '-r', `${fps}`],
    ...['-c:a', 'aac', '-b:a', `${audioKbps}k`, '-ar', `${audioRate}`, '-t', n(seconds), '-threads', '4'],
    ...['-movflags', '+faststart', '-progress', 'pipe:1', '-f', 'mp4', outPath],
  ];
}
