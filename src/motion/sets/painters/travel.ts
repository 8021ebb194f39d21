/** Draws an airmail letter with a stamp, a postmark and a flight route. */

import type { SetKind } from '../../catalogue.ts';
import type { MotionKit } from '../../kit/motion-kit.ts';
import {
  airmailStripes,
  appear,
  BLACK,
  blur,
  curvePoints,
  dashPath,
  inkGrain,
  onColor,
  planePath,
  postage,
  scaleKeys,
  speckle,
  stroke,
  unveil,
  wavyLines,
} from '../../style/index.ts';
import { chipAt, type SetBox } from '../layout.ts';
import { F } from '../looks.ts';
import { arriving, clipTo, inscribe, type Painter, putCentred, rise, turn, writeRows } from '../pieces.ts';

const PLACE_WORDS: Record<SetKind, string> = {
  intro: 'TRAVEL',
  chapter: 'TRANSIT',
  board: 'CHECK',
  outro: 'ARRIVED',
};
const PAPER = '#f4ecd8';
const BLUE = '#244a9b';
const SEPIA = '#7a6a4f';

function letter(k: MotionKit, { x0, y0, w, h, u }: SetBox): void {
  const { U } = k;
  const t = 20 * u;
  const lift = arriving(k, 0, 40, 380);
  const outline = k.rrect(w, h, 8 * U);
  lift(x0 + 4 * U, y0 + 18 * U, outline, BLACK, blur(22 * U) + appear(k, 0, 260, { fill: '80' }));
  lift(x0, y0, outline, '#fbf7ee', appear(k, 0, 160));
  const stripes = airmailStripes(w, h, t, 46 * u);
  const striped = clipTo(k, outline, x0, y0) + appear(k, 60, 160);
  lift(x0, y0, stripes.red, '#d8343f', striped);
  lift(x0, y0, stripes.blue, BLUE, striped);
  const inset = t + 6 * U;
  lift(x0 + inset, y0 + inset, k.rrect(w - 2 * inset, h - 2 * inset, 4 * U), PAPER, appear(k, 0, 160));
  const grain = speckle(0, 0, w - 2 * t, h - 2 * t, { count: 90, seed: 8, size: 1.5 * U });
  lift(x0 + t, y0 + t, grain, '#cdbf9c', appear(k, 0, 160, { fill: '70' }));
}

function franking(k: MotionKit, { x1, y0, u, rows }: SetBox, word: string, color: string): void {
  const { U } = k;
  const [sw, sh] = [130 * u, 160 * u];
  const [sx, sy] = [x1 - 0.42 * sw, y0 + 0.12 * sh];
  const stuck =
    turn(sx, sy, -6) +
    scaleKeys(k, 260, 140, [
      [160, 96, 1.6],
      [100, 100],
    ]);
  postage(k, sx, sy, sw, sh, { color, paper: PAPER, delay: 260, tags: stuck });

  // Without the small heading, the title stands where the postmark would be.
  if (!rows.some(({ role }) => role === 'kicker')) return;
  const [x, y, d] = [sx - 0.62 * sw, sy + 0.28 * sh, 150 * u];
  const grain = inkGrain(k, x - d, y - d / 2, 2.2 * d, d, { count: 60, seed: 5, size: 0.8 });
  const slam = scaleKeys(k, 520, 180, [
    [150, 94, 1.6],
    [90, 100],
  ]);
  const ring = (diameter: number, width: number) =>
    k.shape(x, y, k.disc(diameter), {
      an: 5,
      color,
      alpha: 'FF',
      tags: `${grain}${stroke(k, color, width)}\\3a&HFF&\\t(520,600,\\3a&H30&)${slam}`,
    });
  ring(d, 5 * U);
  ring(0.74 * d, 2.5 * U);
  const stamped = grain + turn(x, y, 8) + appear(k, 520, 80, { fill: '30' }) + slam;
  inscribe(k, x, y, { text: word, px: 26 * u, font: F.gothic, spacing: 2 }, color, stamped);
  k.shape(x + 0.55 * d, y - 26 * u, wavyLines(0.9 * sw, 4, 16 * u, 3 * U, 5 * u), {
    color,
    tags: grain + appear(k, 560, 120, { fill: '30' }),
  });
}

function flight(k: MotionKit, box: SetBox): void {
  const { U } = k;
  const { x0, w, u } = box;
  const y = box.y1 - 0.5 * box.pb;
  const [ex, ey] = [box.x1 - box.pr - 70 * U, y - 4 * U];
  const route = curvePoints([x0 + 0.6 * box.pl, y + 10 * U], [box.cx, y - 60 * u], [ex, ey], 30);
  k.shape(0, 0, dashPath(route, 18 * U, 14 * U, 5 * U), {
    color: SEPIA,
    tags: unveil(k, x0, y - 90 * U, w, 140 * U, 600, 700),
  });
  const landing = ex + 0.6 * 56 * u;
  k.shape(landing, ey, planePath(56 * u), {
    an: 5,
    color: BLUE,
    tags: turn(landing, ey, 10) + appear(k, 600, 200),
    move: [ex - 0.5 * w, ey - 20 * U, landing, ey, 600, 1300],
  });
}

export const travel: Painter = (k, kind, box, key) => {
  const { u } = box;
  letter(k, box);
  franking(k, box, PLACE_WORDS[kind], key);
  flight(k, box);
  writeRows(box, 200, 110, {
    kicker: rise(k, SEPIA, 16),
    head: rise(k, key),
    title: rise(k, '#1f2a44'),
    sub: rise(k, '#6b5a44'),
    item(row, d) {
      k.shape(row.x - row.indent + 26 * u, row.mid, planePath(42 * u), {
        an: 5,
        color: key,
        tags: appear(k, d, 160),
      });
      rise(k, '#3b2f1e')(row, d);
    },
    cta(row, d) {
      const c = chipAt(row);
      k.shape(c.x, c.y, k.rrect(c.w, c.h, 8 * k.U), { color: key, tags: k.growX(d, 300) });
      for (const x of [c.x, c.x + c.w]) {
        k.shape(x, c.cy, k.disc(0.44 * c.h), { an: 5, color: PAPER, tags: appear(k, d + 200, 1) });
      }
      putCentred(k, row, c.cx, c.cy, onColor(key), appear(k, d + 200, 160));
    },
  });
};
