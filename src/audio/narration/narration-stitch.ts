// Joins sentences into one narration track, because a film reads a single narration file. Defines how tracks are named
// and made.
import { createHash } from 'node:crypto';
import { MAX_VOICE_SPANS } from '#shared/ai-kinds.ts';
import { decimalText, looseNumber, roundTo } from '#shared/numbers.ts';
import { asRecord, textOf } from '#shared/record.ts';
import { MAX_STITCH_INPUTS, MAX_STITCH_SECONDS, MIN_STITCH_SECONDS } from '#shared/speech.ts';
import { getRateAudioFilter } from '#timing/segment-speed.ts';
import { mixAll } from '../mix-all.ts';

export const STITCH_NAME = /^stitch-[0-9a-f]{16}\.m4a$/;
export const RECIPE_NAME = /^stitch-[0-9a-f]{16}\.json$/;

/** Which seconds of a sound are played, and how much faster than they were recorded. */
export interface StitchPart {
  from: number;
  seconds: number;
  tempo: number;
}

interface StitchInput {
  path: string;
  at: number;
  /** Absent for a whole sentence. */
  part?: StitchPart;
}

export interface StitchRecipe {
  /** A sentence that starts after the track's end is left out. */
  inputs: StitchInput[];
  totalSeconds: number;
}

const secondsText = (value: number) => decimalText(roundTo(value, 3));

export const isStitchName = (name: string) => STITCH_NAME.test(name);
export const recipeNameOf = (name: string) => name.replace(/\.m4a$/, '.json');
export const partNameOf = (name: string, pid: number) => name.replace(/\.m4a$/, `.${pid}.part`);

function inputOf(value: unknown): StitchInput {
  const { path, at, part } = asRecord(value) ?? {};
  const input = { path: textOf(path), at: looseNumber(at) };
  const { from, seconds, tempo } = asRecord(part) ?? {};
  return part === undefined
    ? input
    : {
        ...input,
        part: { from: looseNumber(from), seconds: looseNumber(seconds), tempo: looseNumber(tempo) },
      };
}

const isSoundPart = ({ from, seconds, tempo }: StitchPart) => from >= 0 && seconds > 0 && tempo > 0;

/** Reads a request or a recipe file, and returns null when it exceeds a limit. The caller must check the paths. */
export function readRecipe(value: unknown): StitchRecipe | null {
  const told = asRecord(value);
  if (!Array.isArray(told?.inputs)) return null;
  const inputs = told.inputs.map(inputOf);
  const isCut = inputs.some(({ part }) => part);
  const [least, most] = isCut ? [1, MAX_VOICE_SPANS] : [2, MAX_STITCH_INPUTS];
  if (inputs.length < least || inputs.length > most) return null;
  const totalSeconds = looseNumber(told.totalSeconds);
  const isSound =
    inputs.every(
      ({ path, at, part }) =>
        path && at >= 0 && at <= MAX_STITCH_SECONDS && (part === undefined || isSoundPart(part)),
    ) &&
    totalSeconds >= MIN_STITCH_SECONDS &&
    totalSeconds <= MAX_STITCH_SECONDS;
  return isSound ? { inputs, totalSeconds } : null;
}

/** The same files at the same times always give the same name. */
export function stitchName({ inputs, totalSeconds }: StitchRecipe): string {
  const told = JSON.stringify([
    inputs.map(({ path, at, part }) => [path, secondsText(at), ...(part ? [part] : [])]),
    secondsText(totalSeconds),
  ]);
  return `stitch-${createHash('sha1').update(told).digest('hex').slice(0, 16)}.m4a`;
}

/** Without fading in and out, a part that begins or ends within a sound would click. */
const FADE_SECONDS = 0.01;

function partFilter({ from, seconds, tempo }: StitchPart): string {
  const fadeOut = secondsText(Math.max(0, seconds / tempo - FADE_SECONDS));
  const filters = [
    `atrim=${secondsText(from)}:${secondsText(from + seconds)}`,
    `asetpts=PTS-STARTPTS${getRateAudioFilter(tempo)}`,
    `afade=t=in:d=${FADE_SECONDS}`,
    `afade=t=out:st=${fadeOut}:d=${FADE_SECONDS}`,
  ];
  return `${filters.join()},`;
}

/** The sentences don't overlap, so their levels aren't reduced. */
export function stitchArgs({ inputs, totalSeconds }: StitchRecipe, out: string): string[] {
  const paths = [...new Set(inputs.map(({ path }) => path))];
  const delayed = inputs.map(({ path, at, part }, index) => {
    const ms = roundTo(at * 1000);
    return `[${paths.indexOf(path)}:a]${part ? partFilter(part) : ''}adelay=${ms}|${ms}[d${index}];`;
  });
  const labels = inputs.map((_, index) => `[d${index}]`);
  const length = secondsText(totalSeconds);
  const mix = `${mixAll(inputs.length)},apad=whole_dur=${length},atrim=0:${length}[out]`;
  return [
    ...['-hide_banner', '-loglevel', 'error', '-nostdin'],
    ...paths.flatMap((path) => ['-i', path]),
    ...['-filter_complex', [...delayed, ...labels, mix].join('')],
    ...['-map', '[out]', '-c:a', 'aac', '-b:a', '128k', '-f', 'mp4', '-y', out],
  ];
}
