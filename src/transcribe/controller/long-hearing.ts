import { failed } from '#shared/answer.ts';
import type { TranscriptWord } from '#shared/project/project-types.ts';
import { stepFailed } from '../cancelled-error.ts';
import { pause } from '../pause.ts';
import type { RetimeFailure } from '../types.ts';
import { runWhisper, type WhisperResult, type WhisperRun } from '../whisper/whisper-runner.ts';
import type { ControllerContext } from './context.ts';
import type { RetimeCommand, RetimePass } from './retime-pass.ts';

/** How a long run that was stopped for a render's sake waits for that render before it begins again. */
export interface RestartHold {
  /** What the page needs to use its answer and start the render. */
  graceMs: number;
  pollMs: number;
  maxMs: number;
}

export const RESTART_HOLD: RestartHold = { graceMs: 1500, pollMs: 500, maxMs: 180_000 };

interface LongHearingOptions {
  pass: RetimePass;
  whisper: RetimeCommand;
  /** Serves those who wait; answers whether there was anybody. */
  serveWaiting(): Promise<boolean>;
  /** Whether a film is being made or waits for it. */
  renderActive?: () => boolean;
  restartHold: RestartHold;
}

interface LongSound extends Pick<WhisperRun, 'wavPath' | 'outBase'> {
  seconds: number | undefined;
  onProgress(percent: number): void;
}

/** The words with the times that were measured for them. */
export type HearLong = (sound: LongSound) => Promise<TranscriptWord[] | RetimeFailure>;

/**
 * Hears many minutes at once and still serves those who can't wait that long: before it begins, and in between when
 * they stop it. Whisper keeps nothing of a stopped run, so it then begins again.
 */
export function createLongHearing(
  context: Pick<ControllerContext, 'wordJob'>,
  { pass, whisper, serveWaiting, renderActive, restartHold }: LongHearingOptions,
): HearLong {
  const { graceMs, pollMs, maxMs } = restartHold;
  const { signal } = whisper;

  /** The clips that were just served are about to be rendered, which shall have the machine to itself. */
  const holdForRenders = async (isActive: () => boolean) => {
    const until = Date.now() + maxMs;
    const left = () => until - Date.now();
    do {
      await pause(Math.min(graceMs, left()), signal);
      while (!signal.aborted && pass.waiting.length === 0 && isActive() && left() > 0) {
        await pause(Math.min(pollMs, left()), signal);
      }
    } while ((await serveWaiting()) && left() > 0);
  };

  const runToItsEnd = async ({ wavPath, outBase, onProgress }: LongSound): Promise<WhisperResult> => {
    for (let restarted = false; ; restarted = true) {
      if (await serveWaiting()) restarted = true;
      if (restarted && renderActive) await holdForRenders(renderActive);
      if (signal.aborted) return { ok: false, reason: 'cancelled', stderrTail: '' };

      const longRun = { hand: new AbortController(), progress: 0, startedAt: Date.now() };
      pass.longRun = longRun;
      if (restarted) onProgress(0);
      const result = await runWhisper({
        ...whisper,
        wavPath,
        outBase,
        signal: AbortSignal.any([signal, longRun.hand.signal]),
        onProgress(percent) {
          longRun.progress = percent;
          onProgress(percent);
        },
      });
      pass.longRun = null;
      const hasYielded = !result.ok && longRun.hand.signal.aborted && !signal.aborted;
      if (!hasYielded) return result;
    }
  };

  return async (sound) => {
    const heard = await runToItsEnd(sound);
    if (!heard.ok) return failed(heard.reason === 'cancelled' ? 'cancelled' : 'transcribe-failed');
    try {
      const { seconds } = sound;
      const { transcript, measured } = await context.wordJob(
        'readHearing',
        { path: heard.jsonPath },
        { seconds, signal },
      );
      return measured ? transcript.words : failed('no-dtw');
    } catch (error) {
      return stepFailed('parse-failed', error, signal);
    }
  };
}
