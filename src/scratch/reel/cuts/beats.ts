/**
 * Aligns the cuts of a reel with the beats of its track, and adds a few sound effects. The music starts with the reel.
 */
import { BGM_BEATS } from '#media/music/bgm-beats.ts';
import { steady } from '#media/music/hit-measure.ts';
import type { CutCue, ReelPlan } from '#shared/scratch/bake.ts';
import type { ReelShot } from '#shared/scratch/shots.ts';
import { framesOf, REEL, round3 } from '../reel-plan.ts';
import { nearestOf } from './lengths.ts';
import type { ShotPlan } from './plan-shots.ts';

/**
 * Seconds by which the border between two scenes may move, since a voice begins there. A cut this close to a beat
 * counts as being on it.
 */
const TOLERANCE = 0.12;
/** Seconds by which a cut inside a scene may move. */
const INNER_REACH = 0.45;
const MIN_FRAMES = framesOf(1);
const MAX_FRAMES = framesOf(2.9);

const SFX_MAX = 6;
/**
 * `lead` is how many seconds the sound starts before its moment. When there are too many sounds, those with a lower
 * `rank` are kept.
 */
const CUES = {
  pop: { lead: 0, volume: 0.4, rank: 0 },
  'trans-swoosh': { lead: 0.12, volume: 0.32, rank: 1 },
  'whoosh-high': { lead: 0.08, volume: 0.26, rank: 2 },
} as const;

type BeatTable = Readonly<Record<string, { hits: readonly number[] }>>;

/** Selects a track so that reels of the same mood take turns. Shipped tracks without a clear beat are left out. */
export function bgmTurn(
  mood: string,
  catalog: readonly { file: string; mood: string; remote?: boolean }[],
  turn: number,
  beats: BeatTable = BGM_BEATS,
): { file: string; remote: boolean } | null {
  const rows = catalog.filter((row) => row.mood === mood);
  const list = [
    ...rows.filter(({ file, remote }) => !remote && steady(beats[file])),
    ...rows.filter(({ remote }) => remote),
  ];
  const row = list[turn % list.length];
  return row ? { file: row.file, remote: row.remote === true } : null;
}

/** `hits` is given for downloaded tracks, which aren't in the table. */
export function beatGrid(file: string, duration: number, hits = BGM_BEATS[file]?.hits ?? []): number[] {
  return steady({ hits }) ? hits.filter((hit) => hit >= 0 && hit <= duration + 1) : [];
}

/** A video can't get longer, because it would freeze on its last frame. */
const canTake = ({ kind, frames }: ReelShot, change: number) =>
  frames + change >= MIN_FRAMES && (change < 0 || (kind !== 'video' && frames + change <= MAX_FRAMES));

/** Moves cuts to beats by passing frames between neighbouring cuts, so that the reel keeps its length. */
export function snapToBeats(
  planned: readonly (readonly ReelShot[])[],
  grid: readonly number[],
): { cuts: ReelShot[][]; onBeat: number; bounds: number } {
  const cuts = planned.map((shots) => shots.map((shot) => ({ ...shot })));
  const openers = new Set(cuts.map(([first]) => first));
  const shots = cuts.flat();
  let [position, onBeat] = [0, 0];

  for (const [index, right] of shots.slice(1).entries()) {
    const left = shots[index]!;
    position += left.frames;
    const beat = nearestOf(grid, position / REEL.fps, openers.has(right) ? TOLERANCE : INNER_REACH);
    const move = beat === undefined ? 0 : framesOf(beat) - position;
    if (canTake(left, move) && canTake(right, -move)) {
      left.frames += move;
      right.frames -= move;
      position += move;
    }
    if (nearestOf(grid, position / REEL.fps, TOLERANCE + 0.5 / REEL.fps) !== undefined) onBeat += 1;
  }
  return { cuts, onBeat, bounds: Math.max(0, shots.length - 1) };
}

/** Returns sounds for the opening, for whip transitions and for changes of the scenes' role, in order of time. */
export function sfxCues({
  cuts,
  roles,
  plan,
}: Pick<ShotPlan, 'cuts' | 'roles'> & { plan: ReelPlan }): CutCue[] {
  const cues: CutCue[] = [];
  const add = (sound: CutCue['sound'], moment: number) => {
    const { lead, volume } = CUES[sound];
    cues.push({ sound, at: round3(Math.max(0, moment - lead)), volume });
  };

  const opening = cuts[0]?.[0];
  const move = opening?.kind === 'picture' ? opening.motion : undefined;
  if (move && 'punchAt' in move && move.punchAt !== undefined) add('pop', move.punchAt);
  for (const [index, [first]] of cuts.entries()) {
    const start = framesOf(plan.scenes[index]?.start ?? 0) / REEL.fps;
    if (first?.whip) add('trans-swoosh', start);
    else if (first && index > 0 && roles[index] !== roles[index - 1]) add('whoosh-high', start);
  }
  return cues
    .sort((one, other) => CUES[one.sound].rank - CUES[other.sound].rank)
    .slice(0, SFX_MAX)
    .sort((one, other) => one.at - other.at);
}
