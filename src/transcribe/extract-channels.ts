import { getAudioExtractionFailureReason } from '#audio/extract-failure.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import { isSourceFileOrGone } from '#media/source-path.ts';
import { clamp, finiteNumber, roundTo } from '#shared/numbers.ts';
import type { Variables } from '#shared/variables.ts';
import type { TempFolders } from '#shell/stores/temp-folders.ts';
import {
  type AudioChunk,
  createAudioChunkRanges,
  type createAudioChunks,
  type EncodedAudio,
} from './audio-chunks.ts';

const SINGLE_PASS = 'single-pass-atrim-v1';
const SEQUENTIAL = 'sequential-fallback-v1';
const CHUNK_SECONDS = { least: 30, usual: 60, most: 90 };

export interface ExtractRequests {
  'qx:shorts:extract-audio': (payload: { videoPath: string }) => EncodedAudio & { audioPath: string };
  'qx:shorts:extract-audio-chunks': (payload: { videoPath: string; chunkSeconds?: number }) => {
    chunks: AudioChunk[];
    /** "mixed" when the chunks have different codecs. */
    codec: string;
    mimeType: string;
    totalSizeBytes: number;
    durationSeconds: number;
    timings: Record<string, string | number | null>;
  };
}

interface ExtractServices {
  audio: ReturnType<typeof createAudioChunks>;
  probeMediaPath: MediaProbe['probeMediaPath'];
  inWorkFolder: TempFolders['inWorkFolder'];
  env: Variables;
}

/** Returns the value that all chunks share, or "mixed". */
function commonOf<Value extends string>(values: readonly Value[], none: string): string {
  const different = new Set(values);
  return different.size > 1 ? 'mixed' : (values[0] ?? none);
}

async function pathOf(payload: { videoPath?: unknown } | null | undefined): Promise<string> {
  const path = payload?.videoPath;
  if (typeof path !== 'string' || !(await isSourceFileOrGone(path)))
    throw new Error('Video path is required');
  return path;
}

/** Registers the request with which the page gets a source's sound in a form small enough to send. */
export function registerExtractChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  { audio, probeMediaPath, inWorkFolder, env }: ExtractServices,
): void {
  handle('qx:shorts:extract-audio', async (_event, payload) => {
    const videoPath = await pathOf(payload);
    return inWorkFolder((tempDir) => audio.extractAudio(videoPath, tempDir));
  });

  handle('qx:shorts:extract-audio-chunks', async (_event, payload) => {
    const startedAt = Date.now();
    const videoPath = await pathOf(payload);
    const { durationSeconds } = (await probeMediaPath(videoPath).catch(() => null)) ?? {};
    const probeMs = Date.now() - startedAt;
    if (!durationSeconds || durationSeconds < 0) throw new Error('Could not read the source video duration');
    const { least, usual, most } = CHUNK_SECONDS;
    const chunkSeconds = clamp(finiteNumber(payload?.chunkSeconds) || usual, least, most);
    const ranges = createAudioChunkRanges(durationSeconds, chunkSeconds);

    let fallbackReason: string | null = null;
    const singlePass = async (tempDir: string) => {
      if (env.QX_SHORTS_FORCE_AUDIO_FALLBACK === '1') {
        const message = 'Sequential fallback forced for verification';
        throw Object.assign(new Error(message), { code: 'SHORTS_AUDIO_FALLBACK_FORCED' });
      }
      return audio.extractAudioChunksSinglePass(videoPath, tempDir, ranges);
    };
    const { chunks, ...times } = await inWorkFolder((tempDir) =>
      singlePass(tempDir).catch((error: unknown) => {
        fallbackReason = getAudioExtractionFailureReason(error);
        return audio.extractAudioChunksSequential(videoPath, tempDir, ranges);
      }),
    );

    const totalSizeBytes = chunks.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0);
    const strategy = fallbackReason ? SEQUENTIAL : SINGLE_PASS;
    const timings = { strategy, fallbackReason, probeMs, ...times, totalMs: Date.now() - startedAt };
    console.info('[desktop-shorts] audio extraction timings', {
      ...timings,
      chunkCount: chunks.length,
      totalSizeBytes,
      durationSeconds: roundTo(durationSeconds, 1),
    });
    return {
      chunks,
      codec: commonOf(
        chunks.map(({ codec }) => codec),
        'unknown',
      ),
      mimeType: commonOf(
        chunks.map(({ mimeType }) => mimeType),
        'audio/ogg',
      ),
      totalSizeBytes,
      durationSeconds,
      timings: { version: SINGLE_PASS, ...timings },
    };
  });
}
