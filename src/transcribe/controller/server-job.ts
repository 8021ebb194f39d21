/*
 * Runs a transcription on the server and turns its outcome into a result with a reason on failure.
 * While it runs, progress reports are combined with the news about single chunks and shown as one
 * job. If the local model is ready at the start, the server client also receives a fallback that
 * transcribes a chunk file here. The display and the chunk news are cleared at the end, whether
 * the job succeeded or not.
 */
import { failed } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import { reasonError, reasonOf, stepFailed } from '../cancelled-error.ts';
import type { ServerTranscriber, TranscribeJob, TranscribeResult } from '../types.ts';
import type { ChunkNews } from './chunk-news.ts';
import type { ControllerContext } from './context.ts';
import type { RunLocalJob } from './local-job.ts';

export interface ServerJobRequest {
  videoPath: string;
  prompt: string;
  title: string;
  language: string;
  /** True when the user chose no language. */
  spokenAuto: boolean;
  signal: AbortSignal;
  /**
   * The path for the display. It differs from `videoPath` when a section was cut into a temporary
   * file.
   */
  shownPath: string;
}

/**
 * Runs one complete transcription on our server. This machine only transcribes single chunks for which the server has
 * no answer.
 */
export function createServerJob(
  context: Pick<ControllerContext, 'model' | 'setJob' | 'inWorkFolder'>,
  cloud: ServerTranscriber,
  news: ChunkNews,
  runLocalJob: RunLocalJob,
) {
  /** The job's display keeps showing the server's progress, so this run reports none. */
  const hearChunk = async (chunkPath: string, { prompt, language, signal }: ServerJobRequest) => {
    const result = await runLocalJob({
      videoPath: chunkPath,
      prompt,
      language,
      signal,
      notify: () => {},
      tuned: false,
    });
    // The fallback returns sentences and has no value for a failure, so a failed answer becomes an
    // error that carries the reason.
    if (!result.ok) throw reasonError(result.reason);
    return result.transcript.sentences.map(({ start, end, text }) => ({ start, end, text }));
  };

  return (request: ServerJobRequest): Promise<TranscribeResult> =>
    context.inWorkFolder(async (tempDir) => {
      const { videoPath, prompt, title, language, spokenAuto, signal, shownPath } = request;
      if (signal.aborted) return failed('cancelled');
      const startedAt = Date.now();
      // Kept as the base for every progress update, so that the start time and the shown path stay
      // the same throughout.
      const job: TranscribeJob = {
        phase: 'audio',
        progress: 0,
        videoPath: shownPath,
        startedAt,
        provider: 'gemini',
      };
      context.setJob(job);
      try {
        const { transcript, ...facts } = await cloud.transcribe({
          videoPath,
          prompt,
          ...(title && { title }),
          language,
          ...(spokenAuto && { spoken: 'auto' }),
          signal,
          tempDir,
          ...(context.model.ready() && { fallback: (chunkPath) => hearChunk(chunkPath, request) }),
          onChunk: news.note,
          onProgress(progress) {
            // Chunks are added to the display only when there is a view to show.
            const chunks = news.takeView();
            context.setJob({ ...job, phase: 'transcribing', progress, ...(chunks && { chunks }) });
          },
        });
        // `facts` is spread last, so a field of the same name in it would replace `geminiMs`.
        return { ok: true, transcript, timings: { geminiMs: Date.now() - startedAt, ...facts } };
      } catch (error) {
        const reason = reasonOf(error);
        // An error without a reason comes from this machine, for example from a full disk.
        if (!reason || signal.aborted) return stepFailed('transcribe-failed', error, signal);
        // The server's reason is kept. Of the error codes, only "network" is passed on.
        return { ...failed(reason), ...(asRecord(error)?.code === 'network' && { code: 'network' }) };
      } finally {
        // The chunk news outlives this job, so it is emptied here to keep old chunks out of the
        // next one.
        news.clear();
        context.setJob(null);
      }
    });
}
