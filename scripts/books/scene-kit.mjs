// What the diagnosis book's scenes are drawn with: flat shapes in few colours, and objects from Fluent Emoji (MIT).
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { scratchPackage } from '../scratch-package.mjs';

export const [NIGHT, DEEP, SLATE, MIST, PAPER] = ['#101728', '#22304f', '#51628a', '#c9d3e6', '#fbfaf7'];
export const [CORAL, SUN, MINT, SKY, SAND] = ['#ff7a52', '#f7c35c', '#54c98f', '#6fc3e8', '#fdeee2'];

const folder = await scratchPackage('@iconify-json/fluent-emoji-flat', '1.2.6');
const { icons } = JSON.parse(await readFile(join(folder, 'icons.json'), 'utf8'));

const group = (transform, ...parts) => `<g transform="${transform}">${parts.flat(9).join('')}</g>`;
export const faint = (opacity, ...parts) => `<g opacity="${opacity}">${parts.flat(9).join('')}</g>`;
export const at = (x, y, turn, size, ...parts) =>
  group(`translate(${x} ${y}) rotate(${turn}) scale(${size})`, parts);
export const times = (count, make) => Array.from({ length: count }, (_, place) => make(place));

export const box = (x, y, w, h, fill, r = 12) =>
  `<rect x="${x}" y="${y}" width="${w}" height="${h}" rx="${r}" fill="${fill}"/>`;
export const dot = (x, y, r, fill) => `<circle cx="${x}" cy="${y}" r="${r}" fill="${fill}"/>`;
export const shape = (d, fill) => `<path d="${d}" fill="${fill}"/>`;
export const line = (d, ink, width = 8, dash = 'none') =>
  `<path d="${d}" fill="none" stroke="${ink}" stroke-width="${width}" stroke-dasharray="${dash}" stroke-linecap="round" stroke-linejoin="round"/>`;
export const words = (x, y, text, size, fill, anchor = 'middle', weight = 800) =>
  `<text x="${x}" y="${y}" font-size="${size}" font-weight="${weight}" fill="${fill}" text-anchor="${anchor}">${text}</text>`;
export const shadow = (x, y, w) =>
  `<ellipse cx="${x}" cy="${y}" rx="${w}" ry="${w / 9}" fill="${NIGHT}" opacity="0.18"/>`;
export const tick = (x, y, ink = MINT, size = 1) => at(x, y, 0, size, line('M-14 0l10 11l19-23', ink, 7));
export const arrowHead = (x, y, turn, ink) => at(x, y, turn, 1, line('M-18-16L0 0l-18 16', ink));

/** Draws an object of the icon set with its middle at (x, y). */
export function thing(name, x, y, size, turn = 0) {
  if (!icons[name]) throw new Error(`no object "${name}"`);
  return at(x, y, turn, size / 32, group('translate(-16 -16)', icons[name].body));
}

/** Draws an upright picture of 180 by 320 around the origin, with a subject in front of a landscape. */
export const shot = (subject, sky = SKY, ground = MINT) => [
  box(-90, -160, 180, 320, sky, 16),
  dot(52, -104, 20, '#ffffffaa'),
  shape('M-90 70Q-30 20 20 56T90 44V144q0 16-16 16H-74q-16 0-16-16z', ground),
  subject ? thing(subject, 0, 20, 128) : '',
];

export const phone = (...screen) => [
  box(-102, -174, 204, 348, NIGHT, 28),
  box(-98, -170, 196, 340, '#384a73', 25),
  screen,
  box(-22, -153, 44, 9, NIGHT, 5),
];

/** Draws a piece of film with its top left corner at (x, y). Each frame is a colour and its content. */
export const strip = (x, y, frames, w = 130) =>
  group(
    `translate(${x} ${y})`,
    box(0, 0, frames.length * w + 12, 170, NIGHT, 10),
    frames.map(([fill, subject], place) => [
      box(12 + place * w, 30, w - 12, 110, fill, 6),
      subject ? thing(subject, 6 + place * w + w / 2, 85, 80) : '',
      times(3, (hole) => [10, 149].map((top) => box(20 + (place + hole / 3) * w, top, w / 7, 11, MIST, 3))),
    ]),
  );

/** Draws speech as vertical bars around a middle line. */
export const wave = (x, y, count, ink, height = 50) =>
  times(count, (bar) => {
    const half = height * (0.3 + 0.7 * Math.abs(Math.sin(bar * 1.9 + x)));
    return line(`M${x + bar * 18} ${y - half}v${2 * half}`, ink, 9);
  });

export const sheet = (x, y, rows, ticked) => [
  box(x, y, 300, 70 + rows * 46, PAPER),
  box(x + 30, y + 24, 150, 16, DEEP, 8),
  times(rows, (row) => [
    box(x + 30, y + 62 + row * 46, 28, 28, MIST, 6),
    box(x + 76, y + 71 + row * 46, 190 - ((row * 37) % 70), 11, MIST, 6),
    row < ticked ? tick(x + 45, y + 74 + row * 46, CORAL) : '',
  ]),
];

/**
 * The scene on a chapter's first page, 1000 by 797: a room in the evening. Its floor blends into the page's dark
 * colour.
 */
export const evening = (...parts) => ({
  size: [1000, 797],
  parts: [
    box(0, 0, 1000, 797, DEEP, 0),
    dot(500, 380, 430, '#2a3a5f'),
    dot(500, 380, 310, '#334671'),
    shape('M0 650Q500 600 1000 650V797H0z', NIGHT),
    parts,
  ],
});

/** A picture between paragraphs, 1000 by 600. */
export const daylight = (...parts) => ({
  size: [1000, 600],
  parts: [box(0, 0, 1000, 600, SAND, 0), shape('M0 500Q500 460 1000 500V600H0z', '#f7dcc6'), parts],
});
