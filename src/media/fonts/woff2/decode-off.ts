import { Worker } from 'node:worker_threads';
import type { DecodedFont } from '../../user-fonts.ts';

const DECODE_TIMEOUT_MS = 15_000;
const WORKER_HEAP_MB = 256;

/** Decodes a font in a separate thread, so that no font can block the core. Returns null for every failure. */
export async function decodeWoff2Off(
  bytes: Uint8Array,
  { workerPath, timeoutMs = DECODE_TIMEOUT_MS }: { workerPath: string; timeoutMs?: number },
): Promise<DecodedFont | null> {
  let worker: Worker | undefined;
  let timer: NodeJS.Timeout | undefined;
  try {
    return await new Promise((resolve, reject) => {
      const resourceLimits = { maxOldGenerationSizeMb: WORKER_HEAP_MB };
      worker = new Worker(workerPath, { workerData: bytes, resourceLimits });
      worker.on('message', resolve).on('error', reject).on('exit', reject);
      timer = setTimeout(reject, timeoutMs);
    });
  } catch {
    return null;
  } finally {
    clearTimeout(timer);
    worker?.terminate().catch(() => {});
  }
}
