// Turns a proposed clip into the edits that make it. Its pieces become cuts that begin and end with speech.
import type { SourceSeconds } from '#shared/clocks.ts';
import { lettersOf } from '#shared/letters.ts';
import { churchExtraOf } from '#shared/project/checks/church-extra.ts';
import { cleanPick } from '#shared/project/checks/project-normalize.ts';
import { arePiecesOf, cleanImageQueries } from '#shared/project/checks/recommendation.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  CAPTION_PALETTE_COLORS,
  type CandidatePiece,
  type CutTransition,
  cutKept,
  isMemberOf,
  type RecommendCandidate,
  roundSeconds,
  type SourceSpan,
  type TransitionLength,
} from '#shared/project/project-types.ts';
import { PROPOSALS } from '../ko-editing.ts';
import { isAlike } from './hook-lines.ts';

/** Silence kept before and after speech, and the least distance to neighbouring speech. */
const LEAD_SECONDS = 0.15;
const TAIL_SECONDS = 0.25;
const NEIGHBOUR_GAP_SECONDS = 0.05;
const MAX_WIDENINGS = 50;
/** Seconds. No transition is placed between cuts closer together than this. */
const TOUCH_SECONDS = 0.05;
const TRANSITION: { kind: CutTransition; length: TransitionLength } = { kind: 'dissolve', length: 'short' };
const MAX_HOOK_LINE_CHARS = 24;

// ── Cuts that begin and end with speech ─────────────────────────────────────────────────────────────────

/** The times of proposed scenes are rounded. */
const ROUNDING_SECONDS = 0.01;

/** Extends a range to whole sentences with a little silence around them, or shrinks it to the speech inside it. */
export function snapRangeToSpeech(
  range: SourceSpan,
  sentences: readonly SourceSpan[],
  sourceDuration: SourceSeconds,
): SourceSpan {
  const spoken = sentences.filter(
    ({ start, end }) => Number.isFinite(start) && Number.isFinite(end) && end > start,
  );
  const limit = sourceDuration > 0 ? sourceDuration : Number.POSITIVE_INFINITY;
  const held = ({ start, end }: SourceSpan) => ({
    start: roundSeconds(Math.min(Math.max(0, start), limit)),
    end: roundSeconds(Math.min(Math.max(0, end), limit)),
  });

  let { start, end } = range;
  for (let pass = 0, grows = true; grows && pass < MAX_WIDENINGS; pass++) {
    const [from, to] = [start, end];
    for (const sentence of spoken) {
      if (sentence.start < from && from < sentence.end - ROUNDING_SECONDS)
        start = Math.min(start, sentence.start);
      if (sentence.start < to - ROUNDING_SECONDS && to < sentence.end) end = Math.max(end, sentence.end);
    }
    grows = start !== from || end !== to;
  }
  const plain = held({ start, end });

  let before = Number.NEGATIVE_INFINITY;
  let after = Number.POSITIVE_INFINITY;
  let first = Number.POSITIVE_INFINITY;
  let last = Number.NEGATIVE_INFINITY;
  let latestStart = Number.NEGATIVE_INFINITY;
  for (const sentence of spoken) {
    if (sentence.start < start && sentence.start >= latestStart) {
      latestStart = sentence.start;
      before = sentence.end;
    }
    if (sentence.end > end) after = Math.min(after, sentence.start);
    if (sentence.start >= start && sentence.start < end) {
      first = Math.min(first, sentence.start);
      last = Math.max(last, sentence.end);
    }
  }
  if (!Number.isFinite(first)) [first, last] = [start, end];

  const lead = Math.max(0, before + NEIGHBOUR_GAP_SECONDS, first - LEAD_SECONDS);
  const tail = Math.min(limit, last + TAIL_SECONDS, after - NEIGHBOUR_GAP_SECONDS);
  const snapped = held({
    start: first - start > LEAD_SECONDS ? lead : Math.min(start, lead),
    end: end - last > TAIL_SECONDS ? tail : Math.max(end, tail),
  });
  return cutKept(snapped.start, snapped.end) ? snapped : plain;
}

export function candidateCuts(
  candidate: RecommendCandidate,
  sourceDuration: SourceSeconds,
  sentences?: readonly SourceSpan[],
): CandidatePiece[] {
  const { startSeconds, endSeconds } = candidate;
  const limit = sourceDuration > 0 ? sourceDuration : Number.POSITIVE_INFINITY;
  const pieces = arePiecesOf(candidate, candidate.pieces) ? candidate.pieces : [{ startSeconds, endSeconds }];
  const cuts = pieces.flatMap(({ startSeconds, endSeconds, note }) => {
    const raw = { start: Math.max(0, startSeconds), end: Math.min(endSeconds, limit) };
    if (!(raw.end > raw.start)) return [];
    return { note, raw, ...(sentences ? snapRangeToSpeech(raw, sentences, sourceDuration) : raw) };
  });
  // When two pieces have grown into each other, both end halfway between their original edges.
  const inOrder = cuts.toSorted((one, other) => one.raw.start - other.raw.start);
  for (const [place, next] of inOrder.entries()) {
    const cut = inOrder[place - 1];
    if (!cut || cut.end <= next.start) continue;
    const middle = roundSeconds((cut.raw.end + next.raw.start) / 2);
    cut.end = Math.min(cut.end, middle);
    next.start = Math.max(next.start, middle);
  }
  return cuts
    .map(({ start, end, note }) => ({
      startSeconds: roundSeconds(start),
      endSeconds: roundSeconds(end),
      ...(note && { note }),
    }))
    .filter((cut) => cutKept(cut.startSeconds, cut.endSeconds));
}

// ── Pieces that the user changes ────────────────────────────────────────────────────────────────────────

function withPieces(candidate: RecommendCandidate, pieces: CandidatePiece[]): RecommendCandidate | null {
  if (!arePiecesOf(candidate, pieces)) return null;
  return {
    ...candidate,
    pieces,
    startSeconds: Math.min(...pieces.map((piece) => piece.startSeconds)),
    endSeconds: Math.max(...pieces.map((piece) => piece.endSeconds)),
  };
}

export function replaceCandidatePiece(
  candidate: RecommendCandidate,
  index: number,
  { from, to }: { from: SourceSeconds; to: SourceSeconds },
): RecommendCandidate | null {
  const { pieces, originalPieces = pieces } = candidate;
  if (!arePiecesOf(candidate, pieces) || !pieces[index] || !Number.isFinite(from) || !Number.isFinite(to))
    return null;
  const piece = { startSeconds: roundSeconds(from), endSeconds: roundSeconds(to), note: PROPOSALS.ownPiece };
  if (!cutKept(piece.startSeconds, piece.endSeconds)) return null;
  const changed = withPieces(candidate, pieces.with(index, piece));
  return changed && { ...changed, originalPieces };
}

const sameRange = (one: CandidatePiece) => (other: CandidatePiece) =>
  one.startSeconds === other.startSeconds && one.endSeconds === other.endSeconds;

/** Restores a proposed piece at its place among the others. Pieces that the user added stay before it. */
export function restoreCandidatePiece(
  candidate: RecommendCandidate,
  piece: CandidatePiece,
): RecommendCandidate | null {
  const { pieces = [], originalPieces = [] } = candidate;
  const original = originalPieces.findIndex(sameRange(piece));
  if (original < 0 || pieces.some(sameRange(piece))) return null;
  const placeOf = (one: CandidatePiece) => originalPieces.findIndex(sameRange(one));
  let at = pieces.findLastIndex((one) => placeOf(one) >= 0 && placeOf(one) < original) + 1;
  while (pieces[at] && placeOf(pieces[at]!) < 0) at += 1;
  return withPieces(candidate, pieces.toSpliced(at, 0, originalPieces[original]!));
}

// ── The clip itself ─────────────────────────────────────────────────────────────────────────────────────

interface CandidateContext {
  sourceDuration: SourceSeconds;
  clipId: string;
  firstCutId: string;
  /** Makes ids for emphasised words. */
  newId: () => string;
  sentences?: readonly (SourceSpan & { text?: string })[];
  /** The stretches of speech to which the cuts keep, if these aren't the sentences. */
  spans?: readonly SourceSpan[];
}

/**
 * Returns the edits that turn a proposal into a clip, to be applied as one step. Returns none when it shows nothing of
 * the source.
 */
export function candidateCommands(
  candidate: RecommendCandidate,
  { sourceDuration, clipId, firstCutId, newId, sentences, spans = sentences }: CandidateContext,
): EditCommand[] {
  const { title, hook, score, reason, hookAt, guide } = candidate;
  const cuts = candidateCuts(candidate, sourceDuration, spans);
  if (cuts.length === 0) return [];
  const idOf = (place: number) => (place === 0 ? firstCutId : `${firstCutId}-${place + 1}`);
  const imageQueries = cleanImageQueries(candidate.imageQueries, sourceDuration || undefined);
  const pick = cleanPick({ score, reason, imageQueries, hookAt, guide });
  const commands: EditCommand[] = [
    {
      type: 'add-clip',
      clipId,
      title,
      hook,
      segments: cuts.map(({ startSeconds, endSeconds }, place) => ({
        id: idOf(place),
        sourceStart: startSeconds,
        sourceEnd: endSeconds,
      })),
      ...(pick && { pick }),
    },
  ];
  for (const [place, cut] of cuts.entries()) {
    const before = cuts[place - 1];
    if (!before || Math.abs(cut.startSeconds - before.endSeconds) <= TOUCH_SECONDS) continue;
    const at = { clipId, segmentId: idOf(place) };
    commands.push(
      { type: 'set-segment-transition', ...at, transition: TRANSITION.kind },
      { type: 'set-segment-transition-style', ...at, length: TRANSITION.length },
    );
  }
  const opening = sentences?.find(({ end }) => end > cuts[0]!.startSeconds + ROUNDING_SECONDS)?.text ?? '';
  const [line1 = title, line2] = sermonTitleLines(candidate) ?? [title, secondLine(title, hook, opening)];
  if (line1) {
    const lines = { mode: 'fixed' as const, line1, ...(line2 && { line2 }) };
    commands.push({ type: 'set-title', clipId, title: lines, keepsName: true });
  }
  // The command toggles emphasis, so each word is sent only once. A second command would switch it off again.
  const emphasised = new Set<string>();
  const keywords = [...(churchExtraOf(candidate)?.emphasisKeywords ?? []), ...candidate.emphasisKeywords];
  for (const { text: given, color } of keywords) {
    const text = given.trim();
    if (!text || !isMemberOf(CAPTION_PALETTE_COLORS, color) || emphasised.has(text)) continue;
    emphasised.add(text);
    commands.push({ type: 'toggle-emphasis', clipId, keywordId: newId(), text, color });
  }
  return commands;
}

/** Returns the one or two title lines that the server wrote for a sermon short, or null when it wrote none. */
export function sermonTitleLines(candidate: RecommendCandidate): string[] | null {
  const lines = churchExtraOf(candidate)?.titleLines.flatMap((line) => line.trim() || []);
  return lines?.length ? lines : null;
}

/** Returns the hook as a second title line if it fits and differs from the title and the first caption. */
function secondLine(title: string, hook: string, opening: string): string | null {
  const line = hook.trim();
  const [above, below] = [lettersOf(title), lettersOf(line)];
  if (!below || Array.from(line).length > MAX_HOOK_LINE_CHARS) return null;
  return above.includes(below) || below.includes(above) || isAlike(line, opening) ? null : line;
}

// ── The list of proposals ───────────────────────────────────────────────────────────────────────────────

interface CandidateRow {
  candidate: RecommendCandidate;
  /** Position in the order of arrival. */
  index: number;
}

const lengthOf = ({ pieces, startSeconds, endSeconds }: RecommendCandidate) =>
  (pieces ?? [{ startSeconds, endSeconds }]).reduce(
    (sum, piece) => sum + piece.endSeconds - piece.startSeconds,
    0,
  );

/** Candidates of one search have ids that differ only in their numbers. */
const searchOf = (id: string) => id.replace(/(?:-\d+){1,2}$/, '');

/** Sorts search results first, grouped by search, then the other candidates by score. */
export function sortCandidateRows(
  rows: readonly CandidateRow[],
  sort?: 'time' | 'length' | 'score',
): CandidateRow[] {
  const sorted = (weightOf: (candidate: RecommendCandidate) => number, list = rows) =>
    list.toSorted(
      (one, other) => weightOf(one.candidate) - weightOf(other.candidate) || one.index - other.index,
    );
  if (sort === 'time') return sorted((candidate) => candidate.startSeconds);
  if (sort === 'length') return sorted(lengthOf);
  const found = sorted(() => 0).filter(({ candidate }) => candidate.origin === 'search');
  const searches = [...new Set(found.map(({ candidate }) => searchOf(candidate.id)))];
  const others = rows.filter(({ candidate }) => candidate.origin !== 'search');
  return [
    ...sorted((candidate) => searches.indexOf(searchOf(candidate.id)), found),
    ...sorted((candidate) => -(candidate.score ?? -1), others),
  ];
}
