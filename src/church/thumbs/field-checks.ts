// Checks data from the page and from the disk.
import { asRecord } from '#shared/record.ts';

const DOC_MAX_BYTES = 65_536;
const MAX_SECONDS = 86_400;

export type Fields = Readonly<Record<string, unknown>>;

export const isBetween = (value: unknown, min: number, max: number): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= min && value <= max;

export const isMoment = (value: unknown): value is number => isBetween(value, 0, Number.MAX_VALUE);
export const isVideoSecond = (value: unknown): value is number => isBetween(value, 0, MAX_SECONDS);

export const isShortText = (value: unknown, letters: number): value is string =>
  typeof value === 'string' && [...value].length <= letters;

export function isJsonRecord(value: unknown, maxBytes: number): value is Record<string, unknown> {
  try {
    return asRecord(value) !== null && Buffer.byteLength(JSON.stringify(value)) <= maxBytes;
  } catch {
    return false;
  }
}

export const isDocument = (value: unknown) => isJsonRecord(value, DOC_MAX_BYTES);
