/** Draws cards that compare yes and no. */

import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  blur,
  inkGrain,
  type Keyframes,
  onColor,
  pill,
  scaleKeys,
  scalePath,
  sceneLook,
  shimmer,
  stroke,
  themeId,
  WHITE,
} from '../style/index.ts';
import {
  cardW,
  centred,
  centredPanel,
  columnEdges,
  crossPath,
  fitPx,
  grow,
  hairline,
  iconBadge,
  type Lettering,
  onPanel,
  type Panel,
  panel,
  panelTop,
  ring,
  rise,
  say,
  stretch,
  tilt,
  widthIn,
  wrapAll,
  wrapPx,
} from './pieces.ts';

const BODY: Lettering = { font: 'body' };

/** The commas in 2,800원 part no items. */
const itemsOf = (line: string) =>
  line
    .split(/(?<!\d),|,(?!\d{3})|·/)
    .map((item) => item.trim())
    .filter(Boolean)
    .slice(0, 4);

export function prosCons(k: MotionKit): void {
  const { U } = k;
  const look = sceneLook(k);
  const sides = [
    {
      head: '장점',
      color: look.good,
      items: itemsOf(k.line(0, '빠름, 쉬움, 무료')),
      dx: -80,
      mark: k.checkMark(37 * U),
      bullet: k.checkMark(1.04 * 34 * U),
    },
    {
      head: '단점',
      color: look.bad,
      items: itemsOf(k.line(1, '긴 영상은 느림')),
      dx: 80,
      mark: crossPath(33 * U, 0.22),
      bullet: crossPath(0.86 * 34 * U, 0.26),
    },
  ].filter(({ items }) => items.length > 0);
  const total = cardW(k, { share: 0.86, cap: 940 });
  const [cw, pad, band] = [(total - 20 * U) / 2, 30 * U, 112 * U];
  const { px, rowsOf } = wrapAll(
    k,
    sides.flatMap(({ items }) => items),
    52,
    cw - 2 * pad - 48 * U,
    2,
    BODY,
  );
  const heightOf = (items: string[]) =>
    items.reduce((sum, item) => sum + (rowsOf(item).length * 1.24 + 0.56) * px, 0);
  const h = band + 1.5 * pad + Math.max(1.8 * px, ...sides.map(({ items }) => heightOf(items)));

  const edges = columnEdges(k, sides.length, cw, 20 * U);
  for (const [i, { head, color, items, dx, mark, bullet }] of sides.entries()) {
    const d = 140 * i;
    const column = panel(k, edges[i]!, k.Y - h / 2, cw, h, { dx, delay: d });
    const { left, top, glide } = column;
    panelTop(k, column, band, color, appear(k, d, 160));
    panelTop(k, column, 0.46 * band, WHITE, appear(k, d, 160, { fill: 'D8' }));

    const headPx = fitPx(k, head, 58, cw - 150 * U);
    const [x, y] = [column.cx - (82 * U + widthIn(head, headPx)) / 2, top + band / 2];
    centred(k, x + 33 * U, y, k.disc(66 * U), WHITE, grow(k, d + 200, 116) + appear(k, d + 200) + glide);
    centred(k, x + 33 * U, y, mark, color, grow(k, d + 260, 120) + appear(k, d + 260) + glide);
    say(k, x + 82 * U, y, head, headPx, {
      an: 4,
      font: 'title',
      color: onColor(color),
      delay: d + 220,
      tags: glide,
    });

    for (const [j, item] of items.entries()) {
      const t = 460 + d + 140 * j;
      const itemTop = top + band + pad + heightOf(items.slice(0, j));
      centred(
        k,
        left + pad + 17 * U,
        itemTop + 0.6 * px,
        bullet,
        color,
        grow(k, t, 120, 160, 120) + appear(k, t) + glide,
      );
      for (const [r, row] of rowsOf(item).entries()) {
        const [tx, ty] = [left + pad + 48 * U, itemTop + 1.24 * px * r];
        say(k, tx, ty, row, px, {
          an: 7,
          color: look.text,
          delay: t + 40,
          tags: rise(k, tx, ty, t + 40, { dx: -18 }) + glide,
        });
      }
    }
  }
}

export function mythFact(k: MotionKit): void {
  const { U } = k;
  const look = sceneLook(k);
  const [w, pad, chipPx] = [cardW(k), 34 * U, 48 * U];
  const chipH = 1.62 * chipPx;
  const myth = wrapPx(k, k.line(0, '숏폼은 길수록 좋다'), 54, w - 2 * pad, 2, BODY);
  const fact = wrapPx(k, k.line(1, '처음 3초가 가장 중요하다'), 62, w - 2 * pad, 2);
  const textTop = pad + chipH + 20 * U;
  const heightOf = ({ px, rows }: typeof myth) =>
    rows.length === 0 ? 0 : textTop + rows.length * 1.26 * px + 0.7 * pad;
  const gap = myth.rows.length > 0 && fact.rows.length > 0 ? 24 * U : 0;
  const [left, top] = [k.X - w / 2, k.Y - (heightOf(myth) + gap + heightOf(fact)) / 2];
  const x = left + pad;
  function chipRow(
    { top, glide }: Panel,
    kind: 'x' | 'check',
    color: string,
    label: string,
    delay: number,
  ): void {
    const y = top + pad + chipH / 2;
    iconBadge(k, x + chipH / 2, y, chipH, kind, color, { delay, tags: glide });
    const cx = x + chipH + 14 * U + (widthIn(label, chipPx) + 1.24 * chipPx) / 2;
    pill(k, cx, y, label, chipPx, { fill: color, glow: false, delay: delay + 80, tags: glide });
  }

  if (myth.rows.length > 0) {
    const upper = panel(k, left, top, w, heightOf(myth));
    chipRow(upper, 'x', look.bad, '오해', 180);
    const mythY = (r: number) => top + textTop + 1.26 * myth.px * r;
    for (const [r, row] of myth.rows.entries()) {
      say(k, x, mythY(r), row, myth.px, { an: 7, color: look.sub, delay: 280 + 80 * r, tags: upper.glide });
    }
    for (const [r, row] of myth.rows.entries()) {
      const [t, at] = [Math.max(3, 6 * U), 760 + 140 * r];
      k.shape(
        x - 6 * U,
        mythY(r) + 0.56 * myth.px - t / 2,
        k.rrect(widthIn(row, myth.px) + 12 * U, t, t / 2),
        {
          color: look.bad,
          tags: stretch(k, at, at + 260, 0.5) + appear(k, at, 60) + upper.glide,
        },
      );
    }
  }
  if (fact.rows.length === 0) return;
  const lower = panel(k, left, top + heightOf(myth) + gap, w, heightOf(fact), { dy: 70, delay: 900 });
  for (const [width, soft, line] of [
    [10 * U, 18 * U, '90'],
    [3 * U, 1, '20'],
  ] as const) {
    const tags =
      stroke(k, look.good, width) + blur(soft) + appear(k, 1000, 200, { fill: 'FF', line }) + lower.glide;
    k.shape(left, lower.top, lower.path, { color: look.good, tags });
  }
  chipRow(lower, 'check', look.good, '진실', 1080);
  for (const [r, row] of fact.rows.entries()) {
    say(k, x, lower.top + textTop + 1.26 * fact.px * r, row, fact.px, {
      an: 7,
      font: 'title',
      track: -0.015,
      color: look.text,
      delay: 1160 + 90 * r,
      tags: lower.glide,
    });
  }
  shimmer(k, left, lower.top, w, lower.h, lower.path, { at: 1500, count: 1 });
}

/** The last letter of a Latin word is no mark, so "box" keeps its x. */
const MARK = /\s*(?:(?<![A-Za-z])[OoXx]|[○✕])$/;

function claimOf(line: string): { text: string; holds?: boolean } {
  if (!MARK.test(line)) return { text: line };
  return { text: line.replace(MARK, '') || line, holds: /[Oo○]$/.test(line) };
}

const STAMP: Keyframes = [
  [150, 92, 1.6],
  [100, 104],
  [90, 100],
];

export function factCheck(k: MotionKit): void {
  const { U } = k;
  const look = sceneLook(k);
  const lines = k.lines.length > 0 ? k.lines : ['물을 많이 마시면 좋다 O', '밤에 먹으면 다 살이 된다 X'];
  const claims = lines.slice(0, 4).map(claimOf);
  const [w, pad] = [cardW(k), 36 * U];
  const { px, rowsOf } = wrapAll(
    k,
    claims.map(({ text }) => text),
    52,
    w - 2 * pad - 124 * U,
    2,
    BODY,
  );
  const heightOf = (text: string) => Math.max(100 * U, rowsOf(text).length * 1.24 * px) + 36 * U;
  const sheet = centredPanel(
    k,
    w,
    claims.reduce((sum, { text }) => sum + heightOf(text), 0.8 * pad + 104 * U),
  );
  const { glide } = sheet;
  const [x, hy] = [sheet.left + pad, sheet.top + 0.5 * pad + 52 * U];

  const lens = { color: onPanel(k, look.hot), tags: appear(k, 160, 120) + glide };
  k.shape(x, hy - 27 * U, ring(k, 23 * U, 8 * U), lens);
  k.shape(x + 39.56 * U, hy + 16.56 * U, scalePath('m 0 0 l 8 -8 l 26 10 l 18 18', U), lens);
  const head = '팩트 체크';
  say(k, x + 68 * U, hy, head, fitPx(k, head, 56, w - 2 * pad - 46 * U), {
    an: 4,
    font: 'title',
    color: look.text,
    delay: 200,
    tags: glide,
  });

  let y = hy + 52 * U;
  for (const [i, { text, holds }] of claims.entries()) {
    const [t, rows] = [420 + 360 * i, rowsOf(text)];
    const [cx, cy] = [sheet.right - pad - 50 * U, y + heightOf(text) / 2];
    hairline(k, sheet, x, y, w - 2 * pad, 260 + 120 * i);
    for (const [r, row] of rows.entries()) {
      say(k, x, cy + (r - rows.length / 2) * 1.24 * px, row, px, {
        an: 7,
        color: look.text,
        delay: t,
        tags: glide,
      });
    }
    y += heightOf(text);
    if (holds === undefined) continue;
    // A stamp can't use the glide. It is tilted, and a tilt around the glide's distant origin would move it out of the
    // frame.
    const grain = inkGrain(k, cx - 50 * U, cy - 50 * U, 100 * U, 100 * U, {
      count: 26,
      seed: 3 + i,
      size: 0.8,
    });
    const tags = grain + appear(k, t + 220, 60) + tilt(holds ? -8 : 6) + scaleKeys(k, t + 220, 230, STAMP);
    if (holds)
      centred(k, cx, cy, ring(k, 50 * U, 17 * U), themeId(k) === 'blue' ? '#5ee6c8' : '#2f7dff', tags);
    else centred(k, cx, cy, crossPath(90 * U), look.bad, tags);
  }
}
