// Extracts frames from a source with one ffmpeg run for each part, at a reduced rate and as JPEGs on standard output.
// Frames of a rotated source are turned upright, because detectors are bad at finding sideways faces.
import { rotatedBox, rotateFilter } from '#geometry/turn-mirror.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, decimalText, fixedText, positiveOr, roundTo } from '#shared/numbers.ts';
import { normalizeRotate } from '#shared/orientation.ts';
import type { PersonSeed } from '#shared/project/project-types.ts';
import type { FaceSample } from './face-sample.ts';

const MIN_SAMPLES = 3;
const MAX_SAMPLES = 8;
const SAMPLE_WIDTH = 480;
const THUMB_SIZE = 96;
/** Side length of a face's small picture, in heights of the face. */
const THUMB_SPAN = 1.8;
const RUN_FPS = 4;
const SCENE_WIDTH = 160;
/** Movement in front of a single camera scores less, and a change between cameras in one room at least 0.26. */
const SCENE_THRESHOLD = 0.2;
const SCENE_FILTER = `scale=${SCENE_WIDTH}:-2,select='gt(scene,${SCENE_THRESHOLD})'`;
/** Also finds changes between cameras that stand close together. */
const SHOT_FILTER = `scale=${SCENE_WIDTH}:-2:flags=fast_bilinear,select='gt(scene,0.1)'`;

interface OfVideo {
  videoPath: string;
  rotate?: number;
}

export interface FrameRange extends OfVideo {
  start: SourceSeconds;
  end: SourceSeconds;
  width?: number;
  /** Frames per second. Without it, three to eight frames are extracted in total. */
  fps?: number;
}

export interface Piece {
  sourceStart: SourceSeconds;
  sourceEnd: SourceSeconds;
}

const jpegOutput = (quality: string) => ['-f', 'image2pipe', '-c:v', 'mjpeg', '-q:v', quality, 'pipe:1'];
const fromZero = (seconds: number) => Math.max(0, seconds || 0);
const lengthOf = (start: number, end: number) => Math.max(0.1, (end || 0) - fromZero(start));

const input = (videoPath: string, start: number, end: number) => [
  ...['-ss', fixedText(fromZero(start), 3), '-t', fixedText(lengthOf(start, end), 3)],
  ...['-i', videoPath, '-an'],
];

/** Frames get the shape in which players show them, because camcorders store faces compressed or stretched. */
function thinning(fps: number, rotate?: number, width?: number): string {
  const wide = Math.round(positiveOr(width, SAMPLE_WIDTH));
  return `fps=${decimalText(fps)},${rotateFilter(rotate)}scale=${wide}:2*round(${wide}/dar/2)`;
}

function sampleRate(durationSeconds: number): number {
  const seconds = Math.max(0.1, durationSeconds || 0);
  return roundTo(clamp(Math.round(2 * seconds), MIN_SAMPLES, MAX_SAMPLES) / seconds, 3);
}

export function buildFrameArgs({ videoPath, start, end, width, fps, rotate }: FrameRange): string[] {
  const filter = thinning(positiveOr(fps, sampleRate(lengthOf(start, end))), rotate, width);
  return ['-v', 'error', ...input(videoPath, start, end), '-map', '0:v:0', '-vf', filter, ...jpegOutput('6')];
}

const JPEG_START = Buffer.of(0xff, 0xd8);
const JPEG_END = Buffer.of(0xff, 0xd9);

/** Returns views into the stream. An incomplete last picture is dropped. */
export function splitJpegStream(stream: Buffer): Buffer[] {
  const jpegs: Buffer[] = [];
  for (let start = stream.indexOf(JPEG_START); start >= 0; ) {
    const end = stream.indexOf(JPEG_END, start + 2);
    if (end < 0) break;
    jpegs.push(stream.subarray(start, end + 2));
    start = stream.indexOf(JPEG_START, end + 2);
  }
  return jpegs;
}

/** Converts results from upright frames to the coordinates of the stored source. */
export function unrotatedSamples(samples: FaceSample[], rotate: unknown): FaceSample[] {
  const turn = normalizeRotate(rotate);
  if (turn === 0) return samples;
  return samples.map(({ width, height, faces }) => ({
    ...(width && height && (turn === 180 ? { width, height } : { width: height, height: width })),
    faces: faces.map((face) => rotatedBox(face, 360 - turn)),
  }));
}

/** Returns the arguments for a small square picture of a face. Its position is given in the source before rotation. */
export function faceThumbArgs({
  videoPath,
  at,
  box,
  rotate,
}: OfVideo & { at: SourceSeconds; box: PersonSeed }): string[] {
  const share = (value: number) => decimalText(roundTo(clamp(value || 0, 0, 1), 4));
  const side = share(THUMB_SPAN * (box.h || 0.2));
  const crop = [
    `crop=w=min(iw,ih*${side}/sar):h=min(ih,ih*${side})`,
    `x=max(0,min(iw-ow,iw*${share(box.cx)}-ow/2))`,
    `y=max(0,min(ih-oh,ih*${share(box.cy)}-oh/2))`,
  ].join(':');
  return [
    ...['-v', 'error', '-ss', fixedText(fromZero(at), 3), '-i', videoPath, '-map', '0:v:0', '-frames:v', '1'],
    ...['-vf', `${crop.replaceAll(',', '\\,')},${rotateFilter(rotate)}scale=${THUMB_SIZE}:${THUMB_SIZE}`],
    ...jpegOutput('4'),
  ];
}

/**
 * Prints the frames at which the picture changes. `parseSceneLog` reads this output. A quick search leaves out most
 * frames, so it only tells whether the camera changes.
 */
export function sceneArgs({ videoPath, start, end }: FrameRange, isQuick = false): string[] {
  return [
    ...['-v', 'error', ...(isQuick ? ['-skip_frame', 'noref'] : [])],
    ...[...input(videoPath, start, end), '-map', '0:v:0'],
    ...['-vf', `${isQuick ? SHOT_FILTER : SCENE_FILTER},metadata=print:file=-`, '-f', 'null', '-'],
  ];
}

export function parseSceneLog(text: string, offsetSeconds = 0): SourceSeconds[] {
  return [...text.matchAll(/pts_time:(-?[\d.]+)/g)]
    .map(([, seconds]) => roundTo(offsetSeconds + Number(seconds), 3))
    .filter(Number.isFinite);
}

export interface RunRequest extends OfVideo {
  /** In order of time and without overlaps. */
  pieces: readonly Piece[];
  width?: number;
  fps?: number;
  /** With "shots", changes between cameras that stand close together count, too. */
  scenes?: boolean | 'shots';
}

export interface RunFrames {
  pieces: Buffer[][];
  scenes: SourceSeconds[];
}

/**
 * Decodes the source once for several pieces and their scene changes. The log tells which frame belongs to which piece.
 */
export function buildRunArgs({ videoPath, pieces, width, fps, rotate, scenes }: RunRequest): string[] {
  const [first, last] = [pieces[0], pieces.at(-1)];
  if (!first || !last) throw new Error('no-pieces');
  const offset = (seconds: number) => fixedText(fromZero(seconds - fromZero(first.sourceStart)), 6);
  const labels = (letter: string) => pieces.map((_, index) => `[${letter}${index}]`).join('');
  const frames = thinning(positiveOr(fps, RUN_FPS), rotate, width);
  const graph = [
    `[0:v]split=${pieces.length + (scenes ? 1 : 0)}${labels('s')}${scenes ? '[sc]' : ''}`,
    ...pieces.map(({ sourceStart, sourceEnd }, index) => {
      const [start, end] = [offset(sourceStart), offset(sourceEnd)];
      return `[s${index}]trim=start=${start}:end=${end},setpts=PTS-${start}/TB,${frames},showinfo@p${index}=checksum=0[o${index}]`;
    }),
    pieces.length > 1 ? `${labels('o')}concat=n=${pieces.length}:v=1:a=0[v]` : '[o0]null[v]',
    ...(scenes
      ? [`[sc]${scenes === 'shots' ? SHOT_FILTER : SCENE_FILTER},metadata@sc=mode=print,nullsink`]
      : []),
  ];
  return [
    ...['-hide_banner', '-nostats', '-v', 'info', ...input(videoPath, first.sourceStart, last.sourceEnd)],
    ...['-filter_complex', graph.join(';'), '-map', '[v]', ...jpegOutput('6')],
  ];
}

/** Returns null when the log and the stream contain different numbers of frames. */
export function splitRun(stdout: Buffer, stderr: string, pieces: readonly Piece[]): RunFrames | null {
  const jpegs = splitJpegStream(stdout);
  const owners = [...stderr.matchAll(/\[showinfo@p(\d+) @ [^\]]*\] n: *\d/g)].map(([, index]) =>
    Number(index),
  );
  const counts = pieces.map((_, index) => owners.filter((owner) => owner === index).length);
  if (counts.reduce((sum, count) => sum + count, 0) !== jpegs.length) return null;
  const changes = stderr.match(/\[metadata@sc @ [^\]]*\] frame:\d+ +pts:\S+ +pts_time:\S+/g) ?? [];
  return {
    pieces: counts.map((count) => jpegs.splice(0, count)),
    scenes: parseSceneLog(changes.join('\n'), fromZero(pieces[0]?.sourceStart ?? 0)),
  };
}
