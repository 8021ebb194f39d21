/**
 * Exports clips one after another. A failed clip doesn't affect the others, and a stop takes effect only between two
 * clips.
 */
import { failureDetail } from '#shared/failure-detail.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { BatchFailure, BatchItemEnd, BatchResult } from './requests.ts';

export type BatchStop = ReturnType<typeof createBatchStop>;

/** Keeps track of the running batch. There is only one at a time. */
export function createBatchStop() {
  let current: { stopped: boolean } | null = null;
  return {
    begin() {
      current = { stopped: false };
      return current;
    },
    end(run: object): void {
      if (current === run) current = null;
    },
    stop(): boolean {
      if (current) current.stopped = true;
      return current !== null;
    },
    running: () => current !== null,
  };
}

export function fileNumber(numbers: unknown, index: number): number {
  const given = Array.isArray(numbers) ? numbers[index] : null;
  return Number.isSafeInteger(given) && given > 0 ? given : index + 1;
}

interface BatchWork {
  items: readonly RenderPayload[];
  render(item: RenderPayload, index: number): Promise<BatchResult>;
  shouldStop(): boolean;
  onItem(end: BatchItemEnd): void;
  onError(error: unknown, index: number): void;
}

/** Calls a listener. Its errors don't stop the batch. */
function tell(listener: () => void): void {
  try {
    listener();
  } catch {
    // The page that should be told is closed.
  }
}

export async function runBatchItems({ items, render, shouldStop, onItem, onError }: BatchWork) {
  const results: BatchResult[] = [];
  const failed: BatchFailure[] = [];
  let stopped = false;
  for (const [index, item] of items.entries()) {
    const { id: candidateId, title } = item.candidate ?? {};
    const fail = (why: Pick<BatchFailure, 'reason' | 'detail'>) => {
      failed.push({ index, candidateId, title, ...why });
      tell(() => onItem({ index, candidateId, ok: false, ...why }));
    };
    stopped ||= shouldStop();
    if (stopped) {
      fail({ reason: 'stopped' });
      continue;
    }
    try {
      const result = await render(item, index);
      results.push(result);
      tell(() =>
        onItem({ index, candidateId, ok: true, outputPath: result.outputPath, outputUrl: result.outputUrl }),
      );
    } catch (error) {
      tell(() => onError(error, index));
      fail({ reason: 'failed', detail: failureDetail(error) });
    }
  }
  return { results, failed, stopped };
}
