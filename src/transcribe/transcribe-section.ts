import type { TranscribeSection } from './types.ts';

/** Null and absent both stand for the whole source. */
export function sameSection(one?: TranscribeSection | null, other?: TranscribeSection | null): boolean {
  return one?.from === other?.from && one?.to === other?.to;
}
