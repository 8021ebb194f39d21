// Finds fillers such as "um" that can be cut out, and what remains of a long talk without pauses and fillers.
import type { SourceSeconds } from '#shared/clocks.ts';
import {
  MIN_SEGMENT_SECONDS,
  type PauseAuto,
  roundSeconds,
  type Segment,
  type SourceSpan,
  type TranscriptWord,
} from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import { isFiller } from './speech.ts';

const EDGE = 1e-9;
/** A filler can only be cut out when it is separated from its neighbours by at least this much silence. */
const FILLER_GAP_SECONDS = 0.08;
/** Cuts shorter than this aren't worth a visible jump, and shorter remaining parts are dropped. */
const SHORTEST_SECONDS = 0.05;

type TimedText = Pick<TranscriptWord, 'text' | 'start' | 'end'>;

/** Returns the indexes of fillers that have silence around them, or around the group of fillers that they belong to. */
export function standaloneFillers(
  words: readonly TranscriptWord[],
  gapSeconds: number,
  language?: string,
): Set<number> {
  const marked = words.map((word) => isFiller(word.text, language));
  for (let changed = true; changed; ) {
    changed = false;
    let spokenUntil = Number.NEGATIVE_INFINITY;
    const endBefore = words.map((word, place) => {
      const end = spokenUntil;
      if (!marked[place]) spokenUntil = word.end;
      return end;
    });
    let spokenFrom = Number.POSITIVE_INFINITY;
    for (let place = words.length - 1; place >= 0; place--) {
      const { start, end } = words[place]!;
      if (!marked[place]) {
        spokenFrom = start;
        continue;
      }
      const apart = start - endBefore[place]! >= gapSeconds - EDGE && spokenFrom - end >= gapSeconds - EDGE;
      if (apart) continue;
      marked[place] = false;
      spokenFrom = start;
      changed = true;
    }
  }
  return new Set(words.filter((_, place) => marked[place]).map((word) => word.index));
}

/** Returns the parts of a stretch without its fillers. Times count from its start. */
function fillerKeepParts(items: readonly TimedText[], duration: number, language?: string): SourceSpan[] {
  if (!(duration > 0)) return [];
  const timed = items.filter(
    ({ start, end }) => Number.isFinite(start) && Number.isFinite(end) && end > start,
  );
  const parts: SourceSpan[] = [];
  let cursor = 0;
  for (const [place, { text, start, end }] of timed.entries()) {
    const before = start - (timed[place - 1]?.end ?? 0);
    const after = (timed[place + 1]?.start ?? duration) - end;
    if (!isFiller(text, language) || Math.min(before, after) < FILLER_GAP_SECONDS - EDGE) continue;
    const from = Math.max(0, start);
    if (from - cursor < MIN_SEGMENT_SECONDS) continue;
    parts.push({ start: roundSeconds(cursor), end: roundSeconds(from) });
    cursor = Math.min(end, duration);
  }
  if (duration - cursor < MIN_SEGMENT_SECONDS) cursor = parts.pop()?.start ?? cursor;
  return [...parts, { start: roundSeconds(cursor), end: roundSeconds(duration) }];
}

/** Returns the fillers that can be removed from a clip's cuts. Within each cut they run from the end to the start. */
export function fillerCuts(
  cuts: readonly Pick<Segment, 'sourceStart' | 'sourceEnd'>[],
  words: readonly TranscriptWord[],
  language?: string,
): SourceSpan[] {
  return cuts.flatMap(({ sourceStart, sourceEnd }) => {
    const inside = words
      .slice(
        firstIndex(words, (word) => word.start >= sourceStart),
        firstIndex(words, (word) => word.start >= sourceEnd),
      )
      .filter((word) => word.end <= sourceEnd)
      .map(({ text, start, end }) => ({ text, start: start - sourceStart, end: end - sourceStart }));
    const parts = fillerKeepParts(inside, sourceEnd - sourceStart, language);
    return parts
      .slice(1)
      .map((part, place) => ({
        start: roundSeconds(sourceStart + parts[place]!.end),
        end: roundSeconds(sourceStart + part.start),
      }))
      .reverse();
  });
}

/** Seconds. Pauses of at least `pause` are shortened, and `kept` of them stays on each side. */
const TEMPOS = { normal: { pause: 0.8, kept: 0.2 }, fast: { pause: 0.4, kept: 0.12 } } as const;
export type Tempo = keyof typeof TEMPOS;

type PauseRule = Pick<PauseAuto, 'overSeconds' | 'keepSeconds'>;

export const tempoPause = (tempo: Tempo): PauseRule => ({
  overSeconds: TEMPOS[tempo].pause,
  keepSeconds: 2 * TEMPOS[tempo].kept,
});

interface SpeechKeeps {
  keeps: SourceSpan[];
  /** Number of fillers that were cut out. */
  fillers: number;
  pauses: number;
}

/** Returns what remains of a long talk at a tempo, or under the user's own pause rule. */
export function speechKeeps(
  words: readonly TranscriptWord[],
  duration: SourceSeconds,
  tempo: Tempo,
  range: SourceSpan = { start: 0, end: duration },
  {
    fillers: cutsFillers = true,
    language,
    rule = tempoPause(tempo),
  }: { fillers?: boolean; language?: string; rule?: PauseRule } = {},
): SpeechKeeps {
  const from = Math.max(0, range.start);
  const to = Math.min(duration, range.end);
  if (!(to > from)) return { keeps: [], fillers: 0, pauses: 0 };
  const said = words.slice(
    firstIndex(words, (word) => word.start >= from),
    firstIndex(words, (word) => word.start >= to),
  );
  const fillers = cutsFillers ? said.filter((word) => isFiller(word.text, language)) : [];
  const speech = cutsFillers ? said.filter((word) => !isFiller(word.text, language)) : said;
  const whole = { start: roundSeconds(from), end: roundSeconds(to) };
  if (speech.length === 0) return { keeps: [whole], fillers: 0, pauses: 0 };

  const [pause, kept] = [rule.overSeconds, rule.keepSeconds / 2];
  const edges = [from, ...speech.flatMap((word) => [word.start, word.end]), to];
  const gaps = Array.from({ length: speech.length + 1 }, (_, place) => {
    const [start, end] = [edges[2 * place]!, edges[2 * place + 1]!];
    const inside =
      firstIndex(fillers, (word) => word.start >= end) - firstIndex(fillers, (word) => word.start >= start);
    const isPause = end - start >= pause - EDGE;
    const qualifies = isPause || (inside > 0 && end - start >= 2 * kept + 0.1 - EDGE);
    const cutFrom = place === 0 ? start : start + kept;
    const cutTo = place === speech.length ? end : end - kept;
    return { cutFrom, cutTo, isPause, fillers: inside, cut: qualifies && cutTo - cutFrom > SHORTEST_SECONDS };
  });

  const lead = gaps[0]!.cut ? [gaps[0]!] : [];
  const tail = gaps.at(-1)!.cut ? [gaps.at(-1)!] : [];
  const end = tail[0]?.cutFrom ?? to;
  let cursor = lead[0]?.cutTo ?? from;
  const mid: typeof gaps = [];
  const keeps: SourceSpan[] = [];
  for (const gap of gaps.slice(1, -1)) {
    if (!gap.cut || gap.cutFrom - cursor < MIN_SEGMENT_SECONDS) continue;
    keeps.push({ start: cursor, end: gap.cutFrom });
    mid.push(gap);
    cursor = gap.cutTo;
  }
  if (end - cursor < MIN_SEGMENT_SECONDS && keeps.length > 0) {
    cursor = keeps.pop()!.start;
    mid.pop();
  }
  keeps.push({ start: cursor, end: Math.max(cursor, end) });
  const counted = [...lead, ...mid, ...tail];
  return {
    keeps: keeps
      .filter((keep) => keep.end - keep.start > SHORTEST_SECONDS)
      .map((keep) => ({ start: roundSeconds(keep.start), end: roundSeconds(keep.end) })),
    fillers: counted.reduce((sum, gap) => sum + gap.fillers, 0),
    pauses: counted.filter((gap) => gap.isPause).length,
  };
}
