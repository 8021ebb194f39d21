/** Draws film credits: the picture gets dark behind letterbox bars, and the rows move up between gold lines. */

import type { MotionKit } from '../../kit/motion-kit.ts';
import { appear, BLACK, moveTag, scalePath } from '../../style/index.ts';
import { textW } from '../fitting.ts';
import { chipAt, rowsOf, type SetBox, type SetRow } from '../layout.ts';
import { bar, hair, type Painter, put, type RowWriter, splitAtBlank, writeRows } from '../pieces.ts';

const IVORY = '#f3eee2';
/** Font size of a role relative to its name. */
const ROLE_SIZE = 0.86;

function letterbox(k: MotionKit): void {
  const { W, H } = k;
  // The bars are limited by the frame's height, so a low frame keeps its picture. With a unit of
  // 1, a height of 1920 gives 150 and a height of 1080 gives 108.
  const h = Math.min(150 * k.U, 0.1 * H);
  k.shape(0, 0, bar(W, H), { color: '#05050a', tags: appear(k, 0, 600, { fill: '60' }) });
  k.shape(0, 0, bar(W, h), { color: BLACK, move: [0, -h, 0, 0, 0, 420] });
  k.shape(0, H - h, bar(W, h), { color: BLACK, move: [0, H, 0, H - h, 0, 420] });
  // Reports when the bars have arrived, as drift does for its rows, so that the time of entry
  // covers these movements too.
  k.entered(420);
}

/**
 * The line is centred on the panel, and the diamond at its middle follows 300 ms after the line
 * starts to grow.
 */
function rule(k: MotionKit, { cx, w }: SetBox, y: number, d: number, color: string): void {
  const { U } = k;
  const length = Math.min(0.5 * w, 420 * U);
  k.shape(cx - length / 2, y, bar(length, hair(k)), { color, tags: k.growX(d, 700) });
  const diamond = scalePath('m 0 -1 l 1 0 l 0 1 l -1 0', 10 * U);
  k.shape(cx, y + U, diamond, { an: 5, color, tags: appear(k, d + 300, 400) });
}

/**
 * Movement and fade share the same 700 ms. The target is the position in the row, so callers place
 * text elsewhere by passing a changed copy of the row, with an alignment that suits its new x and
 * y.
 */
function drift(k: MotionKit, color: string, an = 8): RowWriter {
  return (row, d) => {
    const move = moveTag([row.x, row.y + 26 * k.U, row.x, row.y, d, d + 700]);
    put(k, row, color, `${move}\\alpha&HFF&\\t(${d},${d + 700},\\alpha&H00&)`, { an });
    k.entered(d + 700);
  };
}

/** Whether an item is a short role and a name that each fit into half of the width. */
function creditRow({ text, px, font, track }: SetRow, halfRoom: number): boolean {
  const parts = splitAtBlank(text);
  if (!parts) return false;
  const [role, name] = parts;
  return (
    [...role].length <= 5 &&
    Math.max(textW(role, ROLE_SIZE * px, font, track), textW(name, px, font, track)) <= halfRoom
  );
}

export const credits: Painter = (k, _kind, box, gold) => {
  const { U } = k;
  const { cx, u } = box;
  letterbox(k);
  rule(k, box, box.y0 + 24 * u, 300, gold);
  rule(k, box, box.y1 - 26 * u, 400, gold);

  const gap = 28 * u;
  // The role ends at the left of the gap and the name starts at its right, so the columns meet
  // around the middle. At a size of 60 the role has 51.6 and sits 4.8 lower, which brings the two
  // sizes closer to one baseline.
  const rolled: RowWriter = (row, d) => {
    // The split cannot be null here, because this writer is chosen just when creditRow has
    // accepted all items, and that includes a split.
    const [role, name] = splitAtBlank(row.text)!;
    drift(
      k,
      '#b3ab99',
      9,
    )({ ...row, text: role, px: ROLE_SIZE * row.px, x: cx - gap, y: row.y + 0.08 * row.px }, d);
    drift(k, IVORY, 7)({ ...row, text: name, x: cx + gap }, d);
  };
  // One unsuitable item sends the whole list to the plain centred form, so the two forms are not
  // mixed. A set without items counts as a roll too, which has no effect because no item is
  // written.
  const isRoll = rowsOf(box, 'item').every((row) => creditRow(row, box.inner / 2 - gap));
  writeRows(box, 260, 190, {
    kicker: drift(k, gold),
    head: drift(k, gold),
    title: drift(k, IVORY),
    sub: drift(k, '#bdb6a6'),
    item: isRoll ? rolled : drift(k, IVORY),
    cta(row, d) {
      const c = chipAt(row);
      // The lines beside the text get shorter with it: a chip 200 wide has lines of 60, and from
      // about 267 on they stay at 80 units.
      const length = Math.min(80 * U, 0.3 * c.w);
      for (const x of [c.x - length - 10 * U, c.x + c.w + 10 * U]) {
        k.shape(x, c.cy, bar(length, hair(k)), { color: gold, tags: k.growX(d, 500) });
      }
      drift(k, gold, 5)({ ...row, y: c.cy }, d);
    },
  });
};
