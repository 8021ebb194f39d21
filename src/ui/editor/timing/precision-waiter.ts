// Makes an export wait for exact word times that are about to arrive.

import { type AlignedSentence, readAlignedWords } from '#shared/project/captions/retime-plan.ts';
import type { CommandOf } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Project, Transcript, WordRange } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';

const WAIT_MS = 20_000;
/** A run that hasn't reported for this long counts as stopped. */
const STALE_MS = 15_000;

interface PrecisionRun {
  sentences: readonly AlignedSentence[];
  wordCount: number;
  /** The word times are a server's estimate, so that a failed attempt is recorded as well. */
  estimated: boolean;
  /** The background run for the remaining words, after the one that clips wait for. */
  rest?: boolean;
}

/** The edit that applies a run's result; null when it changes nothing. */
export function precisionCommand(
  run: PrecisionRun,
  result: unknown,
): CommandOf<'precision-transcript'> | null {
  const { ok, words, covered } = asRecord(result) ?? {};
  if (ok !== true && !run.estimated) return null;
  const asked = run.sentences.map(({ wordStart, wordEnd }) => ({ from: wordStart, to: wordEnd }));
  return {
    type: 'precision-transcript',
    words: ok === true ? readAlignedWords(words) : [],
    ranges: run.estimated ? asked : Array.isArray(covered) ? (covered as WordRange[]) : [],
    wordCount: run.wordCount,
    ...(run.rest && { rest: true }),
  };
}

interface PrecisionProgress {
  projectId: string;
  done?: boolean;
  percent?: number;
  etaMs?: number | null;
}

/** Follows one run at a time, and lets one export wait for it. `onDrop` is called for runs that are given up. */
export function createPrecisionWaiter(
  onDrop: (projectId: string) => void,
  { waitMs = WAIT_MS, now = Date.now }: { waitMs?: number; now?: () => number } = {},
) {
  let watched: { projectId: string; run: PrecisionRun } | null = null;
  let endWait: ((transcript: Transcript | null) => void) | null = null;
  const reports = new Map<string, { percent?: number; etaMs: number | null; at: number }>();

  const stopWatching = (transcript: Transcript | null = null) => {
    watched = null;
    endWait?.(transcript);
  };
  const drop = () => {
    const projectId = watched?.projectId;
    stopWatching();
    if (projectId === undefined) return;
    reports.delete(projectId);
    onDrop(projectId);
  };
  /** Whether the run will probably end while an export waits. */
  const isNearlyDone = (projectId: string) => {
    const report = reports.get(projectId);
    return report !== undefined && now() - report.at <= STALE_MS && (report.etaMs ?? 0) <= waitMs;
  };

  return {
    watch(projectId: string, run: PrecisionRun): void {
      stopWatching();
      reports.delete(projectId);
      watched = { projectId, run };
    },

    drop,

    /** Applies the run's result. Returns the edit to dispatch; waiting exports receive the resulting transcript. */
    take(project: Project, result: unknown): CommandOf<'precision-transcript'> | null {
      if (watched?.projectId !== project.id) return null;
      const command = precisionCommand(watched.run, result);
      reports.delete(project.id);
      const next = command && applyCommand(project, command);
      stopWatching(next && next !== project ? (next.transcript ?? null) : null);
      return command;
    },

    watching: (): string | null => watched?.projectId ?? null,

    progress({ projectId, done, percent, etaMs }: PrecisionProgress): void {
      if (done) {
        reports.delete(projectId);
        if (watched?.projectId === projectId) stopWatching();
        return;
      }
      const isNumber = (value: unknown): value is number => typeof value === 'number';
      reports.set(projectId, {
        ...(isNumber(percent) && { percent }),
        etaMs: isNumber(etaMs) ? etaMs : null,
        at: now(),
      });
    },

    /**
     * Returns null when there is nothing to wait for. Otherwise it resolves with the better transcript, or with null
     * when none arrived in time. `onBusy` is called when the wait begins and ends.
     */
    ask(projectId: string, onBusy?: (busy: boolean) => void): Promise<Transcript | null> | null {
      if (!watched) return null;
      if (!onBusy || endWait || watched.projectId !== projectId || !isNearlyDone(projectId)) {
        drop();
        return null;
      }
      onBusy(true);
      return new Promise((resolve) => {
        const timer = setTimeout(drop, waitMs);
        endWait = (transcript) => {
          endWait = null;
          clearTimeout(timer);
          onBusy(false);
          resolve(transcript);
        };
      });
    },
  };
}
