/** Draws big texts that split into colours, torn halves, letters or words. */

import { graphemesOf } from '#shared/letters.ts';
import { fixedText } from '#shared/numbers.ts';
import type { EventTimes, MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  beats,
  big,
  bigTextWidth,
  blur,
  clipRect,
  during,
  emit,
  every,
  FONTS,
  leave,
  moveTag,
  palette,
  RATIO,
  roomOf,
  scale,
  scaleKeys,
  stroke,
  switchAt,
  trackedWidth,
  tracking,
  WHITE,
  whole,
} from '../style/index.ts';
import { boldLetters, sizeFor } from './pieces.ts';

const CYAN = '#00e5ff';
/**
 * Builds the switch-on flicker as one tag string: hidden, shown at 0, hidden at 60, shown at 110,
 * faint at 150 and shown for good from 190 ms. In these tags 00 is opaque and FF invisible.
 */
const FLICKER = (
  [
    [0, '00'],
    [60, 'FF'],
    [110, '00'],
    [150, 'A0'],
    [190, '00'],
  ] as const
).reduce((tags, [at, alpha]) => tags + switchAt(at, `\\alpha&H${alpha}&`), '\\alpha&HFF&');

export function glitch(k: MotionKit): void {
  const { W, U, X } = k;
  const { px, rows, rowY } = big(k, k.line(0, '연결 끊김'), { cap: 230, side: 50 * U });
  const shift = Math.max(4 * U, 0.05 * px);
  const font = FONTS.big + tracking(px);
  const slices = [
    { top: -0.55, bottom: -0.18, dx: 0.14, color: k.fill },
    { top: -0.06, bottom: 0.1, dx: -0.1, color: k.accent },
    { top: 0.22, bottom: 0.6, dx: 0.07, color: k.fill },
  ];
  k.entered(300);
  for (const [index, row] of rows.entries()) {
    const y = rowY(index);
    // `dx` moves the copy sideways and `when` limits it to a short event. Without `when` the
    // spread adds nothing, and `emit` gets no times.
    const copy = (dx: number, color: string, tags: string, when?: EventTimes) =>
      emit(k, X + dx, y, row, px, { color, tags: `${font}\\bord0${tags}`, ...when });
    // A coloured copy starts four shifts out and rests one shift out, so a thin colour edge stays
    // beside the letters. With a shift of 10 the cyan copy runs from X - 40 to X - 10 in 300 ms,
    // the time reported to `k.entered` above.
    const split = (side: number) => moveTag([X + 4 * side * shift, y, X + side * shift, y, 0, 300]) + FLICKER;
    emit(k, X, y + 0.06 * px, row, px, {
      color: BLACK,
      tags: `${font}${stroke(k, BLACK, 0.06 * px)}${blur(0.08 * px)}\\1a&H60&\\3a&H60&`,
    });
    copy(0, CYAN, split(-1));
    copy(0, '#ff2e63', split(1));
    copy(0, k.fill, FLICKER + leave(k));
    // A tear lasts 120 ms, and starts that would run up to or past the end of the motion are
    // dropped.
    for (const at of beats(k, 1100, 500, 12).filter((start) => start + 120 < k.ms)) {
      const tear = during(k, at, 120);
      for (const { top, bottom, dx, color } of slices) {
        // The clip stays at the row's place while the copy inside it is moved, which makes a strip
        // look torn out. With px = 200 and y = 500 the first strip covers 390 to 464 and shows the
        // letters 28 to the right.
        copy(dx * px, color, clipRect(X - W, y + top * px, X + W, y + bottom * px), tear);
      }
      copy(-3 * shift, CYAN, '\\1a&H40&', tear);
    }
  }
}

export function waveText(k: MotionKit): void {
  const { U, X } = k;
  const { px, rows, rowY } = big(k, k.line(0, '기분 최고다'), { cap: 220 });
  const { face, alt, line } = palette(k);
  // A letter is lifted by a small turn around a point far to its left.
  const lever = 1200 * U;
  // The angle is the one whose arc lifts a letter by 0.09 of the font size. With px = 200 and U =
  // 1, 18 / 1200 gives about 0.86 degrees. The inner limit of 0.5 keeps `Math.asin` inside its
  // domain, and the outer one stops the turn at 3 degrees.
  const lift = fixedText(Math.min(3, (Math.asin(Math.min(0.5, (0.09 * px) / lever)) * 180) / Math.PI), 2);
  const sway = (at: number) => `\\t(${at},${at + 320},\\frz${lift})\\t(${at + 320},${at + 640},\\frz0)`;
  const advanceOf = (sign: string) => bigTextWidth(sign, px) + RATIO.tracking * px;
  // Both counters run on across rows, so the entrance and the colour change continue where the
  // last row stopped.
  let [letters, words] = [0, 0];
  for (const [index, row] of rows.entries()) {
    const y = rowY(index);
    let pen = X - trackedWidth(row, px) / 2;
    for (const word of row.split(' ')) {
      for (const sign of graphemesOf(word)) {
        // Letter n lands 260 ms after 55 * n, while its sway starts at 700 + 70 * n. The sway
        // therefore cannot begin before the letter is in place, however long the text is.
        const [cx, at] = [pen + advanceOf(sign) / 2, 55 * letters];
        const tags =
          moveTag([cx, y - 70 * U, cx, y, at, at + 260]) +
          whole`\\org(${cx - lever},${y})` +
          boldLetters(k, px, 0.08, 0.06, line) +
          appear(k, at, 80) +
          scaleKeys(k, at, 40, [
            [160, 118, 0.6],
            [100, 96],
            [100, 100],
          ]) +
          every(k, 1400, 700 + 70 * letters, 25, sway);
        emit(k, cx, y, sign, px, { color: words % 2 ? alt : face, tags });
        pen += advanceOf(sign);
        letters += 1;
      }
      // The pen must also cross the space. Together these advances have to match the width that
      // placed the pen at the row's left edge.
      pen += advanceOf(' ');
      words += 1;
    }
  }
}

export function karaokePop(k: MotionKit): void {
  const { W, H, U, X, Y } = k;
  const words = k.line(0, '이 노래 진짜 미쳤다').split(' ').filter(Boolean).slice(0, 10);
  const maxW = Math.min(roomOf(k), 0.84 * W);
  // The whole text may take 1.9 widths rather than 2, which leaves slack for a break that does not
  // fall in the middle. The longest word must also fit a row by itself.
  const inTwoRows = Math.min(
    sizeFor(words.join(' '), 1.9 * maxW),
    ...words.map((word) => sizeFor(word, maxW)),
  );
  const px = Math.max(16 * U, Math.min(inTwoRows, 170 * U, (2 * Math.min(Y, H - Y) - 80 * U) / 2.8));
  const gap = 0.22 * px;
  const widthOf = (row: string[]) => bigTextWidth(row.join(''), px) + (row.length - 1) * gap;
  const rows: string[][] = [];
  for (const word of words) {
    const row = rows.at(-1);
    // Words fill a row greedily. A word that does not fit opens a new row, as does the first word,
    // when there is no row yet.
    if (row && widthOf([...row, word]) <= maxW) row.push(word);
    else rows.push([word]);
  }

  const { face, alt, line } = palette(k);
  const hot = `\\1c${k.ass(face === WHITE ? alt : face)}`;
  const letters = boldLetters(k, px, 0.08, 0.06, line) + appear(k, 0, 120);
  // Runs on through the rows. A pop lasts 300 ms and the next word starts after 280, so neighbours
  // overlap by 20 ms.
  let at = 0;
  for (const [index, row] of rows.entries()) {
    const y = Y + (index - (rows.length - 1) / 2) * 1.2 * px;
    let pen = X - widthOf(row) / 2;
    for (const word of row) {
      const w = widthOf([word]);
      const pops = `\\t(${at},${at + 130},0.6,${scale(128)})\\t(${at + 130},${at + 230},${scale(96)})\\t(${at + 230},${at + 300},${scale(100)})`;
      emit(k, pen + w / 2, y, word, px, { tags: letters + switchAt(at, hot) + pops + leave(k) });
      // The reported end is capped: the ninth word starts at 2240 and would end at 2540, but 2400
      // is reported.
      k.entered(Math.min(at + 300, 2400));
      pen += w + gap;
      at += 280;
    }
  }
}
