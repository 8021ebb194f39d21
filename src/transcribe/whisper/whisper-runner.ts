import { access } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { rm } from '#kit/patient-files.ts';
import { createLineReader } from '#kit/process/line-reader.ts';
import { fixedText } from '#shared/numbers.ts';
import { cancelledError } from '../cancelled-error.ts';
import { runChild } from './child-run.ts';
import { promptTokenCount } from './whisper-prompt-tokens.ts';

export { stopAllChildren } from './child-run.ts';

const WAIT_CLOSE_KILL_MS = 2000;
const WAIT_CLOSE_GIVE_UP_MS = 5000;
const EXIT_WAIT_MS = 3000;
const TIMING_TEXT_LIMIT = 4000;
const PREVIEW_CHARS = 120;
/** Half of whisper's context, in tokens. Whisper drops the beginning of a longer prompt. */
const PROMPT_CONTEXT_CAP = 224;

/**
 * Alignment presets by model file. whisper-cli fails immediately when a preset doesn't fit, so only known models have
 * one.
 */
const DTW_PRESETS: Readonly<Record<string, string>> = {
  'large-v3-turbo': 'large.v3.turbo',
  'large-v3-turbo-q5_0': 'large.v3.turbo',
  small: 'small',
};
const DTW_REJECTED =
  /unknown DTW preset|aheads_masks_init|alignment head|dtw_aheads|dtw_n_top|unknown argument/i;

// ── Other programs ──────────────────────────────────────────────────────────────────────────────────────

interface RunProcessOptions {
  signal?: AbortSignal;
  /** When set, a stopped call rejects only after the program has closed, so that its files can be removed. */
  waitClose?: boolean;
}

/** Runs a program that writes files. Only the end of its error output is kept. */
export async function runProcess(
  command: string,
  args: readonly string[],
  { signal, waitClose = false }: RunProcessOptions = {},
): Promise<void> {
  if (signal?.aborted) throw cancelledError();
  const { cancelled, code, startFailure, errorTail } = await runChild(command, args, {
    signal,
    killAfterMs: WAIT_CLOSE_KILL_MS,
    giveUpAfterMs: waitClose ? WAIT_CLOSE_GIVE_UP_MS : 0,
  });
  if (cancelled) throw cancelledError();
  if (startFailure) throw startFailure;
  if (code !== 0) throw new Error(`${basename(command)} 가 ${code} 로 끝났다: ${errorTail}`);
}

/**
 * The sound format for whisper. Gaps and a late start are filled with silence, since otherwise all later words would
 * come too early.
 */
export const SPEECH_SOUND = ['-af', 'aresample=async=1:first_pts=0', '-ac', '1', '-ar', '16000'];
/**
 * Selects the first sound track, which is also the one in the film. By default ffmpeg takes the track with the most
 * channels, even if it can't decode it.
 */
export const FIRST_SOUND = ['-map', '0:a:0'];
/** The only format that whisper-cli reads reliably. */
const WHISPER_SOUND = [...SPEECH_SOUND, '-c:a', 'pcm_s16le'];

/** Writes the sound of a video or audio file in the format that whisper needs. */
export async function extractWav(
  ffmpegPath: string,
  videoPath: string,
  outWavPath: string,
  signal?: AbortSignal,
): Promise<string> {
  await runProcess(ffmpegPath, ['-y', '-i', videoPath, ...FIRST_SOUND, ...WHISPER_SOUND, outWavPath], {
    signal,
  });
  return outWavPath;
}

export async function cutWav(
  ffmpegPath: string,
  inWavPath: string,
  outWavPath: string,
  startSeconds: number,
  durationSeconds: number,
  signal?: AbortSignal,
): Promise<string> {
  const span = ['-ss', fixedText(startSeconds, 3), '-t', fixedText(durationSeconds, 3)];
  await runProcess(ffmpegPath, ['-y', ...span, '-i', inWavPath, ...WHISPER_SOUND, outWavPath], { signal });
  return outWavPath;
}

// ── whisper-cli ─────────────────────────────────────────────────────────────────────────────────────────

export interface WhisperPlaces {
  platform: string;
  resourcesPath: string;
  isPackaged: boolean;
  /** Folder of the programs that a source checkout has built. */
  devBinDir: string;
}

export function resolveWhisperBinary({
  platform,
  resourcesPath,
  isPackaged,
  devBinDir,
}: WhisperPlaces): string {
  const folder = isPackaged ? join(resourcesPath, 'bin') : devBinDir;
  // On Windows the program has a folder of its own, which also holds its libraries.
  return platform === 'win32' ? join(folder, 'whisper', 'whisper-cli.exe') : join(folder, 'whisper-cli');
}

/** Returns an empty string when the model has no known preset. */
function dtwPresetFor(model: string): string {
  const key = basename(model)
    .trim()
    .replace(/^ggml-|\.bin$/gi, '');
  return DTW_PRESETS[key] ?? '';
}

/**
 * Returns how many tokens of context a prompt needs. Whisper would fill any extra space with earlier text and get stuck
 * in loops.
 */
function promptContextTokens(prompt: string, modelPath: string): number {
  if (!prompt) return 0;
  return Math.min((promptTokenCount(modelPath, prompt) || [...prompt].length) + 1, PROMPT_CONTEXT_CAP);
}

interface WhisperArgs {
  modelPath: string;
  wavPath: string;
  /** Path without an extension. whisper-cli adds ".json". */
  outBase: string;
  language: string;
  threads: number;
  prompt?: string;
  dtwPreset?: string;
  /** How many tokens of earlier text whisper may use as context. */
  maxContext?: number;
  /** Gives the prompt to every window, not only to the first. */
  carryPrompt?: boolean;
}

export function buildWhisperArgs({
  modelPath,
  wavPath,
  outBase,
  language,
  threads,
  prompt = '',
  dtwPreset = '',
  maxContext,
  carryPrompt = false,
}: WhisperArgs): string[] {
  const carried = carryPrompt ? promptContextTokens(prompt, modelPath) : 0;
  const context = carried > 0 ? carried : maxContext;
  return [
    ...['-m', modelPath, '-f', wavPath, '-l', language, '-t', String(threads)],
    // Prints progress, and puts each word into its own segment.
    ...['-pp', '-ml', '1', '-sow', '-wt', '0.01'],
    // Flash attention silently disables the alignment, so it is switched off.
    ...(dtwPreset ? ['-nfa', '-dtw', dtwPreset] : []),
    ...(carried > 0 ? ['--carry-initial-prompt'] : []),
    ...(context !== undefined ? ['-mc', String(context)] : []),
    ...['-ojf', '-of', outBase],
    ...(prompt ? ['--prompt', prompt] : []),
  ];
}

export interface WhisperTimings {
  loadMs?: number;
  melMs?: number;
  sampleMs?: number;
  encodeMs?: number;
  decodeMs?: number;
  batchdMs?: number;
  promptMs?: number;
  totalMs?: number;
  fallbacksP?: number;
  fallbacksH?: number;
}

/** Reads the durations that whisper-cli prints at its end. Missing values are absent. */
function parseWhisperTimings(text: string): WhisperTimings {
  const timings: Record<string, number> = {};
  const times = /\b(load|mel|sample|encode|decode|batchd|prompt|total) time =\s*([\d.]+) ms/g;
  for (const [, name, value] of text.matchAll(times)) timings[`${name}Ms`] = Number(value);
  const fallbacks = /fallbacks =\s*(\d+) p \/\s*(\d+) h/.exec(text);
  if (fallbacks) {
    timings.fallbacksP = Number(fallbacks[1]);
    timings.fallbacksH = Number(fallbacks[2]);
  }
  return timings;
}

const SEGMENT_LINE = /^\s*\[(\d{2}):(\d{2}):(\d{2})[.,](\d{3})\s*-->[^\]]*\]\s?(.*)$/;

/** Reads a line such as "[00:00:01.000 --> 00:00:01.640]  word". Returns null for any other line. */
export function parseWhisperSegmentLine(line: string): { start: number; text: string } | null {
  const match = SEGMENT_LINE.exec(line);
  if (!match) return null;
  const [hours, minutes, seconds, milliseconds] = match.slice(1, 5).map(Number);
  return {
    start: hours! * 3600 + minutes! * 60 + seconds! + milliseconds! / 1000,
    text: match[5]!,
  };
}

/** Returns the latest words, without an incomplete word at the beginning. */
export function appendPreview(preview: string, text: string): string {
  const whole = (preview + text).replace(/\s+/g, ' ').trimStart();
  if (whole.length <= PREVIEW_CHARS) return whole;
  const tail = whole.slice(-PREVIEW_CHARS);
  const blank = tail.indexOf(' ');
  return (blank > 0 && blank < tail.length - 1 ? tail.slice(blank + 1) : tail).trimStart();
}

export interface WhisperRun extends Omit<WhisperArgs, 'dtwPreset' | 'language' | 'threads'> {
  binPath: string;
  language?: string;
  threads?: number;
  /** Aligns the words with the sound if the model is known to support it. */
  dtw?: boolean;
  /**
   * When set, a stopped run returns only after the program has ended, so that two large models are never in memory
   * together.
   */
  waitExit?: boolean;
  signal?: AbortSignal;
  /** Receives whole percent after every change. */
  onProgress?: (percent: number) => void;
  onPreview?: (text: string) => void;
}

export type WhisperResult =
  | { ok: true; jsonPath: string; timings: WhisperTimings }
  | { ok: false; reason: 'cancelled' | 'failed'; stderrTail: string };

interface RunOnce {
  result: WhisperResult;
  /** True when the transcription had made progress. */
  progressed: boolean;
}

async function runOnce(run: WhisperRun, dtwPreset: string): Promise<RunOnce> {
  const { binPath, outBase, signal, waitExit, onProgress, onPreview } = run;
  const jsonPath = `${outBase}.json`;
  // whisper-cli also exits successfully when it refuses an argument or can't read or write a file. So the old result is
  // removed first, and only a new file counts as success.
  await rm(jsonPath, { force: true });

  let timingText = '';
  const readTiming = (line: string) => {
    if (line.includes('_print_timings:') && timingText.length < TIMING_TEXT_LIMIT) timingText += `${line}\n`;
  };
  let percent: number | null = null;
  const errors = createLineReader((line) => {
    readTiming(line);
    const match = /progress\s*=\s*(\d+)%/.exec(line);
    if (!match || Number(match[1]) === percent) return;
    percent = Number(match[1]);
    onProgress?.(percent);
  });
  let preview = '';
  const output = createLineReader((line) => {
    const segment = parseWhisperSegmentLine(line);
    if (segment?.text.trim()) preview = appendPreview(preview, segment.text);
  });

  const { cancelled, code, startFailure, errorTail } = await runChild(
    binPath,
    buildWhisperArgs({ ...run, language: run.language ?? 'ko', threads: run.threads ?? 4, dtwPreset }),
    {
      // whisper's threads often wait for each other. By default they wait actively, which takes processor time from the
      // working threads when the machine is busy, for example with a render. That can be 30 times slower.
      env: { OMP_WAIT_POLICY: 'passive' },
      background: true,
      signal,
      killAfterMs: EXIT_WAIT_MS,
      giveUpAfterMs: waitExit ? 2 * EXIT_WAIT_MS : 0,
      onStderr: errors.read,
      onStdout: onPreview
        ? (text) => {
            const before = preview;
            output.read(text);
            if (preview !== before) onPreview(preview);
          }
        : undefined,
    },
  );
  readTiming(errors.rest());

  const progressed = percent !== null;
  const heard =
    code === 0 &&
    (await access(jsonPath).then(
      () => true,
      () => false,
    ));
  if (heard && !cancelled) {
    return { result: { ok: true, jsonPath, timings: parseWhisperTimings(timingText) }, progressed };
  }
  const stderrTail = startFailure ? `${errorTail}${startFailure.message}` : errorTail;
  return { result: { ok: false, reason: cancelled ? 'cancelled' : 'failed', stderrTail }, progressed };
}

/** Transcribes a sound file. Never rejects: failures are returned as results. */
export async function runWhisper(run: WhisperRun): Promise<WhisperResult> {
  const preset = run.dtw ? dtwPresetFor(run.modelPath) : '';
  const { result, progressed } = await runOnce(run, preset);
  if (result.ok || result.reason === 'cancelled' || !preset) return result;
  // A run that had made progress didn't fail because of the alignment.
  if (progressed && !DTW_REJECTED.test(result.stderrTail)) return result;
  if (run.signal?.aborted) return { ...result, reason: 'cancelled' };
  // Tries again without the alignment, because rough word times are better than no words.
  return (await runOnce(run, '')).result;
}
