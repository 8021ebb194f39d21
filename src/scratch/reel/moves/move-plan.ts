/** Computes where the movement across a photo begins and ends. */
import type { Box } from '#geometry/crop-framing.ts';
import { clamp } from '#shared/numbers.ts';
import type { Point } from '#shared/render/caption-types.ts';
import type { MoveId, MovePlan, Travel, WindowMove, WindowMoveId } from '#shared/scratch/shots.ts';
import { round3 } from '../reel-plan.ts';
import { boxesCenter, insideFrame, type ViewWindow } from './frame-places.ts';

/** Zoom for each second of a cut, and its limits. */
const RATE = 0.04;
const AMOUNT = { min: 0.06, max: 0.18 } as const;
/** Largest movement of a pan to either side within a close view. */
const CLOSE_PAN = 0.18;
/**
 * Limits the factor that a pan adds, not the final zoom: a close view at 1.5 may reach 1.8.
 */
const PAN_ZOOM_MAX = 1.2;
const PUNCH_AT = 0.15;
const RISE_SETTLE = 0.03;
const FOCUS_ZOOM = 1.25;
const DEFAULT_FOCUS: Point = { x: 0.5, y: 0.4 };

export interface MoveSetting {
  seconds: number;
  /** The visible part in a close view. */
  base?: ViewWindow;
  focus?: Point;
  boxes?: readonly Box[];
  punchAt?: number;
}

/**
 * A cut of 2 seconds gives 0.08. The limits take over below 1.5 and above 4.5 seconds.
 */
const strengthFor = (seconds: number) => round3(clamp(seconds * RATE, AMOUNT.min, AMOUNT.max));
const travel = (from: number, to = from): Travel => [round3(from), round3(to)];
const back = ([from, to]: Travel): Travel => [to, from];
const share = (value: number) => clamp(value, 0, 1);

function windowsOf(
  id: WindowMoveId,
  { seconds, base, focus, boxes = [] }: MoveSetting,
): Omit<WindowMove, 'id'> {
  const strength = strengthFor(seconds);
  const z0 = Math.max(1, base?.z ?? 1);
  const centre = { x: share(base?.cx || 0.5), y: share(base?.cy || 0.5) };

  // Zooms from the base view towards the aim. The aim is only kept within the picture, so a window
  // may reach past the edge here; `motionExpr` and `cutsBox` push it back inside.
  const approach = (factor: number, aim = focus ?? centre) => ({
    z: travel(z0, z0 * factor),
    cx: travel(centre.x, share(aim.x)),
    cy: travel(centre.y, share(aim.y)),
  });
  const pan = (around: number, least: number, perSecond: number) => {
    const z = round3(z0 * clamp(least + perSecond * seconds, least, PAN_ZOOM_MAX));
    // A reach of 1 goes past both edges, so `insideFrame` stops the pan exactly at them: with zoom
    // 1.18 the centre runs from 0.424 to 0.576. A close view moves at most 0.18 to either side.
    const reach = base ? CLOSE_PAN : 1;
    return { z: travel(z), way: travel(insideFrame(around - reach, z), insideFrame(around + reach, z)) };
  };

  switch (id) {
    case 'in':
      return approach(1 + strength);
    case 'out': {
      const { z, cx, cy } = approach(1 + strength + 0.02);
      // Runs the approach backwards, so the cut ends on the base view.
      return { z: back(z), cx: back(cx), cy: back(cy) };
    }
    case 'punch':
      return { ...approach(1 + Math.min(strength, 0.05)), punchAt: PUNCH_AT };
    case 'focus':
      return approach(FOCUS_ZOOM, focus ?? boxesCenter(boxes) ?? DEFAULT_FOCUS);
    case 'pan-lr':
    case 'pan-rl': {
      const { z, way } = pan(centre.x, 1.12, 0.03);
      return { z, cx: id === 'pan-lr' ? way : back(way), cy: travel(centre.y) };
    }
    case 'pan-tb':
    case 'rise': {
      const { z, way } = pan(centre.y, 1.15, 0.02);
      const cx = travel(centre.x);
      // `rise` uses the downward path in reverse: `cy` decreases, and the window climbs the
      // picture.
      return id === 'rise' ? { z, cx, cy: back(way), settle: RISE_SETTLE } : { z, cx, cy: way };
    }
  }
}

export function motionPlan(id: MoveId, setting: MoveSetting): MovePlan {
  // These movements have no windows, so callers must check for `z` before they read one.
  if (id === 'scroll' || id === 'split' || id === 'parallax') return { id };
  const plan: WindowMove = { id, ...windowsOf(id, setting) };
  // Replaces the default time of `punch`, and adds a punch to any other movement with windows.
  if (setting.punchAt !== undefined) plan.punchAt = round3(setting.punchAt);
  return plan;
}
