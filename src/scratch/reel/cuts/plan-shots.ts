/** Divides every scene of a reel into shots of about two seconds. The same input always gives the same plan. */
import type { CutSummary } from '#shared/scratch/bake.ts';
import type { SceneRole } from '#shared/scratch/plan.ts';
import type { ReelShot } from '#shared/scratch/shots.ts';
import { framesOf, REEL, round3, sumOf } from '../reel-plan.ts';
import { type CutInput, createCutter, type TimedShot } from './cutter.ts';
import { planVideos, sceneShots } from './scene-shots.ts';

const WHIPS_MAX = 3;

export interface ShotPlan {
  /** One list for each scene. Its frames add up to those of the scene. */
  cuts: ReelShot[][];
  roles: SceneRole[];
  summary: Omit<CutSummary, 'onBeat' | 'bounds' | 'cues'>;
}

/** Converts seconds to frames. The last cut takes the frames left over by rounding. */
function inFrames(timed: readonly TimedShot[], span: number): ReelShot[] {
  const shots = timed.map(({ seconds, ...shot }) => ({ ...shot, frames: Math.max(1, framesOf(seconds)) }));
  const last = shots.at(-1);
  if (last) last.frames = Math.max(1, last.frames + span - sumOf(shots.map(({ frames }) => frames)));
  return shots;
}

/**
 * Marks whip transitions where the scenes' role changes. If there are too many, only the first, middle and last change
 * get one.
 */
function addWhips(cuts: ReelShot[][], roles: readonly SceneRole[]): void {
  const changes = cuts.flatMap(([first], index) =>
    first && cuts[index - 1]?.length && roles[index] !== roles[index - 1] ? [first] : [],
  );
  const last = changes.length - 1;
  const chosen = changes.length > WHIPS_MAX ? [0, Math.round(last / 2), last] : changes.keys();
  for (const place of chosen) changes[place]!.whip = true;
}

function summaryOf(shots: readonly ReelShot[]): ShotPlan['summary'] {
  const lengths = shots.map(({ frames }) => frames / REEL.fps);
  return {
    cuts: shots.length,
    avg: round3(sumOf(lengths) / Math.max(1, shots.length)),
    longest: round3(Math.max(0, ...lengths)),
    first: round3(lengths[0] ?? 0),
    motions: [...new Set(shots.map((shot) => (shot.kind === 'picture' && shot.motion?.id) || shot.kind))],
    whips: shots.filter(({ whip }) => whip).length,
  };
}

export function planShots(input: CutInput): ShotPlan {
  const cutter = createCutter(input);
  const videos = planVideos(cutter);
  const cuts = cutter.scenes.map((scene) =>
    scene.frames > 0 ? inFrames(sceneShots(cutter, scene, videos), scene.frames) : [],
  );
  const roles = cutter.scenes.map(({ role }) => role);
  addWhips(cuts, roles);
  return { cuts, roles, summary: summaryOf(cuts.flat()) };
}
