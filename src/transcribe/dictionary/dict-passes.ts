import type { Transcript } from '#shared/project/project-types.ts';
import type { TranscribeFailure, TranscribeSection } from '../types.ts';

export interface DictPassRequest {
  videoPath: string;
  /** The dictionary's words as one text. */
  prompt: string;
  language?: string;
  /** The first transcript, into which dictionary words are copied. */
  base: Transcript;
  section: TranscribeSection | null;
  signal: AbortSignal;
  /** Receives percent. */
  onProgress(percent: number): void;
}

export type DictPassAnswer = { ok: true; transcript: Transcript; swaps: number } | TranscribeFailure;
export type RunDictPass = (request: DictPassRequest) => Promise<DictPassAnswer>;

export interface DictGraft {
  projectId: string;
  transcript: Transcript;
  /** Number of places that were changed. */
  swaps: number;
}

export type DictProgress =
  { projectId: string; percent: number; etaMs: number | null } | { projectId: string; done: true };

interface DictPassReport {
  ok: boolean;
  reason: string | null;
  swaps: number;
  ms: number;
}

export interface DictPassHooks {
  onDictGraft: (graft: DictGraft) => void;
  onDictProgress: (progress: DictProgress) => void;
  onDictPass: (report: DictPassReport) => void;
}

interface DictPassesOptions extends DictPassHooks {
  run: RunDictPass;
  now: () => number;
  polished(transcript: Transcript): Transcript;
  /** Replaces the transcript that is still waiting for its page. */
  updateHeld(projectId: string, section: TranscribeSection | null, transcript: Transcript): Promise<void>;
}

interface Mark {
  at: number;
  percent: number;
}

/**
 * Returns the estimated milliseconds left, computed from the progress since the first report. Returns null when there
 * is too little to go by.
 */
export function dictEta(first: Mark | null, now: number, percent: number): number | null {
  if (!first || percent <= first.percent || percent > 100) return null;
  return Math.max(0, Math.round(((now - first.at) * (100 - percent)) / (percent - first.percent)));
}

/**
 * Transcribes a sound a second time in the background, with the dictionary. Each project has at most one such pass, and
 * no other work waits for it.
 */
export function createDictPasses(options: DictPassesOptions) {
  const { run, now, polished, updateHeld, onDictGraft, onDictPass, onDictProgress } = options;
  const running = new Map<string, AbortController>();

  const stop = (projectId: string): boolean => {
    const hand = running.get(projectId);
    hand?.abort();
    running.delete(projectId);
    return hand !== undefined;
  };

  /** Returns whether the page received a better transcript. */
  const pass = async (
    projectId: string,
    request: Omit<DictPassRequest, 'signal' | 'onProgress'>,
    signal: AbortSignal,
  ): Promise<boolean> => {
    const startedAt = now();
    let first: Mark | null = null;
    const answer = await run({
      ...request,
      signal,
      onProgress(percent) {
        if (signal.aborted || !Number.isFinite(percent)) return;
        first ??= { at: now(), percent };
        onDictProgress({ projectId, percent, etaMs: dictEta(first, now(), percent) });
      },
    });
    const done = answer.ok && !signal.aborted;
    const swaps = done ? answer.swaps : 0;
    const reason = done ? null : (!answer.ok && answer.reason) || 'failed';
    onDictPass({ ok: done, reason, swaps, ms: now() - startedAt });
    if (!done || swaps === 0) return false;
    const transcript = polished(answer.transcript);
    await updateHeld(projectId, request.section, transcript).catch(() => {});
    if (signal.aborted) return false;
    onDictGraft({ projectId, transcript, swaps });
    return true;
  };

  return {
    stop,

    stopAll(): void {
      for (const projectId of [...running.keys()]) stop(projectId);
    },

    launch(
      projectId: string,
      { videoPath, prompt, language, section }: Omit<DictPassRequest, 'base' | 'signal' | 'onProgress'>,
      base: Transcript,
    ): void {
      stop(projectId);
      const hand = new AbortController();
      running.set(projectId, hand);
      const request = { videoPath, prompt, language, section, base };
      void pass(projectId, request, hand.signal)
        .catch(() => false)
        .then((grafted) => {
          if (!grafted && !hand.signal.aborted) onDictProgress({ projectId, done: true });
          if (running.get(projectId) === hand) running.delete(projectId);
        });
    },
  };
}
