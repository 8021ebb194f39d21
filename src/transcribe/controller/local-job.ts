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
/** With less the disk is full. */
const LEAST_FREE_BYTES = 1024 * 1024;

interface LocalJobRequest {
  videoPath: string;
  /** The dictionary's words, joined. */
  prompt: string;
  language: string;
  signal: AbortSignal;
  /** The source as the user knows it, when what is heard was cut from it. */
  shownPath?: string;
  /** Shows how far the job is. */
  notify?: (job: TranscribeJob | null) => void;
  /**
   * Tuned runs hear without the dictionary, which makes whisper repeat and drop lines, measure the word times,
   * and mend the text afterwards. A chunk that the server didn't hear is heard plainly instead.
   */
  tuned?: boolean;
}

export type RunLocalJob = (request: LocalJobRequest) => Promise<TranscribeResult>;

/** One whole transcription on this machine: from a media file to words with their times. */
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
      // It never began to hear. A damaged model has its old size, and would fail again and again.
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
      // whisper-cli ends with success when the disk had no room for all that it heard.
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
