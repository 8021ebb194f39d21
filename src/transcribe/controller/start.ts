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
  /** The dictionary's words, joined. */
  prompt?: string;
  title?: string;
  language?: string;
  /** "whisper" keeps everything on this machine. */
  provider?: 'whisper';
  /** It had to wait for others, so it waits for the lock too instead of stopping whoever holds it. */
  polite?: boolean;
  /** Stops the run that this call started; from a run that it only joined the caller just leaves. */
  signal?: AbortSignal;
  /** Called when the waiting is over. */
  onBegin?: () => void;
  section?: TranscribeSection | null;
}

/** A start whose language is settled. */
export interface DecidedStart extends Omit<StartRequest, 'language'> {
  prompt: string;
  title: string;
  language: TranscribeLanguage;
  /** The user left the language open. */
  spokenAuto: boolean;
}

/** Runs that began while their video still downloaded. */
export interface EarlyWay {
  /** Whether one of them belongs to exactly this video. */
  has(videoPath: string): boolean;
  /** Its answer, or null when the start must run anew. */
  join(language: TranscribeLanguage, signal?: AbortSignal): Promise<TranscribeResult | null>;
  /** Forgets the run that there is, stops it, and waits for its end. */
  makeWay(): Promise<void>;
}

/** Decides when a source is transcribed: at once, after others, or together with one that does the same. */
export function createStart({ lock }: Pick<ControllerContext, 'lock'>, route: Route, early: EarlyWay) {
  /** The latest transcription, while its holder has the lock. */
  let latest: { request: DecidedStart; holder: Holder; done: Promise<TranscribeResult> } | null = null;

  /** The running transcription, if it does what is asked. One that was told to stop is no use to anybody. */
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
      // From here to the taking of the lock nothing may be awaited without looking at everything again.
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
      // First, because nothing may be awaited between the look at the lock and its taking.
      const decided = await route.decideLanguage(request.language, request.provider);
      return startDecided({ ...request, ...decided, prompt, title: cleanTitle(title) });
    },
  };
}
