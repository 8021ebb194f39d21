import { failed } from '#shared/answer.ts';
import { sameSection } from '../transcribe-section.ts';
import type { TranscribeLanguage, TranscribeResult, TranscribeSection } from '../types.ts';
import type { ControllerContext } from './context.ts';
import { type Holder, unlessAborted } from './lock.ts';
import type { Route } from './route.ts';
import { cleanTitle } from './start-rules.ts';

export interface StartRequest {
  /** A video or sound file. */
  videoPath?: string;
  /** The dictionary's words as one text. */
  prompt?: string;
  title?: string;
  language?: string;
  /** With "whisper", everything stays on this machine. */
  provider?: 'whisper';
  /** Set for a start that was queued behind others. It waits for the lock instead of stopping the current holder. */
  polite?: boolean;
  /** Stops the run that this call started. If the call joined an existing run, it only stops waiting for it. */
  signal?: AbortSignal;
  /** Called when the work begins after waiting. */
  onBegin?: () => void;
  section?: TranscribeSection | null;
}

/** A request whose language has been decided. */
export interface DecidedStart extends Omit<StartRequest, 'language'> {
  prompt: string;
  title: string;
  language: TranscribeLanguage;
  /** True when the user chose no language. */
  spokenAuto: boolean;
}

/** Transcriptions that began while their video was still downloading. */
export interface EarlyWay {
  /** Whether such a run belongs to this video. */
  has(videoPath: string): boolean;
  /** Returns the run's result, or null when the video must be transcribed again. */
  join(language: TranscribeLanguage, signal?: AbortSignal): Promise<TranscribeResult | null>;
  /** Stops and forgets the current run, and waits until it has ended. */
  makeWay(): Promise<void>;
}

/** Decides when a source is transcribed: immediately, after other work, or by joining an identical run. */
export function createStart({ lock }: Pick<ControllerContext, 'lock'>, route: Route, early: EarlyWay) {
  /** The latest transcription, as long as it holds the lock. */
  let latest: { request: DecidedStart; holder: Holder; done: Promise<TranscribeResult> } | null = null;

  /** Returns the running transcription if it matches the request. A run that was told to stop can't be joined. */
  const sharedRun = ({ videoPath, language, provider, section }: DecidedStart) => {
    if (!latest || latest.holder !== lock.holder() || latest.holder.signal.aborted) return null;
    const { request } = latest;
    const same =
      request.videoPath === videoPath &&
      request.language === language &&
      request.provider === provider &&
      sameSection(request.section, section);
    return same && !early.has(videoPath ?? '') ? latest.done : null;
  };

  const meetEarlyRun = async (request: DecidedStart): Promise<TranscribeResult | null> => {
    const { videoPath = '', language, provider, section, polite, signal, onBegin } = request;
    if (early.has(videoPath) && provider !== 'whisper' && !section) {
      onBegin?.();
      return early.join(language, signal);
    }
    if (!polite) await early.makeWay();
    return null;
  };

  const run = (request: DecidedStart): Promise<TranscribeResult> => {
    const { videoPath = '', prompt, title, language, provider, spokenAuto, section } = request;
    const claim = { kind: 'transcribe', path: videoPath, outer: request.signal } as const;
    const done = lock.hold(claim, (signal) =>
      route.transcribe({ videoPath, prompt, title, language, provider, spokenAuto, section, signal }),
    );
    latest = { request, holder: lock.holder()!, done };
    request.onBegin?.();
    return done;
  };

  const startDecided = async (request: DecidedStart): Promise<TranscribeResult> => {
    const { polite = false, signal, onBegin } = request;
    let metEarlyRun = false;
    for (;;) {
      if (signal?.aborted) return failed('cancelled');
      const shared = sharedRun(request);
      if (shared) {
        onBegin?.();
        return unlessAborted(shared, signal);
      }
      if (!metEarlyRun) {
        metEarlyRun = true;
        const answer = await meetEarlyRun(request);
        if (answer) return answer;
        continue;
      }
      // From here until the lock is taken, every await must be followed by checking the lock's holder again.
      const holder = lock.holder();
      if (!holder) return run(request);
      if (holder.kind === 'dict' || (holder.kind === 'retime' && !polite)) holder.stop();
      else if (!polite && !holder.signal.aborted) return failed('busy');
      await lock.waitIdle(signal);
    }
  };

  return {
    startDecided,

    async start({ prompt = '', title, ...request }: StartRequest): Promise<TranscribeResult> {
      // This is decided first, because nothing may be awaited between checking the lock and taking it.
      const decided = await route.decideLanguage(request.language, request.provider);
      return startDecided({ ...request, ...decided, prompt, title: cleanTitle(title) });
    },
  };
}
