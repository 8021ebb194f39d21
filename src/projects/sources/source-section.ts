/** The choice of a part of a long video. Core and page check it by the same rule. */
import { clamp, looseNumber } from '#shared/numbers.ts';
import { asRecord } from '#shared/record.ts';
import type { TranscribeSection } from '#transcribe/types.ts';

export const MIN_SECTION_SECONDS = 30;
/** The shortest source of which the user can choose a part. */
export const MIN_SECTION_SOURCE_SECONDS = 2 * MIN_SECTION_SECONDS;

/** The chosen part; null means the whole source. It is extended to whole seconds, so that no chosen word is cut off. */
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

/**
 * The yt-dlp option for downloading a part. It doesn't cut exactly, because that would require encoding the picture
 * again.
 */
export function sectionArgs(section: TranscribeSection | null): string[] {
  return section ? ['--download-sections', `*${section.from}-${section.to}`] : [];
}

/** The key under which a downloaded part is stored. It never matches the whole video or another part. */
export function sectionCacheKey(link: string, section: TranscribeSection | null): string {
  return section ? `${link}#section=${section.from}-${section.to}` : link;
}

export function sectionSpeed(section: TranscribeSection | null) {
  if (!section) return {};
  const { from, to } = section;
  return { sectioned: true, sectionFrom: from, sectionTo: to, sectionSeconds: to - from };
}
