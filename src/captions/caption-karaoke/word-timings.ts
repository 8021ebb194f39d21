/** Finds out when each word of a cue is spoken. */
import type { JoinedSeconds } from '#shared/clocks.ts';
import type { WordTimeSource, WordTiming, WordToken } from '#shared/render/caption-types.ts';

/** Splits a cue into words and the white space between them. Together they give the text exactly. */
export function tokenizeCueWords(text: string): WordToken[] {
  return Array.from(text.matchAll(/\s+|\S+/g), ({ 0: token, index }) => ({
    text: token,
    from: index,
    to: index + token.length,
    word: /\S/.test(token),
  }));
}

/**
 * Word times from the given source, or else estimated by word length. A source that misses one word isn't used for the
 * cue, because times from two sources could overlap.
 */
export function buildWordTimings(
  cueText: string,
  cueStart: JoinedSeconds,
  cueEnd: JoinedSeconds,
  source?: WordTimeSource | null,
): WordTiming[] {
  const words = tokenizeCueWords(cueText).filter(({ word }) => word);
  if (cueEnd <= cueStart) return [];
  const found = words.map(({ text }, at) =>
    source?.lookupAlignedWord?.((source.firstWordIndex ?? 0) + at, text),
  );
  if (found.every((time) => Number.isFinite(time?.start) && Number.isFinite(time?.end))) {
    let floor = cueStart;
    return words.map(({ text }, at) => {
      const start = Math.min(cueEnd, Math.max(floor, found[at]!.start));
      const end = Math.min(cueEnd, Math.max(start, found[at]!.end));
      floor = end;
      return { text, start, end, source: source?.label ?? 'aligned' };
    });
  }
  const letters = words.reduce((sum, { text }) => sum + text.length, 0);
  const timeAt = (before: number) => cueStart + ((cueEnd - cueStart) * before) / letters;
  let before = 0;
  return words.map(({ text }) => {
    const start = timeAt(before);
    before += text.length;
    return { text, start, end: timeAt(before), source: 'proportional' };
  });
}

/** Word times from the first source that knows every word of the cue. */
export function buildWordTimingsFrom(
  cueText: string,
  cueStart: JoinedSeconds,
  cueEnd: JoinedSeconds,
  sources: readonly WordTimeSource[] = [],
): WordTiming[] {
  for (const source of sources) {
    const timings = buildWordTimings(cueText, cueStart, cueEnd, source);
    if (timings.length > 0 && timings.every((word) => word.source !== 'proportional')) return timings;
  }
  return buildWordTimings(cueText, cueStart, cueEnd);
}
