import { failed } from '#shared/answer.ts';
import type { TranscribeLanguage, TranscribeResult } from '../types.ts';
import type { ControllerContext } from './context.ts';
import type { Route } from './route.ts';
import type { DecidedStart, EarlyWay } from './start.ts';
import { cleanTitle } from './start-rules.ts';

/** A transcription that ended before its video was downloaded is kept this long. */
export const EARLY_TTL_MS = 20 * 60_000;

interface EarlyRequest {
  audioPath: string;
  prompt?: string;
  title?: string;
  language?: string;
}

interface EarlyRun {
  ticket: string;
  audioPath: string;
  language: TranscribeLanguage;
  hand: AbortController;
  done: Promise<TranscribeResult>;
  settled: boolean;
  /** Path of the video to which the sound belongs, once it is downloaded. */
  videoPath?: string;
  expiry?: NodeJS.Timeout;
}

/** Transcribes the sound of a download while its video is still loading. Only one such run exists at a time. */
export function createEarlyRuns(
  { lock }: Pick<ControllerContext, 'lock'>,
  route: Pick<Route, 'isReady' | 'decideLanguage'>,
  startDecided: (request: DecidedStart) => Promise<TranscribeResult>,
  ttlMs: number,
) {
  let current: EarlyRun | null = null;
  let count = 0;
  /** Kept after `current` is cleared, which happens when a transcription takes the run over. */
  let adopted: EarlyRun | null = null;

  const forget = (): EarlyRun | null => {
    const run = current;
    clearTimeout(run?.expiry);
    current = null;
    return run;
  };
  const expireLater = (run: EarlyRun) => {
    if (run !== current || !run.settled || !run.videoPath || run.expiry) return;
    run.expiry = setTimeout(() => run === current && forget(), ttlMs).unref();
  };

  const way: EarlyWay = {
    has: (videoPath) => videoPath !== '' && current?.videoPath === videoPath,

    async join(language, signal) {
      const run = forget()!;
      if (run.language !== language) {
        run.hand.abort();
        await run.done;
        return null;
      }
      const wasSettled = run.settled;
      const stop = () => run.hand.abort();
      if (signal?.aborted) stop();
      signal?.addEventListener('abort', stop, { once: true });
      const result = await run.done;
      signal?.removeEventListener('abort', stop);
      if (result.ok) return { ...result, early: true };
      return result.reason === 'cancelled' && !wasSettled ? result : null;
    },

    async makeWay() {
      const run = forget();
      run?.hand.abort();
      await run?.done;
    },
  };

  return {
    way,

    /** Returns null when the run can't start now. The video is then transcribed normally once it is there. */
    async startEarly({
      audioPath,
      prompt = '',
      title,
      language: wanted,
    }: EarlyRequest): Promise<{ ticket: string; done: Promise<TranscribeResult> } | null> {
      if (!audioPath) return null;
      if (current?.settled && current.audioPath !== audioPath) forget();
      await lock.yieldDict();
      if (!(await route.isReady()) || lock.holder()) return null;
      const { language, spokenAuto } = await route.decideLanguage(wanted);
      if (lock.holder()) return null;
      forget()?.hand.abort();

      count += 1;
      const hand = new AbortController();
      const started = startDecided({
        videoPath: audioPath,
        prompt,
        title: cleanTitle(title),
        language,
        spokenAuto,
        signal: hand.signal,
      });
      const run: EarlyRun = {
        ticket: `early-${count}`,
        audioPath,
        language,
        hand,
        settled: false,
        done: started
          .catch(() => failed('failed'))
          .finally(() => {
            run.settled = true;
            expireLater(run);
          }),
      };
      current = run;
      return { ticket: run.ticket, done: run.done };
    },

    /** Tells the run which video its sound belongs to. Returns false when the run no longer exists. */
    adoptEarly({ ticket, videoPath }: { ticket: string; videoPath: string }): boolean {
      if (!current || current.ticket !== ticket || !videoPath) return false;
      current.videoPath = videoPath;
      adopted = current;
      expireLater(current);
      return true;
    },

    /** Stops and forgets the run, or only the one with this ticket. Returns whether there was one. */
    dropEarly(ticket?: string): boolean {
      if (!current || (ticket !== undefined && ticket !== current.ticket)) return false;
      forget()?.hand.abort();
      return true;
    },

    hasEarly: way.has,

    /**
     * The page knows a transcription by its video, so the path of the separate sound file is replaced by the video's.
     */
    shownPathOf: (path: string): string => (path === adopted?.audioPath && adopted.videoPath) || path,
  };
}
