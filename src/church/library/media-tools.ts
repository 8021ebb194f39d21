import { createLineReader } from '#kit/process/line-reader.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { jsonOf } from '#server/http-call.ts';
import type { ChurchDeps } from '../hub/church-deps.ts';
import { progressOf } from './encode-values.ts';
import { readTraits, type Traits } from './traits.ts';

const PROBE_TIMEOUT_MS = 2 * 60_000;
/** Half an hour of film takes hours with the slow preset on a weak computer. */
const ENCODE_TIMEOUT_MS = 12 * 60 * 60_000;
const PROBE = '-v error -print_format json -show_data_hash sha256 -show_streams -show_format'.split(' ');

export type MediaTools = ReturnType<typeof createMediaTools>;

/** ffprobe and ffmpeg for one job. A stop fails a call only when its program has closed, so the caller may tidy up. */
export function createMediaTools(deps: Pick<ChurchDeps, 'runFfmpeg' | 'ffprobePath'>, signal: AbortSignal) {
  const stop = { signal, killSignal: 'SIGTERM' } as const;
  return {
    /** Null for a file that can't be read as a video. */
    async probeFile(path: string): Promise<Traits | null> {
      signal.throwIfAborted();
      const options = { ...stop, timeoutMs: PROBE_TIMEOUT_MS };
      const result = await runProcess(deps.ffprobePath(), [...PROBE, path], options).catch(() => null);
      signal.throwIfAborted();
      return result && readTraits(jsonOf(result.stdout));
    },

    /** `onRatio` hears which share of `seconds` is written. */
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
