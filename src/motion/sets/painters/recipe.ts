/** Draws an index card with a checked border and cutlery. Its board lists ingredients with their amounts. */

import type { MotionKit } from '../../kit/motion-kit.ts';
import {
  appear,
  forkPath,
  gingham,
  onColor,
  paper,
  spoonPath,
  stepsFrom,
  tape,
  WHITE,
} from '../../style/index.ts';
import { textW } from '../fitting.ts';
import { chipAt, rowsOf, type SetBox, type SetRow } from '../layout.ts';
import { F } from '../looks.ts';
import {
  arriving,
  bar,
  clipTo,
  hair,
  inscribe,
  type Painter,
  put,
  putCentred,
  ruling,
  slideIn,
  splitAtBlank,
  spring,
  turn,
  writeRows,
} from '../pieces.ts';

const BROWN = '#4a3420';
const TAN = '#8a6d4b';

/**
 * Builds the card from the sheet up: checked band, red line, kicker label and ruled lines. The
 * kicker is handled here because the writers below have no entry for it.
 */
function indexCard(k: MotionKit, box: SetBox, key: string): void {
  const { U } = k;
  const { x0, y0, w, h, u } = box;
  const band = 96 * u;
  // Uses the same distance and duration as the sheet's own drop, so the band and the lines stay in
  // place on the card while it falls. Change both together.
  const fall = arriving(k, 0, -30, 360);
  const sheet = paper(k, x0, y0, w, h, {
    color: '#fffaf0',
    radius: 14 * box.s,
    seed: 14,
    drop: [30 * U, 0, 360],
  });
  const clip = clipTo(k, sheet, x0, y0);
  fall(x0, y0, bar(w, band), k.mixColor(key, WHITE, 0.82), clip + appear(k, 0, 160));
  const { rows, cols } = gingham(w, band, 24 * u);
  // The two sets of stripes are translucent and painted separately, so the colour is stronger
  // where they cross, as in woven cloth.
  for (const stripes of [rows, cols]) fall(x0, y0, stripes, key, clip + appear(k, 0, 160, { fill: '78' }));
  fall(x0, y0 + band, bar(w, 4 * U), '#e86a5f', appear(k, 0, 160));

  for (const kicker of rowsOf(box, 'kicker')) {
    // The label is 56 wider than the text, and the text is centred in it, which leaves 28 on both
    // sides.
    const [labelX, labelW] = [x0 + box.pl - 10 * U, kicker.w + 56 * u];
    k.shape(labelX, y0 + (band - 60 * u) / 2, k.rrect(labelW, 60 * u, 30 * u), {
      color: WHITE,
      tags: spring(k, 260),
    });
    const color = k.mixColor(key, BROWN, 0.3);
    putCentred(k, kicker, labelX + labelW / 2, y0 + band / 2, color, appear(k, 320, 160));
  }
  // At scale 1 and a height of 400 the lines lie at 166, 232, 298 and 364; the next would come too
  // close to the bottom.
  const heights = stepsFrom(band + 70 * u, 66 * u, (y) => y < h - 30 * U);
  fall(x0, y0, ruling(heights, w, 20 * U, hair(k)), '#a9c6e8', appear(k, 60, 200, { fill: '50' }));
}

function props(k: MotionKit, { x0, x1, y0, u }: SetBox): void {
  const { U } = k;
  const [tapeX, tapeY] = [x0 + 40 * U, y0 + 4 * U];
  tape(k, tapeX, tapeY, 150 * U, 46 * U, {
    color: '#fff3c4',
    alpha: '40',
    delay: 300,
    tags: turn(tapeX, tapeY, 32),
  });
  const y = y0 - 30 * U;
  // The shapes are placed by their centre but turned about a point 75 lower, half their length.
  // Spoon and fork thus pivot on their lower ends, in opposite directions.
  const cutlery = (x: number, path: string, degrees: number, color: string, d: number) =>
    k.shape(x, y, path, { an: 5, color, tags: turn(x, y + 75 * u, degrees) + spring(k, d) });
  cutlery(x1 - 60 * U, spoonPath(150 * u), -22, '#9aa3ad', 380);
  cutlery(x1 - 30 * U, forkPath(150 * u), 20, '#b7bfc8', 440);
}

/** Whether an item is a name and a short amount with enough space between them. */
function recipeRow({ U }: MotionKit, row: SetRow, right: number): boolean {
  // The amount is counted in characters and may have six at most. The 80 units added to the text's
  // width reserve room for the dots between name and amount.
  const parts = splitAtBlank(row.text);
  return (
    parts !== null && [...parts[1]].length <= 6 && textW(row.text, row.px, row.font) + 80 * U <= right - row.x
  );
}

/**
 * Call this only for a row that recipeRow accepts, since it relies on the text having two parts.
 */
function ingredient(k: MotionKit, row: SetRow, right: number, d: number): void {
  const { U } = k;
  const [name, amount] = splitAtBlank(row.text)!;
  slideIn(k, BROWN, -24)({ ...row, text: name }, d);
  // The amount is anchored at its top right corner, so the amounts of all rows end on the same
  // line whatever their length.
  put(k, row, TAN, appear(k, d + 120, 200), { x: right, text: amount, an: 9 });
  const from = row.x + textW(name, row.px, row.font) + 14 * U;
  // The dots keep 14 units from both texts. With a name of 150 at x 200, an amount of 90 and a
  // right edge at 800, they start at 364 and have 332 to fill, which makes 21 dots.
  const length = right - textW(amount, row.px, row.font) - 14 * U - from;
  // In a gap this short a few dots would look like stray marks, so there are none.
  if (length <= 30 * U) return;
  const dots = stepsFrom(0, 16 * U, (x) => x < length).map((x) => k.shiftPath(k.disc(5 * U), x, 0));
  k.shape(from, row.y + 0.78 * row.px, dots.join(' '), { color: '#c7b49a', tags: appear(k, d + 160, 200) });
}

export const recipe: Painter = (k, _kind, box, key) => {
  const { u } = box;
  indexCard(k, box, key);
  props(k, box);
  const right = box.x1 - box.pr;
  // One item that does not qualify turns the whole list into plain text, so the board never mixes
  // both layouts. This has to be known before the first row is written.
  const hasAmounts = rowsOf(box, 'item').every((row) => recipeRow(k, row, right));
  writeRows(box, 300, 120, {
    head: slideIn(k, key, -24),
    title: slideIn(k, BROWN, -24),
    sub: slideIn(k, TAN, -24),
    item(row, d) {
      // The disc is 40 wide, so a centre 20 to the right of the indent's start lines up its left
      // edge with the column.
      const x = row.x - row.indent + 20 * u;
      k.shape(x, row.mid, k.disc(40 * u), { an: 5, color: key, tags: spring(k, d) });
      inscribe(
        k,
        x,
        row.mid,
        { text: String(row.index + 1), px: 0.62 * 40 * u, font: F.jua },
        onColor(key),
        spring(k, d),
      );
      if (hasAmounts) ingredient(k, row, right, d);
      else slideIn(k, BROWN, -24)(row, d);
    },
    cta(row, d) {
      const c = chipAt(row);
      k.shape(c.x, c.y, k.rrect(c.w, c.h, c.h / 2), { color: key, tags: k.growX(d, 280) });
      putCentred(k, row, c.cx, c.cy, onColor(key), appear(k, d + 160, 160));
    },
  });
};
