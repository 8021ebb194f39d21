/** Examines the first minute of a video and returns its rated clips. Frames are never held at full size. */
import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { eachLimit } from '#kit/each-limit.ts';
import { shrinkPicture, uprightSize } from '#media/pictures/upright.ts';
import { sourceFileStats } from '#media/source-path.ts';
import { decimalText, roundTo } from '#shared/numbers.ts';
import {
  type OwnVideo,
  type OwnVideoClip,
  type OwnVideoFailure,
  SCRATCH_VIDEO_SECONDS_MAX,
} from '#shared/scratch/read-types.ts';
import type { FaceDetector } from '#vision/detect/face-sample.ts';
import { analyzeFrames, type ClipSpan, clipsFrom, cutsFrom, FPS, SIDE, scoreClip } from './clip-scores.ts';
import { probeVideo, type RunMedia, type VideoFacts, videoInput, withPictureFilters } from './video-input.ts';

const VIDEO_BYTES_MAX = 2 * 2 ** 30;
const THUMB_WIDTH = 360;
const CLIP_FRAME_WIDTH = 192;
const CLIP_FRAME_BYTES_MAX = 16 * 2 ** 10;
const CLIP_FRAME_QUALITIES = [65, 45];
const WORDS_MAX = 300;
const NO_BYTES = Buffer.alloc(0);

interface SpokenLine {
  start: number;
  text: string;
}

interface OwnVideoServices {
  run: RunMedia;
  /** Folder for the thumbnails. */
  outDir: string;
  faceDetector?: Pick<FaceDetector, 'detect'>;
  /** Without this function, clips have no spoken text. */
  transcribe?(filePath: string, options: { seconds: number; signal?: AbortSignal }): Promise<SpokenLine[]>;
  signal?: AbortSignal;
}

const frameArgs = (filePath: string, seconds: number) => [
  ...['-v', 'error', '-t', decimalText(seconds), ...videoInput(filePath), '-map', '0:v:0'],
  ...['-vf', `fps=${FPS},scale=${SIDE}:${SIDE},format=gray`, '-threads', '4', '-f', 'rawvideo', 'pipe:1'],
];

const thumbArgs = (filePath: string, at: number, filters: string) => [
  ...['-v', 'error', '-ss', decimalText(at), ...videoInput(filePath), '-map', '0:v:0', '-frames:v', '1'],
  ...['-vf', filters, '-q:v', '5', '-f', 'image2pipe', '-vcodec', 'mjpeg', 'pipe:1'],
];

/** Returns a JPEG from the middle of each clip. It is empty when that failed. */
function thumbsOf(
  filePath: string,
  { colours }: VideoFacts,
  spans: readonly ClipSpan[],
  { run, outDir, signal }: OwnVideoServices,
): Promise<Buffer[]> {
  // `dar` is used because the pixels of camcorder videos aren't square.
  const scale = `scale=${THUMB_WIDTH}:2*round(${THUMB_WIDTH}/dar/2)`;
  return withPictureFilters({ colours, scale, dir: outDir }, (filters) =>
    eachLimit(spans, 1, ({ start, end }) => {
      const args = thumbArgs(filePath, roundTo((start + end) / 2, 2), filters);
      return run('ffmpeg', args, { signal }).catch(() => NO_BYTES);
    }),
  ).catch(() => spans.map(() => NO_BYTES));
}

async function smallFrameOf(thumb: Buffer): Promise<string | null> {
  const size = uprightSize(thumb);
  if (!size) return null;
  const small = await shrinkPicture(thumb, {
    edge: CLIP_FRAME_WIDTH * Math.max(1, size.height / size.width),
    qualities: CLIP_FRAME_QUALITIES,
    bytesMax: CLIP_FRAME_BYTES_MAX,
  });
  return typeof small === 'string' ? null : small.jpeg.toString('base64');
}

/** A line that begins between two clips belongs to the later one. */
const wordsOf = (lines: readonly SpokenLine[], from: number, end: number) =>
  lines
    .filter((line) => line.start >= from && line.start < end)
    .map(({ text }) => text.trim())
    .filter(Boolean)
    .join(' ')
    .slice(0, WORDS_MAX);

/** Never rejects. When thumbnails, faces or words fail, only these are missing. */
export async function readOwnVideo(
  filePath: string,
  services: OwnVideoServices,
): Promise<{ ok: true; video: OwnVideo } | { ok: false; reason: OwnVideoFailure }> {
  const { run, outDir, faceDetector, transcribe, signal } = services;
  const stats = await sourceFileStats(filePath);
  if (stats && stats.size > VIDEO_BYTES_MAX) return { ok: false, reason: 'too-big' };
  const facts = stats && (await probeVideo(filePath, run, signal));
  if (!stats || !facts) return { ok: false, reason: 'unreadable' };

  const claimed = Math.min(facts.duration, SCRATCH_VIDEO_SECONDS_MAX);
  const raw = await run('ffmpeg', frameArgs(filePath, claimed), { signal }).catch(() => NO_BYTES);
  const measures = analyzeFrames(raw);
  const frames = measures.diffs.length;
  if (frames === 0) return { ok: false, reason: 'unreadable' };
  // Some recorders store a length of weeks when they don't know it.
  const seconds = roundTo(Math.min(claimed, (frames + 1) / FPS), 2);
  const spans = clipsFrom(cutsFrom(measures.diffs), seconds);

  const thumbs = await thumbsOf(filePath, facts, spans, services);
  const hasThumb = thumbs.some((thumb) => thumb.length > 0);
  const samples = hasThumb ? await faceDetector?.detect(thumbs).catch(() => null) : null;
  const lines = facts.audio ? await transcribe?.(filePath, { seconds, signal }).catch(() => null) : null;

  // The same file always leads to the same names, so that reading it again leaves no extra files.
  const stamp = createHash('sha256').update(`${filePath}:${stats.size}`).digest('hex').slice(0, 8);
  const { width, height, audio } = facts;
  const clips: OwnVideoClip[] = [];
  for (const [n, span] of spans.entries()) {
    const thumb = `own-${stamp}-${n}.jpg`;
    const jpeg = thumbs[n]!;
    if (jpeg.length > 0) await replaceFile(join(outDir, thumb), jpeg).catch(() => {});
    const scores = scoreClip(span, measures, samples?.[n]?.faces ?? [], width / height);
    const clip: OwnVideoClip = { ...span, ...scores, thumb };
    const words = wordsOf(lines ?? [], spans[n - 1]?.end ?? 0, span.end);
    if (words) clip.words = words;
    const frame = await smallFrameOf(jpeg);
    if (frame) clip.frame = frame;
    clips.push(clip);
  }
  return { ok: true, video: { path: filePath, seconds, width, height, audio, clips } };
}
