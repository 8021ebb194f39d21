/** Draws cards between two scenes, which cover the whole frame and uncover it again. */

import { clamp } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  coverMove,
  drop,
  during,
  emit,
  hasExit,
  INK,
  NO_FADE,
  onColor,
  polygon,
  SPRING,
  scale,
  scaleKeys,
  sceneLook,
  speedLines,
  stroke,
  switchAt,
  themeId,
  tracking,
  vignette,
  WHITE,
} from '../style/index.ts';
import {
  centred,
  DIAL,
  FONT_OF,
  fillAlpha,
  fitPx,
  flank,
  fullFrame,
  HEADING,
  HIDDEN,
  ring,
  rise,
  rowCentre,
  say,
  stretch,
  sweep,
  thereAndBack,
  tween,
  vanish,
  widthIn,
  wrapPx,
} from './pieces.ts';

/**
 * Leaves 80 units on each side and stops at 960, so that titles don't stretch across a wide frame.
 */
const titleRoom = ({ W, U }: MotionKit) => Math.min(W - 160 * U, 960 * U);

/** Returns the strong colour, unless the cover has the same one. */
function accentOn(k: MotionKit, cover: string): string {
  const { hot } = sceneLook(k);
  return hot === cover ? onColor(cover) : hot;
}

const SCENE_COVERS = { ink: '#101218', white: WHITE, yellow: '#ffd23f', red: '#1a0709', blue: '#0b1a3a' };

/**
 * Slides a cover in from the right with a title and an optional small line. The exit tags from
 * coverMove are added to the cover and to the words, so that they leave together.
 */
export function sceneCard(k: MotionKit): void {
  const { U, W, H } = k;
  const cover = SCENE_COVERS[themeId(k)];
  const [color, accent] = [onColor(cover), accentOn(k, cover)];
  const { move, tags: exit } = coverMove(k, 0, 0, W, 0, { dur: 280, at: [W / 2, H / 2] });
  fullFrame(k, { color: cover, move, tags: exit });
  // Uses the same move as the cover and therefore stays on its leading edge. It fades once the
  // cover has arrived at 280 ms.
  k.shape(0, 0, k.rrect(14 * U, H, 0), { color: accent, move, tags: vanish(280, 520) + exit });
  k.shape(0, 0, speedLines(0, 0, 0.6 * W, H, { count: 16, seed: 3, thick: 5 * U }), {
    color,
    alpha: '90',
    move: [W, 0, 0.1 * W, 0, 0, 340],
    tags: vanish(200, 340),
  });

  const { px, rows } = wrapPx(k, k.line(0, '다음 장면'), 128, titleRoom(k), 2, HEADING);
  const small = k.line(1);
  const sp = small ? fitPx(k, small, 56, W - 300 * U) : 0;
  const rowsH = rows.length * 1.2 * px;
  // The title moves up by sp to make room for the small line. With H = 1920, two rows of 120 and
  // sp = 50, the title starts at 790 and the small line is centred at 790 + 240 + 50 = 1080.
  // Without a small line sp is 0 and the title is centred.
  const top = (H - rowsH) / 2 - sp;
  for (const [i, row] of rows.entries()) {
    const [y, t] = [top + (i + 0.5) * 1.2 * px, 200 + 80 * i];
    // The row arrives blurred and becomes sharp during the same 260 ms as its slide.
    const entry = rise(k, W / 2, y, t, { dx: 120, dur: 260 }) + blur(8) + tween(t, t + 260, blur(0));
    say(k, W / 2, y, row, px, { ...HEADING, color, delay: t, fade: 120, tags: entry + exit });
  }
  if (!small) return;
  const [y, s] = [top + rowsH + sp, widthIn(small, sp)];
  say(k, W / 2, y, small, sp, { color, delay: 400, tags: exit });
  // The side lines take the space next to the words, between 10 and 90 units. In a frame of 1080
  // units, words of 900 leave 90 - 60 = 30, while words of 700 would allow 130 and get 90.
  flank(k, y, s / 2 + 26 * U, clamp((W - s) / 2 - 60 * U, 10 * U, 90 * U), 3 * U, {
    color: accent,
    tags: appear(k, 420, 160) + exit,
  });
}

/**
 * Slides a cover in the strong colour from the left, with two slanted stripes and speed lines
 * racing ahead of the words.
 */
export function wipeCard(k: MotionKit): void {
  const { U, W, H } = k;
  const { hot } = sceneLook(k);
  const ink = onColor(hot);
  const { move, tags: exit } = coverMove(k, 0, 0, -W, 0, { out: 280, at: [W / 2, H / 2] });
  fullFrame(k, { color: hot, move, tags: exit });
  // Follows the height, but is limited so that the stripes don't lean too far in a tall frame.
  const slant = Math.min(0.18 * H, 260 * U);
  for (const [color, w, t, alpha] of [
    [WHITE, 70 * U, 0, '00'],
    [ink, 30 * U, 40, '30'],
  ] as const) {
    // The top edge is shifted right by slant, so the whole stripe is slant + w wide.
    const stripe = polygon([
      [slant, 0],
      [slant + w, 0],
      [w, H],
      [0, H],
    ]);
    // The stripe starts just outside the left edge and stops with its upper right corner on the
    // right edge. It begins to fade 80 ms before it stops. The second stripe follows 40 ms later.
    k.shape(0, 0, stripe, {
      color,
      alpha,
      move: [-slant - w, 0, W - slant - w, 0, t, t + 300],
      tags: vanish(t + 220, t + 340),
    });
  }
  k.shape(0, 0, speedLines(0, 0, 0.7 * W, H, { count: 18, seed: 8, thick: 6 * U }), {
    color: WHITE,
    alpha: '60',
    move: [-0.7 * W, 0, 0.3 * W, 0, 0, 340],
    tags: vanish(220, 340),
  });
  const { px, rows } = wrapPx(k, k.line(0, '그리고'), 160, titleRoom(k), 2, { font: 'big' });
  for (const [i, row] of rows.entries()) {
    const [y, t] = [rowCentre(H / 2, i, rows.length, 1.2 * px), 220 + 70 * i];
    // The row is stretched and blurred at first, like something in fast motion, and gets its true
    // shape as its slide ends.
    const sharpen = `${blur(10)}\\fscx118${tween(t, t + 240, `\\fscx100${blur(0)}`, 0.5)}`;
    say(k, W / 2, y, row, px, {
      font: 'big',
      color: ink,
      delay: t,
      fade: 100,
      tags: rise(k, W / 2, y, t, { dx: -180, dur: 240 }) + sharpen + exit,
    });
  }
}

/**
 * Opens a disc from the centre until it covers the frame, and shrinks it again if the scene has an
 * exit.
 */
export function irisCard(k: MotionKit): void {
  const { U, W, H, ms } = k;
  const cover = k.theme.bg;
  const [cx, cy, D] = [W / 2, H / 2, Math.min(W, H)];
  // The disc is as wide as the shorter side, so it must grow to the diagonal to reach the corners.
  // For 1080 by 1920 the diagonal is about 2203 and the scale 212%, which gives about 2290. The
  // 104 provides the spare margin.
  const opening = (end: number) =>
    scale(0) + tween(60, end, scale(Math.round((104 * Math.hypot(W, H)) / D)), 0.45);
  // Returns no tags when the scene has no exit, and the cover then stays. The words use an earlier
  // end than the disc and are gone before it closes over them.
  const closing = (end: number, accel?: number) => (hasExit(k) ? tween(ms - 300, end, scale(0), accel) : '');
  fullFrame(k, { color: BLACK, tags: appear(k, 0, 200, { fill: '50' }) });
  centred(k, cx, cy, k.disc(D), cover, opening(520) + closing(ms, 2.2));
  const accent = accentOn(k, cover);
  // The fill stays hidden and only the outline is switched on, so the disc looks like a ring. It
  // appears at 60 ms, when the opening starts, and fades before the entry is over.
  const passing = `${HIDDEN}\\3a&HFF&${switchAt(60, '\\3a&H00&')}${tween(380, 560, '\\3a&HFF&')}`;
  centred(
    k,
    cx,
    cy,
    k.disc(0.96 * D),
    accent,
    stroke(k, accent, 10 * U) + blur(4 * U) + passing + opening(560),
  );
  k.entered(560);
  const { px, rows } = wrapPx(k, k.line(0, '두 번째 이야기'), 120, 0.84 * D, 2, HEADING);
  for (const [i, row] of rows.entries()) {
    const delay = 300 + 80 * i;
    say(k, cx, rowCentre(cy, i, rows.length, 1.22 * px), row, px, {
      ...HEADING,
      color: onColor(cover),
      delay,
      fade: 80,
      tags: scaleKeys(k, delay, 0, SPRING) + closing(ms - 120),
    });
  }
}

const UPPER_HALVES = { ink: INK, white: WHITE, yellow: INK, red: '#1a0709', blue: '#0b1a3a' };

/**
 * Pushes two halves in from opposite sides until they meet at the middle. Each half has its own
 * exit tags, which its text also uses, so the words go where their half goes.
 */
export function pushCard(k: MotionKit): void {
  const { U, W, H } = k;
  const [above, below] = [UPPER_HALVES[themeId(k)], sceneLook(k).hot];
  const [cx, seam, room] = [W / 2, H / 2, W - 160 * U];
  const upper = coverMove(k, 0, 0, -W, 0, { at: [cx, H / 4] });
  const lower = coverMove(k, 0, seam, W, 0, { at: [cx, (3 * H) / 4] });
  // The halves overlap, so that no line of the picture is visible between them.
  k.shape(0, 0, k.rrect(W, seam + 2, 0), { color: above, ...upper });
  k.shape(0, seam, k.rrect(W, seam, 0), { color: below, ...lower });
  // The seam lights up at 280 ms within 20 ms and then dies away over 340. The line stretches from
  // the same moment, so both starts must change together.
  const flash = HIDDEN + thereAndBack(280, 20, fillAlpha('20'), 340, HIDDEN);
  k.shape(0, seam - 4 * U, k.rrect(W, 8 * U, 0), {
    color: WHITE,
    tags: blur(6 * U) + flash + stretch(k, 280, 420),
  });
  const [title, subtitle] = [k.line(0, '2부'), k.line(1, '새로운 시작')];
  // Alignment 2 stands the title on its point, and 8 hangs the subtitle from its point. Both
  // therefore grow away from the seam, whatever size fitPx returns.
  const [titleY, subtitleY] = [seam - 30 * U, seam + 34 * U];
  say(k, cx, titleY, title, fitPx(k, title, 150, room, HEADING), {
    ...HEADING,
    an: 2,
    color: onColor(above),
    delay: 220,
    tags: rise(k, cx, titleY, 220, { dx: -160, dur: 260 }) + upper.tags,
  });
  say(k, cx, subtitleY, subtitle, fitPx(k, subtitle, 66, room), {
    font: 'title',
    an: 8,
    color: onColor(below),
    delay: 280,
    tags: rise(k, cx, subtitleY, 280, { dx: 160, dur: 260 }) + lower.tags,
  });
}

/**
 * Counts 3, 2, 1 on a dial and then bursts into the title. The dial marks last 900 ms, which is
 * the three beats of 300 ms, and the second part starts at that time.
 */
export function countCard(k: MotionKit): void {
  const { U, W, H } = k;
  const { hot } = sceneLook(k);
  const [cx, cy, D] = [W / 2, H / 2, 0.62 * Math.min(W, H)];
  fullFrame(k, { color: DIAL, tags: appear(k, 0, 120) });
  vignette(k, { alpha: '20', fade: 120 });
  const mark = (path: string, fill: string) =>
    k.shape(cx, cy, path, { an: 5, color: WHITE, tags: appear(k, 0, 120, { fill }), ...during(k, 0, 900) });
  mark(k.rrect(D + 80 * U, 3 * U, 0), 'B0');
  mark(k.rrect(3 * U, D + 80 * U, 0), 'B0');
  mark(ring(k, D / 2, 10 * U), 'A0');
  // Beats 0, 1 and 2 start at 0, 300 and 600 ms and show 3, 2 and 1. Tag times count from the
  // start of each event, so the same tags work for every beat.
  for (const beat of [0, 1, 2]) {
    const span = during(k, 300 * beat, 300);
    sweep(k, cx, cy, D / 2, { thickness: 18 * U, segments: 12, dur: 300, span });
    const lettering = `${FONT_OF.title}\\bord0${drop(k, BLACK, 0, 8 * U)}\\4a&H60&`;
    emit(k, cx, cy, `${3 - beat}`, 0.62 * D, {
      tags: lettering + scale(140) + tween(0, 120, scale(100), 0.6) + NO_FADE,
      ...span,
    });
    // A short white flash marks the change of number and is gone after 90 ms.
    fullFrame(k, { color: WHITE, alpha: 'C8', tags: vanish(0, 90), ...span });
  }

  // Must equal the number of beats times their length, or the title would overlap the count or
  // leave a gap.
  const after = during(k, 900);
  const R = 0.46 * Math.min(W, H);
  k.shape(cx, cy, k.burstLines(0.55 * R, R, 30, 7 * U), {
    an: 5,
    color: hot,
    alpha: '20',
    tags: scale(40) + tween(0, 240, scale(100), 0.5) + vanish(240, 700),
    ...after,
  });
  const { px, rows } = wrapPx(k, k.line(0, '다음 이야기'), 136, titleRoom(k), 2, HEADING);
  const tags = `${FONT_OF.title}${tracking(px, -0.02)}\\bord0\\shad0${scaleKeys(k, 0, 30, [
    [200, 106, 0.5],
    [100, 100],
  ])}`;
  for (const [i, row] of rows.entries())
    emit(k, cx, rowCentre(cy, i, rows.length, 1.2 * px), row, px, { tags, ...after });
  // The title starts at 900 ms, and its two keyframes take 200 + 100 ms.
  k.entered(1200);
}
