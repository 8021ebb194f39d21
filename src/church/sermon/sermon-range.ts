// Finds the sermon in the video of a whole service, using its chapters or its automatic captions.
import { finiteNumber } from '#shared/numbers.ts';
import { asRecord, listOf } from '#shared/record.ts';

const BUCKET_SECONDS = 30;
const MIN_SERMON_SECONDS = 480;
/**
 * The sermon must be at least this many seconds shorter than the video. Otherwise the upload probably contains only the
 * sermon and is used whole.
 */
const MIN_CUT_SECONDS = 300;
const MIN_CUT_RATIO = 0.08;
const MAX_GAP_BUCKETS = 2;
/**
 * If the second longest part of speech has at least this share of the longest one's length, both are probably one
 * sermon with a song in it, so the video is used whole.
 */
const MAX_SECOND_RUN_RATIO = 0.5;
const CHAPTER_PAD_START_SECONDS = 15;
const CHAPTER_PAD_END_SECONDS = 20;
const MIN_CAPTION_LINES = 20;
/** A section counts as speech when it has at least this share of the letters found in the video's densest fifth. */
const SPEECH_SHARE = 0.55;

const SERMON_CHAPTER = /설교|말씀|sermon|message/i;
const NOT_SERMON_CHAPTER = /(설교|말씀)\s*후|찬양|기도|봉헌|축도|광고|성경\s*봉독|헌금/;
const MUSIC_TAG = /\[(음악|노래|박수|웃음|Music|Applause|Laughter)\]/gi;

export interface SermonRange {
  startSeconds: number;
  endSeconds: number;
  source: 'chapter' | 'captions';
  label: string;
}

export interface AutoCaptionLine {
  startSeconds: number;
  text: string;
}

const recordsOf = (list: unknown) => listOf(list).map((each) => asRecord(each) ?? {});

/** Limits a range to the video, whose duration is 0 when unknown. Returns null when it can't be a sermon. */
function plausible(range: SermonRange, duration: number): SermonRange | null {
  const startSeconds = Math.max(0, range.startSeconds);
  const endSeconds = duration > 0 ? Math.min(duration, range.endSeconds) : range.endSeconds;
  const span = endSeconds - startSeconds;
  const cutsEnough =
    !(duration > 0) || duration - span >= Math.max(MIN_CUT_SECONDS, MIN_CUT_RATIO * duration);
  return span >= MIN_SERMON_SECONDS && cutsEnough ? { ...range, startSeconds, endSeconds } : null;
}

export function findSermonChapter(chapters: unknown, durationSeconds = 0): SermonRange | null {
  const ordered = recordsOf(chapters)
    .flatMap((chapter) => {
      const start = finiteNumber(chapter.start_time ?? chapter.startSeconds);
      const end = finiteNumber(chapter.end_time ?? chapter.endSeconds);
      return start === null ? [] : [{ title: String(chapter.title ?? ''), start, end }];
    })
    .sort((one, other) => one.start - other.start);
  const index = ordered.findIndex(
    ({ title }) => SERMON_CHAPTER.test(title) && !NOT_SERMON_CHAPTER.test(title),
  );
  const sermon = ordered[index];
  if (!sermon) return null;
  const startSeconds = sermon.start - CHAPTER_PAD_START_SECONDS;
  const endSeconds = (ordered[index + 1]?.start ?? sermon.end ?? durationSeconds) + CHAPTER_PAD_END_SECONDS;
  return plausible(
    { startSeconds, endSeconds, source: 'chapter', label: sermon.title.trim() },
    durationSeconds,
  );
}

/**
 * Only cuts off the beginning. The closing prayer has as few captions as a song, but often contains the best quotes.
 */
export function detectSermonFromCaptions(
  all: readonly AutoCaptionLine[],
  durationSeconds = 0,
): SermonRange | null {
  const lines = all.filter(({ startSeconds, text }) => Number.isFinite(startSeconds) && text.trim());
  if (lines.length < MIN_CAPTION_LINES) return null;
  const count = Math.floor(Math.max(durationSeconds, lines.at(-1)!.startSeconds) / BUCKET_SECONDS) + 1;
  const buckets = Array.from({ length: count }, () => ({ letters: 0, hasMusic: false }));
  for (const { startSeconds, text } of lines) {
    const bucket = buckets[Math.min(Math.floor(startSeconds / BUCKET_SECONDS), count - 1)];
    if (!bucket) continue;
    const spoken = text.replace(MUSIC_TAG, ' ');
    bucket.hasMusic ||= spoken !== text;
    bucket.letters += spoken.replaceAll('>>', ' ').trim().length;
  }
  const densities = buckets.map(({ letters }) => letters).sort((one, other) => other - one);
  const floor = SPEECH_SHARE * densities[Math.floor(count / 5)]!;

  const runs: { first: number; length: number }[] = [];
  for (const [index, { letters, hasMusic }] of buckets.entries()) {
    if (hasMusic || letters < floor) continue;
    const run = runs.at(-1);
    if (run && index - (run.first + run.length) <= MAX_GAP_BUCKETS) run.length = index - run.first + 1;
    else runs.push({ first: index, length: 1 });
  }
  const [best, second] = runs.sort((one, other) => other.length - one.length);
  if (!best || (second && second.length >= MAX_SECOND_RUN_RATIO * best.length)) return null;
  const startSeconds = best.first * BUCKET_SECONDS;
  const endSeconds = durationSeconds > 0 ? durationSeconds : (count + 1) * BUCKET_SECONDS;
  return plausible({ startSeconds, endSeconds, source: 'captions', label: '자막에서 찾음' }, durationSeconds);
}

/** Returns null for the whole video. */
export function resolveSermonRange(video: {
  chapters?: unknown;
  captionEvents?: readonly AutoCaptionLine[];
  durationSeconds?: number;
}): SermonRange | null {
  const { chapters, captionEvents = [], durationSeconds } = video;
  return (
    findSermonChapter(chapters, durationSeconds) ?? detectSermonFromCaptions(captionEvents, durationSeconds)
  );
}

/** Accepts the file as text or parsed. Never throws. */
export function parseJson3Captions(file: unknown): AutoCaptionLine[] {
  try {
    return recordsOf(asRecord(typeof file === 'string' ? JSON.parse(file) : file)?.events)
      .map(({ tStartMs = 0, segs }) => ({
        startSeconds: Number(tStartMs) / 1000,
        text: recordsOf(segs)
          .map(({ utf8 }) => utf8 ?? '')
          .join(''),
      }))
      .filter(({ text }) => text.trim());
  } catch {
    return [];
  }
}
