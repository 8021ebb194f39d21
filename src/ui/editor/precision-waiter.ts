// Lets an export wait for word times that are about to be exact, instead of rendering the guess.
import type { CommandOf } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Project, Transcript, WordRange } from '#shared/project/project-types.ts';
import { type AlignedSentence, readAlignedWords } from '#shared/project/retime-plan.ts';
import { asRecord } from '#shared/record.ts';

const WAIT_MS = 20_000;
/** A run that has been silent for so long has stopped. */
const STALE_MS = 15_000;

/** What a run of the aligner was started for. */
interface PrecisionRun {
  sentences: readonly AlignedSentence[];
  wordCount: number;
  /** The words' times are a server's guess, so that also a failed try is noted. */
  estimated: boolean;
  /** The run in the background, after the one that clips wait for. */
  rest?: boolean;
}

/** The edit that a run ends with; null when it changes nothing. */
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

/** Watches one run at a time, and lets one export at a time wait for it. `onDrop` hears of runs that are given up. */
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
  /** Whether the run will be done while somebody waits. */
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

    /** Takes the run's result. Answers the edit to send; whoever waits gets the transcript that it makes. */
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
     * Null when there is nothing to wait for; else a promise of the better transcript, or of null when none came in
     * time. `onBusy` hears when the wait begins and ends.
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
