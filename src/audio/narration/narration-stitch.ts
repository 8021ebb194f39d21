// Joins sentences into one narration track, because a film reads a single narration file. Defines how tracks are named
// and made.
import { createHash } from 'node:crypto';
import { decimalText, looseNumber, roundTo } from '#shared/numbers.ts';
import { asRecord, textOf } from '#shared/record.ts';
import { MAX_STITCH_INPUTS, MAX_STITCH_SECONDS, MIN_STITCH_SECONDS } from '#shared/speech.ts';
import { mixAll } from '../mix-all.ts';

export const STITCH_NAME = /^stitch-[0-9a-f]{16}\.m4a$/;
export const RECIPE_NAME = /^stitch-[0-9a-f]{16}\.json$/;

export interface StitchRecipe {
  /** A sentence that starts after the track's end is left out. */
  inputs: { path: string; at: number }[];
  totalSeconds: number;
}

const secondsText = (value: number) => decimalText(roundTo(value, 3));

export const isStitchName = (name: string) => STITCH_NAME.test(name);
export const recipeNameOf = (name: string) => name.replace(/\.m4a$/, '.json');
export const partNameOf = (name: string, pid: number) => name.replace(/\.m4a$/, `.${pid}.part`);

/** Reads a request or a recipe file, and returns null when it exceeds a limit. The caller must check the paths. */
export function readRecipe(value: unknown): StitchRecipe | null {
  const told = asRecord(value);
  if (!Array.isArray(told?.inputs) || told.inputs.length < 2 || told.inputs.length > MAX_STITCH_INPUTS)
    return null;
  const inputs = told.inputs.map((input) => {
    const { path, at } = asRecord(input) ?? {};
    return { path: textOf(path), at: looseNumber(at) };
  });
  const totalSeconds = looseNumber(told.totalSeconds);
  const isSound =
    inputs.every(({ path, at }) => path && at >= 0 && at <= MAX_STITCH_SECONDS) &&
    totalSeconds >= MIN_STITCH_SECONDS &&
    totalSeconds <= MAX_STITCH_SECONDS;
  return isSound ? { inputs, totalSeconds } : null;
}

/** The same files at the same times always give the same name. */
export function stitchName({ inputs, totalSeconds }: StitchRecipe): string {
  const told = JSON.stringify([
    inputs.map(({ path, at }) => [path, secondsText(at)]),
    secondsText(totalSeconds),
  ]);
  return `stitch-${createHash('sha1').update(told).digest('hex').slice(0, 16)}.m4a`;
}

/** Returns null for a recipe that was changed or belongs to another track. */
export function recipeFor(name: string, value: unknown): StitchRecipe | null {
  const recipe = readRecipe(value);
  return recipe && stitchName(recipe) === name ? recipe : null;
}

/** The sentences don't overlap, so their levels aren't reduced. */
export function stitchArgs({ inputs, totalSeconds }: StitchRecipe, out: string): string[] {
  const delayed = inputs.map(({ at }, index) => {
    const ms = roundTo(at * 1000);
    return `[${index}:a]adelay=${ms}|${ms}[d${index}];`;
  });
  const labels = inputs.map((_, index) => `[d${index}]`);
  const length = secondsText(totalSeconds);
  const mix = `${mixAll(inputs.length)},apad=whole_dur=${length},atrim=0:${length}[out]`;
  return [
    ...['-hide_banner', '-loglevel', 'error', '-nostdin'],
    ...inputs.flatMap(({ path }) => ['-i', path]),
    ...['-filter_complex', [...delayed, ...labels, mix].join('')],
    ...['-map', '[out]', '-c:a', 'aac', '-b:a', '128k', '-f', 'mp4', '-y', out],
  ];
}
