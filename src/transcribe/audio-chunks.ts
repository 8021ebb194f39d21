// Cuts the sound of a source into small pieces of equal length, for a page that sends them to a server.

import { lstat, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createAudioValidationError } from '#audio/extract-failure.ts';
import { runProcess } from '#kit/process/run-process.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { SHORTS_AUDIO_CHUNK_DURATION_TOLERANCE_SECONDS } from '#shared/limits.ts';
import { decimalText, finiteNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';

/**
 * Slack for comparing the end of one range with the start of the next, so that floating-point
 * rounding doesn't count as a gap.
 */
const TIMELINE_TOLERANCE_SECONDS = 0.0001;
/** A rest of at most this length at the source's end is dropped, because it is too short to contain speech. */
const MAX_REST_SECONDS = 0.25;
/**
 * Raises only durationSeconds, not endSeconds. A last piece of 0.3 seconds gets a durationSeconds
 * of 0.5, while its end stays at the end of the source.
 */
const MIN_CHUNK_SECONDS = 0.5;

/**
 * Must fit the names that chunkName builds. The pattern takes exactly three digits, so only the
 * indexes 0 to 999 are counted when pieces are validated.
 */
const CHUNK_FILE = /^audio-chunk-\d{3}\.ogg$/i;
/**
 * Drops the picture and mixes down to one channel at 16 kHz. checkChunk tests for the same rate
 * and channel count, so both places have to change together.
 */
const MONO = ['-vn', '-ac', '1', '-ar', '16000'];
/** Codecs that store speech in few bytes. The second is for machines whose ffmpeg lacks the first. */
const CODECS = {
  opus: {
    mimeType: 'audio/ogg',
    ending: 'ogg',
    encoder: ['-c:a', 'libopus', '-b:a', '10k', '-application', 'voip'],
  },
  aac: { mimeType: 'audio/mp4', ending: 'm4a', encoder: ['-c:a', 'aac', '-b:a', '12k'] },
} as const;
type Codec = keyof typeof CODECS;

interface AudioChunkRange {
  index: number;
  startSeconds: SourceSeconds;
  endSeconds: SourceSeconds;
  durationSeconds: number;
}

export interface EncodedAudio {
  audioBase64: string;
  codec: Codec;
  mimeType: string;
  sizeBytes: number;
}

export interface AudioChunk extends EncodedAudio {
  index: number;
  startSeconds: SourceSeconds;
  endSeconds: SourceSeconds;
}

/** Unknown values are null. */
interface AudioChunkInfo {
  durationSeconds: number | null;
  codec: string | null;
  sampleRate: number | null;
  /** Sample rate before encoding. */
  opusInputSampleRate: number | null;
  channels: number | null;
}

interface ExtractedAudio {
  chunks: AudioChunk[];
  extractionMs: number;
  validationMs: number;
  serializationMs: number;
}

/**
 * With 60.3 and 30 this gives 0–30, 30–60 and 60–60.3. With 60.2 the rest of 0.2 seconds is
 * dropped, and the last range ends at 60. A duration of 0.25 or less gives an empty list.
 * chunkSeconds must be above 0, or the loop would not end.
 */
export function createAudioChunkRanges(durationSeconds: number, chunkSeconds: number): AudioChunkRange[] {
  const ranges: AudioChunkRange[] = [];
  for (let start = 0; durationSeconds - start > MAX_REST_SECONDS; start += chunkSeconds) {
    const end = Math.min(durationSeconds, start + chunkSeconds);
    ranges.push({
      index: ranges.length,
      startSeconds: start,
      endSeconds: end,
      durationSeconds: Math.max(MIN_CHUNK_SECONDS, end - start),
    });
  }
  return ranges;
}

/**
 * Each call returns the milliseconds since the call before it, or since creation for the first,
 * and starts the next lap.
 */
function createStopwatch(): () => number {
  let last = Date.now();
  return () => {
    const before = last;
    last = Date.now();
    return last - before;
  };
}

const chunkName = (number: number) => `audio-chunk-${String(number).padStart(3, '0')}`;

async function readEncoded(path: string, codec: Codec): Promise<EncodedAudio> {
  const file = await readFile(path);
  const { mimeType } = CODECS[codec];
  return { audioBase64: file.toString('base64'), codec, mimeType, sizeBytes: file.length };
}

/** Reads the original sample rate from the header of an Opus stream. */
async function readOpusInputRate(path: string): Promise<number | null> {
  const file = await readFile(path);
  const head = file.indexOf('OpusHead');
  // After the 8-byte marker come version, channel count and pre-skip, 4 bytes together, so the
  // input rate is the 32-bit little-endian number at offset 12. A header cut off before its end
  // gives null, and so does a rate of 0, which means unspecified.
  return head >= 0 && head + 16 <= file.length ? file.readUInt32LE(head + 12) || null : null;
}

/** Each caller provides its own work folder and removes it. */
export function createAudioChunks(resolveMediaBinary: ResolveMediaBinary) {
  const ffmpeg = (args: readonly string[]) => runProcess(resolveMediaBinary('ffmpeg'), ['-y', ...args]);

  const probeAudioPath = async (path: string): Promise<AudioChunkInfo> => {
    const { stdout } = await runProcess(resolveMediaBinary('ffprobe'), [
      ...['-v', 'error', '-select_streams', 'a:0', '-print_format', 'json'],
      ...['-show_entries', 'format=duration:stream=codec_name,sample_rate,channels', path],
    ]);
    const { format, streams } = asRecord(JSON.parse(stdout)) ?? {};
    const stream = asRecord(Array.isArray(streams) ? streams[0] : null) ?? {};
    const codec = typeof stream.codec_name === 'string' ? stream.codec_name : null;
    return {
      durationSeconds: finiteNumber(asRecord(format)?.duration) || null,
      codec,
      sampleRate: finiteNumber(stream.sample_rate) || null,
      opusInputSampleRate: codec === 'opus' ? await readOpusInputRate(path) : null,
      channels: finiteNumber(stream.channels) || null,
    };
  };

  const checkChunk = async (path: string, range: AudioChunkRange, before: AudioChunkRange | undefined) => {
    const file = await lstat(path).catch(() => null);
    // lstat doesn't follow symbolic links, so a link in place of a piece fails here too.
    if (!file?.isFile() || file.size === 0) throw createAudioValidationError('empty-chunk');
    const info = await probeAudioPath(path).catch(() => null);
    if (!info?.durationSeconds) throw createAudioValidationError('unreadable-chunk');
    const { durationSeconds, codec, sampleRate, opusInputSampleRate, channels } = info;
    // Opus decodes at 48 kHz, so ffprobe reports 48000 even for sound that was encoded from 16
    // kHz. Only the input rate in the header shows that the -ar option took effect.
    if (codec !== 'opus' || sampleRate !== 48_000 || opusInputSampleRate !== 16_000 || channels !== 1) {
      throw createAudioValidationError('audio-format-mismatch');
    }
    const difference = Math.abs(durationSeconds - range.durationSeconds);
    if (difference > SHORTS_AUDIO_CHUNK_DURATION_TOLERANCE_SECONDS) {
      throw createAudioValidationError('chunk-duration-mismatch');
    }
    // Compares the planned ranges, not the files. The first piece has no predecessor and skips
    // this test.
    if (before && Math.abs(range.startSeconds - before.endSeconds) > TIMELINE_TOLERANCE_SECONDS) {
      throw createAudioValidationError('chunk-timeline-gap');
    }
  };

  const validateAndReadAudioChunks = async (
    tempDir: string,
    ranges: readonly AudioChunkRange[],
  ): Promise<Omit<ExtractedAudio, 'extractionMs'>> => {
    const sinceLast = createStopwatch();
    const pathOf = ({ index }: AudioChunkRange) => join(tempDir, `${chunkName(index)}.ogg`);
    const entries = await readdir(tempDir, { withFileTypes: true });
    const written = entries.filter((entry) => entry.isFile() && CHUNK_FILE.test(entry.name));
    // Pieces left in the folder by another run can raise the count, so this can throw although all
    // wanted pieces exist.
    if (written.length !== ranges.length) throw createAudioValidationError('chunk-count-mismatch');
    for (const [place, range] of ranges.entries()) await checkChunk(pathOf(range), range, ranges[place - 1]);
    const validationMs = sinceLast();
    const chunks: AudioChunk[] = [];
    for (const range of ranges) {
      const { index, startSeconds, endSeconds } = range;
      chunks.push({ index, startSeconds, endSeconds, ...(await readEncoded(pathOf(range), 'opus')) });
    }
    return { chunks, validationMs, serializationMs: sinceLast() };
  };

  /** Writes the sound of a source, or a part of it, to the given path plus an extension. */
  const encode = async (input: readonly string[], basePath: string) => {
    const encodeAs = async (codec: Codec) => {
      const { encoder, ending } = CODECS[codec];
      const audioPath = `${basePath}.${ending}`;
      await ffmpeg([...input, '-map', '0:a:0', ...MONO, ...encoder, audioPath]);
      return { audioPath, ...(await readEncoded(audioPath, codec)) };
    };
    // A failure of the Opus attempt leads to AAC whatever its cause. For a source without sound
    // the second attempt fails as well, and its error reaches the caller. The choice is made anew
    // for each call, so pieces of one source can differ in codec and mimeType.
    return encodeAs('opus').catch(() => encodeAs('aac'));
  };

  const extractAudioChunk = async (
    videoPath: string,
    tempDir: string,
    { index, startSeconds, endSeconds, durationSeconds }: AudioChunkRange,
  ): Promise<AudioChunk> => {
    // With -ss before -i, ffmpeg seeks in the input instead of decoding and discarding everything
    // before the piece. -t comes after -i and so limits the length of the output.
    const span = ['-ss', decimalText(startSeconds), '-i', videoPath, '-t', decimalText(durationSeconds)];
    const { audioPath: _, ...encoded } = await encode(span, join(tempDir, chunkName(index + 1)));
    return { index, startSeconds, endSeconds, ...encoded };
  };

  return {
    validateAndReadAudioChunks,

    extractAudio: (videoPath: string, tempDir: string): Promise<EncodedAudio & { audioPath: string }> =>
      encode(['-i', videoPath], join(tempDir, 'source-audio')),

    /** Cuts all pieces while reading the source once. Throws unless every piece is intact. */
    async extractAudioChunksSinglePass(
      videoPath: string,
      tempDir: string,
      ranges: readonly AudioChunkRange[],
    ): Promise<ExtractedAudio> {
      const sinceLast = createStopwatch();
      // A filter output can feed just one input, so asplit first makes a copy of the sound for
      // each range. atrim keeps the source's timestamps, and asetpts moves them to zero; without
      // it the piece for 30–60 would carry times from 30 on.
      const graph = [
        `[0:a:0]asplit=${ranges.length}${ranges.map(({ index }) => `[split${index}]`).join('')}`,
        ...ranges.map(({ index, startSeconds, endSeconds }) => {
          const [start, end] = [startSeconds, endSeconds].map(decimalText);
          return `[split${index}]atrim=start=${start}:end=${end},asetpts=PTS-STARTPTS[chunk${index}]`;
        }),
      ].join(';');
      // ffmpeg applies output options just to the next output file, so the mapping and the encoder
      // are repeated for each piece.
      const outputs = ranges.flatMap(({ index }) => [
        ...['-map', `[chunk${index}]`, ...MONO, ...CODECS.opus.encoder],
        join(tempDir, `${chunkName(index)}.ogg`),
      ]);
      await ffmpeg(['-i', videoPath, '-filter_complex', graph, ...outputs]);
      const extractionMs = sinceLast();
      return { extractionMs, ...(await validateAndReadAudioChunks(tempDir, ranges)) };
    },

    /** Cuts piece by piece, and changes to the other codec when the first one fails. */
    async extractAudioChunksSequential(
      videoPath: string,
      tempDir: string,
      ranges: readonly AudioChunkRange[],
    ): Promise<ExtractedAudio> {
      const sinceLast = createStopwatch();
      const chunks: AudioChunk[] = [];
      for (const range of ranges) chunks.push(await extractAudioChunk(videoPath, tempDir, range));
      // No checks run here, and extractAudioChunk also reads and converts the files, so that time
      // is part of extractionMs.
      return { chunks, extractionMs: sinceLast(), validationMs: 0, serializationMs: 0 };
    },
  };
}
