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

/** What whisper-cli wrote about a sound. */
export interface Hearing {
  transcript: Transcript;
  /** Its words were aligned with the sound, not only guessed. */
  measured: boolean;
}

async function readHearing({ path }: { path: string }): Promise<Hearing> {
  const output: unknown = JSON.parse(await readFile(path, 'utf8'));
  return { transcript: parseWhisperJson(output), measured: hasDtwTimings(output) };
}

interface FinishedHearing {
  transcript: Transcript;
  /** The transcript before the dictionary touched it, when another hearing could bring in words of it. */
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
  /** Of the hearing with the dictionary, whose sound begins at `offset` of the source. */
  path: string;
  offset: number;
  prompt: string;
}

/** Null when the words of the second hearing were not measured. */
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

/** Reckoning over whole transcripts. For a source of many hours each of these takes seconds. */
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

/** Sound whose words are read and reckoned with in a few milliseconds. */
const SHORT_SOUND_SECONDS = 300;

export type RunWordJob = <Name extends keyof WordJobs>(
  name: Name,
  input: Parameters<WordJobs[Name]>[0],
  /** The sound in which the words were heard. One of unknown length counts as long. */
  sound: { seconds: number | undefined; signal?: AbortSignal },
) => Promise<Awaited<ReturnType<WordJobs[Name]>>>;

/** Does the jobs of long sources in a worker process, so that the application goes on answering. */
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
