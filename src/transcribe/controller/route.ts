/*
 * Picks the server or the local model for a transcription and returns times that fit the complete
 * source. A request without a section goes straight to `hearWhole`, which asks `chooseWay` and
 * runs the job. A section is first cut into a sound file of its own, which then takes the same
 * path, and `transcribe` shifts the resulting times back. `decideLanguage` should come before
 * `transcribe`, because `chooseWay` considers the server only for a language that is already "ko".
 */
import { isSourceFileOrGone } from '#media/source-path.ts';
import { failed } from '#shared/answer.ts';
import { stepFailed } from '../cancelled-error.ts';
import { extractSectionAudio, shiftTranscript } from '../transcribe-section.ts';
import type {
  ServerTranscriber,
  TranscribeFailure,
  TranscribeLanguage,
  TranscribeResult,
  TranscribeSection,
} from '../types.ts';
import type { ControllerContext } from './context.ts';
import type { RunLocalJob } from './local-job.ts';
import type { ServerJobRequest } from './server-job.ts';
import { cloudStartLanguage, normalizeLanguage } from './start-rules.ts';

/**
 * Longest error detail, in characters, that is passed on when cutting a section fails.
 */
const MAX_DETAIL = 200;

/** A transcription that holds the lock. */
interface RouteRequest extends Omit<ServerJobRequest, 'shownPath'> {
  language: TranscribeLanguage;
  provider?: 'whisper';
  section?: TranscribeSection | null;
}

interface ServerWay {
  client: ServerTranscriber;
  run(request: ServerJobRequest): Promise<TranscribeResult>;
}

export type Route = ReturnType<typeof createRoute>;

/** Decides whether speech is transcribed on our server or on this machine. */
export function createRoute(
  context: Pick<ControllerContext, 'model' | 'defaultLanguage' | 'ffmpegPath' | 'setJob' | 'inWorkFolder'>,
  runLocalJob: RunLocalJob,
  server?: ServerWay,
) {
  const { model, defaultLanguage, ffmpegPath, setJob } = context;
  // False when no server was given or when it reports no capabilities.
  const isServerThere = async () => ((await server?.client.capabilities()) ?? null) !== null;

  const chooseWay = async (request: RouteRequest): Promise<'server' | 'here' | TranscribeFailure> => {
    const { videoPath, language, provider, signal } = request;
    await model.refresh();
    if (signal.aborted) return failed('cancelled');
    // The server is asked last, so requests that name "whisper" or another language don't wait for
    // it.
    const isForServer = provider !== 'whisper' && language === 'ko' && (await isServerThere());
    if (signal.aborted) return failed('cancelled');
    // The local model is required only if the work stays here. A request for the server passes
    // without it.
    if (!isForServer && !model.ready()) {
      // "auto" counts too, because `decideLanguage` leaves it unchanged when the server isn't
      // available. The code then tells the caller that the network is the cause, and not just the
      // absent model.
      const isCutOff =
        provider !== 'whisper' && ['ko', 'auto'].includes(language) && server?.client.isCutOff?.();
      return { ...failed('model-not-ready'), ...(isCutOff && { code: 'network' }) };
    }
    if (!(await isSourceFileOrGone(videoPath))) return failed('no-source');
    return isForServer ? 'server' : 'here';
  };

  const hearWhole = async (request: RouteRequest & { shownPath: string }): Promise<TranscribeResult> => {
    const way = await chooseWay(request);
    if (typeof way !== 'string') return way;
    if (way === 'here') return runLocalJob(request);
    // `server` is defined here, because `chooseWay` answers "server" only after `isServerThere`
    // found one.
    const answer = await server!.run(request);
    // The server refuses very long sources before it hears any of them. This machine can transcribe them.
    if (answer.ok || answer.reason !== 'invalid-duration') return answer;
    // The model is checked here because `chooseWay` doesn't require it for the server.
    return model.ready() ? runLocalJob(request) : failed('model-not-ready');
  };

  /** Cuts out the sound of a section and transcribes it like a complete source. */
  const hearSection = async (
    request: RouteRequest,
    section: TranscribeSection,
  ): Promise<TranscribeResult> => {
    const { videoPath, signal } = request;
    // This is decided before the sound is cut, so that a refusal comes at once.
    const way = await chooseWay(request);
    if (typeof way !== 'string') return way;
    return context.inWorkFolder(async (tempDir) => {
      if (signal.aborted) return failed('cancelled');
      const provider = way === 'server' && ({ provider: 'gemini' } as const);
      setJob({ phase: 'audio', progress: 0, videoPath, startedAt: Date.now(), ...provider });
      try {
        // A failed cut becomes an answer instead of an exception, so `cut` is either a path or a
        // failure, and the type check below separates them.
        const cut = await extractSectionAudio(ffmpegPath, videoPath, section, tempDir, signal).catch(
          (error: unknown) => {
            const failure = stepFailed('audio-failed', error, signal);
            return { ...failure, detail: failure.detail?.slice(0, MAX_DETAIL) };
          },
        );
        if (typeof cut !== 'string') return cut;
        // `hearWhole` chooses the way again for the cut file, so the result can differ from the
        // first choice if the server or the model has changed since. `shownPath` keeps the user's
        // own file on display instead of the temporary one.
        return await hearWhole({ ...request, videoPath: cut, shownPath: videoPath });
      } finally {
        setJob(null);
      }
    });
  };

  return {
    /** Whether a transcription is possible now. */
    async isReady(): Promise<boolean> {
      await model.refresh();
      return model.ready() || isServerThere();
    },

    async decideLanguage(
      wanted: unknown,
      provider?: 'whisper',
    ): Promise<{ language: TranscribeLanguage; spokenAuto: boolean }> {
      const asked = normalizeLanguage(wanted) ?? defaultLanguage;
      const isOpen = asked === 'auto' && provider !== 'whisper';
      // With an available server, "auto" becomes "ko" and `spokenAuto` is true. With the provider
      // "whisper", "auto" stays and `spokenAuto` is false. The server is only asked when the
      // answer can matter.
      const language = cloudStartLanguage(asked, provider, isOpen && (await isServerThere()));
      return { language, spokenAuto: asked !== language };
    },

    async transcribe({ section, ...request }: RouteRequest): Promise<TranscribeResult> {
      if (!section) return hearWhole({ ...request, shownPath: request.videoPath });
      const answer = await hearSection(request, section);
      if (!answer.ok) return answer;
      const { transcript, dictBase } = answer;
      // The cut sound starts at 0, so with a section from 60 a sentence at 5 ends up at 65.
      // `dictBase` gets the same shift, which keeps both transcripts on one clock.
      return {
        ...answer,
        transcript: shiftTranscript(transcript, section.from),
        ...(dictBase && {
          dictBase: { ...dictBase, transcript: shiftTranscript(dictBase.transcript, section.from) },
        }),
      };
    },
  };
}
