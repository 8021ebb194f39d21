/** Draws words on chips, blocks and bands. */

import { roundTo } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  clipRect,
  coverMove,
  every,
  INK,
  infoWidth,
  type Keyframes,
  leave,
  onColor,
  type Pair,
  pill,
  SPRING,
  scaleKeys,
  sceneLook,
  speedLines,
  switchAt,
  themeId,
  unveil,
  WHITE,
} from '../style/index.ts';
import {
  centred,
  FONT_OF,
  fitAll,
  fitPx,
  grow,
  HEADING,
  HIDDEN,
  type Lettering,
  OPAQUE,
  rise,
  roomRight,
  say,
  stretch,
  thereAndBack,
  tilt,
  vanish,
  widestOf,
  widthIn,
} from './pieces.ts';

/** Returns the centres of boxes that run from the anchor to the right and continue in new rows. */
function flow(k: MotionKit, widths: readonly number[], h: number, gap: number): Pair[] {
  // x and y are offsets from the anchor. With 500 units of room, a gap of 20 and widths of 200,
  // 200 and 150, the first two centres are at 100 and 320. The third box would end at 590, so it
  // starts a new row with its centre at 75.
  let [x, y] = [0, 0];
  return widths.map((w) => {
    // The test for x > 0 lets a box that is too wide stay at the start of its row. Without it,
    // such a box would leave an empty row above it.
    if (x > 0 && x + w > roomRight(k)) [x, y] = [0, y + h + gap];
    x += w + gap;
    return [k.X + x - gap - w / 2, k.Y + y + h / 2];
  });
}

export function chips(k: MotionKit): void {
  // The pattern also matches when there is no #, so a tag with or without one ends up with it.
  const tags = (k.lines.length > 0 ? k.lines : ['#당황', '#설렘', '#감동']).map((tag) =>
    tag.replace(/^#?/, '#'),
  );
  // One size is used for all tags. The 100 units are taken off first, because the pill adds its
  // own margins around the text.
  const px = fitAll(k, tags, 82, roomRight(k) - 100 * k.U, { font: 'hand' });
  const [widths, gap] = [tags.map((tag) => infoWidth(tag, px) + 1.24 * px), 22 * k.U];
  // The widths include the margins, as flow places whole boxes and knows nothing about text.
  const centres = flow(k, widths, 1.62 * px, gap);
  for (const [i, tag] of tags.entries()) {
    // A long chip tilts less, so that its ends use only half of the gap between rows.
    const angle = Math.min(4, roundTo((Math.atan(gap / widths[i]!) * 180) / Math.PI, 1));
    // Neighbours nod in opposite directions and 150 ms apart. A gap of 22 and a width of 600 limit
    // the angle to about 2.1 degrees, while short chips reach the maximum of 4.
    const nods = every(k, 1800, 900 + 150 * i, 5, (at) =>
      thereAndBack(at, 300, tilt(i % 2 ? angle : -angle), 400, tilt(0)),
    );
    pill(k, ...centres[i]!, tag, px, {
      fill: sceneLook(k).chips[i % 6]!,
      font: FONT_OF.hand,
      track: 0,
      delay: 130 * i,
      fade: 80,
      tags: scaleKeys(k, 130 * i, 0, SPRING) + nods + leave(k),
    });
  }
}

/**
 * There are four tilts but three colours, so a pair of tilt and colour repeats only after twelve
 * blocks.
 */
const BLOCK_TILTS = [-2.5, 1.5, -1, 2];
/**
 * blocks starts this at 150%. The block falls to 94, springs up to 103 and settles at 100 after
 * 300 ms in total.
 */
const BLOCK_DROP: Keyframes = [
  [130, 94, 1.6],
  [90, 103],
  [80, 100],
];

export function blocks(k: MotionKit): void {
  const { U } = k;
  const type: Lettering = { font: 'big' };
  // Repeated spaces would give empty words and thus empty blocks, so they are filtered out before
  // the limit of eight is applied.
  const words = k.line(0, '오늘 진짜 대박').split(' ').filter(Boolean).slice(0, 8);
  let px = 112 * U;
  // Shrinks in steps of 5% until the longest word with its margin fits into a row. The lower bound
  // ends the loop even if the word still doesn't fit.
  while (px > 12 * U && widestOf(words, px, type) + 0.5 * px > roomRight(k)) px *= 0.95;
  const h = 1.42 * px;
  // The full width takes over once a word is longer than five font sizes. At size 100, a word of
  // 300 gets 320, and one of 600 gets 600 instead of 590.
  const widths = words.map((word) => {
    const w = widthIn(word, px, type);
    // A long word needs its whole width, because the margins no longer compensate for the low estimate.
    return Math.max(0.9 * w + 0.5 * px, w);
  });
  for (const [i, [x, y]] of flow(k, widths, h, 14 * U).entries()) {
    const [t, color] = [120 * i, [sceneLook(k).hot, INK, WHITE][i % 3]!];
    // The shadow, the block and the word all receive this motion, so they behave as one object.
    const motion = tilt(BLOCK_TILTS[i % 4]!) + scaleKeys(k, t, 150, BLOCK_DROP) + leave(k);
    const block = k.rrect(widths[i]!, h, 0.12 * px);
    // A white block gets a translucent black shadow, since a darkened white would look like a grey
    // block. The other colours get an opaque, darker shade of themselves.
    const [shade, fill] = color === WHITE ? [BLACK, '60'] : [k.mixColor(color, BLACK, 0.55), '00'];
    centred(k, x + 0.08 * px, y + 0.1 * px, block, shade, appear(k, t, 80, { fill }) + motion);
    centred(k, x, y, block, color, appear(k, t, 80) + motion);
    say(k, x, y + 0.04 * px, words[i]!, px, {
      ...type,
      color: onColor(color),
      delay: t,
      fade: 80,
      tags: motion,
    });
  }
}

/**
 * Draws a tag with a blinking dot and, if there is a second line, a band with the place that is
 * uncovered from the tag to the right.
 */
export function sceneLabel(k: MotionKit): void {
  const { U, X, Y } = k;
  const look = sceneLook(k);
  const [tag, place] = [k.line(0, '현장'), k.line(1)];
  const tp = fitPx(k, tag, 56, Math.min(320 * U, 0.4 * roomRight(k)));
  // The width is made up of 0.56 of the font size on the left, 36 units for the dot and its gap,
  // the text, and 0.62 on the right. The positions of the dot and the text below use the same
  // parts.
  const [tw, h] = [1.18 * tp + 36 * U + infoWidth(tag, tp), Math.max(1.86 * tp, 96 * U)];
  // The red theme gets a white tag, so that the tag stands out there too.
  const color = themeId(k) === 'red' ? WHITE : '#e8202a';
  const [box, cy] = [k.rrect(tw, h, 10 * U), Y + h / 2];
  // Shared by the shadow, the box and its highlight, so that they unroll as one piece.
  const unroll = stretch(k, 0, 260, 0.4) + leave(k);
  k.shape(X + 4 * U, Y + 10 * U, box, {
    color: BLACK,
    tags: blur(14 * U) + appear(k, 0, 160, { fill: '70' }) + unroll,
  });
  k.shape(X, Y, box, { color, tags: appear(k, 0, 60) + unroll });
  // A faint white copy of the box, clipped to the upper 45%, gives it a glossy look.
  k.shape(X, Y, box, {
    color: WHITE,
    tags: clipRect(X, Y, X + tw, Y + 0.45 * h) + appear(k, 0, 60, { fill: 'D8' }) + unroll,
  });
  // From 900 ms on, the dot goes out for 300 ms at the start of each second. It is first switched
  // on at 200 ms.
  const blinks = every(k, 1000, 900, 8, (at) => switchAt(at, HIDDEN) + switchAt(at + 300, OPAQUE));
  centred(
    k,
    X + 0.56 * tp + 11 * U,
    cy,
    k.disc(22 * U),
    onColor(color),
    HIDDEN + switchAt(200, OPAQUE) + blinks,
  );
  say(k, X + 0.56 * tp + 36 * U, cy, tag, tp, {
    an: 4,
    font: 'title',
    color: onColor(color),
    delay: 160,
    tags: leave(k),
  });

  if (!place) return;
  const type: Lettering = { font: 'title', track: -0.015 };
  const pp = fitPx(k, place, 64, roomRight(k) - tw - 40 * U, type);
  // The band begins 10 units under the edge of the tag, so that no gap shows between them. The
  // text is shifted by the same 10 units to keep its margin.
  const [x0, pw] = [X + tw - 10 * U, widthIn(place, pp, type) + 0.9 * pp];
  const band = k.rrect(pw, h, 6 * U);
  // The window is larger than the band on the right and below, because the offset, blurred shadow
  // is uncovered with it and would otherwise be cut.
  const reveal = unveil(k, x0, Y - 4 * U, pw + 14 * U, h + 30 * U, 200, 360);
  k.shape(x0 + 4 * U, Y + 10 * U, band, {
    color: BLACK,
    tags: blur(14 * U) + appear(k, 200, 160, { fill: '78' }) + reveal,
  });
  k.shape(x0, Y, band, { color: look.paper, tags: appear(k, 200, 60) + reveal });
  // The coloured line has its own, later reveal and runs along the bottom of the band while the
  // band is still opening.
  k.shape(x0, Y + h - 8 * U, k.rrect(pw, 8 * U, 0), {
    color: look.hot,
    tags: unveil(k, x0, Y + h - 10 * U, pw, 12 * U, 420, 320) + appear(k, 420, 60),
  });
  const [x, y] = [x0 + 0.45 * pp + 10 * U, cy - 2 * U];
  say(k, x, y, place, pp, {
    ...type,
    an: 4,
    color: look.paperInk,
    delay: 300,
    tags: rise(k, x, y, 300, { dx: -30, dur: 320 }),
  });
}

/**
 * Moves the band up when it would end less than 12 units above the bottom edge. With H = 1920 and
 * U = 1, an anchor at 1850 gives y = 1740.
 */
export function placeBandBox({ U, H, Y }: MotionKit): { y: number; h: number } {
  const h = 168 * U;
  return { y: Math.min(Y, H - h - 12 * U), h };
}

export function placeBand(k: MotionKit): void {
  const { U, W } = k;
  const look = sceneLook(k);
  const { y, h } = placeBandBox(k);
  const line = k.line(0, '서울 · 성수동');
  const parts = line.split(/\s*[·|]\s*/).filter(Boolean);
  // The part before the first separator becomes the small line, and the remaining parts are joined
  // with spaces: a · b · c gives a and b c. Without a separator the whole line is the main text.
  const [kicker, main] = parts.length > 1 ? [parts[0]!, parts.slice(1).join(' ')] : ['', line];
  const { move, tags: exit } = coverMove(k, 0, y, -W, 0, { out: 240, at: [W / 2, y + h / 2] });

  const band = k.rrect(W, h, 0);
  k.shape(0, y + 10 * U, band, {
    color: BLACK,
    alpha: '70',
    move: [-W, y + 10 * U, 0, y + 10 * U],
    tags: blur(18 * U) + exit,
  });
  k.shape(0, y, band, { color: look.panel, alpha: look.light ? '00' : '18', move, tags: exit });
  k.shape(0, y, k.rrect(W, 6 * U, 0), { color: look.hot, move, tags: exit });
  // The square behind the pin follows the band 60 ms later, so it seems to slide across it into
  // place.
  k.shape(0, y, k.rrect(h, h, 0), { color: look.hot, move: [-W, y, 0, y, 60, 360], tags: exit });
  const squash = every(k, 1600, 1200, 5, (at) => thereAndBack(at, 200, '\\fscy90', 220, '\\fscy100'));
  centred(
    k,
    h / 2,
    y + h / 2 - 6 * U,
    k.pin(56 * U),
    look.onHot,
    grow(k, 360, 120) + appear(k, 360, 60) + squash + exit,
  );

  // The text starts 40 units after the square, and the room also leaves 40 units at the right
  // edge.
  const [x, room] = [h + 40 * U, W - h - 80 * U];
  const mp = fitPx(k, main, 92, room, HEADING);
  // Without a small line the main text is centred in the band. Otherwise the two are centred as a
  // block: with h = 168, mp = 90 and kp = 40, the small line is at y + 37 and the main text at
  // about y + 111.
  let my = y + h / 2;
  if (kicker) {
    const type: Lettering = { font: 'body', track: 0.06 };
    const kp = fitPx(k, kicker, 48, room, type);
    const ky = y + (h - mp - 1.1 * kp) / 2 + 0.5 * kp;
    my = ky + 0.55 * kp + 0.58 * mp;
    say(k, x, ky, kicker, kp, {
      ...type,
      an: 4,
      color: look.sub,
      delay: 300,
      tags: rise(k, x, ky, 300, { dx: -40 }) + exit,
    });
  }
  say(k, x, my, main, mp, {
    ...HEADING,
    an: 4,
    color: look.text,
    delay: 240,
    tags: rise(k, x, my, 240, { dx: -60, dur: 320 }) + exit,
  });
  // Drawn last, so that the lines rush over the band and its text. They are gone at 360 ms, when
  // their move ends.
  k.shape(0, y, speedLines(0, 0, 0.5 * W, h, { count: 8, seed: 5, thick: 4 * U }), {
    color: WHITE,
    alpha: '80',
    move: [-0.6 * W, y, 0.5 * W, y, 0, 360],
    tags: vanish(200, 360),
  });
}
