// State of a batch export: which clips were requested, which wait for the next run, and the results.
import type { ClipState } from '#shared/project/clip-digest.ts';
import { MAKE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { JOB_LINES } from '#ui/features/jobs/ko-jobs.ts';
import { warned } from '#ui/features/stage/ko-stage.ts';
import { BATCH } from './ko-batch.ts';

/** A film, with the state that its clip had. */
export interface MadeClip extends ClipState {
  clipId: string;
  outputPath: string;
  outputUrl: string;
  aiLabel?: 'added' | 'failed';
  /** Codes for what the exported video lacks. */
  warnings?: readonly string[];
}

/** What a finished film lacks, such as its AI label; empty when it lacks nothing. */
export const lacksOf = ({ aiLabel, warnings }: MadeClip): string =>
  [aiLabel === 'failed' && MAKE_TEXTS.notLabelled, warned(warnings)].filter(Boolean).join(' ');

export interface FailedClip {
  clipId: string;
  detail: string;
}

export interface RunResult {
  done: readonly MadeClip[];
  failed: readonly FailedClip[];
  folder?: string | null;
}

export interface BatchState extends Required<RunResult> {
  projectId: string;
  /** Identifies the current run. Results with another key are ignored. */
  key: number;
  phase: 'waiting' | 'preparing' | 'translating' | 'running' | 'stopping' | 'done';
  asked: readonly string[];
  /** Clips requested during a run. They are exported in the next one. */
  queued: readonly string[];
  /** Maps a clip's id to the language into which its captions are translated first. */
  translate: Readonly<Record<string, string>>;
}

const joined = (...lists: (readonly string[])[]) => [...new Set(lists.flat())];
const without = <Entry extends { clipId: string }>(entries: readonly Entry[], clipIds: readonly string[]) =>
  entries.filter(({ clipId }) => !clipIds.includes(clipId));

export const stoppedClip = (clipId: string): FailedClip => ({ clipId, detail: BATCH.stopped });
export const isStopped = ({ detail }: FailedClip) => detail === BATCH.stopped;

/** Adds clips to the batch. `language` null removes their translation; undefined keeps it. */
export function askBatch(
  before: BatchState | null,
  projectId: string,
  clipIds: readonly string[],
  key: number,
  language?: string | null,
): BatchState {
  const state = before?.projectId === projectId ? before : null;
  const translate = { ...state?.translate };
  for (const clipId of clipIds) {
    if (language) translate[clipId] = language;
    else if (language === null) delete translate[clipId];
  }
  if (!state || state.phase === 'done') {
    const { done = [], failed = [], folder = null } = state ?? {};
    return {
      projectId,
      key,
      phase: 'waiting',
      asked: joined(clipIds),
      queued: [],
      translate,
      done,
      failed,
      folder,
    };
  }
  return state.phase === 'waiting'
    ? { ...state, translate, asked: joined(state.asked, clipIds) }
    : { ...state, translate, queued: joined(state.queued, clipIds) };
}

function withResult(state: BatchState, clipIds: readonly string[], result: RunResult): BatchState {
  const settled = [...clipIds, ...[...result.done, ...result.failed].map(({ clipId }) => clipId)];
  return {
    ...state,
    done: [...without(state.done, settled), ...result.done],
    failed: [...without(state.failed, settled), ...result.failed],
    folder: result.folder ?? state.folder,
  };
}

export function settleBatch(
  state: BatchState | null,
  key: number,
  clipIds: readonly string[],
  result: RunResult,
  nextKey: number,
): BatchState | null {
  if (state?.key !== key) return state;
  const settled = withResult(state, clipIds, result);
  return state.queued.length > 0
    ? { ...settled, key: nextKey, phase: 'waiting', asked: state.queued, queued: [] }
    : { ...settled, phase: 'done' };
}

export function stopBatch(state: BatchState | null): BatchState | null {
  if (!state || state.phase === 'done' || state.phase === 'stopping') return state;
  const hasBegun = state.phase !== 'waiting';
  const dropped = hasBegun ? state.queued : joined(state.asked, state.queued);
  const stopped = withResult(state, [], { done: [], failed: dropped.map(stoppedClip) });
  return { ...stopped, phase: hasBegun ? 'stopping' : 'done', queued: [] };
}

/** `at` counts from 1. */
export function batchLine(state: BatchState, progress: { at?: number; total?: number } | null): string {
  const { phase, asked, done, failed } = state;
  const { at = 1, total = asked.length } = progress ?? {};
  if (phase === 'waiting' || phase === 'preparing') return BATCH.waiting(asked.length);
  if (phase === 'translating') return BATCH.translating(at, total);
  if (phase === 'running') return JOB_LINES.renderOf(Math.min(at, total), total);
  if (phase === 'stopping') return BATCH.stopping;
  if (done.length === 0) return BATCH.nothing;
  if (failed.some(isStopped)) return BATCH.stoppedAfter(done.length);
  return failed.length > 0 ? BATCH.partial(done.length, failed.length) : BATCH.done(done.length);
}
