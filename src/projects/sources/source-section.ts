/** A part of a long video, for those who want no more of it. Core and page clean the choice by the same rule. */
import { clamp, looseNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import type { TranscribeSection } from '#transcribe/types.ts';

export const MIN_SECTION_SECONDS = 30;
/** Of a shorter source nobody can choose a part. */
export const MIN_SECTION_SOURCE_SECONDS = 2 * MIN_SECTION_SECONDS;

/** Null means the whole source. Grows to whole seconds, so that no chosen word is cut off. */
export function cleanSection(section: unknown, durationSeconds: unknown): TranscribeSection | null {
  const asked = asRecord(section);
  if (!asked || Object.keys(asked).sort().join() !== 'from,to') return null;
  const [start, stop] = [looseNumber(asked.from), looseNumber(asked.to)];
  if (![start, stop, durationSeconds].every(Number.isFinite)) return null;
  if ((durationSeconds as number) < MIN_SECTION_SOURCE_SECONDS) return null;
  const end = Math.ceil(durationSeconds as number);
  const from = clamp(Math.floor(start), 0, end);
  const to = clamp(Math.ceil(stop), 0, end);
  const isWhole = from === 0 && to === end;
  return to - from >= MIN_SECTION_SECONDS && !isWhole ? { from, to } : null;
}

/** No key frames are forced at the cuts: that would encode the picture anew. */
export function sectionArgs(section: TranscribeSection | null): string[] {
  return section ? ['--download-sections', `*${section.from}-${section.to}`] : [];
}

/** A downloaded section never stands in for the whole video, nor for another section. */
export function sectionCacheKey(link: string, section: TranscribeSection | null): string {
  return section ? `${link}#section=${section.from}-${section.to}` : link;
}

export function sectionSpeed(section: TranscribeSection | null) {
  if (!section) return {};
  const { from, to } = section;
  return { sectioned: true, sectionFrom: from, sectionTo: to, sectionSeconds: to - from };
}
