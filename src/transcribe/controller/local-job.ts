import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Transcript } from '../../shared/project-types.ts';
import { reasonOf } from '../cancelled-error.ts';
import type { TranscribeFailure, TranscribeJob, TranscribeResult, TranscribeTimings } from '../types.ts';
import {
  shiftEarlier,
  WHISPER_MAX_CONTEXT,
  WHISPER_SHIFT_MS,
  WHISPER_TIMING_VERSION,
} from '../whisper-refill.ts';
import { extractWav, runWhisper } from '../whisper-runner.ts';
import { hasDtwTimings, parseWhisperJson } from '../whisper-transcript.ts';
import { type ControllerContext, type WhisperCommand, wavSeconds } from './context.ts';

const PREVIEW_PUSH_MS = 300;

export interface LocalJobRequest {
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

export interface RefillRequest {
  transcript: Transcript;
  whisper: WhisperCommand & { prompt: ''; dtw: true; maxContext: number };
  wavPath: string;
  tempDir: string;
  audioSeconds: number | undefined;
  timings: TranscribeTimings;
  onWindow(at: number, total: number): void;
}

/** Second steps of a tuned job. One that is absent is left out. */
export interface LocalJobSteps {
  /** Hears again what whisper skipped. Null when the job was cancelled. */
  refillGaps?(request: RefillRequest): Promise<Transcript | null>;
  /** The dictionary's words that a second hearing could bring in. */
  graftTerms?(prompt: string): readonly unknown[];
  /** Writes near misses of dictionary words as the dictionary does. */
  applyDictPost?(
    transcript: Transcript,
    prompt: string,
  ): { transcript: Transcript; changes: readonly unknown[] };
}

export type RunLocalJob = (request: LocalJobRequest) => Promise<TranscribeResult>;

const failure = (reason: string, detail?: string): TranscribeFailure => ({
  ok: false,
  reason,
  ...(detail !== undefined && { detail }),
});

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** One whole transcription on this machine: from a media file to words with their times. */
export function createLocalJob(
  context: Pick<ControllerContext, 'ffmpegPath' | 'setJob' | 'whisperCommand' | 'inWorkFolder'>,
  steps: LocalJobSteps,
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

    if (signal.aborted) return failure('cancelled');
    show('audio', 0);
    const wavPath = join(tempDir, 'audio.wav');
    try {
      await extractWav(context.ffmpegPath, videoPath, wavPath, signal);
    } catch (error) {
      if (signal.aborted || reasonOf(error) === 'cancelled') return failure('cancelled');
      return failure('audio-failed', messageOf(error));
    }
    timings.wavMs = sinceLastStep();
    timings.audioSeconds = await wavSeconds(wavPath);
    if (signal.aborted) return failure('cancelled');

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
      return failure(heard.reason === 'cancelled' ? 'cancelled' : 'transcribe-failed', heard.stderrTail);
    }
    timings.whisper = heard.timings;

    show('parsing', 100);
    let transcript: Transcript;
    let measured: boolean;
    try {
      const output: unknown = JSON.parse(await readFile(heard.jsonPath, 'utf8'));
      transcript = parseWhisperJson(output);
      measured = tuned && hasDtwTimings(output);
    } catch (error) {
      return failure('parse-failed', messageOf(error));
    }
    timings.parseMs = sinceLastStep();

    if (measured) {
      const refilled = await steps.refillGaps?.({
        transcript,
        whisper: { ...command, ...tuning },
        wavPath,
        tempDir,
        audioSeconds: timings.audioSeconds,
        timings,
        onWindow: (at, total) => show('refilling', 100, { refill: { at, total } }),
      });
      if (refilled === null) return failure('cancelled');
      transcript = {
        ...shiftEarlier(refilled ?? transcript, WHISPER_SHIFT_MS),
        timing: 'aligned',
        timingVersion: WHISPER_TIMING_VERSION,
      };
    }
    const graftable = measured && (steps.graftTerms?.(prompt).length ?? 0) > 0;
    const dictBase = graftable ? { transcript, language } : undefined;
    if (tuned && steps.applyDictPost) {
      const fixed = steps.applyDictPost(transcript, prompt);
      transcript = fixed.transcript;
      if (fixed.changes.length > 0) timings.dictFixed = fixed.changes.length;
    }
    return { ok: true, transcript, timings, ...(dictBase && { dictBase }) };
  };

  return (request) => {
    const { notify = context.setJob } = request;
    const startedAt = Date.now();
    return context.inWorkFolder(async (dir) => {
      try {
        return await inFolder(request, notify, dir, startedAt);
      } finally {
        notify(null);
      }
    });
  };
}
