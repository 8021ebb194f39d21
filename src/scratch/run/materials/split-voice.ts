/** Splits a recording of all lines into one sound per line, at its longest pauses. */

import { join } from 'node:path';
import { flushFile, replaceThrough } from '#kit/atomic-file.ts';
import { fileSize } from '#kit/file-facts.ts';
import { rm } from '#kit/patient-files.ts';
import {
  hasRefused,
  ProcessFailure,
  type ProcessResult,
  UNFINISHED_OUTPUT,
} from '#kit/process/run-process.ts';
import { decimalText, roundTo } from '#shared/numbers.ts';
import { VOICE_EDGE } from '#shared/scratch/bake.ts';
import { parseSilenceLog } from '#timing/silence-map.ts';
import { partPathOf } from './place.ts';

const DETECT = 'silencedetect=noise=-40dB:d=0.3';
const PAUSE_MIN_SECONDS = 0.45;
/** A pause between lines must be at least this many times as long as the longest one inside a line. */
const PAUSE_MARGIN = 1.25;
/**
 * Compares a part's share of the time with its line's share of the characters. Outside this range, a wrong pause was
 * used.
 */
const SHARE_RANGE = { min: 0.45, max: 2.2 };
const WAV_HEADER_BYTES = 44;

interface Span {
  start: number;
  end: number;
}

export type VoiceFfmpeg = (args: string[], signal?: AbortSignal) => Promise<ProcessResult>;

const lengthOf = ({ start, end }: Span) => end - start;
const sum = (values: number[]) => values.reduce((all, value) => all + value, 0);
const byStart = (a: Span, b: Span) => a.start - b.start;

/** `chars` holds the length of each line. Returns null when the pauses don't clearly match the lines. */
export function pauseCuts(
  silences: readonly { startSeconds: number; endSeconds: number }[],
  duration: number,
  chars: readonly number[],
): Span[] | null {
  if (chars.length < 1 || !(duration > 0)) return null;
  const quiet = silences
    .map(({ startSeconds, endSeconds }) => ({ start: startSeconds, end: Math.min(endSeconds, duration) }))
    .filter((span) => lengthOf(span) > 0)
    .sort(byStart);
  const head = quiet.find(({ start }) => start <= VOICE_EDGE);
  const tail = quiet.findLast((span) => span !== head && span.end >= duration - VOICE_EDGE);
  const first = head ? Math.max(0, head.end - VOICE_EDGE) : 0;
  const last = tail ? Math.min(duration, tail.start + VOICE_EDGE) : duration;

  const inner = quiet
    .filter((span) => span !== head && span !== tail && span.start > first && span.end < last)
    .sort((a, b) => lengthOf(b) - lengthOf(a));
  const chosen = inner.splice(0, chars.length - 1).sort(byStart);
  const needed = Math.max(PAUSE_MIN_SECONDS, inner[0] ? PAUSE_MARGIN * lengthOf(inner[0]) : 0);
  if (chosen.length < chars.length - 1 || chosen.some((pause) => lengthOf(pause) < needed)) return null;

  const parts = chars.map((_, line) => ({
    start: roundTo(line > 0 ? chosen[line - 1]!.end - VOICE_EDGE : first, 3),
    end: roundTo(line < chosen.length ? chosen[line]!.start + VOICE_EDGE : last, 3),
  }));
  const letters = chars.map((count) => Math.max(1, count));
  const secondsPerLetter = sum(parts.map(lengthOf)) / sum(letters);
  const fits = parts.every((part, line) => {
    const ratio = lengthOf(part) / letters[line]! / secondsPerLetter;
    return lengthOf(part) > 0 && ratio >= SHARE_RANGE.min && ratio <= SHARE_RANGE.max;
  });
  return fits ? parts : null;
}

/**
 * Returns the file names of the parts, or null when the recording can't be split. Throws when only this computer kept it
 * from being split, because null would make the caller buy a recording of every line.
 */
export async function splitVoice(
  { file, chars, dir, signal }: { file: string; chars: readonly number[]; dir: string; signal?: AbortSignal },
  ffmpeg: VoiceFfmpeg,
): Promise<string[] | null> {
  const names: string[] = [];
  try {
    const { stderr } = await ffmpeg(
      ['-hide_banner', '-nostats', '-i', file, '-af', DETECT, '-f', 'null', '-'],
      signal,
    );
    const [, hours, minutes, seconds] = /Duration: (\d+):(\d+):([\d.]+)/.exec(stderr) ?? [];
    const duration = Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds);
    const cuts = pauseCuts(parseSilenceLog(stderr, duration), duration, chars);
    if (!cuts) return null;
    for (const { start, end } of cuts) {
      const name = `voice-part-${names.length}.wav`;
      await replaceThrough(join(dir, name), partPathOf(join(dir, name)), async (partPath) => {
        // Times given after the input make ffmpeg cut exactly.
        const cut = [
          '-i',
          file,
          '-ss',
          decimalText(start),
          '-to',
          decimalText(end),
          '-c:a',
          'pcm_s16le',
          '-f',
          'wav',
        ];
        const { stderr } = await ffmpeg(
          ['-y', '-hide_banner', '-nostats', '-loglevel', 'error', ...cut, partPath],
          signal,
        );
        if (UNFINISHED_OUTPUT.test(stderr) || (await fileSize(partPath)) <= WAV_HEADER_BYTES)
          throw new ProcessFailure(stderr, { code: 0 });
        await flushFile(partPath);
      });
      names.push(name);
    }
    return names;
  } catch (error) {
    await Promise.all(names.map((name) => rm(join(dir, name), { force: true })));
    if (signal?.aborted || !hasRefused(error)) throw error;
    return null;
  }
}
