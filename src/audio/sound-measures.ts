import { readFile, stat, writeFile } from 'node:fs/promises';
import { captureProcessOutput, runProcess } from '#kit/process/run-process.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import type { MediaProbe } from '#media/ffmpeg/media-probe.ts';
import type { ResolveMediaBinary } from '#media/media-binaries.ts';
import { sourceFileStats } from '#media/source-path.ts';
import { IN_STEREO } from '#shared/render/in-stereo.ts';
import type { SilenceInterval } from '#shared/render/render-types.ts';
import { parseSilenceLog } from '#timing/silence-map.ts';
import { createLevelMeter, LEVEL_SAMPLE_RATE } from './level-curve.ts';

const TIMEOUT_MS = 10 * 60_000;
/** Sound may start after the picture or have gaps. Both are filled with silence. */
const FROM_FILM_START = 'aresample=async=1:first_pts=0';
/**
 * Suitable for speech recorded at close range. With a lower threshold, breaths would count as speech. With a higher
 * one, short gaps between sentences would be missed.
 */
const SILENCE_FILTER = 'silencedetect=noise=-32dB:d=0.12';
/** Without selecting the sound, ffmpeg would decode the picture too, which takes twenty times as long. */
const FIRST_SOUND = ['-map', '0:a:0'];

interface SoundMeasureOptions {
  resolveMediaBinary: ResolveMediaBinary;
  sourceMediaInfo: MediaProbe['sourceMediaInfo'];
}

export type SoundMeasures = ReturnType<typeof createSoundMeasures>;

const reasonOf = (error: unknown) => String(error instanceof Error ? error.message : error).split('\n')[0];

/**
 * Measures where each source is silent and how loud it is, and stores both results beside the file. Nothing here
 * throws. What can't be measured is empty, and callers then use the captions.
 */
export function createSoundMeasures({ resolveMediaBinary, sourceMediaInfo }: SoundMeasureOptions) {
  const ffmpegArgs = (path: string, ...filters: string[]) => [
    ...['-hide_banner', '-nostdin', '-i', path, ...FIRST_SOUND],
    ...['-af', [FROM_FILM_START, ...filters].join()],
  ];

  async function detectSilence(path: string, length: number | null): Promise<SilenceInterval[]> {
    const args = [...ffmpegArgs(path, SILENCE_FILTER), '-f', 'null', '-'];
    const { stderr, stdout } = await runProcess(resolveMediaBinary('ffmpeg'), args, {
      timeoutMs: TIMEOUT_MS,
    });
    return parseSilenceLog(`${stderr}\n${stdout}`, length);
  }

  async function measureLevels(path: string): Promise<number[]> {
    const meter = createLevelMeter();
    const format = ['-ar', String(LEVEL_SAMPLE_RATE), '-ac', '1', '-c:a', 'pcm_s16le', '-f', 's16le', '-'];
    await captureProcessOutput(resolveMediaBinary('ffmpeg'), [...ffmpegArgs(path, IN_STEREO), ...format], {
      timeoutMs: TIMEOUT_MS,
      onStdout: meter.add,
    });
    return meter.end();
  }

  const silence = createFactStore<SilenceInterval, number | null>('silence', detectSilence, {
    failure: '무음 지도를 못 만들었습니다 — 자막으로 짐작합니다',
    isSilentFile: async (path) => (await sourceMediaInfo(path))?.hasAudio === false,
  });
  const levels = createFactStore<number, void>('levels', measureLevels, {
    failure: '소리 세기 곡선을 못 만들었습니다 — 무대 파형은 가만히 그립니다',
  });
  const inPageQueue = createSerialQueue();

  return {
    /**
     * `queued` is for the page, which asks for one source after another. A render never waits in that queue, but
     * measures directly. The queue then finds the result.
     */
    ensureSilenceMap(
      path: unknown,
      durationSeconds: number | null = null,
      { queued = false } = {},
    ): Promise<SilenceInterval[]> {
      const ask = () => silence.read(path, durationSeconds);
      return queued && !silence.isAsked(path) ? inPageQueue(ask) : ask();
    },

    ensureAudioLevels: (path: unknown): Promise<number[]> => levels.read(path),
  };
}

interface FactOptions {
  failure: string;
  /** Whether a failure only means that the file has no sound. That result is stored too. */
  isSilentFile?: (path: string) => Promise<boolean>;
}

/**
 * Manages a list that is measured once for each file. It is taken from memory, else from the file beside the source,
 * else measured.
 */
function createFactStore<Fact, Hint>(
  name: string,
  measure: (path: string, hint: Hint) => Promise<Fact[]>,
  { failure, isSilentFile }: FactOptions,
) {
  /** Results that are known or being measured. */
  const asked = new Map<string, Promise<Fact[]>>();

  async function find(path: string, hint: Hint): Promise<Fact[]> {
    const media = await sourceFileStats(path);
    if (!media) {
      asked.delete(path);
      return [];
    }
    const beside = `${path}.${name}.json`;
    const kept = await stat(beside).catch(() => null);
    if (kept && kept.mtimeMs >= media.mtimeMs) {
      const facts = await readFile(beside, 'utf8')
        .then(JSON.parse)
        .catch(() => null);
      if (Array.isArray(facts)) return facts;
    }
    let facts: Fact[] = [];
    try {
      facts = await measure(path, hint);
    } catch (error) {
      // A temporary failure isn't stored, because the file would otherwise count as having no pauses forever.
      if (!(await isSilentFile?.(path))) {
        console.info(`${failure}: ${reasonOf(error)}`);
        return [];
      }
    }
    await writeFile(beside, JSON.stringify(facts)).catch(() => {});
    return facts;
  }

  return {
    isAsked: (path: unknown) => asked.has(path as string),
    read(path: unknown, hint: Hint): Promise<Fact[]> {
      if (typeof path !== 'string' || !path) return Promise.resolve([]);
      const known = asked.get(path);
      if (known) return known;
      const facts = find(path, hint);
      asked.set(path, facts);
      return facts;
    },
  };
}
