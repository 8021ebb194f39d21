/** Stores the jobs that the server hasn't finished, so that a later run can get their results. */

import { notSaved } from '#kit/not-saved.ts';
import { type AiKind, aiKindOf, isOptionOf } from '#shared/ai-kinds.ts';
import { asRecord } from '#shared/record.ts';
import { isJobId } from '../create/field-rules.ts';
import { createJsonFile } from './json-file.ts';

const PENDING_MAX = 20;
/**
 * How long a job is asked for, in milliseconds. The server keeps results for a day, but only its answer tells a user who
 * comes back later what has become of the job.
 */
const PENDING_TTL_MS = 30 * 24 * 60 * 60_000;
/** The version from which on a row's `share` can be trusted. */
const PENDING_ROW_V = 2;

export interface AiPendingJob {
  jobId: string;
  kind: AiKind;
  option: string;
  at: number;
  /** The result is made from a reference picture. */
  ref?: boolean;
  /** Whether the user allowed sharing when ordering the result. */
  share?: boolean;
  /** The user who ordered it. Only they can fetch it. */
  account?: string;
}
type Stored = AiPendingJob & { v?: number };

export type AiPendingStore = ReturnType<typeof createAiPendingStore>;

export function createAiPendingStore(
  filePath: string,
  account: () => string | null = () => null,
  now = Date.now,
) {
  const { inTurn, write, idle } = createJsonFile(filePath, ({ items }) => Array.isArray(items));

  function isRow(value: unknown): value is Stored {
    const { jobId, option, at, ...told } = asRecord(value) ?? {};
    const kind = aiKindOf(told.kind);
    const isFresh = typeof at === 'number' && now() - at < PENDING_TTL_MS;
    return isJobId(jobId) && kind !== undefined && isOptionOf(kind, option) && isFresh;
  }
  const storedOf = (root: Record<string, unknown> | null) => (root?.items ?? []) as unknown[];
  const without = (root: Record<string, unknown>, jobId: string) =>
    storedOf(root).filter((row) => isRow(row) && row.jobId !== jobId);

  return {
    list: () =>
      inTurn(async (root): Promise<AiPendingJob[]> => {
        const items = storedOf(root).filter(isRow);
        if (items.length < storedOf(root).length) await write({ items }).catch(notSaved('running AI jobs'));
        const mine = items.filter((row) => (row.account ?? null) === account());
        return mine.map(({ jobId, kind, option, at, ref, share, v }) => ({
          jobId,
          kind,
          option,
          at,
          ref: ref === true || undefined,
          share: typeof share === 'boolean' ? share && v === PENDING_ROW_V : undefined,
        }));
      }),

    add: ({ jobId, kind, option, ref, share, account: owner }: Omit<AiPendingJob, 'at'>) =>
      inTurn((root) => {
        const v = share === undefined ? undefined : PENDING_ROW_V;
        const user = owner ?? account() ?? undefined;
        const row = { jobId, kind, option, at: now(), ref: ref || undefined, share, account: user, v };
        return (
          root !== null && isRow(row) && write({ items: [...without(root, jobId), row].slice(-PENDING_MAX) })
        );
      }),

    remove: (jobId: string) => inTurn((root) => root !== null && write({ items: without(root, jobId) })),
    idle,
  };
}
