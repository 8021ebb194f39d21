import { createLineReader } from '#kit/process/line-reader.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { jsonOf } from '#server/http-call.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';
import { progressOf } from './encode-values.ts';
import { readTraits, type Traits } from './traits.ts';

const PROBE_TIMEOUT_MS = 2 * 60_000;
/** With the slow preset, encoding half an hour of film takes hours on a weak computer. */
const ENCODE_TIMEOUT_MS = 12 * 60 * 60_000;
const PROBE = '-v error -print_format json -show_data_hash sha256 -show_streams -show_format'.split(' ');

export type MediaTools = ReturnType<typeof createMediaTools>;

/**
 * Runs ffprobe and ffmpeg for one job. A stopped call rejects only after its program has ended, so that the caller can
 * remove the files.
 */
export function createMediaTools(deps: Pick<ChurchDeps, 'runFfmpeg' | 'ffprobePath'>, signal: AbortSignal) {
  const stop = { signal, killSignal: 'SIGTERM' } as const;
  return {
    /** Returns null for a file that can't be read as a video. */
    async probeFile(path: string): Promise<Traits | null> {
      signal.throwIfAborted();
      const options = { ...stop, timeoutMs: PROBE_TIMEOUT_MS };
      const result = await runProcess(deps.ffprobePath(), [...PROBE, path], options).catch(() => null);
      signal.throwIfAborted();
      return result && readTraits(jsonOf(result.stdout));
    },

    /** `onRatio` receives the finished share of `seconds`. */
    async encode(args: readonly string[], seconds = 0, onRatio?: (ratio: number) => void): Promise<void> {
      signal.throwIfAborted();
      const { read } = createLineReader((line) => {
        const ratio = progressOf(line, seconds);
        if (ratio !== null) onRatio?.(ratio);
      });
      await deps.runFfmpeg(args, { ...stop, timeoutMs: ENCODE_TIMEOUT_MS, onStdout: read });
      signal.throwIfAborted();
    },
  };
}
