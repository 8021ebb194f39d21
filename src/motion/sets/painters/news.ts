/** Draws a broadcast band: a slanted tag, the text on white, and a dark strip. */

import type { SetKind } from '../../catalogue.ts';
import type { MotionKit } from '../../kit/motion-kit.ts';
import { appear, BLACK, blur, INK, onColor, pulse, scalePath, WHITE, whole } from '../../style/index.ts';
import { fitOne, textW } from '../fitting.ts';
import { chipAt, rowsOf, type SetBox } from '../layout.ts';
import { F } from '../looks.ts';
import {
  arriving,
  bar,
  inscribe,
  type Painter,
  put,
  putCentred,
  slideIn,
  spring,
  writeRows,
} from '../pieces.ts';

/**
 * There is no word for a chapter, because tag writes the head there and returns before it looks
 * here.
 */
const TAG_WORDS = { intro: 'NEWS', board: 'NEWS', outro: 'END' };
/** Units that shrink with the panel. */
const [STRIP, TAG, SLANT] = [20, 180, 30];
/** The light in front of the tag's word. */
const LIGHT = { size: 18, gap: 10 };

/**
 * Paints the slanted panel at the left and then writes on it: a number for a chapter, a fixed word
 * for the other kinds. It ends STRIP above the bottom, where strip paints later.
 */
function tag(k: MotionKit, kind: SetKind, box: SetBox, key: string): void {
  const { U } = k;
  const { x0, y0, u } = box;
  const [w, h, slant] = [TAG * u, box.h - STRIP * u, SLANT * u];
  // Outlines the top part of the tag, with the right edge leaning inwards. For a width of 180, a
  // slant of 30 and a height of 300, share 1 ends at x 150 and share 0.3 at x 171, on the same
  // sloping line. The highlight therefore follows the tag's edge exactly.
  const upper = (share: number) => whole`m 0 0 l ${w} 0 l ${w - share * slant} ${share * h} l 0 ${share * h}`;
  const slide = arriving(k, -70, 0, 300);
  slide(x0, y0, upper(1), key, appear(k, 0, 120));
  slide(x0, y0, upper(0.3), WHITE, blur(6 * U) + appear(k, 0, 120, { fill: 'E4' }));

  // The text is centred on the bottom edge, the tag's narrowest part, and then nudged 4 units to
  // the right.
  const [cx, font, ink] = [x0 + (w - slant) / 2 + 4 * U, F.gothic, onColor(key)];
  if (kind === 'chapter') {
    // The writers given to writeRows have no entry for the head, so a chapter's number is drawn
    // here. Without a head the tag stays blank.
    const [head] = rowsOf(box, 'head');
    if (!head) return;
    inscribe(k, cx, y0 + 0.3 * h, { text: 'NO.', px: 36 * u, font, spacing: 3 }, ink, appear(k, 200, 160));
    const { text, px } = fitOne(head.text, 84 * u, w - slant - 30 * U, font);
    inscribe(k, cx, y0 + 0.62 * h, { text, px, font }, ink, spring(k, 220));
    return;
  }
  const y = y0 + h / 2;
  // Only the intro has a light. Its width and gap are taken off the space for the word before the
  // word is fitted.
  const light = kind === 'intro' ? (LIGHT.size + LIGHT.gap) * u : 0;
  const track = 0.04;
  const word = fitOne(TAG_WORDS[kind], 46 * u, w - slant - 24 * u - light, font, track);
  const width = textW(word.text, word.px, font, track);
  if (light) {
    const tags = appear(k, 200, 120) + pulse(k, 600, 1000, 140);
    // Light and word are centred as one group. At scale 1 with a word 100 wide, the group is 128
    // wide: the disc's centre is at cx - 55 and the word's at cx + 14, which leaves the gap of 10
    // between them.
    const x = cx - (light + width) / 2 + (LIGHT.size * u) / 2;
    k.shape(x, y, k.disc(LIGHT.size * u), { an: 5, color: WHITE, tags });
  }
  // The track is a fraction of the font size, while the spacing is given in units, hence the
  // division by U.
  const spacing = (track * word.px) / U;
  inscribe(k, cx + light / 2, y, { ...word, font, spacing }, ink, appear(k, 220, 160));
}

function strip(k: MotionKit, { x0, y1, w, u }: SetBox): void {
  const h = STRIP * u;
  k.shape(x0, y1 - h, bar(w, h), { color: INK, tags: k.growX(240, 380) });
}

export const news: Painter = (k, kind, box, key) => {
  const { U } = k;
  const { x0, y0, w, h, u } = box;
  // The white band starts at the tag's bottom right corner, 150 from the left at scale 1. It
  // reaches under the slanted edge, so the tag has to be painted after it.
  const [inset, bandH] = [(TAG - SLANT) * u, h - STRIP * u];
  k.shape(x0, y0 + 16 * U, bar(w, h), {
    color: BLACK,
    tags: blur(24 * U) + appear(k, 0, 260, { fill: '70' }),
  });
  k.shape(x0 + inset, y0, bar(w - inset, bandH), { color: WHITE, tags: k.growX(140, 360) });
  k.shape(x0 + inset, y0 + bandH - 6 * U, bar(w - inset, 6 * U), { color: key, tags: k.growX(220, 360) });
  tag(k, kind, box, key);
  writeRows(box, 260, 100, {
    kicker(row, d) {
      // The label starts 4 units lower and is 4 units shorter, so it still ends at the bottom of
      // the row. The 28 extra units of width give the text 14 on both sides.
      const top = row.y + 4 * U;
      const width = row.w + 28 * U;
      k.shape(row.x, top, k.rrect(width, row.lh - 4 * U, 4 * U), {
        color: INK,
        tags: k.growX(d, 240),
      });
      put(k, row, WHITE, appear(k, d + 120, 160), { x: row.x + 14 * U, y: top + 0.06 * row.px });
    },
    title: slideIn(k, '#111318', -50),
    sub: slideIn(k, '#4b5160', -50),
    item(row, d) {
      // The triangle is drawn in a square of side 1 and scaled to 18, so starting 9 above the
      // row's middle centres it.
      const bullet = scalePath('m 0 0 l 1 0.5 l 0 1', 18 * u);
      k.shape(row.x - row.indent, row.mid - 9 * u, bullet, { color: key, tags: appear(k, d, 160) });
      slideIn(k, '#1f2329', -50)(row, d);
    },
    cta(row, d) {
      const c = chipAt(row);
      k.shape(c.x, c.y, k.rrect(c.w, c.h, 4 * U), { color: key, tags: k.growX(d, 260) });
      putCentred(k, row, c.cx, c.cy, onColor(key), appear(k, d + 160, 160));
    },
  });
  strip(k, box);
};
