/**
 * Chooses how a picture moves in a cut. The movement suits the picture's shape, differs from the previous cut, and
 * doesn't cut through text.
 */
import type { Point } from '#shared/render/caption-types.ts';
import type { ScenePhotoKind, SceneRole } from '#shared/scratch/plan.ts';
import type { MoveId } from '#shared/scratch/shots.ts';
import { round3 } from '../reel-plan.ts';
import { bigBoxes, boxesCenter, cutsBox } from './frame-places.ts';
import { type MoveSetting, motionPlan } from './move-plan.ts';

/** A picture with a more extreme aspect than this is a long strip or a panorama. */
export const TALL = 2.2;
/** Largest share of a reel's cuts that may have the same movement. */
const SHARE_MAX = 0.35;
const CHOICES = 3;

/** Movements in the same group look alike. */
const GROUP: Readonly<Record<MoveId, string>> = {
  in: 'zin',
  out: 'zout',
  'pan-lr': 'h',
  'pan-rl': 'h',
  'pan-tb': 'v',
  rise: 'v',
  scroll: 'v',
  punch: 'zin',
  focus: 'zin',
  split: 'pair',
  parallax: 'zin',
};
const PLAIN_ZOOMS: readonly MoveId[] = ['in', 'out'];
const NO_ACCENT: readonly MoveId[] = ['punch', 'scroll', 'parallax'];

export interface PictureCut extends Omit<MoveSetting, 'punchAt'> {
  role?: SceneRole;
  kind?: ScenePhotoKind;
  /** Width divided by height. */
  aspect: number;
  faces?: number;
  closeUp?: boolean;
  /** Set when the subject can't be separated from its background. */
  blends?: boolean;
  /** Set when the subject must not change its place in the frame. */
  steady?: boolean;
}

/** The movements of the reel so far. */
export interface MoveHistory {
  prev?: MoveId;
  counts: Partial<Record<MoveId, number>>;
  /** Number of cuts in the whole reel. */
  total: number;
  /** Increases with every choice, so that equally good movements take turns. */
  seed: number;
}

/** Returns the most suitable movements first. */
function shapeCandidates({ kind, aspect, faces, closeUp, blends }: PictureCut): MoveId[] {
  if (kind === 'detail' && 1 / aspect > TALL) return ['scroll'];
  if (aspect > TALL) return ['pan-lr', 'pan-rl'];
  if (kind === 'screen') return closeUp ? ['pan-tb', 'in', 'out'] : ['focus', 'in', 'pan-tb', 'out'];
  if (kind === 'product') {
    if (closeUp) return ['pan-tb', 'rise', 'out', 'in'];
    return blends ? ['rise', 'in', 'out', 'punch'] : ['rise', 'parallax', 'in', 'out', 'punch'];
  }
  if (faces) return closeUp ? ['out', 'in'] : ['in', 'out', 'pan-tb'];
  if (kind === 'detail') return ['pan-tb', 'focus', 'in', 'rise', 'out'];
  if (aspect >= 1) return ['pan-lr', 'pan-rl', 'in', 'out', 'rise'];
  return ['in', 'pan-tb', 'out', 'rise', 'pan-lr', 'pan-rl'];
}

function candidatesOf(cut: PictureCut): MoveId[] {
  const { role, kind, closeUp, steady } = cut;
  if (steady) return [...PLAIN_ZOOMS];
  const byRole: MoveId[] = [];
  if (role === 'cta' && kind !== 'detail') byRole.push('out');
  if (role === 'hook' && kind === 'product' && !closeUp) byRole.push('punch');
  return [...new Set([...byRole, ...shapeCandidates(cut)])];
}

/** `punch` adds a short sudden zoom to the movement. `focus` is the point that a zoom approaches. */
export function pickMotion(
  cut: PictureCut,
  { prev, counts, total, seed }: MoveHistory,
): { id: MoveId; punch: boolean; focus?: Point } {
  const boxes = bigBoxes(cut.boxes ?? []);
  const aim = cut.focus ?? boxesCenter(boxes);
  const focus = aim && { x: round3(aim.x), y: round3(aim.y) };

  const keepsText = (id: MoveId) => {
    const plan = motionPlan(id, { ...cut, focus });
    if (!('z' in plan)) return true;
    const ends = ([0, 1] as const).map((end) => ({ z: plan.z[end], cx: plan.cx[end], cy: plan.cy[end] }));
    return !ends.some((window) => boxes.some((box) => cutsBox(window, box)));
  };
  const usesOf = (id: MoveId) => counts[id] ?? 0;
  const differs = (id: MoveId) => !prev || GROUP[id] !== GROUP[prev];
  const cap = Math.max(1, Math.floor(SHARE_MAX * total));

  const candidates = candidatesOf(cut).filter(differs);
  const fitting = candidates.filter((id) => usesOf(id) < cap && keepsText(id)).slice(0, CHOICES);
  const inTurn = fitting.map((_, place) => fitting[(place + seed) % fitting.length]!);
  const [leastUsed] = inTurn.sort((one, other) => usesOf(one) - usesOf(other));
  const id = leastUsed ?? candidates[0] ?? PLAIN_ZOOMS.find(differs)!;
  return { id, punch: (cut.role === 'hook' || cut.role === 'offer') && !NO_ACCENT.includes(id), focus };
}
