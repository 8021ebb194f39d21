import { failed } from '#shared/answer.ts';
import type { TranscriptWord } from '#shared/project/project-types.ts';
import { stepFailed } from '../cancelled-error.ts';
import { pause } from '../pause.ts';
import type { RetimeFailure } from '../types.ts';
import { runWhisper, type WhisperResult, type WhisperRun } from '../whisper/whisper-runner.ts';
import type { ControllerContext } from './context.ts';
import type { RetimeCommand, RetimePass } from './retime-pass.ts';

/** Times for restarting a long run that was stopped to let a render go first. */
export interface RestartHold {
  /** The page gets `graceMs` to use the answer and start its render. */
  graceMs: number;
  pollMs: number;
  maxMs: number;
}

export const RESTART_HOLD: RestartHold = { graceMs: 1500, pollMs: 500, maxMs: 180_000 };

interface LongHearingOptions {
  pass: RetimePass;
  whisper: RetimeCommand;
  /** Answers waiting requests. Returns whether there were any. */
  serveWaiting(): Promise<boolean>;
  /** Whether a film is being rendered or is queued. */
  renderActive?: () => boolean;
  restartHold: RestartHold;
}

interface LongSound extends Pick<WhisperRun, 'wavPath' | 'outBase'> {
  seconds: number | undefined;
  onProgress(percent: number): void;
}

/** Returns the words with their measured times. */
export type HearLong = (sound: LongSound) => Promise<TranscriptWord[] | RetimeFailure>;

/**
 * Transcribes a long sound in one run, and still answers urgent requests: before it starts, and in between when they
 * stop it. Whisper keeps nothing of a stopped run, so the run then starts again.
 */
export function createLongHearing(
  context: Pick<ControllerContext, 'wordJob'>,
  { pass, whisper, serveWaiting, renderActive, restartHold }: LongHearingOptions,
): HearLong {
  const { graceMs, pollMs, maxMs } = restartHold;
  const { signal } = whisper;

  /** The page will render the clips whose words were just measured. The long run waits until those renders are done. */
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
