// Reads the copy that the server wrote. The core passes it on unchecked, so unusable parts are dropped here.
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { cappedText } from '#shared/project/checks/design-normalize.ts';
import { joinedLength } from '#shared/project/cuts/cut-times.ts';
import { MAX_TITLE_LINE_CHARS, MIN_LAYER_SECONDS, NEW_LAYER_SECONDS } from '#shared/project/editor-limits.ts';
import { type Clip, roundSeconds, type TextLayer } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { newTextDefaults, textLookPreset, withTextLook } from '../layers/text-styles.ts';

const MAX_PROPOSALS = 5;
const MAX_TEXT_CHARS = 80;
const TEXT_SECONDS = { min: 1, max: 8 };

export interface TitleProposal {
  line1: string;
  /** Second title line. May be empty. */
  line2: string;
}

export interface ThumbnailProposal extends TitleProposal {
  /** Source time of the scene that the text was written for. */
  at: SourceSeconds;
}

const lineOf = (value: unknown, max: number) =>
  cappedText(max)(typeof value === 'string' ? value.replace(/\s+/g, ' ').trim() : '') ?? '';
const isSeconds = (value: unknown): value is number => Number.isFinite(value) && (value as number) >= 0;

function rowsOf(result: unknown, name: string): Record<string, unknown>[] {
  const rows = asRecord(result)?.[name];
  return Array.isArray(rows) ? rows.map((row) => asRecord(row) ?? {}) : [];
}

const titleOf = ({ line1, line2 }: Record<string, unknown>): TitleProposal => ({
  line1: lineOf(line1, MAX_TITLE_LINE_CHARS.line1),
  line2: lineOf(line2, MAX_TITLE_LINE_CHARS.line2),
});

export const isSameTitle = (one: Partial<TitleProposal>, other: TitleProposal) =>
  one.line1 === other.line1 && (one.line2 ?? '') === other.line2;

const usable = <Proposal extends TitleProposal>(all: Proposal[]) =>
  all
    .filter((own, at) => own.line1 && all.findIndex((other) => isSameTitle(other, own)) === at)
    .slice(0, MAX_PROPOSALS);

export const readTitles = (result: unknown) => usable(rowsOf(result, 'titles').map(titleOf));

/** Returns an empty string when the server wrote no hook. */
export const readHook = (result: unknown) => lineOf(asRecord(result)?.hook, MAX_TEXT_CHARS);

export function readThumbnails(result: unknown, { segments }: Clip): ThumbnailProposal[] {
  const end = Math.max(0, ...segments.map(({ sourceEnd }) => sourceEnd));
  return usable(
    rowsOf(result, 'thumbnails').flatMap((row) =>
      isSeconds(row.at) ? { ...titleOf(row), at: Math.min(row.at, end) } : [],
    ),
  );
}

/** Makes a text layer in one of the shipped looks. */
export function copyTextLayer(
  clip: Clip,
  base: Pick<TextLayer, 'id' | 'text' | 'from' | 'to'>,
  look: unknown,
): TextLayer {
  const preset = textLookPreset(String(look));
  return withTextLook(
    { ...base, kind: 'text', x: preset.x, y: preset.y, ...newTextDefaults(clip.design) },
    preset,
  );
}

/** All texts stand in the same place, so each one ends when the next begins. */
export function readTextLayers(result: unknown, clip: Clip, newId: () => string): TextLayer[] {
  const length = joinedLength(clip);
  const rows = rowsOf(result, 'texts')
    .flatMap(({ at, seconds, text: written, look }) => {
      const text = lineOf(written, MAX_TEXT_CHARS);
      const shown = isSeconds(seconds)
        ? clamp(seconds, TEXT_SECONDS.min, TEXT_SECONDS.max)
        : NEW_LAYER_SECONDS;
      return text && isSeconds(at) ? { at, shown, text, look } : [];
    })
    .sort((one, other) => one.at - other.at);
  return rows.flatMap(({ at, shown, text, look }, place) => {
    const [from, to] = [
      roundSeconds(at),
      roundSeconds(Math.min(at + shown, rows[place + 1]?.at ?? length, length)),
    ];
    return to - from < MIN_LAYER_SECONDS ? [] : copyTextLayer(clip, { id: newId(), text, from, to }, look);
  });
}
