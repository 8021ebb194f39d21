/** Draws cards with a list, and the tags for a place and a date. */

import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  card,
  glide,
  INFO,
  INK,
  infoFit,
  infoLook,
  infoText,
  infoWidth,
  roundTop,
  unveil,
  WHITE,
} from '../style/index.ts';
import { SAMPLE_ROWS } from './ko-rows.ts';
import {
  accentChip,
  cardWidth,
  commonFit,
  dot,
  glyph,
  hollow,
  org,
  overshoot,
  plate,
  popIn,
  roomLeft,
  rule,
  strongAccent,
  TITLE,
  titleText,
} from './pieces.ts';

/** Data with which a row's mark is drawn. */
interface ListRow {
  index: number;
  /** Time at which the row appears. */
  at: number;
  /** Horizontal centre of the mark. */
  mx: number;
  cy: number;
  px: number;
  /** The glide of the row's text. */
  slide: string;
  /** Draws a line along the row's top. */
  separate(): void;
}

interface ListKind {
  /** Sample title. A list without one has only rows. */
  title?: string;
  maxRows: number;
  /** Width of the column with the marks, in units. */
  column: number;
  badge?: (rows: number) => number;
  mark(k: MotionKit, row: ListRow): void;
}

/** Makes a mark smaller when the rows have become lower than the mark. `size` is in units. */
const markSize = (k: MotionKit, size: number, px: number) => Math.min(size * k.U, 1.75 * px);

const LISTS = {
  'key-points': {
    title: '핵심 정리',
    maxRows: 5,
    column: 26,
    mark: (k, { at, mx, cy }) => dot(k, mx, cy, 16.12 * k.U, infoLook(k).accent, popIn(k, at + 60)),
  },
  'summary-3': {
    title: '3줄 요약',
    maxRows: 3,
    column: 60,
    badge: () => 3,
    mark(k, { index, at, mx, cy, px }) {
      const { accent, onAccent } = infoLook(k);
      const tags = popIn(k, at + 40);
      const d = markSize(k, 60, px);
      dot(k, mx, cy, d, accent, tags);
      glyph(k, mx, cy + 0.02 * px, `${index + 1}`, 0.56 * d, { color: onAccent, delay: at + 100, tags });
    },
  },
  toc: {
    title: '목차',
    maxRows: 5,
    column: 74,
    badge: (rows) => rows,
    mark(k, { index, at, cy, px, slide, separate }) {
      const color = infoLook(k).accent;
      glyph(k, k.X + 46 * k.U, cy, `0${index + 1}`, 1.04 * px, { an: 4, color, delay: at, tags: slide });
      if (index > 0) separate();
    },
  },
  checklist: {
    maxRows: 5,
    column: 60,
    mark(k, { at, mx, cy, px }) {
      const { U } = k;
      const { text, accent, onAccent } = infoLook(k);
      const b = 0.86 * markSize(k, 60, px);
      const [box, left, top] = [k.rrect(b, b, 0.26 * b), mx - b / 2, cy - b / 2];
      k.shape(mx, cy, box, {
        an: 5,
        tags: `${hollow(k, text, 3.5 * U)}\\3a&HFF&\\t(${at},${at + 160},\\3a&H50&)`,
      });
      k.shape(mx, cy, box, { an: 5, color: accent, tags: overshoot(k, at + 260, [0, 108], [160, 260]) });
      k.shape(left, top, k.checkMark(b), {
        color: onAccent,
        tags: unveil(k, left, top - 4 * U, b, b + 8 * U, at + 400, 220),
      });
    },
  },
} satisfies Record<string, ListKind>;

function countBadge(k: MotionKit, right: number, cy: number, count: number, tags: string): void {
  const { accent, onAccent } = infoLook(k);
  const px = 34 * k.U;
  const [w, h] = [infoWidth(`${count}`, px) + 1.1 * px, 1.6 * px];
  card(k, right - w, cy - h / 2, w, h, {
    ...accentChip(accent),
    shadow: false,
    radius: h / 2,
    delay: 200,
    tags,
  });
  glyph(k, right - w / 2, cy, `${count}`, px, { color: onAccent, delay: 240, tags });
}

function listCard(k: MotionKit, kind: ListKind): void {
  const { X, Y, U } = k;
  const look = infoLook(k);
  const title = kind.title && k.line(0, kind.title);
  const rows = k.linesFrom(kind.title ? 1 : 0, SAMPLE_ROWS).slice(0, kind.maxRows);
  const [pad, column] = [46 * U, kind.column * U];
  const badge = kind.badge ? 64 * U : 0;
  const needed = Math.max(
    infoWidth(title || '', 60 * U, TITLE.track) + badge,
    ...rows.map((row) => infoWidth(row, INFO.body * U) + column + 26 * U),
  );
  const widest = cardWidth(k, roomLeft(k));
  // On a wide frame, a list leaves room for the speaker and the title.
  const w = k.W > k.H ? Math.min(widest, needed + 2 * pad) : widest;
  const [left, inner] = [X + pad, w - 2 * pad];
  const px = commonFit(k, rows, INFO.body, inner - column - 26 * U);
  // A long title ends before the badge.
  const tp = title ? infoFit(k, title, 60, inner - badge, TITLE) : 0;
  const titleTop = Y + 0.8 * pad;
  const rowsTop = title ? titleTop + 1.25 * tp + 34 * U : titleTop;

  const tags = glide(k, { dy: 40 * U, dur: 480 });
  const panel = plate(k, X, Y, w, rowsTop - Y + rows.length * 1.9 * px + 0.6 * pad, { tags });
  if (title) {
    titleText(k, left, titleTop, title, tp, { color: look.text, delay: 120, tags });
    if (kind.badge) countBadge(k, left + inner, titleTop + 0.62 * tp, kind.badge(rows.length), tags);
    rule(k, left, rowsTop - 20 * U, inner, look, 260, tags);
  }
  for (const [index, text] of rows.entries()) {
    const [at, top] = [260 + 90 * index, rowsTop + 1.9 * px * index];
    const cy = top + 0.95 * px;
    const slide = glide(k, { dx: -36 * U, delay: at, dur: 420, at: [X, cy] });
    const separate = () => rule(k, left, top, inner, look, at, tags);
    kind.mark(k, { index, at, mx: left + column / 2, cy, px, slide, separate });
    infoText(k, left + column + 26 * U, cy + 0.02 * px, text, px, {
      an: 4,
      color: look.text,
      delay: at,
      tags: slide,
    });
  }
  panel.shimmer(1000 + 90 * rows.length);
}

type PlaceIcon = (k: MotionKit, cx: number, cy: number, main: string) => void;

const pin: PlaceIcon = (k, cx, cy) => {
  const { U } = k;
  const w = 66.24 * U;
  dot(k, cx, cy + 0.66 * w, 0.7 * w, BLACK, `\\fscy35${blur(6 * U)}${appear(k, 300, 200, { fill: '90' })}`);
  const tags = glide(k, { dy: -90 * U, dur: 520, over: 0.16, at: [k.X, cy] }) + appear(k, 0, 80);
  k.shape(cx - w / 2, cy - 0.72 * w, k.pin(w), { color: strongAccent(k), tags });
  dot(k, cx, cy - 0.22 * w, 0.36 * w, infoLook(k).light ? WHITE : INK, tags);
};

const TIMES = /\d+(:\d+|\s*시(\s*\d+\s*분)?)/g;

const calendar: PlaceIcon = (k, cx, cy, main) => {
  const { U } = k;
  const s = 79.12 * U;
  const [x0, y0, leaf] = [cx - s / 2, cy - s / 2, k.rrect(s, s, 0.2 * s)];
  const tags = org(cx, cy) + popIn(k);
  k.shape(x0, y0 + 8 * U, leaf, { color: BLACK, tags: blur(10 * U) + org(cx, cy) + popIn(k, 0, 60, '90') });
  k.shape(x0, y0, leaf, { color: WHITE, tags });
  k.shape(x0, y0, roundTop(s, 0.3 * s, 0.2 * s), { color: strongAccent(k), tags });
  const numbers = main.replace(TIMES, '').match(/\d+/g);
  // Many languages write the year last.
  const day = /\d+(?=\s*일)/.exec(main)?.[0] ?? numbers?.findLast(({ length }) => length !== 4);
  const shown = day?.slice(-2).padStart(2, '0');
  if (shown) glyph(k, cx, y0 + 0.65 * s, shown, 0.48 * s, { color: INK, track: -0.04, delay: 120, tags });
};

function placeTag(k: MotionKit, icon: PlaceIcon, ...texts: string[]): void {
  const [main = '', sub = ''] = texts.filter(Boolean);
  const { X, Y, U } = k;
  const look = infoLook(k);
  const [room, track] = [roomLeft(k) - 178 * U, 0.06];
  const mp = infoFit(k, main, 64, room, TITLE);
  const sp = sub ? infoFit(k, sub, 44, room, { track }) : 0;
  const w = Math.max(infoWidth(main, mp, TITLE.track), infoWidth(sub, sp, track)) + 68 * U;
  const [h, left] = [1.24 * mp + 40.8 * U + 1.4 * sp, X + 110 * U];
  icon(k, X + 46 * U, Y + h / 2, main);
  const tags = glide(k, { dx: -36 * U, delay: 160, at: [left, Y] });
  const panel = plate(k, left, Y, w, h, { delay: 160, tags });
  const [tx, ty] = [left + 34 * U, Y + 20.4 * U];
  titleText(k, tx, ty, main, mp, { color: look.text, delay: 260, tags });
  if (sub)
    infoText(k, tx, ty + 1.24 * mp, sub, sp, { font: 'light', color: look.sub, track, delay: 360, tags });
  panel.shimmer(1000);
}

export const LIST_CARDS: Record<string, Drawing> = {
  'key-points': (k) => listCard(k, LISTS['key-points']),
  'summary-3': (k) => listCard(k, LISTS['summary-3']),
  toc: (k) => listCard(k, LISTS.toc),
  checklist: (k) => listCard(k, LISTS.checklist),
  location: (k) => placeTag(k, pin, k.line(0, '성수동 골목'), k.line(1)),
  date: (k) => placeTag(k, calendar, k.line(0, '2026. 10. 08'), k.line(1)),
};
