/*
 * Turns a scene into showers of small moving shapes, one recipe for each key of the exported
 * table. Most entries go through `run`, which hands rate and life to `particles` and, for each
 * life it gets back, builds a particle spec and passes it to a motion such as `falling` or
 * `rising`. The last four entries need a path, timing or grouping of their own and are written out
 * as functions below the table. These draw their variation from the scene's shared `random`, so
 * adding, removing or reordering a call changes whatever is drawn after it.
 */
import type { OverlayEffect } from '#shared/project/looks/effect-catalogue.ts';
import { growing, type Recipe, type Scene, sized } from './effect-drawing.ts';
import {
  burstFrom,
  falling,
  inUnits,
  type Life,
  type Motion,
  MULTI,
  type Particle,
  particles,
  repeating,
  rising,
  scattered,
  shownOf,
  twinkling,
} from './particle-motions.ts';
import { between, pick, type Range } from './seeded-random.ts';
import {
  balloon,
  butterfly,
  circle,
  disc,
  drop,
  ellipseReverse,
  feather,
  heart,
  leaf,
  note,
  petal,
  rect,
  sparkle,
  star,
  times,
  whole,
  type XY,
} from './shapes.ts';

const PINKS = ['#ffb3c6', '#ff8fab', '#ffc2d1', '#fbb1bd'];
const AUTUMN = ['#e76f51', '#f4a261', '#e9c46a', '#bc4b2c'];
/**
 * Shared by the rising bubbles and by `bubblePop`, so both keep the same tint.
 */
const BUBBLE = '#e0f7ff';

/** Creates so many particles per second, each of which lives for so many seconds. */
const run =
  (motion: Motion, rate: number, life: Range, particle: (scene: Scene, life: Life) => Particle): Recipe =>
  (scene) =>
    particles(scene, rate, life, (shown) => motion(scene, shown, particle(scene, shown)));

/**
 * The inner square winds the same way as the note, so it cuts no hole. A size of 100 gives a note
 * of 100 by 46 with a square of 30 by 30 in its middle.
 */
const banknote = (size: number) => `${rect(size, 0.46 * size)} ${rect(0.3 * size, 0.3 * size)}`;
/**
 * The reversed ellipse cuts a hole into the disc, and the last circle fills the middle of that
 * hole again. At size 100 the rim runs from radius 50 to 30, and the centre dot has radius 22.
 */
const coin = (size: number) =>
  `${disc(size)} ${ellipseReverse(0, 0, 0.3 * size, 0.3 * size)} ${circle(0.22 * size)}`;

/** Two wing beats per life. */
const wingBeats = ({ span }: Life) =>
  times(4, (k) => whole`\\t(${span * 250 * k},${span * 250 * (k + 1)},\\fscx${k % 2 ? 100 : 60})`).join('');

// biome-ignore format: a table reads best with one effect in two lines
export const PARTICLE_RECIPES = {
  confetti: run(falling, 14, [2.4, 3.6], () =>
    ({ size: [16, 28], drift: [-140, 140], turn: [240, 900], shape: (s) => rect(s, 0.55 * s), colors: MULTI })),
  hearts: run(rising, 4, [2.6, 3.8], ({ tint }) =>
    ({ size: [44, 96], turn: [-18, 18], shape: heart, colors: [tint, '#ff8fab', '#ff4d6d'] })),
  petals: run(falling, 8, [3.2, 4.6], () =>
    ({ size: [22, 40], drift: [60, 240], turn: [120, 420], shape: petal, colors: PINKS })),
  snow: run(falling, 18, [3.6, 6], () =>
    ({ size: [6, 16], drift: [-70, 70], shape: disc, colors: ['#ffffff'], opacity: 0.9, blur: 1 })),
  rain: run(falling, 42, [0.5, 0.8], ({ U }) =>
    ({ size: [70, 120], drift: [-60, -30], shape: (s) => rect(3 * U, s), colors: ['#cfe8ff'], opacity: 0.55 })),
  bubbles: run(rising, 5, [3, 4.6], () =>
    ({ size: [34, 86], shape: disc, colors: [BUBBLE], opacity: 0.85, border: 3, fill: false })),
  leaves: run(falling, 6, [3.6, 5], () =>
    ({ size: [30, 52], drift: [90, 280], turn: [140, 520], shape: leaf, colors: AUTUMN })),
  notes: run(rising, 4, [2.6, 3.6], ({ tint }) =>
    ({ size: [52, 84], turn: [-16, 16], shape: note, colors: [tint, '#ffd23f', '#3ec1f0'] })),
  balloons: run(rising, 2.4, [3.6, 5], () =>
    ({ size: [96, 146], drift: [-40, 40], turn: [-8, 8], shape: balloon, colors: MULTI })),
  money: run(falling, 5, [2.6, 3.6], () =>
    ({ size: [84, 116], drift: [-90, 90], turn: [-160, 160], shape: banknote, colors: ['#6abf69'], border: 2 })),
  stars: run(twinkling, 6, [0.8, 1.4], ({ tint }) =>
    ({ size: [22, 52], turn: [0, 40], shape: star, colors: [tint, '#ffffff'] })),
  sparkles: run(twinkling, 10, [0.5, 0.9], ({ tint }) =>
    ({ size: [18, 44], turn: [0, 45], shape: sparkle, colors: [tint, '#fff3b0'] })),
  dust: run(rising, 22, [3, 5], () =>
    ({ size: [3, 8], drift: [-120, 120], shape: disc, colors: ['#fff8e1'], opacity: 0.55, blur: 1 })),
  fireflies: run(rising, 6, [2.6, 4], () =>
    ({ size: [9, 15], drift: [-160, 160], shape: disc, colors: ['#d4ff6b', '#fff176'], blur: 4 })),
  'smoke-puff': run(rising, 5, [1.6, 2.6], ({ U }) =>
    ({ size: [90, 170], drift: [-60, 60], shape: disc, colors: ['#f2f2f2', '#d9d9d9'], opacity: 0.4,
       blur: 26 * U, scale: [60, 210], fade: [300, 700] })),
  'ink-drops': run(falling, 7, [1.4, 2.2], ({ tint, U }) =>
    ({ size: [34, 64], drift: [-20, 20], shape: drop, colors: [tint, '#3a86ff', '#ff006e'], opacity: 0.9,
       blur: 3 * U, scale: [100, 170] })),
  embers: run(rising, 16, [1.8, 3], ({ U }) =>
    ({ size: [9, 18], drift: [-140, 140], shape: disc, colors: ['#ffb347', '#ff6a00', '#ffd23f'], blur: 3 * U })),
  frost: run(falling, 7, [3, 4.6], () =>
    ({ size: [22, 46], drift: [-60, 60], turn: [60, 240], shape: (s) => star(s, 6, 0.28),
       colors: ['#ffffff', '#dff4ff', '#bfe6ff'], opacity: 0.95 })),
  butterflies: run(rising, 2.6, [3, 4.4], ({ tint }, life) =>
    ({ size: [84, 130], drift: [-200, 200], turn: [-24, 24], shape: butterfly,
       colors: [tint, '#b388ff', '#3ec1f0', '#ff8fab'], tags: wingBeats(life) })),
  coins: run(falling, 6, [1.8, 2.6], () =>
    ({ size: [40, 66], drift: [-60, 60], turn: [-90, 90], shape: coin, colors: ['#ffcc33', '#f5b700'], border: 2 })),
  feathers: run(falling, 3, [3.6, 5], () =>
    ({ size: [50, 80], drift: [-200, 200], turn: [-120, 120], shape: feather,
       colors: ['#ffffff', '#fff6e5', '#f0f0f0'], opacity: 0.95 })),
  smoke: run(rising, 3, [3, 4.4], ({ U }) =>
    ({ size: [140, 240], drift: [-80, 80], shape: disc, colors: ['#c9c9c9', '#a6a6a6'], opacity: 0.24,
       blur: 40 * U, scale: [100, 180], fade: [600, 900] })),
  'bubble-pop': bubblePop,
  bokeh,
  'fire-bottom': fireBottom,
  fireworks,
} satisfies Partial<Record<OverlayEffect, Recipe>>;

/** Bubbles that grow in place, then swell and vanish. */
function bubblePop(scene: Scene) {
  return particles(scene, 5, [0.9, 1.4], ({ span }) => {
    const ms = Math.round(span * 1000);
    // The pop takes the last 30% of the life: a span of 1 second gives `\t(700,1000,...)`, during
    // which the bubble swells to 150 and its alpha reaches FF, fully transparent. `whole` takes
    // only numbers, so the text from `sized` and the closing bracket are added outside it.
    const pop = `${whole`\\t(${ms * 0.7},${ms},`}${sized(150)}\\alpha&HFF&)`;
    // Growth from 30 to 100 ends at 70% of the life, exactly when the pop starts. If one of the
    // two times changes, the other must follow, or the two size changes overlap.
    return {
      path: disc(between(scene.random, inUnits(scene, [50, 110]))),
      pos: scattered(scene),
      color: BUBBLE,
      opacity: 0.9,
      border: 3 * scene.U,
      fill: false,
      tags: growing(30, [ms * 0.7, 100]) + pop,
    };
  });
}

/**
 * This and the other recipes below the table must stay function declarations. The table refers to
 * them before their own lines, which works only because declarations are hoisted; a `const` would
 * throw on load.
 */
function bokeh(scene: Scene) {
  const { random, W, H, U } = scene;
  const units = (range: Range) => between(random, inUnits(scene, range));
  return particles(scene, 5, [2.6, 4], () => {
    const from: XY = [random() * W, random() * H];
    // Random numbers are taken in the order of these properties: sideways drift, rise, radius,
    // colour. Moving a property changes the picture for the same seed. The rise is subtracted
    // because y grows downwards.
    return {
      move: [from, [from[0] + units([-60, 60]), from[1] - units([20, 90])]],
      path: circle(units([40, 110])),
      color: pick(random, ['#ffe7a3', '#ffc4d6', '#bde0fe', '#ffffff']),
      opacity: 0.32,
      blur: 5 * U,
      fade: [700, 700],
    };
  });
}

/** Flames that shrink as they rise from the lower edge. */
function fireBottom(scene: Scene) {
  const { random, W, H, U } = scene;
  return particles(scene, 26, [0.7, 1.2], (life) => {
    const size = between(random, inUnits(scene, [90, 180]));
    const x = random() * W;
    // A flame starts 0.3 of its size below the lower edge, so a drop of size 100 shows just its
    // upper 20 at first. It ends 18% to 38% of H above the edge. Height and scale both pass
    // through `shownOf` with the same life, which keeps the shrinking in step with the rise.
    const [low, high] = shownOf(life, H + 0.3 * size, H - between(random, [0.18 * H, 0.38 * H]));
    return {
      move: [
        [x, low],
        [x + (random() - 0.5) * 40 * U, high],
      ],
      path: drop(size),
      color: pick(random, ['#ff4500', '#ff8c00', '#ffd23f']),
      opacity: 0.8,
      blur: 8 * U,
      scale: shownOf(life, 100, 30),
      fade: [100, 250],
    };
  });
}

function fireworks(scene: Scene) {
  const { random, W, H } = scene;
  // A burst lasts longer than the gap between two starts, so neighbours overlap for 0.5 seconds:
  // the first ends at 1.2, the second starts at 0.7.
  return repeating(scene, { every: 0.7, lasts: 1.2 }, (start, end) => {
    // Picked once per burst and passed as a list of one, so all 22 discs share the colour.
    const colors = [pick(random, MULTI)];
    // Keeps the centre between 15% and 85% of the width and in the upper part of the frame, from
    // 12% to 47% of the height.
    const centre: XY = [W * (0.15 + 0.7 * random()), H * (0.12 + 0.35 * random())];
    return burstFrom(scene, centre, start, end, {
      count: 22,
      reach: 190,
      shape: disc,
      size: [8, 12],
      colors,
    });
  });
}
