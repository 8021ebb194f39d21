import { type Drawing, drawing, growing, type Part, type Scene, sized } from './effect-drawing.ts';
import { between, lerp, pick, type Range } from './seeded-random.ts';
import { along, TURN, whole, type XY } from './shapes.ts';

const SHORTEST_PARTICLE_SECONDS = 0.1;
export const MULTI = ['#ff4d6d', '#ffd23f', '#3ec1f0', '#7bd389', '#b388ff', '#ff9f1c'];

/** A particle lives for `span` seconds. Its event shows the part from share `p0` to share `p1` of its life. */
export interface Life {
  span: number;
  p0: number;
  p1: number;
}

/**
 * `rate` is the number of new particles per second. They begin before the scene, so that its first picture already has
 * all of them.
 */
export function particles(
  { from, to, random, maxEvents }: Scene,
  rate: number,
  life: Range,
  make: (life: Life) => Drawing,
): Part[] {
  const lead = life[1];
  const total = Math.max(1, Math.round((to - from + lead) * rate));
  const parts: Part[] = [];
  for (let slot = 0; slot < total && parts.length < maxEvents; slot += 1) {
    const span = between(random, life);
    const born = from - lead + ((slot + random()) / total) * (to - from + lead);
    const [start, end] = [Math.max(from, born), Math.min(to, born + span)];
    if (end - start < SHORTEST_PARTICLE_SECONDS) continue;
    parts.push(drawing(make({ span, p0: (start - born) / span, p1: (end - born) / span }), start, end));
  }
  return parts;
}

export interface Particle {
  /** Size, drift and outline are in units of the scene. */
  size: Range;
  shape: (size: number) => string;
  colors: readonly string[];
  /** Sideways movement during the whole life. */
  drift?: Range;
  /** In degrees. */
  turn?: Range;
  opacity?: number;
  border?: number;
  fill?: false;
  /** In pixels. */
  blur?: number;
  scale?: Range;
  fade?: Range;
  tags?: string;
}

export type Motion = (scene: Scene, life: Life, particle: Particle) => Drawing;

export const inUnits = ({ U }: Scene, [low, high]: Range): Range => [low * U, high * U];

function lookOf({ U, random }: Scene, size: number, particle: Particle) {
  const { shape, colors, opacity, border, fill, blur, scale, tags } = particle;
  const path = shape(size);
  return {
    path,
    color: pick(random, colors),
    opacity,
    border: border && border * U,
    fill,
    blur,
    scale,
    tags,
  };
}

/** Returns the part of a lifelong change that the event shows. */
export const shownOf = ({ p0, p1 }: Life, from: number, to: number): Range => [
  lerp(from, to, p0),
  lerp(from, to, p1),
];

/** Computes size, place and drift of a particle that crosses the frame. */
function crossing(scene: Scene, life: Life, particle: Particle, heights: (size: number) => Range) {
  const { random, W } = scene;
  const size = between(random, inUnits(scene, particle.size));
  const x = random() * W;
  const dx = between(random, particle.drift ? inUnits(scene, particle.drift) : [-60, 60]);
  const [top, bottom] = shownOf(life, ...heights(size));
  const move: [XY, XY] = [
    [x + dx * life.p0, top],
    [x + dx * life.p1, bottom],
  ];
  return { size, move };
}

/** `turn` is the total rotation, starting from a random angle. */
export const falling: Motion = (scene, life, particle) => {
  const { turn, fade = [0, 250] } = particle;
  const { size, move } = crossing(scene, life, particle, (size) => [-size, scene.H + size]);
  const first = between(scene.random, [0, 360]);
  const last = first + between(scene.random, turn ?? [0, 0]);
  return { move, rot: turn && shownOf(life, first, last), fade, ...lookOf(scene, size, particle) };
};

/** `turn` is the range of the swaying rotation. */
export const rising: Motion = (scene, life, particle) => {
  const { turn, fade = [200, 300] } = particle;
  const { size, move } = crossing(scene, life, particle, (size) => [scene.H + size, -2 * size]);
  const sway = () => between(scene.random, turn ?? [0, 0]);
  const rot = shownOf(life, sway(), sway());
  return { move, rot: turn && rot, fade, ...lookOf(scene, size, particle) };
};

/** A random place, except in the lowest tenth of the frame. */
export const scattered = ({ random, W, H }: Scene): XY => [random() * W, random() * 0.9 * H];

/** Grows and shrinks in place, and rotates to the end of `turn`. */
export const twinkling: Motion = (scene, { span }, particle) => {
  const size = between(scene.random, inUnits(scene, particle.size));
  const pos = scattered(scene);
  const ms = span * 1000;
  const shrink = `${whole`\\t(${ms * 0.65},${ms},`}${sized(0)})`;
  const turn = particle.turn ? `\\t(\\frz${particle.turn[1]})` : '';
  return { pos, ...lookOf(scene, size, particle), tags: growing(0, [ms * 0.35, 100]) + shrink + turn };
};

interface Burst extends Pick<Particle, 'size' | 'shape' | 'colors'> {
  count: number;
  /** In units of the scene. */
  reach: number;
  /** In degrees, in a random direction. */
  spin?: number;
}

/** Particles that fly out of one point and sink slightly. */
export function burstFrom(scene: Scene, centre: XY, start: number, end: number, burst: Burst): Part[] {
  const { random, U } = scene;
  const { count, spin } = burst;
  const reach = burst.reach * U;
  const life = end - start;
  return Array.from({ length: count }, (_, index) => {
    const angle = (index / count) * TURN + 0.3 * random();
    const [x, y] = along(angle, reach * (0.7 + 0.3 * random()), centre);
    const spec: Drawing = {
      move: [centre, [x, y + 0.15 * reach]],
      ...lookOf(scene, between(random, inUnits(scene, burst.size)), burst),
      rot: spin ? [0, random() < 0.5 ? -spin : spin] : undefined,
      fade: [0, life * 1000 * 0.55],
      tags: growing(40, [life * 300, 100]),
    };
    return drawing(spec, start, end);
  });
}

/** Repeats something about every so many seconds, evenly over the scene. */
export function repeating(
  { from, to, maxEvents }: Scene,
  { every, lasts, shortest = 0.2 }: { every: number; lasts: number; shortest?: number },
  make: (start: number, end: number) => Part[],
): Part[] {
  const count = Math.max(1, Math.round((to - from) / every));
  const parts: Part[] = [];
  for (let index = 0; index < count && parts.length < maxEvents; index += 1) {
    const start = from + (index / count) * (to - from);
    const end = Math.min(to, start + lasts);
    if (end - start >= shortest) parts.push(...make(start, end));
  }
  return parts;
}
