/** Lays out the panel of a set and its rows. All resulting lengths are pixels of the frame. */

import { clamp } from '#shared/numbers.ts';
import type { SetKind } from '../catalogue.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import type { Extent } from '../kit/paths.ts';
import { cutTo, fitOne, type Lettering, shrunk, textW, wrapTitle } from './fitting.ts';
import type { SetLook, SetRole } from './looks.ts';

interface SetTexts {
  /** Number of a chapter. */
  head?: string;
  title: string;
  /** Subtitle of an intro, or call to action of an outro. */
  sub: string;
  items: readonly string[];
}

/** A row before the panel has a position. */
interface StackedRow extends Lettering {
  role: SetRole;
  /** Top of the row's line box, from the panel's top. */
  top: number;
  lh: number;
  w: number;
  /** These four fields are 0 for everything but items. */
  index: number;
  col: number;
  colW: number;
  indent: number;
}

export interface SetRow extends StackedRow {
  left: boolean;
  /** Left edge of the text when `left` is set, else its middle. */
  x: number;
  /** Top and middle of the line box. */
  y: number;
  cy: number;
  /** Vertical middle of the letters, for bullets. */
  mid: number;
}

export interface SetBox extends Extent {
  w: number;
  h: number;
  cx: number;
  cy: number;
  rows: SetRow[];
  /** Scale of the panel. Below 1 when it had to shrink. */
  s: number;
  /** Pixels of a unit that shrinks with the panel: `U` × `s`. */
  u: number;
  /** Inner margins, and the width between them. */
  pl: number;
  pt: number;
  pr: number;
  pb: number;
  inner: number;
}

/** Texts of a layer without any of its own. */
const SAMPLES: Readonly<Record<SetKind, readonly string[]>> = {
  intro: ['오늘의 이야기'],
  outro: ['끝까지 봐 줘서 고마워요', '구독 · 좋아요'],
  chapter: ['01', '첫 번째 이야기'],
  board: ['한눈에 정리', '하나', '둘', '셋'],
};

export function setParts(kind: SetKind, lines: readonly string[]): SetTexts {
  const [first = '', ...more] = lines.length > 0 ? lines : SAMPLES[kind];
  const [second = ''] = more;
  if (kind === 'chapter') return { head: first, title: second, sub: '', items: [] };
  if (kind === 'board') return { title: first, sub: '', items: more.slice(0, 5) };
  return { title: first, sub: second, items: [] };
}

const HANGUL = /[\u1100-\u11ff\u3130-\u318f\uac00-\ud7a3]/;

/**
 * The user's small heading is in capitals if the look's is. Korean never gets the wide letter spacing of Latin
 * capitals.
 */
function kickerOf(k: MotionKit, look: SetLook, kind: SetKind): { text: string; track: number } {
  const base = look.kicker[kind];
  const track = look.font.kicker[2];
  if (k.kicker === null) return { text: base, track };
  const text = /[A-Z]/.test(base) && base === base.toUpperCase() ? k.kicker.toUpperCase() : k.kicker;
  return { text, track: HANGUL.test(text) ? Math.min(track, 0.2) : track };
}

/** Units between two columns of items. */
const COLUMN_GAP = 40;
/** Units between two rows. The value of the upper row is used, or else that of the lower one. */
const GAP_AFTER: Partial<Record<SetRole, number>> = { kicker: 22, head: 4 };
const GAP_BEFORE: Partial<Record<SetRole, number>> = { sub: 20, item: 40, cta: 42 };
/** Width that the chip adds to the text of a call to action, as a share of the font size. */
const CHIP_PAD = 1.8;

/** Returns the items as if they began at the panel's top. */
function itemRows(items: readonly string[], look: SetLook, inner: number, u: number): StackedRow[] {
  const [font, size, track] = look.font.item;
  const [base, indent, half] = [size * u, look.indent * u, (inner - COLUMN_GAP * u) / 2];
  const allFit = (px: number, width: number) =>
    items.every((item) => textW(item, px, font, track) <= width - indent);
  const inTwo = look.cols === 2 && items.length >= 3 && allFit(0.85 * base, half);
  const [colW, perColumn] = inTwo ? [half, Math.ceil(items.length / 2)] : [inner, items.length];
  const px = shrunk(base, 0.94, 0.6, (each) => !allFit(each, colW));
  const lh = px * look.itemLH;
  return items.map((item, index) => {
    const text = cutTo(item, px, colW - indent, look.font.item);
    const [col, top, w] = [
      Math.floor(index / perColumn),
      (index % perColumn) * lh,
      textW(text, px, font, track),
    ];
    return { role: 'item', text, px, font, track, top, lh, w, index, col, colW, indent };
  });
}

/** Returns the rows and the height of a panel `w` wide, with texts, gaps and margins scaled by `s`. */
function stack(k: MotionKit, kind: SetKind, texts: SetTexts, look: SetLook, w: number, s: number) {
  const u = k.U * s;
  const [pl, pt, pr, pb] = [look.pad[0] * u, look.pad[1] * u, look.pad[2] * u, look.pad[3] * u];
  const inner = w - pl - pr;
  const sizeOf = (role: SetRole) => look.font[role][1] * u;
  const rows: StackedRow[] = [];
  let y = pt;

  /** Adds rows whose tops are relative to the first one. */
  function add(block: readonly StackedRow[]): void {
    const above = rows.at(-1);
    const top = y + (above ? (GAP_AFTER[above.role] ?? GAP_BEFORE[block[0]!.role] ?? 0) * u : 0);
    rows.push(...block.map((row) => ({ ...row, top: top + row.top })));
    y = top + Math.max(...block.map((row) => row.top + row.lh));
  }
  function addLine(role: SetRole, text: string, px: number, height: number, track = look.font[role][2]) {
    const [font] = look.font[role];
    const [lh, width] = [height * px, textW(text, px, font, track)];
    add([{ role, text, px, font, track, top: 0, lh, w: width, index: 0, col: 0, colW: 0, indent: 0 }]);
  }
  function addFitted(role: SetRole, text: string, height: number, room = inner, track = look.font[role][2]) {
    const fitted = fitOne(text, sizeOf(role), room, look.font[role][0], track);
    addLine(role, fitted.text, fitted.px, height, track);
  }

  const kicker = kickerOf(k, look, kind);
  if (kicker.text) addFitted('kicker', kicker.text, 1.2, inner, kicker.track);
  if (texts.head) addFitted('head', texts.head, 1.06);
  const one = kind === 'outro' ? look.outroOne : 0;
  const title = wrapTitle(texts.title, sizeOf('title'), inner, look.font.title, one);
  for (const text of title.rows.filter(Boolean)) addLine('title', text, title.px, 1.2);
  if (kind === 'outro' && texts.sub) addFitted('cta', texts.sub, 2, inner - CHIP_PAD * sizeOf('cta'));
  else if (texts.sub) addFitted('sub', texts.sub, 1.3);
  if (texts.items.length > 0) add(itemRows(texts.items, look, inner, u));
  return { rows, h: y + pb, s, u, pl, pt, pr, pb, inner };
}

/** Returns a centre that is at least `reach` away from both ends of `length`, or the middle when that is impossible. */
const keptInside = (centre: number, reach: number, length: number) =>
  2 * reach > length ? length / 2 : clamp(centre, reach, length - reach);

export function layout(k: MotionKit, kind: SetKind, texts: SetTexts, look: SetLook): SetBox {
  const { W, H, U } = k;
  const [ox, oy] = look.out;
  const w = Math.min(W * look.share, look.cap * U, W - 2 * (ox + 28) * U);
  let panel = stack(k, kind, texts, look, w, 1);
  while (panel.h > H - 2 * (oy + 24) * U && panel.s > 0.3)
    panel = stack(k, kind, texts, look, w, panel.s * 0.9);

  const { h, u, pl, inner } = panel;
  // The taller a panel is, the more it is moved towards the middle of the frame.
  const tall = clamp((h / H - 0.35) / 0.25, 0, 1);
  const cx = look.full ? W / 2 : keptInside(k.X, w / 2 + (ox + 20) * U, W);
  const cy = keptInside(k.Y + (H / 2 - k.Y) * tall, h / 2 + (oy + 20) * U, H);
  const [x0, y0] = [cx - w / 2, cy - h / 2];
  const rows = panel.rows.map((row): SetRow => {
    const left = (row.role === 'item' ? look.itemAlign : look.align) === 'left';
    const x = x0 + pl + (left ? row.indent + row.col * (row.colW + COLUMN_GAP * u) : inner / 2);
    const y = y0 + row.top;
    return { ...row, left, x, y, cy: y + row.lh / 2, mid: y + 0.6 * row.px };
  });
  return { ...panel, rows, w, cx, cy, x0, y0, x1: x0 + w, y1: y0 + h };
}

export const rowsOf = (box: SetBox, role: SetRole) => box.rows.filter((row) => row.role === role);

/** Returns the chip behind a call to action. */
export function chipAt(row: SetRow) {
  const [w, h] = [row.w + CHIP_PAD * row.px, 1.9 * row.px];
  const x = row.left ? row.x : row.x - w / 2;
  return { x, y: row.cy - h / 2, w, h, cx: x + w / 2, cy: row.cy };
}
