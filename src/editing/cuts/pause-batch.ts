// Finds the pauses of a clip as bands that the user can switch off, and makes the edits that cut out the others.

import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp, fixedText } from '#shared/numbers.ts';
import { type CutSpan, cutSpans, spanLength } from '#shared/project/cuts/cut-times.ts';
import type { CommandOf } from '#shared/project/edit-commands.ts';
import {
  type Clip,
  PAUSE_KEEP_LIMITS,
  PAUSE_OVER_LIMITS,
  type PauseAuto,
  type Project,
  roundSeconds,
  type TranscriptWord,
} from '#shared/project/project-types.ts';
import { standaloneFillers } from '../script/fillers.ts';
import {
  deletionOf,
  hasWordIn,
  type SourceStretch,
  shortenedPause,
  simulateDeleteWordRange,
  wordPauses,
} from '../script/script-cuts.ts';
import { type Levels, quietLevel, quietRun, quietShare } from './quiet-levels.ts';

const SLACK = 1e-6;
/** Recognised word ends are often late, so this much of the preceding word is searched for silence too. */
const LOOK_BACK_SECONDS = 0.4;
/** A gap between words counts as loud when less than this share of it is quiet. */
const LOUD_SHARE = 0.5;
/** A quiet part between sounds is only cut when it is at least this long. */
const SHORTEST_LOUD_CUT_SECONDS = 0.15;

type PauseRule = Pick<PauseAuto, 'overSeconds' | 'keepSeconds'>;

export interface PauseBand extends SourceStretch {
  /** See `pauseKeyAfter` and `pauseKeyBefore`. */
  key: string;
  /** Length of the pause as the user sees it. */
  pauseSeconds: number;
  /** True when something sounds in the gap, so that only a part can be cut. */
  loud: boolean;
  /** The quiet part of a loud band that can be cut. */
  cut?: SourceStretch | null;
}

/** Limits a pause rule to its allowed values. The part that stays is never longer than the pause itself. */
export function soundPauseRule({ overSeconds, keepSeconds }: PauseRule): PauseRule {
  const over = clamp(overSeconds, PAUSE_OVER_LIMITS.min, PAUSE_OVER_LIMITS.max);
  return {
    overSeconds: over,
    keepSeconds: Math.min(over, clamp(keepSeconds, PAUSE_KEEP_LIMITS.min, PAUSE_KEEP_LIMITS.max)),
  };
}

/**
 * Returns the pauses that a rule finds. When the source's loudness is known, they follow its silence instead of the
 * word times.
 */
export function pauseBands(
  words: readonly TranscriptWord[],
  cuts: readonly CutSpan[],
  rule: PauseRule,
  levels: Levels | null,
): PauseBand[] {
  const { overSeconds, keepSeconds } = soundPauseRule(rule);
  const threshold = levels?.length ? quietLevel(levels, words) : null;
  const bands: PauseBand[] = [];
  for (const { key, gap, edge, word, range } of wordPauses(words, cuts, {
    minSeconds: overSeconds,
    keepSeconds,
  })) {
    const quiet = levels && threshold !== null ? quietShare(levels, threshold, gap) : null;
    if (quiet === null) {
      bands.push({ key, ...range, pauseSeconds: roundSeconds(gap.to - gap.from), loud: false });
      continue;
    }
    const searched = word ? { from: searchStart(word, cuts), to: gap.to } : gap;
    const run = quietRun(levels!, threshold!, searched, gap.from);
    const length = run ? roundSeconds(run.to - run.from) : 0;
    const inner = run && shortenedPause(run, edge, keepSeconds);
    if (inner && length >= overSeconds - SLACK) {
      bands.push({ key, ...inner, pauseSeconds: length, loud: false });
    } else if (quiet < LOUD_SHARE) {
      const part = inner && inner.to - inner.from >= SHORTEST_LOUD_CUT_SECONDS - SLACK ? inner : null;
      bands.push({
        key,
        from: Math.min(range.from, part?.from ?? range.from),
        to: Math.max(range.to, part?.to ?? range.to),
        pauseSeconds: length,
        loud: true,
        cut: part,
      });
    }
  }
  return bands.filter(({ from, to }) => to - from > SLACK).sort((one, other) => one.from - other.from);
}

/** Returns where the silence after a word may begin. */
function searchStart({ start, end }: TranscriptWord, cuts: readonly CutSpan[]): SourceSeconds {
  const cut = cuts.find(
    ({ sourceStart, sourceEnd }) => sourceStart <= end + SLACK && end <= sourceEnd + SLACK,
  );
  return Math.max(start + SLACK, end - LOOK_BACK_SECONDS, cut?.sourceStart ?? 0);
}

/** The part of a band that can be cut. */
export const bandCut = (band: PauseBand): SourceStretch | null => (band.loud ? (band.cut ?? null) : band);

/** Returns null for a gap that is loud throughout, since it has no quiet length to show. */
export const pauseLengthText = (seconds: number) => (seconds < 0.05 ? null : fixedText(seconds, 1));

/**
 * Returns the keys of the pauses that stay. One that contains sound stays unless the user has chosen to cut it.
 */
export const pausesOff = (bands: readonly PauseBand[], picks: Clip['pausePicks'] = {}): Set<string> =>
  new Set(bands.filter(({ key, loud }) => !(picks[key] ?? !loud)).map(({ key }) => key));

// ── Cutting pauses out ────────────────────────────────────────────────────────────────────────────────────

interface PauseCutPlan {
  /** Must be sent in this order. */
  commands: CommandOf<'delete-word-range'>[];
  cutKeys: Set<string>;
  /** Seconds by which the joined cuts get shorter. */
  removedSeconds: number;
}

const lengthOf = (cuts: readonly CutSpan[]) => cuts.reduce((sum, cut) => sum + spanLength(cut), 0);
const isSorted = (items: readonly { start: number }[]) =>
  items.every((item, place) => place === 0 || items[place - 1]!.start <= item.start);

/**
 * Returns the edits that cut out every band that is switched on. They run from the last band to the first, so that
 * earlier positions stay valid. A band is skipped when cutting it would remove a word beside it.
 */
export function planPauseCuts(
  clipId: string,
  cuts: readonly CutSpan[],
  bands: readonly PauseBand[],
  offKeys: ReadonlySet<string>,
  newId: () => string,
  timedItems: readonly Pick<TranscriptWord, 'start'>[] = [],
): PauseCutPlan {
  const items = isSorted(timedItems)
    ? timedItems
    : timedItems.toSorted((one, other) => one.start - other.start);
  /** The part of each cut that lies before the bands handled so far. */
  const heads: (CutSpan | undefined)[] = [...cuts];
  const plan: PauseCutPlan = { commands: [], cutKeys: new Set(), removedSeconds: 0 };
  for (const band of bands.toSorted((one, other) => other.from - one.from)) {
    const range = offKeys.has(band.key) ? null : bandCut(band);
    if (!range) continue;
    const changes = heads.flatMap((cut, place) => {
      const command = cut && deletionOf(clipId, cut, range, newId);
      return command ? { place, cut, command, parts: simulateDeleteWordRange([cut], command) } : [];
    });
    if (changes.length === 0 || changes.some(({ cut, parts }) => losesItems(cut, parts, range, items)))
      continue;
    for (const { place, cut, command, parts } of changes) {
      heads[place] = parts[0];
      plan.removedSeconds += spanLength(cut) - lengthOf(parts);
      plan.commands.push(command);
    }
    plan.cutKeys.add(band.key);
  }
  plan.removedSeconds = Math.max(0, roundSeconds(plan.removedSeconds));
  return plan;
}

/** Whether a cut would keep a rest beside the range that is too short to stay, although a word begins in it. */
function losesItems(
  cut: CutSpan,
  parts: readonly CutSpan[],
  range: SourceStretch,
  items: readonly Pick<TranscriptWord, 'start'>[],
): boolean {
  const beside = [
    { from: cut.sourceStart, to: range.from },
    { from: range.to, to: cut.sourceEnd },
  ];
  return beside.some(
    ({ from, to }) =>
      from < to &&
      !parts.some(({ sourceStart, sourceEnd }) => sourceStart < to && sourceEnd > from) &&
      hasWordIn(items, { from, to }),
  );
}

// ── The rule that runs before an export ─────────────────────────────────────────────────────────────────

interface PauseRuleCuts {
  commands: CommandOf<'delete-word-range'>[];
  facts: CommandOf<'set-pause-rule-ran'>[];
  count: number;
}

/** How pauses are found in a clip whose fillers are cut as well: the gaps lie between the words that remain. */
interface SpeechGaps {
  fillers: boolean;
  language: string;
}

/** Long videos cut as a whole have their fillers removed, unless the user kept them. */
function speechGapsOf({ transcript }: Project, { plan }: Clip): SpeechGaps | null {
  if (!plan || !transcript) return null;
  return { fillers: plan.suggest?.fillers !== false, language: transcript.language };
}

/**
 * Returns the gaps between spoken words. When a filler stands in a gap, all of it goes except the short ends that stay.
 */
function speechGapBands(
  speech: readonly TranscriptWord[],
  fillers: readonly TranscriptWord[],
  cuts: readonly CutSpan[],
  rule: PauseRule,
  levels: Levels,
): PauseBand[] {
  const plain = pauseBands(speech, cuts, rule, null);
  const measured = new Map(pauseBands(speech, cuts, rule, levels).map((band) => [band.key, band]));
  return plain.flatMap((band) => (hasWordIn(fillers, band) ? band : (measured.get(band.key) ?? [])));
}

interface PauseCutRequest {
  clipId: string;
  segments: readonly CutSpan[];
  words: readonly TranscriptWord[];
  rule: PauseRule;
  levels: Levels | null;
  newId: () => string;
  speechGaps?: SpeechGaps | null;
  picks?: Clip['pausePicks'];
}

/** Returns null when there is nothing to measure. */
export function pauseCutsByLevels({
  clipId,
  segments,
  words,
  rule,
  levels,
  newId,
  speechGaps,
  picks,
}: PauseCutRequest): { commands: CommandOf<'delete-word-range'>[]; count: number } | null {
  if (!levels?.length || words.length === 0 || segments.length === 0) return null;
  let bands: PauseBand[];
  if (speechGaps) {
    const apart = soundPauseRule(rule).keepSeconds / 2;
    const fillers = speechGaps.fillers
      ? standaloneFillers(words, apart, speechGaps.language)
      : new Set<number>();
    const speech = words.filter((word) => !fillers.has(word.index));
    const said = words.filter((word) => fillers.has(word.index));
    bands = speechGapBands(speech, said, segments, rule, levels);
  } else {
    bands = pauseBands(words, segments, rule, levels);
  }
  const { commands, cutKeys } = planPauseCuts(clipId, segments, bands, pausesOff(bands, picks), newId, words);
  return { commands, count: cutKeys.size };
}

/**
 * Returns what the pause rules of some clips cut. `facts` note in each clip that its rule has run. They are no step of
 * undo, so that a rule doesn't run again when the user takes its cuts back.
 */
export function applyPauseRules(
  project: Project,
  clips: readonly Clip[],
  levels: Levels | null,
  newId: () => string,
): PauseRuleCuts {
  const commands: PauseRuleCuts['commands'] = [];
  const facts: PauseRuleCuts['facts'] = [];
  let count = 0;
  for (const clip of clips) {
    const rule = clip.design.pauseAuto;
    const cuts =
      rule &&
      pauseCutsByLevels({
        clipId: clip.id,
        segments: cutSpans(clip),
        words: project.transcript?.words ?? [],
        rule,
        levels,
        newId,
        speechGaps: speechGapsOf(project, clip),
        picks: clip.pausePicks,
      });
    if (!cuts) continue;
    commands.push(...cuts.commands);
    facts.push({ type: 'set-pause-rule-ran', clipId: clip.id, rule, cut: cuts.count });
    count += cuts.count;
  }
  return { commands, facts, count };
}
