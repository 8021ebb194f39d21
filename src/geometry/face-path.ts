/**
 * The moving crop window of a cut. The stage and stills read its place at a given time, and films get the same curve as
 * ffmpeg expressions in `t`, the seconds since the start of the piece. In these expressions a place is a share from 0
 * to 1. Callers have to escape the commas.
 */

import { clamp, decimalText, roundTo } from '#shared/numbers.ts';
import type { FaceFraming, FacePath, FacePathEase, FacePathKey } from '#shared/render/render-types.ts';
import { type StepTerm, stepSum } from '#shared/render/step-sum.ts';

export interface EaseExpressions {
  zoom: string;
  alignX: string;
  alignY: string;
}

const AXES = {
  alignX: { speed: 'vx', centre: 'cx', base: 'baseW' },
  alignY: { speed: 'vy', centre: 'cy', base: 'baseH' },
} as const;
export type Axis = keyof typeof AXES;

/**
 * The cubic curve between two keys, with the places and speeds that they define. `u` is the time since the first key.
 */
export function hermite(from: FacePathKey, to: FacePathKey, axis: Axis) {
  const [va, vb] = [from[AXES[axis].speed], to[AXES[axis].speed]];
  const [h, rise] = [to.t - from.t, to[axis] - from[axis]];
  const c2 = (3 * rise - h * (2 * va + vb)) / h ** 2;
  const c3 = (h * (va + vb) - 2 * rise) / h ** 3;
  return {
    c2,
    c3,
    place: (u: number) => from[axis] + u * (va + u * (c2 + u * c3)),
    speed: (u: number) => va + u * (2 * c2 + 3 * c3 * u),
    acceleration: (u: number) => 2 * c2 + 6 * c3 * u,
  };
}

/**
 * The key for a moment. The window doesn't move before the first key, and continues at the last key's speed after it.
 */
function keyAt({ keys }: FacePath, t: number): FacePathKey {
  const next = keys.findIndex((key) => !(t > key.t));
  if (next === 0 || keys.length === 0) return { alignX: 50, alignY: 50, ...keys[0], t, vx: 0, vy: 0 };
  if (next < 0) {
    const { alignX, alignY, vx, vy, t: end } = keys.at(-1)!;
    return { t, alignX: alignX + vx * (t - end), alignY: alignY + vy * (t - end), vx, vy };
  }
  const [from, to] = [keys[next - 1]!, keys[next]!];
  const [x, y, u] = [hermite(from, to, 'alignX'), hermite(from, to, 'alignY'), t - from.t];
  return { t, alignX: x.place(u), alignY: y.place(u), vx: x.speed(u), vy: y.speed(u) };
}

export const roundedKey = ({ t, alignX, alignY, vx, vy }: FacePathKey, decimals: number): FacePathKey => ({
  t: roundTo(t, decimals),
  alignX: roundTo(alignX, decimals),
  alignY: roundTo(alignY, decimals),
  vx: roundTo(vx, decimals),
  vy: roundTo(vy, decimals),
});

/** The part of a path between two times. Its own times start at 0. */
export function pathWithin(path: FacePath, from: number, to: number): FacePath | null {
  if (path.keys.length === 0) return null;
  const inner = path.keys.filter(({ t }) => t > from + 1e-6 && t < to - 1e-6);
  const keys = [keyAt(path, from), ...inner, ...(to > from + 1e-6 ? [keyAt(path, to)] : [])];
  return {
    zoom: path.zoom,
    keys: keys.map((key) => roundedKey({ ...key, t: key.t - from }, 4)),
    ...(path.ease && { ease: { ...path.ease, at: roundTo(path.ease.at - from, 4) } }),
  };
}

/** The centre of a window that shows `size` of the source, as a share of the source. */
export const windowCentre = (align: number, size: number) => (align / 100) * (1 - size) + size / 2;

/** How far the zoom moves out on its way between two values, on a logarithmic scale. */
const pullOutOf = ({ via, zoom }: FacePathEase, endZoom: number) =>
  via && via > 0 ? Math.min(0, Math.log(via) - (Math.log(zoom || 1) + Math.log(endZoom)) / 2) : 0;

export function framingAt(path: FacePath, t: number): FaceFraming {
  const { ease } = path;
  const endZoom = path.zoom || 1;
  const key = keyAt(path, t);
  if (!ease || !(ease.seconds > 0) || t >= ease.at + ease.seconds)
    return { zoom: endZoom, alignX: key.alignX, alignY: key.alignY };
  const u = clamp((t - ease.at) / ease.seconds, 0, 1);
  const share = u * u * (3 - 2 * u);
  const dip = Math.exp(4 * pullOutOf(ease, endZoom) * share * (1 - share));
  const zoom = (ease.zoom || 1) ** (1 - share) * endZoom ** share * dip;
  const place = (axis: Axis) => {
    const [from, base] = [ease[AXES[axis].centre], ease[AXES[axis].base]];
    const to = windowCentre(key[axis], Math.min(1, base / endZoom));
    const size = Math.min(1, base / zoom);
    return 1 - size < 1e-6 ? 50 : 100 * clamp((from + (to - from) * share - size / 2) / (1 - size), 0, 1);
  };
  return { zoom, alignX: place('alignX'), alignY: place('alignY') };
}

const num = (value: number) => decimalText(roundTo(value, 6));
/** An expression for the time since a moment. */
const since = (seconds: number) => (seconds >= 0 ? `(t-${num(seconds)})` : `(t+${num(-seconds)})`);

/**
 * The expression for one axis of a path. It is a sum of the first place and one term for each pair of keys. A term is 0
 * before its pair and constant after it.
 */
export function axisExpr(keys: readonly FacePathKey[], axis: Axis, t0 = 0): string {
  const first = keys[0];
  const last = keys.at(-1);
  if (!first || !last) return '0.5';
  const speedOf = (key: FacePathKey) => (key[AXES[axis].speed] || 0) / 100;
  const place = clamp(first[axis] / 100, 0, 1);
  const terms: StepTerm[] = [{ from: first.t - t0, text: num(place), rest: place }];
  keys.slice(1).forEach((to, index) => {
    const from = keys[index]!;
    const rise = (to[axis] - from[axis]) / 100;
    const [va, vb] = [speedOf(from), speedOf(to)];
    if ([rise, va, vb].every((value) => Math.abs(value) < 1e-9)) return;
    const [start, end] = [from.t - t0, to.t - t0];
    const h = to.t - from.t;
    if (h <= 1e-6) {
      terms.push({ from: end, text: `if(lt(t,${num(end)}),0,${num(rise)})`, rest: rise });
      return;
    }
    const { c2, c3 } = hermite(from, to, axis);
    const u = since(start);
    const partial = `${u}*(${num(va)}+${u}*(${num(c2 / 100)}+${u}*(${num(c3 / 100)})))`;
    const text = `if(lt(t,${num(start)}),0,if(lt(t,${num(end)}),${partial},${num(rise)}))`;
    terms.push({ from: start, text, rest: rise });
  });
  const drift = speedOf(last);
  const end = last.t - t0;
  if (Math.abs(drift) >= 1e-9) {
    terms.push({ from: end, text: `if(lt(t,${num(end)}),0,${since(end)}*${num(drift)})` });
  }
  return stepSum('t', terms);
}

/**
 * The expressions for zoom and place while the window moves over from its place in the previous cut. Null for a path
 * without such a move.
 */
export function easeExprs(path: FacePath | undefined): EaseExpressions | null {
  const ease = path?.ease;
  if (!ease || !(ease.seconds > 0)) return null;
  const z1 = path.zoom || 1;
  const z0 = ease.zoom || 1;
  const pullOut = pullOutOf(ease, z1);

  const u = `((t-${num(ease.at)})/${num(ease.seconds)})`;
  const share = `if(lt(t,${num(ease.at)}),0,if(lt(t,${num(ease.at + ease.seconds)}),${u}*${u}*(3-2*${u}),1))`;
  const dip = pullOut < 0 ? `+${num(4 * pullOut)}*(${share})*(1-(${share}))` : '';
  const zoom = `exp(${num(Math.log(z0))}+${num(Math.log(z1) - Math.log(z0))}*(${share})${dip})`;

  // The centre of the window moves evenly. If its align did so instead, the face would leave the window while the zoom
  // changes.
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
