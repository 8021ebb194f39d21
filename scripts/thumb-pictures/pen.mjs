// Pieces of SVG for the stickers and the art. Angles are degrees, clockwise from straight up.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { loadAppModules } from '../app-modules.mjs';
import { scratchPackage } from '../scratch-package.mjs';

export const { seededRandom } = await loadAppModules(
  `export * from './src/layers/effects/seeded-random.ts';`,
);
/**
 * The version is fixed, so the icon outlines stay the same from run to run.
 */
const iconFolder = await scratchPackage('@iconify-json/game-icons', '1.2.4');
const { icons } = JSON.parse(await readFile(join(iconFolder, 'icons.json'), 'utf8'));

/** All gradients and filters, each defined once. A picture includes only those that it uses. */
const ids = new Map();
/**
 * The full text of a definition is its key, so two calls with the same colours share one id. The
 * word ID holds the place of the real id until `svg` fills it in; it must stay the first "ID" in
 * the text, because `replace` changes only the first match.
 */
function defined(tag, attributes, body) {
  const key = `<${tag} id="ID" ${attributes}>${body}</${tag}>`;
  if (!ids.has(key)) ids.set(key, `d${ids.size}`);
  return `url(#${ids.get(key)})`;
}

export function svg(width, height, ...parts) {
  const body = parts.join('');
  // The closing bracket in the search keeps d1 from matching d12. Only the body is searched, so a
  // definition used solely inside another definition would be left out; shapes given to `within`
  // therefore need a plain fill.
  const defs = [...ids].flatMap(([key, id]) => (body.includes(`#${id})`) ? key.replace('ID', id) : []));
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><defs>${defs.join('')}</defs>${body}</svg>`;
}

/**
 * Spreads the colours evenly: three get the offsets 0, 0.5 and 1. At least two are needed, since a
 * single one would divide 0 by 0.
 */
const stops = (colours) =>
  colours
    .map((colour, at) => `<stop offset="${at / (colours.length - 1)}" stop-color="${colour}"/>`)
    .join('');
/**
 * Gradients are measured on the box of the shape that they fill, so each shape shows the full
 * range. A perfectly straight stroke has a box without area and would not be painted, so it needs
 * a plain colour.
 */
export const down = (...colours) => defined('linearGradient', 'x2="0" y2="1"', stops(colours));
export const across = (...colours) => defined('linearGradient', '', stops(colours));
export const slant = (...colours) => defined('linearGradient', 'y2="1"', stops(colours));
/** A gradient that makes a shape look round, lit from the upper left. */
export const ball = (...colours) => defined('radialGradient', 'cx=".36" cy=".3" r=".8"', stops(colours));
/**
 * Takes a colour as six hex digits, because the two digits of alpha are added to its end. The last
 * stop is fully clear and falls on the edge of the shape.
 */
export const fading = (hex) =>
  defined('radialGradient', '', stops(['ff', '90', '48', '1c', '00'].map((alpha) => hex + alpha)));

/**
 * Extends the filter area by half the shape's size on every side, so that a blur or shadow is not
 * cut off at the default margin of a tenth.
 */
const WIDE = 'x="-50%" y="-50%" width="200%" height="200%"';
export const blurred = (radius, ...parts) =>
  `<g filter="${defined('filter', WIDE, `<feGaussianBlur stdDeviation="${radius}"/>`)}">${parts.join('')}</g>`;
export const shadowed = (...parts) =>
  `<g filter="${defined('filter', WIDE, '<feDropShadow dy="4" stdDeviation="4" flood-opacity=".32"/>')}">${parts.join('')}</g>`;
/**
 * Only the outline of `shape` counts for clipping, not its colour.
 */
export const within = (shape, ...parts) =>
  `<g clip-path="${defined('clipPath', '', shape)}">${parts.join('')}</g>`;
export const faint = (opacity, ...parts) => `<g opacity="${opacity}">${parts.join('')}</g>`;
/**
 * SVG applies the list from right to left: scale, then turn, then move. So x and y are in the
 * units of the surrounding group and are not scaled.
 */
export const at = (x, y, scale, angle, ...parts) =>
  `<g transform="translate(${x} ${y}) rotate(${angle}) scale(${scale})">${parts.join('')}</g>`;
/**
 * The flipped copy is painted second and lies on top wherever the two meet at the axis.
 */
export const mirrored = (...parts) => `${parts.join('')}<g transform="scale(-1 1)">${parts.join('')}</g>`;

export const times = (count, draw) => Array.from({ length: count }, (_, index) => draw(index)).join('');
export const around = (count, draw, turn = 0) =>
  times(count, (index) => at(0, 0, 1, turn + (360 * index) / count, draw(index)));

export const path = (d, fill) => `<path d="${d}" fill="${fill}"/>`;
export const line = (d, colour, width) =>
  `<path d="${d}" fill="none" stroke="${colour}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
export const oval = (x, y, rx, ry, fill) =>
  `<ellipse cx="${x}" cy="${y}" rx="${rx}" ry="${ry}" fill="${fill}"/>`;
export const disc = (x, y, radius, fill) => oval(x, y, radius, radius, fill);
export const ring = (x, y, radius, colour, width) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="none" stroke="${colour}" stroke-width="${width}"/>`;
export const box = (x, y, width, height, fill, corner = 0) =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${corner}" fill="${fill}"/>`;
export const glow = (x, y, radius, hex) => disc(x, y, radius, fading(hex));
export const shine = (x, y, rx, ry, angle) =>
  at(x, y, 1, angle, faint(0.7, oval(0, 0, rx, ry, fading('#ffffff'))));

/** Draws an icon of the icon set, 512 wide, around the origin. */
export const icon = (name, fill) => at(-256, -256, 1, 0, icons[name].body.replaceAll('currentColor', fill));

/** Draws a leaf that grows upwards from (x, y). */
export function leaf(x, y, length, width, angle, fill, vein = '#ffffff40') {
  // The widths are those of the curve's control points, so the blade itself reaches only about
  // 0.66 of `width` to each side.
  const side = (sign) => `${sign * width} ${-length * 0.25} ${sign * width * 0.75} ${-length * 0.72}`;
  const back = `${-width * 0.75} ${-length * 0.72} ${-width} ${-length * 0.25}`;
  const blade = path(`M0 0C${side(1)} 0 ${-length}C${back} 0 0`, fill);
  // The vein ends at 85% of the length, inside the tip. Passing 'none' as its colour leaves it
  // out.
  return at(x, y, 1, angle, blade, line(`M0 0V${-length * 0.85}`, vein, Math.max(1, width / 14)));
}

/**
 * Draws a curved stem that grows upwards from the origin. For each knot on it, `grow` gets the position, the share of
 * the stem's length, the number and the angle.
 */
export function sprig(length, bend, colour, knots, grow) {
  // With the control point at half the height, the point at share t of this curve is exactly (bend
  // * t², -length * t), which is what `knot` relies on. Another control point would lift the knots
  // off the stem.
  const stem = line(`M0 0Q0 ${-length / 2} ${bend} ${-length}`, colour, 6);
  const knot = (index) => {
    // The first knot is one step above the foot and the last has share 1, at the tip.
    const share = (index + 1) / knots;
    // The direction of the curve at the knot: for length 420 and bend 70, the tip leans atan(140 /
    // 420), about 18 degrees. `grow` then draws with "up" along the stem.
    const lean = (Math.atan2(2 * bend * share, length) * 180) / Math.PI;
    return at(bend * share ** 2, -length * share, 1, lean, grow(share, index));
  };
  return stem + times(knots, knot);
}

/**
 * The origin is the foot of the flame, and the tip is 124 above it before scaling.
 */
export const flame = (x, y, scale) =>
  at(
    x,
    y,
    scale,
    0,
    path('M0 0C-42 -6 -36 -58 4 -124C10 -78 52 -14 0 0', down('#ff8a2a', '#ffc94a')),
    path('M0 -4C-20 -8 -16 -38 2 -68C8 -42 24 -10 0 -4', '#fff8dc'),
  );
