/** Effects at a single point or starting from it: comic symbols and lights. */
import { decimalText } from '#shared/numbers.ts';
import type { OverlayEffect } from '#shared/project/looks/effect-catalogue.ts';
import {
  drawing,
  durationMs,
  flicker,
  glyph,
  growing,
  ON_FRAME,
  type Part,
  type Recipe,
  type Scene,
  sized,
  VARIANTS,
} from './effect-drawing.ts';
import { burstFrom, MULTI, repeating } from './particle-motions.ts';
import { lerp } from './seeded-random.ts';
import {
  along,
  anger,
  blob,
  boxAt,
  circle,
  drop,
  ellipseReverse,
  heart,
  outline,
  polygon,
  ring,
  sparkle,
  star,
  TURN,
  times,
  wedge,
  type XY,
  zee,
} from './shapes.ts';

const WHITE = '#ffffff';
/**
 * No fade at the start, because the drawings that use it appear at full strength and mostly grow
 * or blink instead; 200 ms at the end.
 */
const FADE_OUT = [0, 200] as const;

/** A place relative to the effect's centre, in units of the scene. */
const beside = ({ cx, cy, U }: Scene, dx = 0, dy = 0): XY => [cx + dx * U, cy + dy * U];

/** Repeats three symbols that appear one after another. */
function inThrees(
  { from, to, maxEvents }: Scene,
  { every, apart, lasts }: { every: number; apart: number; lasts: number },
  make: (index: number, start: number, end: number) => Part,
): Part[] {
  // Rounded up, so the last round may reach past the scene; the length check in the loop drops
  // what doesn't fit. With `every` 1.5 and `apart` 0.4, a scene of 3.5 seconds gives 9 marks. Mark
  // 7 would start at 3.4 and mark 8 at 3.8, so both are dropped and 7 remain.
  const marks = 3 * Math.ceil((to - from) / every);
  const parts: Part[] = [];
  // The limit counts the parts kept, not the marks tried.
  for (let mark = 0; mark < marks && parts.length < maxEvents; mark += 1) {
    // The round sets the coarse time and the place within the round the fine one: mark 4 is the
    // second symbol of the second round, at 1.5 + 0.4 = 1.9 seconds.
    const start = from + every * Math.floor(mark / 3) + apart * (mark % 3);
    const end = Math.min(to, start + lasts);
    // Also drops marks that start after the scene's end, whose length is negative.
    if (end - start >= 0.2) parts.push(make(mark % 3, start, end));
  }
  return parts;
}

/** Happens once, at the scene's start. */
const flyingOut = (scene: Scene, seconds: number, burst: Parameters<typeof burstFrom>[4]) =>
  burstFrom(scene, beside(scene), scene.from, Math.min(scene.to, scene.from + seconds), burst);

/** For each lens flare: position on the line through the frame's middle, radius, colour and opacity. */
const FLARES = [
  [0, 70, '#fff9e6', 0.8],
  [0.3, 34, '#ffd6a5', 0.35],
  [0.55, 60, '#caffbf', 0.22],
  [0.75, 22, '#9bf6ff', 0.35],
  [1, 90, '#bdb2ff', 0.18],
] as const;

export const POINT_RECIPES = {
  zzz: (scene) =>
    inThrees(scene, { every: 1.5, apart: 0.4, lasts: 1.4 }, (i, start, end) => {
      const { U, tint } = scene;
      // Each later letter starts further out and travels further: the first goes from (60, 0) to
      // (110, -120), the third from (160, -80) to (230, -240). Together with sizes of 34, 50 and
      // 66 this makes the row grow as it drifts off.
      const move = [beside(scene, 60 + 50 * i, -40 * i), beside(scene, 110 + 60 * i, -120 - 60 * i)] as const;
      return drawing(
        { move, path: zee((34 + 16 * i) * U), color: tint, border: 3 * U, fade: [150, 350] },
        start,
        end,
      );
    }),

  question: (scene) =>
    inThrees(scene, { every: 1.4, apart: 0.3, lasts: 1.3 }, (i, start, end) => {
      const { U, tint } = scene;
      // Turns the index 0, 1, 2 into left, middle, right. The same factor spreads the marks,
      // widens their path as they rise and tilts the outer two away from each other by 14 degrees.
      const side = i - 1;
      const move = [beside(scene, side * 90, -120), beside(scene, side * 110, -260)] as const;
      const tags = `\\fad(150,300)\\frz${side * -14}`;
      return glyph(
        { move, text: '?', size: (110 + 22 * i) * U, color: tint, border: 5 * U, tags },
        start,
        end,
      );
    }),

  burst(scene) {
    const { U, tint, random } = scene;
    // The centre is usually on the speaker, so the spikes leave room for a face.
    const star = times(32, (i) => along((i / 32) * TURN, (i % 2 ? 0.7 + 0.1 * random() : 1) * 460 * U));
    // The 32 points make 16 spikes, whose valleys lie at 322 units or more from the centre. The
    // hole's radius of 310 must stay below that, or it would break through the ring between the
    // spikes.
    const path = `${outline(star)} ${ellipseReverse(0, 0, 310 * U, 310 * U)}`;
    // Overshoots to 112 at 140 ms and settles at 100 by 240 ms, which gives the burst its punch.
    const tags = growing(0, [140, 112], [240, 100]);
    return [drawing({ pos: beside(scene), path, color: tint, opacity: 0.9, fade: FADE_OUT, tags })];
  },

  shock: (scene) =>
    times(VARIANTS, (variant) => {
      const { U, tint, random } = scene;
      const wedges = times(10, (j) => {
        // Each wedge moves by at most 0.6 of its 36 degree slot, so neighbours stay at least 14.4
        // degrees apart and never swap places.
        const angle = ((j + 0.6 * random()) / 10) * TURN;
        const inner = (120 + 40 * random()) * U;
        // The base is the outer end and the tip the inner one, so the wedges point at the centre.
        return wedge(angle, inner + (60 + 60 * random()) * U, (5 + 4 * random()) * U, inner);
      });
      const tags = flicker(variant, durationMs(scene));
      return drawing({ pos: beside(scene), path: wedges.join(' '), color: tint, tags });
    }),

  sweat: (scene) =>
    [46, 34].map((size, i) =>
      drawing({
        move: [beside(scene, 140 + 50 * i, 40 * i - 120), beside(scene, 140 + 50 * i, 40 * i - 60)],
        path: drop(size * scene.U),
        color: '#7cc6ff',
        border: 3 * scene.U,
        fade: [120, 200],
      }),
    ),

  anger(scene) {
    // The pulse is shortened to fit a brief scene: 0.3 seconds gives a swell until 150 ms and a
    // return at 300 ms, while longer scenes use 200 and 400.
    const ms = Math.min(durationMs(scene), 400);
    const half = Math.round(ms / 2);
    const tags = `\\t(0,${half},${sized(120)})\\t(${half},${ms},${sized(100)})`;
    const path = anger(110 * scene.U);
    return [drawing({ pos: beside(scene, 150, -150), path, color: scene.tint, fade: [80, 200], tags })];
  },

  dizzy: (scene) =>
    times(5, (i) => {
      const angle = (i / 5) * TURN;
      // The stars sit on a flat ellipse of 120 by 36 units and share one origin, so they circle as
      // a group instead of each spinning in place. The tag has no times and so runs for the whole
      // event, with full turns only: 3.4 seconds gives 3 turns, and a very short scene still gets
      // one.
      return drawing({
        pos: beside(scene, Math.cos(angle) * 120, Math.sin(angle) * 36 - 190),
        org: beside(scene, 0, -190),
        path: star(40 * scene.U),
        color: scene.tint,
        fade: [100, 200],
        tags: `\\t(\\frz${-360 * Math.max(1, Math.round(scene.to - scene.from))})`,
      });
    }),

  'heart-burst'(scene) {
    const colors = ['#ff4d6d', '#ff8fab', scene.tint];
    return flyingOut(scene, 1.4, { count: 12, reach: 280, shape: heart, size: [40, 70], spin: 30, colors });
  },

  'star-burst'(scene) {
    const colors = ['#ffe066', WHITE, scene.tint];
    return flyingOut(scene, 1.4, { count: 12, reach: 280, shape: star, size: [36, 64], spin: 120, colors });
  },

  'star-eyes': (scene) =>
    [-1, 1].flatMap((side, variant) => [
      drawing({
        pos: beside(scene, 70 * side, -20),
        path: star(120 * scene.U),
        color: scene.tint,
        border: 4 * scene.U,
        rot: [0, 30 * side],
        fade: FADE_OUT,
        tags: growing(0, [160, 125], [300, 100]),
      }),
      drawing({
        pos: beside(scene, 150 * side, -90),
        path: sparkle(46 * scene.U),
        color: WHITE,
        fade: FADE_OUT,
        tags: flicker(variant, durationMs(scene), { stepMs: 160, variants: 2 }),
      }),
    ]),

  exclaim(scene) {
    const { U, tint } = scene;
    const pop = `${growing(0, [140, 125], [260, 100])}\\fad(0,200)`;
    const wedges = times(5, (i) => {
      // Straight up is -90 degrees, as y grows downwards. The five marks fan out around it in
      // steps of 0.42 radians, about 24 degrees.
      const angle = -Math.PI / 2 + (i - 2) * 0.42;
      return polygon(along(angle, 90 * U), along(angle - 0.06, 140 * U), along(angle + 0.06, 140 * U));
    });
    // Takes the first of two turns and nothing is drawn for the second, so the marks blink.
    const blink = flicker(0, durationMs(scene), { stepMs: 120, variants: 2 });
    return [
      glyph({
        pos: beside(scene, 130, -150),
        text: '!',
        size: 230 * U,
        color: tint,
        border: 7 * U,
        tags: pop,
      }),
      drawing({
        pos: beside(scene, 130, -170),
        path: wedges.join(' '),
        color: WHITE,
        fade: FADE_OUT,
        tags: blink,
      }),
    ];
  },

  freeze(scene) {
    const { U, random } = scene;
    const shards = times(9, (i) => {
      const angle = (i / 9) * TURN + 0.3 * random();
      const inner = (120 + 30 * random()) * U;
      const outer = inner + (50 + 50 * random()) * U;
      // Here the tip is the outer end, so the shards point away from the centre, unlike the wedges
      // of `shock`. The random offset of up to 0.3 radians is less than half a slot, which keeps
      // them in order.
      return wedge(angle, inner, (14 + 8 * random()) * U, outer);
    });
    // Subtracting half the bar's width of 8 centres the bars on -40, 0 and 40 units.
    const bars = [-1, 0, 1].map((k) => boxAt((40 * k - 4) * U, 0, 8 * U, 60 * U));
    return [
      drawing({
        pos: beside(scene),
        path: shards.join(' '),
        color: '#bfe9ff',
        opacity: 0.9,
        border: 3 * U,
        fade: [0, 250],
        tags: `\\3c&HFFFFFF&${growing(70, [160, 100])}`,
      }),
      drawing({
        pos: beside(scene, 0, -230),
        path: bars.join(' '),
        color: WHITE,
        border: 2 * U,
        fade: [120, 250],
      }),
    ];
  },

  'paint-splash'(scene) {
    const { U, tint, random } = scene;
    const tags = growing(0, [160, 110], [260, 100]);
    // Binds the scene's generator, because a burst's shape is given as a function of size. Each
    // call takes 12 random numbers, one per corner.
    const shape = (size: number) => blob(size, random);
    return [
      drawing({ pos: beside(scene), path: shape(220 * U), color: tint, fade: [0, 300], tags }),
      ...flyingOut(scene, 1.2, { count: 14, reach: 260, shape, size: [26, 54], colors: MULTI }),
    ];
  },

  spotlight({ W, H, U, cx, cy }) {
    // The sheet is a tenth larger than the frame on each side, so its own blurred edge stays out
    // of view. Both radii use W, which keeps the hole round in any format.
    const path = `${boxAt(-0.1 * W, -0.1 * H, 1.2 * W, 1.2 * H)} ${ellipseReverse(cx, cy, 0.32 * W, 0.32 * W)}`;
    return [drawing({ ...ON_FRAME, path, color: '#000000', opacity: 0.62, blur: 40 * U, fade: [300, 300] })];
  },

  sunbeam(scene) {
    const { W, H, U, tint, from, to } = scene;
    // The diagonal is the longest distance within the frame, so a ray reaches the edge from any
    // centre inside it, also while turning.
    const reach = Math.hypot(W, H);
    const rays = times(12, (i) => {
      const angle = (i / 12) * TURN;
      return polygon([0, 0], along(angle - 0.07, reach), along(angle + 0.07, reach));
    });
    return [
      drawing({
        an: 7,
        pos: beside(scene),
        org: beside(scene),
        path: rays.join(' '),
        color: tint,
        opacity: 0.2,
        blur: 18 * U,
        fade: [500, 500],
        tags: `\\t(\\frz${decimalText(-8 * Math.max(1, to - from))})`,
      }),
    ];
  },

  'lens-flare': ({ W, H, U, cx, cy }) =>
    FLARES.map(([way, radius, color, opacity]) => {
      // Share 0 is the light itself and share 1 its mirror image through the middle of the frame.
      // With W 1000 and the light at x 200, the flare at 0.3 lands on 380. A light in the exact
      // middle stacks all five there.
      const pos: XY = [lerp(cx, W - cx, way), lerp(cy, H - cy, way)];
      return drawing({ pos, path: circle(radius * U), color, opacity, blur: 4 * U, fade: [400, 400] });
    }),

  'energy-ring': (scene) =>
    repeating(scene, { every: 0.45, lasts: 0.9, shortest: 0.15 }, (start, end) => {
      const { U, tint } = scene;
      // Timed from the event's real length, because a ring near the scene's end may be cut short:
      // 0.9 seconds gives 900 ms of growth and 630 ms of fading.
      const [path, tags] = [ring(100 * U, 14 * U), growing(20, [(end - start) * 1000, 260])];
      const fade = [0, (end - start) * 700] as const;
      return [drawing({ pos: beside(scene), path, color: tint, blur: 6 * U, fade, tags }, start, end)];
    }),
} satisfies Partial<Record<OverlayEffect, Recipe>>;
