import { readFile } from 'node:fs/promises';
import { runInWorker } from '#kit/process/worker-job.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import { applyDictGraft, graftTerms } from '../dictionary/whisper-dict-graft.ts';
import { applyDictPost } from '../dictionary/whisper-dict-post.ts';
import { shiftTranscript } from '../transcribe-section.ts';
import type { RetimeWindow, RetimeWord } from '../types.ts';
import {
  type HeardWindow,
  mergeRefill,
  shiftEarlier,
  voicedSeconds,
  WHISPER_TIMING_VERSION,
} from '../whisper/whisper-refill.ts';
import { hasDtwTimings, parseWhisperJson } from '../whisper/whisper-transcript.ts';
import { findRepairWindows, type Patch, retimeWords, type TimedWord } from './word-timing.ts';

/** The result that whisper-cli wrote for a sound. */
export interface Hearing {
  transcript: Transcript;
  /** True when the word times were aligned with the sound, not only guessed. */
  measured: boolean;
}

async function readHearing({ path }: { path: string }): Promise<Hearing> {
  const output: unknown = JSON.parse(await readFile(path, 'utf8'));
  return { transcript: parseWhisperJson(output), measured: hasDtwTimings(output) };
}

interface FinishedHearing {
  transcript: Transcript;
  /**
   * The transcript before dictionary corrections. Present when a second transcription could add dictionary words to it.
   */
  dictBase?: Transcript;
  dictFixed: number;
}

function finishHearing({ transcript, measured, prompt }: Hearing & { prompt: string }): FinishedHearing {
  const timed: Transcript = measured
    ? { ...shiftEarlier(transcript), timing: 'aligned', timingVersion: WHISPER_TIMING_VERSION }
    : transcript;
  const fixed = applyDictPost(timed, prompt);
  return {
    transcript: fixed.transcript,
    ...(measured && graftTerms(prompt).length > 0 && { dictBase: timed }),
    dictFixed: fixed.changes.length,
  };
}

interface GraftRequest {
  base: Transcript;
  /** Result of the transcription with the dictionary. Its sound begins at `offset` seconds of the source. */
  path: string;
  offset: number;
  prompt: string;
}

/** Returns null when the second transcription has no measured word times. */
async function graftHearing({
  base,
  path,
  offset,
  prompt,
}: GraftRequest): Promise<{ transcript: Transcript; swaps: number } | null> {
  const { transcript: heard, measured } = await readHearing({ path });
  if (!measured) return null;
  const { transcript, swaps } = applyDictGraft(base, shiftTranscript(shiftEarlier(heard), offset), prompt);
  return { transcript: applyDictPost(transcript, prompt).transcript, swaps };
}

interface TimedWords {
  words: readonly RetimeWord[];
  timed: readonly TimedWord[];
}

/** Computations over whole transcripts and sounds. Each takes seconds for a source of many hours. */
export const WORD_JOBS = {
  readHearing,
  finishHearing,
  graftHearing,
  voicedSeconds: ({ wavPath, pieces }: { wavPath: string; pieces: readonly RetimeWindow[] }) =>
    voicedSeconds(wavPath, pieces),
  mergeRefill: ({ transcript, heard }: { transcript: Transcript; heard: readonly HeardWindow[] }) =>
    mergeRefill(transcript, heard),
  findRepairWindows: ({ words, timed }: TimedWords) => findRepairWindows(words, timed),
  retimeWords: ({ words, timed, patches }: TimedWords & { patches: readonly Patch[] }) =>
    retimeWords(words, timed, patches),
};

type WordJobs = typeof WORD_JOBS;

/** The words of a sound up to this length are processed within a few milliseconds. */
const SHORT_SOUND_SECONDS = 300;

export type RunWordJob = <Name extends keyof WordJobs>(
  name: Name,
  input: Parameters<WordJobs[Name]>[0],
  /** The sound from which the words came. An unknown length counts as long. */
  sound: { seconds: number | undefined; signal?: AbortSignal },
) => Promise<Awaited<ReturnType<WordJobs[Name]>>>;

/** Runs the jobs of long sources in a worker process, so that the application stays responsive. */
export function createWordJobs(workerPath?: string): RunWordJob {
  const run = async (
    name: keyof WordJobs,
    input: never,
    { seconds = Number.POSITIVE_INFINITY, signal }: Parameters<RunWordJob>[2],
  ): Promise<unknown> =>
    workerPath && seconds > SHORT_SOUND_SECONDS
      ? runInWorker(workerPath, name, input, signal)
      : WORD_JOBS[name](input);
  return run as RunWordJob;
}
