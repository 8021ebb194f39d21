import { join } from 'node:path';
import { freeBytesOf } from '#kit/file-facts.ts';
import { failed } from '#shared/answer.ts';
import { stepFailed } from '../cancelled-error.ts';
import type { TranscribeJob, TranscribeResult, TranscribeTimings } from '../types.ts';
import { WHISPER_MAX_CONTEXT } from '../whisper/whisper-refill.ts';
import { extractWav, runWhisper } from '../whisper/whisper-runner.ts';
import type { Hearing } from '../words/word-jobs.ts';
import { type ControllerContext, wavSeconds } from './context.ts';
import { refillGaps } from './refill-gaps.ts';

const PREVIEW_PUSH_MS = 300;
/** With less free space than this, the disk counts as full. */
const LEAST_FREE_BYTES = 1024 * 1024;

interface LocalJobRequest {
  videoPath: string;
  /** The dictionary's words as one text. */
  prompt: string;
  language: string;
  signal: AbortSignal;
  /** Path of the source as the user knows it, when the sound was cut from it. */
  shownPath?: string;
  /** Reports the job's progress. */
  notify?: (job: TranscribeJob | null) => void;
  /**
   * A tuned run ignores the dictionary while transcribing, because it makes whisper repeat and drop lines. It measures
   * word times and corrects the text afterwards. Chunks that the server failed to transcribe use a plain run instead.
   */
  tuned?: boolean;
}

export type RunLocalJob = (request: LocalJobRequest) => Promise<TranscribeResult>;

/** Runs one complete transcription on this machine: from a media file to words with times. */
export function createLocalJob(
  context: Pick<
    ControllerContext,
    'ffmpegPath' | 'model' | 'setJob' | 'whisperCommand' | 'inWorkFolder' | 'wordJob'
  >,
): RunLocalJob {
  const inFolder = async (
    { videoPath, prompt, language, signal, shownPath = videoPath, tuned = true }: LocalJobRequest,
    notify: (job: TranscribeJob | null) => void,
    tempDir: string,
    startedAt: number,
  ): Promise<TranscribeResult> => {
    const timings: TranscribeTimings = {};
    const show = (
      phase: TranscribeJob['phase'],
      progress: number,
      more?: Pick<TranscribeJob, 'preview' | 'refill'>,
    ) => notify({ phase, progress, videoPath: shownPath, startedAt, ...more });
    let stepAt = startedAt;
    const sinceLastStep = () => {
      const before = stepAt;
      stepAt = Date.now();
      return stepAt - before;
    };

    if (signal.aborted) return failed('cancelled');
    show('audio', 0);
    const wavPath = join(tempDir, 'audio.wav');
    try {
      await extractWav(context.ffmpegPath, videoPath, wavPath, signal);
    } catch (error) {
      return stepFailed('audio-failed', error, signal);
    }
    timings.wavMs = sinceLastStep();
    timings.audioSeconds = await wavSeconds(wavPath);
    if (signal.aborted) return failed('cancelled');

    show('transcribing', 0);
    const command = context.whisperCommand(language, signal);
    const tuning = { prompt: '', dtw: true, maxContext: WHISPER_MAX_CONTEXT } as const;
    let progress = 0;
    let preview = '';
    let previewAt = Number.NEGATIVE_INFINITY;
    const showHearing = () => show('transcribing', progress, preview ? { preview } : undefined);
    const heard = await runWhisper({
      ...command,
      ...(tuned ? tuning : { prompt }),
      wavPath,
      outBase: join(tempDir, 'transcript'),
      onProgress(percent) {
        progress = percent;
        showHearing();
      },
      onPreview(text) {
        preview = text;
        if (Date.now() - previewAt < PREVIEW_PUSH_MS) return;
        previewAt = Date.now();
        showHearing();
      },
    });
    timings.whisperMs = sinceLastStep();
    if (!heard.ok) {
      const isStopped = heard.reason === 'cancelled';
      // When whisper failed before any progress, the model may be damaged. It still has its old size then and would
      // fail every time.
      if (!isStopped && progress === 0 && !(await context.model.isSound())) return failed('model-not-ready');
      return { ...failed(isStopped ? 'cancelled' : 'transcribe-failed'), detail: heard.stderrTail };
    }
    timings.whisper = heard.timings;

    show('parsing', 100);
    const sound = { seconds: timings.audioSeconds, signal };
    let hearing: Hearing;
    try {
      hearing = await context.wordJob('readHearing', { path: heard.jsonPath }, sound);
    } catch (error) {
      // whisper-cli reports success even when the disk was too full for the whole result.
      const isFull = (await freeBytesOf(tempDir)) < LEAST_FREE_BYTES;
      return stepFailed('parse-failed', isFull ? new Error('No space left on device') : error, signal);
    }
    timings.parseMs = sinceLastStep();
    if (!tuned) return { ok: true, transcript: hearing.transcript, timings };

    if (hearing.measured) {
      const refilled = await refillGaps(context, {
        transcript: hearing.transcript,
        whisper: { ...command, ...tuning },
        wavPath,
        tempDir,
        audioSeconds: timings.audioSeconds,
        timings,
        onWindow: (at, total) => show('refilling', 100, { refill: { at, total } }),
      });
      if (!refilled) return failed('cancelled');
      hearing = { ...hearing, transcript: refilled };
    }
    const { transcript, dictBase, dictFixed } = await context.wordJob(
      'finishHearing',
      { ...hearing, prompt },
      sound,
    );
    if (dictFixed > 0) timings.dictFixed = dictFixed;
    return {
      ok: true,
      transcript,
      timings,
      ...(dictBase && { dictBase: { transcript: dictBase, language } }),
    };
  };

  return (request) => {
    const { notify = context.setJob } = request;
    const startedAt = Date.now();
    return context.inWorkFolder(async (dir) => {
      try {
        return await inFolder(request, notify, dir, startedAt);
      } catch (error) {
        if (request.signal.aborted) return failed('cancelled');
        throw error;
      } finally {
        notify(null);
      }
    });
  };
}
