// Makes the built-in backgrounds: node scripts/stickers/make-backgrounds.mjs. They are squares without a subject, so
// that any aspect can be cut out of their middle. Projects name them by their file: a name never changes.
import { mkdir } from 'node:fs/promises';
import sharp from 'sharp';
import { loadAppModules } from '../app-modules.mjs';

const { seededRandom } = await loadAppModules(`export * from './src/layers/effects/seeded-random.ts';`);

const FOLDER = 'assets/backgrounds';
const SMALL_SIDE = 128;
/**
 * Side lengths in pixels. Pictures with sharp lines need the long side of a film. Soft ones can be enlarged, which
 * makes their files much smaller.
 */
const [SHARP, GRAINY, SOFT] = [1920, 1280, 960];

// A picture is a function from a position (0 to 1 in both directions) to a colour with unrounded channels.
const rgb = (hex) => [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
const unit = (value) => Math.min(1, Math.max(0, value));
const ease = (value) => unit(value) ** 2 * (3 - 2 * unit(value));
const mix = (from, to, share) => from.map((channel, index) => channel + (to[index] - channel) * share);
const lighter = (colour, levels) => colour.map((channel) => channel + levels);
const flat = (hex) => {
  const colour = rgb(hex);
  return () => colour;
};

/** Returns a picture of colours that blend into each other. Each is strongest at its own position. */
function flow(...spots) {
  const lights = spots.map(([x, y, hex]) => ({ x, y, colour: rgb(hex) }));
  return (u, v) => {
    let [colour, total] = [[0, 0, 0], 0];
    for (const light of lights) {
      const weight = Math.exp(-((u - light.x) ** 2 + (v - light.y) ** 2) * 7);
      total += weight;
      colour = mix(colour, light.colour, weight / total);
    }
    return colour;
  };
}

/** Returns smooth noise from -1 to 1 with this many cells across and down. */
function noise(seed, across, down = across) {
  const random = seededRandom(seed);
  const knots = Array.from({ length: (across + 1) * (down + 1) }, () => 2 * random() - 1);
  return (u, v) => {
    const [x, y] = [Math.floor(u * across), Math.floor(v * down)];
    const along = (at) => knots[at] + (knots[at + 1] - knots[at]) * ease(u * across - x);
    const [above, below] = [along(y * (across + 1) + x), along((y + 1) * (across + 1) + x)];
    return above + (below - above) * ease(v * down - y);
  };
}

/**
 * Returns a plain colour with grain. Each grain is [levels, cells across, cells down]. The corners are darker by
 * `shade` levels.
 */
function grained(hex, shade, ...grains) {
  const ground = rgb(hex);
  const layers = grains.map(([levels, ...cells], index) => [levels, noise(index + 11, ...cells)]);
  return (u, v) => {
    const grain = layers.reduce((sum, [levels, at]) => sum + levels * at(u, v), 0);
    return lighter(ground, Math.round(grain - 2 * shade * ((u - 0.5) ** 2 + (v - 0.5) ** 2)));
  };
}

/**
 * Returns the distance in pixels to the nearest of several lines, which are `step` pixels apart. One of them runs
 * through the middle.
 */
const toLine = (share, step) => {
  const steps = ((share - 0.5) * SHARP) / step;
  return Math.abs(steps - Math.round(steps)) * step;
};
const cover = (distance, half) => unit(half - distance + 0.5);
const grid = (step, half) => (u, v) => cover(Math.min(toLine(u, step), toLine(v, step)), half);

function inked(ground, hex, amount) {
  const ink = rgb(hex);
  return (u, v) => mix(ground(u, v), ink, amount(u, v));
}

/** Returns a picture of blurred lights. */
function bokeh(ground, seed, hexes) {
  const random = seededRandom(seed);
  const lights = Array.from({ length: 110 }, (_, index) => {
    const radius = 0.012 + 0.07 * random() ** 2.4;
    const blur = radius * (0.08 + 0.5 * random() ** 2);
    const strength = 0.08 + 0.4 * random() * (1 - radius * 9);
    return { x: random(), y: random(), radius, blur, strength, colour: rgb(hexes[index % hexes.length]) };
  });
  return (u, v) => {
    let colour = ground(u, v);
    for (const { x, y, radius, blur, strength, colour: own } of lights) {
      if (Math.abs(u - x) > radius || Math.abs(v - y) > radius) continue;
      const light = strength * ease((radius - Math.hypot(u - x, v - y)) / blur);
      colour = colour.map((channel, index) => channel + (255 - channel) * light * (own[index] / 255));
    }
    return colour;
  };
}

const diagonal = (a, b, c, d) => flow([0.15, 0.05, a], [0.9, 0.3, b], [0.1, 0.7, c], [0.85, 0.95, d]);
const dots = (u, v) => cover(Math.hypot(toLine(u, 72), toLine(v, 72)), 5);
const gingham = (u, v) => (cover(toLine(u, 160), 40) + cover(toLine(v, 160), 40)) / 2;
const rays = (u, v) => {
  const [x, y] = [(u - 0.5) * SHARP, (v - 0.5) * SHARP];
  return unit(0.5 + (Math.cos(16 * Math.atan2(y, x)) * Math.hypot(x, y)) / 16) * ease(Math.hypot(x, y) / 420);
};
const [fine, bold] = [grid(48, 1), grid(240, 2)];

const BACKGROUNDS = {
  '01-sunset': [SOFT, diagonal('#ffc371', '#ff7e67', '#ff5f8f', '#7a4fd6')],
  '02-peach': [SOFT, diagonal('#fff0dc', '#ffd3c2', '#ffc9d6', '#f7b2c4')],
  '03-mint': [SOFT, diagonal('#f1fbdc', '#bdf0dc', '#a8e6dd', '#8fcdf0')],
  '04-lavender': [SOFT, diagonal('#fbdcf0', '#d9ccff', '#c3c6ff', '#a9d2ff')],
  '05-ocean': [SOFT, diagonal('#35d0d6', '#1e8fe6', '#1763cf', '#1b2a8c')],
  '06-aurora': [SOFT, diagonal('#0a1230', '#12706e', '#3b1f7a', '#090d24')],
  '07-studio': [
    SOFT,
    flow(
      [0.5, 0.42, '#5a606c'],
      ...[0, 1].flatMap((x) => [
        [x, 0.5, '#101114'],
        [0.5, x, '#101114'],
      ]),
    ),
  ],
  '08-paper': [GRAINY, grained('#f5efe3', 7, [1, 7], [1, 60], [1.4, 190, 90], [2.2, 520])],
  '09-kraft': [GRAINY, grained('#c9a476', 14, [2, 6], [1.5, 50], [2.5, 70, 380], [3, 520])],
  '10-chalkboard': [GRAINY, grained('#28483c', 14, [4, 4, 7], [2.2, 9, 34], [1.2, 30, 170], [2, 520])],
  '11-grid': [
    SHARP,
    inked(flat('#fcfbf7'), '#8fb4d4', (u, v) => Math.max(0.35 * fine(u, v), 0.55 * bold(u, v))),
  ],
  '12-dots': [SHARP, inked(flat('#191c26'), '#4a5168', dots)],
  '13-gingham': [SHARP, inked(flat('#fffaf0'), '#ffd978', gingham)],
  '14-rays': [SHARP, inked(flat('#ffd83d'), '#ffb81f', rays)],
  '15-bokeh-gold': [
    SOFT,
    bokeh(diagonal('#1c0f0a', '#4a260f', '#381a10', '#120908'), 7, ['#ffb347', '#ffd98a', '#ff8a3d']),
  ],
  '16-bokeh-night': [
    SOFT,
    bokeh(diagonal('#080c24', '#182a66', '#2c1656', '#070a1c'), 23, [
      '#5aa9ff',
      '#c58bff',
      '#ff8ac2',
      '#7fe3ff',
    ]),
  ],
};

/** Rounds colours with a regular pattern. It prevents visible bands, and compresses much better than noise. */
const DITHER = [0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5].map((step) => (step + 0.5) / 16);

function pixelsOf(side, picture) {
  const pixels = new Uint8ClampedArray(side * side * 3);
  for (let y = 0; y < side; y += 1) {
    for (let x = 0; x < side; x += 1) {
      const threshold = side === SOFT ? DITHER[(y % 4) * 4 + (x % 4)] : 0.5;
      const colour = picture((x + 0.5) / side, (y + 0.5) / side);
      for (const channel of [0, 1, 2])
        pixels[(y * side + x) * 3 + channel] = Math.floor(colour[channel] + threshold);
    }
  }
  return sharp(pixels, { raw: { width: side, height: side, channels: 3 } });
}

await mkdir(`${FOLDER}/small`, { recursive: true });
for (const [id, [side, picture]] of Object.entries(BACKGROUNDS)) {
  // Pictures with lines or grain have so few colours that a palette holds them all.
  const packing = side === SOFT ? {} : { palette: true, dither: 0 };
  const pixels = pixelsOf(side, picture);
  const { size } = await pixels
    .clone()
    .png({ compressionLevel: 9, ...packing })
    .toFile(`${FOLDER}/${id}.png`);
  // The small picture shows only a part of a pattern, whose lines would otherwise be too thin to see.
  const shown = side === SHARP ? side / 4 : side;
  const edge = (side - shown) / 2;
  await pixels
    .extract({ left: edge, top: edge, width: shown, height: shown })
    .resize(SMALL_SIDE)
    .png({ compressionLevel: 9, adaptiveFiltering: true })
    .toFile(`${FOLDER}/small/${id}.png`);
  console.log(id, `${Math.round(size / 1024)} KB`);
}
