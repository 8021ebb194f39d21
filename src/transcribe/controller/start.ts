import { failed } from '../../shared/answer.ts';
import { sameSection } from '../transcribe-section.ts';
import type { ServerTranscriber, TranscribeLanguage, TranscribeResult, TranscribeSection } from '../types.ts';
import type { ControllerContext } from './context.ts';
import type { RunLocalJob } from './local-job.ts';
import { type Holder, unlessAborted } from './lock.ts';
import type { ServerJobRequest } from './server-job.ts';
import { cleanTitle, cloudStartLanguage, normalizeLanguage } from './start-rules.ts';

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

export interface RouteRequest extends Omit<ServerJobRequest, 'videoPath'> {
  videoPath?: string;
  language: TranscribeLanguage;
  provider?: 'whisper';
}

/** What other ways of transcribing bring in. Absent means that there are none. */
export interface StartWays {
  /** Runs that began while their video still downloaded. */
  early?: {
    /** Whether one of them belongs to exactly this video. */
    has(videoPath: string): boolean;
    /** Its answer, or null when the start must run anew. */
    join(
      videoPath: string,
      language: TranscribeLanguage,
      signal?: AbortSignal,
    ): Promise<TranscribeResult | null>;
    /** Forgets the run that there is, stops it, and waits for its end. */
    makeWay(): Promise<void>;
  };
  /** Transcribes a part of the source. `route` hears a file as a start would. */
  runSection?(
    request: RouteRequest & { section: TranscribeSection },
    route: (request: RouteRequest) => Promise<TranscribeResult>,
  ): Promise<TranscribeResult>;
  server?: {
    client: ServerTranscriber;
    run(request: ServerJobRequest): Promise<TranscribeResult>;
  };
}

/** Decides how a source is transcribed, and when. */
export function createStart(
  context: Pick<ControllerContext, 'lock' | 'model' | 'defaultLanguage'>,
  runLocalJob: RunLocalJob,
  { early, runSection, server }: StartWays,
) {
  const { lock, model } = context;
  /** The latest transcription, while its holder has the lock. */
  let latest: { request: DecidedStart; holder: Holder; done: Promise<TranscribeResult> } | null = null;

  const route = async (request: RouteRequest): Promise<TranscribeResult> => {
    const { videoPath, language, provider, signal } = request;
    await model.refresh();
    if (signal.aborted) return failed('cancelled');
    const onServer =
      server && provider !== 'whisper' && language === 'ko' && (await server.client.capabilities());
    if (signal.aborted) return failed('cancelled');
    if (!onServer && !model.ready()) return failed('model-not-ready');
    if (!videoPath) return failed('no-source');
    return onServer ? server.run({ ...request, videoPath }) : runLocalJob({ ...request, videoPath });
  };

  /** The running transcription, if it does what is asked. One that was told to stop is no use to anybody. */
  const sharedRun = ({ videoPath, language, provider, section }: DecidedStart) => {
    if (!latest || latest.holder !== lock.holder() || latest.holder.signal.aborted) return null;
    const { request } = latest;
    const same =
      request.videoPath === videoPath &&
      request.language === language &&
      request.provider === provider &&
      sameSection(request.section, section);
    return same && !early?.has(videoPath ?? '') ? latest.done : null;
  };

  const meetEarlyRun = async (request: DecidedStart): Promise<TranscribeResult | null> => {
    const { videoPath = '', language, provider, section, polite, signal, onBegin } = request;
    if (early?.has(videoPath) && provider !== 'whisper' && !section) {
      onBegin?.();
      return early.join(videoPath, language, signal);
    }
    if (!polite) await early?.makeWay();
    return null;
  };

  const run = (request: DecidedStart): Promise<TranscribeResult> => {
    const { videoPath, prompt, title, language, provider, spokenAuto, section } = request;
    const claim = { kind: 'transcribe', path: videoPath, outer: request.signal } as const;
    const done = lock.hold<TranscribeResult>(claim, async (signal) => {
      const shownPath = videoPath ?? '';
      const routed = { videoPath, prompt, title, language, provider, spokenAuto, signal, shownPath };
      if (!section) return route(routed);
      return runSection ? runSection({ ...routed, section }, route) : failed('unavailable');
    });
    latest = { request, holder: lock.holder()!, done };
    request.onBegin?.();
    return done;
  };

  const startDecided = async (request: DecidedStart): Promise<TranscribeResult> => {
    const { polite = false, signal, onBegin } = request;
    let metEarlyRun = !early;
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
    route,

    async start(request: StartRequest): Promise<TranscribeResult> {
      const { prompt = '', title, provider } = request;
      const asked = normalizeLanguage(request.language) ?? context.defaultLanguage;
      // Asked first, because nothing may be awaited between the look at the lock and its taking.
      const open = asked === 'auto' && provider !== 'whisper' && server;
      const available = open ? (await server.client.capabilities()) !== null : false;
      const language = cloudStartLanguage(asked, provider, available);
      const spokenAuto = asked === 'auto' && language !== 'auto';
      return startDecided({ ...request, prompt, title: cleanTitle(title), language, spokenAuto });
    },
  };
}
