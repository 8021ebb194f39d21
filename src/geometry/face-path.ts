/**
 * The moving crop window of a cut, written as ffmpeg expressions in `t`, seconds from the start of the piece. An
 * axis is a share 0 to 1 of the room that the crop leaves. Commas are left for the caller to escape.
 */

import { clamp, decimalText, roundTo } from '#shared/numbers.ts';
import type { FacePath, FacePathKey } from '#shared/render/render-types.ts';

export interface EaseExpressions {
  zoom: string;
  alignX: string;
  alignY: string;
}

const AXES = {
  alignX: { speed: 'vx', centre: 'cx', base: 'baseW' },
  alignY: { speed: 'vy', centre: 'cy', base: 'baseH' },
} as const;
type Axis = keyof typeof AXES;

const num = (value: number) => decimalText(roundTo(value, 6));
/** `t` counted from a moment. */
const since = (seconds: number) => (seconds >= 0 ? `(t-${num(seconds)})` : `(t+${num(-seconds)})`);

/**
 * One axis of a path: its first place, then for every span between two keys a rise that is nothing before the span
 * and whole behind it. A flat sum, because ffmpeg's expressions nest only a hundred levels deep.
 */
export function axisExpr(keys: readonly FacePathKey[], axis: Axis, t0 = 0): string {
  const first = keys[0];
  const last = keys.at(-1);
  if (!first || !last) return '0.5';
  const speedOf = (key: FacePathKey) => (key[AXES[axis].speed] || 0) / 100;
  const terms = [num(clamp(first[axis] / 100, 0, 1))];
  keys.slice(1).forEach((to, index) => {
    const from = keys[index]!;
    const rise = (to[axis] - from[axis]) / 100;
    const [va, vb] = [speedOf(from), speedOf(to)];
    if ([rise, va, vb].every((value) => Math.abs(value) < 1e-9)) return;
    const [start, end] = [from.t - t0, to.t - t0];
    const h = to.t - from.t;
    if (h <= 1e-6) {
      terms.push(`if(lt(t,${num(end)}),0,${num(rise)})`);
      return;
    }
    // A cubic with these values and speeds at both ends, as nested products.
    const c2 = (3 * rise - h * (2 * va + vb)) / h ** 2;
    const c3 = (h * (va + vb) - 2 * rise) / h ** 3;
    const u = since(start);
    const partial = `${u}*(${num(va)}+${u}*(${num(c2)}+${u}*(${num(c3)})))`;
    terms.push(`if(lt(t,${num(start)}),0,if(lt(t,${num(end)}),${partial},${num(rise)}))`);
  });
  const drift = speedOf(last);
  if (Math.abs(drift) >= 1e-9) {
    terms.push(`if(lt(t,${num(last.t - t0)}),0,${since(last.t - t0)}*${num(drift)})`);
  }
  return terms.join('+');
}

/** The zoom and the window's place while a cut eases over from the one before; null for a path without an ease. */
export function easeExprs(path: FacePath | undefined): EaseExpressions | null {
  const ease = path?.ease;
  if (!ease || !(ease.seconds > 0)) return null;
  const z1 = path.zoom || 1;
  const z0 = ease.zoom || 1;
  const pullOut =
    ease.via && ease.via > 0 ? Math.min(0, Math.log(ease.via) - (Math.log(z0) + Math.log(z1)) / 2) : 0;

  const u = `((t-${num(ease.at)})/${num(ease.seconds)})`;
  const share = `if(lt(t,${num(ease.at)}),0,if(lt(t,${num(ease.at + ease.seconds)}),${u}*${u}*(3-2*${u}),1))`;
  const dip = pullOut < 0 ? `+${num(4 * pullOut)}*(${share})*(1-(${share}))` : '';
  const zoom = `exp(${num(Math.log(z0))}+${num(Math.log(z1) - Math.log(z0))}*(${share})${dip})`;

  // The centre of the window is what moves evenly; its align would let the face slide out while the zoom changes.
  const place = (axis: Axis) => {
    const from = num(ease[AXES[axis].centre]);
    const base = ease[AXES[axis].base];
    const target = Math.min(1, base / z1);
    const to = `((${axisExpr(path.keys, axis)})*${num(1 - target)}+${num(target / 2)})`;
    const size = `min(1,${num(base)}/(${zoom}))`;
    return `max(0,min(1,(${from}+(${to}-${from})*(${share})-(${size})/2)/max(0.000001,1-(${size}))))`;
  };
  return { zoom, alignX: place('alignX'), alignY: place('alignY') };
}
