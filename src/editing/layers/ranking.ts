// Makes ranking videos: scenes of the source fill a board of ranks, and one clip counts them down.
import type { SourceSeconds } from '#shared/clocks.ts';
import { clamp } from '#shared/numbers.ts';
import { candidateRanges } from '#shared/project/checks/recommendation.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import {
  MAX_RANK_ITEMS,
  type Project,
  type RecommendCandidate,
  roundSeconds,
} from '#shared/project/project-types.ts';
import { snapRangeToSpeech } from '../proposals/candidate-cuts.ts';
import { tidy } from '../script/speech.ts';
import { RANKING_TEXTS } from './ko-ranking.ts';
import { textLookPreset } from './text-styles.ts';

interface Span {
  start: SourceSeconds;
  end: SourceSeconds;
}

export interface RankScene {
  key: string;
  kind: 'here' | 'proposed' | 'spoken';
  label: string;
  ranges: Span[];
  score?: number;
}

export interface RankSlotBoard {
  count: number;
  /** The first slot is rank 1. Slots beyond `count` are kept for when the user raises the count again. */
  slots: readonly { scene?: RankScene }[];
}

interface BoardProblem {
  kind: keyof typeof RANKING_TEXTS.problems;
  ranks: number[];
  text: string;
}

type Source = Pick<Project, 'source' | 'transcript'>;

export const RANK_COUNTS = { min: 3, max: MAX_RANK_ITEMS } as const;
/**
 * Seconds. Sentences are joined up to `group`. A scene longer than `longest` is cut to a `window` that starts `leadIn`
 * before its key moment.
 */
const SCENE = { group: 9, pause: 1.2, longest: 14, window: 8, leadIn: 2 };
/** Seconds. Neighbouring scenes may overlap by this much silence between their sentences. */
const SHARED_AIR = 0.4;

const ranksOf = ({ count }: RankSlotBoard) =>
  Array.from({ length: clamp(Math.round(count), RANK_COUNTS.min, RANK_COUNTS.max) }, (_, place) => place + 1);

export const sceneLength = ({ ranges }: RankScene) =>
  ranges.reduce((sum, { start, end }) => sum + Math.max(0, end - start), 0);

const overlap = (one: RankScene, other: RankScene) =>
  one.ranges.some((a) =>
    other.ranges.some((b) => Math.min(a.end, b.end) - Math.max(a.start, b.start) > SHARED_AIR),
  );

function sentenceGroups({ transcript }: Source): (Span & { text: string })[] {
  const groups: (Span & { text: string })[] = [];
  for (const { start, end, text } of transcript?.sentences ?? []) {
    if (!(end > start)) continue;
    const last = groups.at(-1);
    if (last && start - last.end < SCENE.pause && end - last.start <= SCENE.group) last.end = end;
    else groups.push({ start, end, text: tidy(text) });
  }
  return groups;
}

function spanAround(project: Source, wanted: SourceSeconds, groups: readonly Span[]): Span {
  const duration = project.source?.durationSeconds ?? 0;
  const time = clamp(wanted, 0, duration);
  const group = groups.find(({ start, end }) => start <= time && time <= end);
  if (group && group.end - group.start <= SCENE.longest) return { start: group.start, end: group.end };
  const room = group ?? { start: 0, end: duration };
  const start = Math.max(room.start, time - SCENE.leadIn);
  const window = { start: roundSeconds(start), end: roundSeconds(Math.min(room.end, start + SCENE.window)) };
  // The window is cut at words. Snapping it to sentences would grow it back to the long scene.
  return group ? snapRangeToSpeech(window, project.transcript?.words ?? [], duration) : window;
}

const sceneOf = (kind: RankScene['kind'], label: string, { start, end }: Span): RankScene => ({
  key: `${kind}:${start}-${end}`,
  kind,
  label,
  ranges: [{ start, end }],
});

export function hereScene(project: Source, time: SourceSeconds): RankScene {
  return sceneOf('here', RANKING_TEXTS.here, spanAround(project, time, sentenceGroups(project)));
}

/**
 * Returns scenes for a board: first the openings of the proposed scenes, then everything else that is said, the longest
 * first.
 */
export function rankingScenes(project: Source, proposed: readonly RecommendCandidate[]): RankScene[] {
  const groups = sentenceGroups(project);
  const openings = proposed.flatMap((candidate) => {
    const [range] = candidateRanges(candidate);
    const group = range && groups.find(({ end }) => end > range.start + SHARED_AIR);
    if (!group) return [];
    return {
      ...sceneOf('proposed', candidate.title, spanAround(project, group.start, [group])),
      score: candidate.score ?? 0,
    };
  });
  const spoken = groups.map((group) =>
    sceneOf('spoken', group.text, spanAround(project, group.start, [group])),
  );
  return [...openings, ...spoken.sort((one, other) => sceneLength(other) - sceneLength(one))];
}

/** Fills empty slots with the best scenes that aren't on the board yet. */
export function fillRankingSlots(board: RankSlotBoard, scenes: readonly RankScene[]): RankSlotBoard {
  const best = scenes
    .filter((scene) => sceneLength(scene) > 0)
    .sort((one, other) => (other.score ?? -1) - (one.score ?? -1));
  const ranks = ranksOf(board);
  const inUse = ranks.flatMap((rank) => board.slots[rank - 1]?.scene ?? []);
  const slots = ranks.map((rank) => {
    const slot = board.slots[rank - 1] ?? {};
    if (slot.scene) return slot;
    const scene = best.find((next) => inUse.every((used) => used.key !== next.key && !overlap(used, next)));
    if (scene) inUse.push(scene);
    return scene ? { scene } : slot;
  });
  return { ...board, slots: [...slots, ...board.slots.slice(slots.length)] };
}

export function rankingBoardProblem(board: RankSlotBoard): BoardProblem | null {
  const all = ranksOf(board);
  const sceneAt = (rank: number) => board.slots[rank - 1]?.scene;
  const problem = (kind: BoardProblem['kind'], ranks: number[]) =>
    ranks.length > 0
      ? { kind, ranks, text: RANKING_TEXTS.problems[kind](ranks.map(RANKING_TEXTS.rank).join(', ')) }
      : null;
  const like = (rank: number, test: (one: RankScene, other: RankScene) => boolean) =>
    all.filter((other) => other === rank || test(sceneAt(rank)!, sceneAt(other)!));
  return (
    problem(
      'missing',
      all.filter((rank) => !sceneAt(rank)),
    ) ??
    problem(
      'empty',
      all.filter((rank) => sceneLength(sceneAt(rank)!) <= 0),
    ) ??
    problem(
      'same',
      all.map((rank) => like(rank, (one, other) => one.key === other.key)).find(({ length }) => length > 1) ??
        [],
    ) ??
    problem(
      'overlap',
      all.filter((rank) => like(rank, overlap).length > 1),
    )
  );
}

/**
 * Returns the edits that make one clip of a complete board. It starts with the last rank, and each scene shows its
 * number.
 */
export function rankingCommands(
  project: Source,
  board: RankSlotBoard,
  clipId: string,
  newId: () => string,
): EditCommand[] {
  const duration = project.source?.durationSeconds ?? 0;
  const ranks = ranksOf(board).reverse();
  let at = 0;
  const parts = ranks.map((rank) => {
    const spans = board.slots[rank - 1]!.scene!.ranges.map((range) =>
      snapRangeToSpeech(range, project.transcript?.words ?? [], duration),
    );
    const from = at;
    for (const { start, end } of spans) at += end - start;
    const number = { ...textLookPreset('variety'), size: 110, y: 0.11, align: 'center' } as const;
    return {
      cuts: spans.map(({ start, end }) => ({ id: newId(), sourceStart: start, sourceEnd: end })),
      layer: { ...number, id: newId(), kind: 'text', text: RANKING_TEXTS.rank(rank), from, to: at } as const,
    };
  });
  return [
    { type: 'add-clip', clipId, title: RANKING_TEXTS.clip, segments: parts.flatMap(({ cuts }) => cuts) },
    ...parts.map(({ layer }) => ({ type: 'add-layer', clipId, layer }) as const),
  ];
}
