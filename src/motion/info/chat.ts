/** Draws a messenger conversation whose bubbles appear one after another. */

import type { MotionKit } from '../kit/motion-kit.ts';
import {
  BLACK,
  blur,
  during,
  emit,
  halo,
  INFO_FONTS,
  infoWidth,
  themeId,
  WHITE,
  whole,
} from '../style/index.ts';
import { SAMPLE_CHAT } from './ko-rows.ts';
import { org, overshoot, roomLeft } from './pieces.ts';

const DARK = '#191919';
/**
 * The keys must cover what `themeId` returns, because `chat` looks a theme up without a fallback.
 * `read` colours the small 1 beside own messages.
 */
const CHAT_LOOKS = {
  ink: { mine: '#fee500', mineText: DARK, other: WHITE, otherText: DARK, read: '#fee500' },
  white: { mine: '#16181d', mineText: WHITE, other: WHITE, otherText: DARK, read: WHITE },
  yellow: { mine: '#fee500', mineText: DARK, other: '#36363b', otherText: WHITE, read: '#fee500' },
  red: { mine: '#ff4256', mineText: WHITE, other: WHITE, otherText: DARK, read: '#ff8a96' },
  blue: { mine: '#2f7bff', mineText: WHITE, other: WHITE, otherText: DARK, read: '#8fb8ff' },
};

/**
 * Longer messages are cut after this many rows, with no mark for the missing text.
 */
const MAX_ROWS = 4;
/** Units. */
const AVATAR = 84;
const NAME_SIZE = 32;

/**
 * Turns appear at 200, 800, 1400 ms and so on. `chat` also uses this to find when a reply comes.
 */
const turnAt = (index: number) => 200 + 600 * index;

/**
 * Pieces that share x and y grow out of the same point and so look like one object. `alpha` is the
 * final value, which lets the bubble's shadow stay faint.
 */
const popAt = (k: MotionKit, x: number, y: number, alpha = '00', fade = 90) =>
  `${org(x, y)}${overshoot(k, 0, [70, 103], [140, 220])}\\alpha&HFF&\\t(0,${fade},\\alpha&H${alpha}&)`;

/** Fades in a halo to its alpha values. */
const haloIn = (k: MotionKit, px: number, from: number, to: number) =>
  `${halo(k, px)}\\alpha&HFF&\\t(${from},${to},\\1a&H00&\\3a&H78&\\4a&H90&)`;

/** Draws avatar and name of a new speaker. Returns the height that the name takes above the bubble. */
function speaker(k: MotionKit, name: string, top: number, at: number): number {
  const { X, U } = k;
  const [side, px] = [AVATAR * U, NAME_SIZE * U];
  const shown = { ...during(k, at), tags: popAt(k, X + side / 2, top + side / 2) };
  k.shape(X, top, k.rrect(side, side, 0.38 * side), {
    ...shown,
    color: name ? k.avatarColor(name) : '#a9bfd4',
  });
  k.shape(X, top, k.person(side), { ...shown, color: WHITE });
  // Without a name the avatar is still drawn, but the bubble starts level with its top.
  if (!name) return 0;
  emit(k, X + side + 20 * U, top, name, px, {
    ...shown,
    an: 7,
    tags: INFO_FONTS.body + haloIn(k, px, 0, 120),
  });
  return 1.45 * px;
}

export function chat(k: MotionKit): void {
  const { X, U } = k;
  const look = CHAT_LOOKS[themeId(k)];
  const turns = k.chatTurns(k.lines.length > 0 ? k.lines : SAMPLE_CHAT);
  const [box, px] = [Math.min(roomLeft(k), 900 * U), 46 * U];
  const widthOf = (row: string) => infoWidth(row, px);
  // The running upper edge of the next piece. Gap, name and bubble height must be added in this
  // order, since later drawing reads it.
  let top = k.Y;

  for (const [index, { mine, name, text }] of turns.entries()) {
    const [at, previous] = [turnAt(index), turns[index - 1]];
    // For the first turn `previous` is undefined, so the first comparison is already true and
    // `previous.name` is not read.
    const opensRun = previous?.mine !== mine || previous.name !== name;
    if (previous) top += (opensRun ? 26 : 10) * U;
    if (opensRun && !mine) top += speaker(k, name, top, at);

    const rows = k.wrapRows(text, Math.min(620 * U, box - 220 * U), widthOf).slice(0, MAX_ROWS);
    // The leading 0 matters when there are no rows, as `Math.max()` without arguments is
    // -Infinity.
    const w = Math.max(0, ...rows.map(widthOf)) + 56 * U;
    const h = px + (rows.length - 1) * 1.34 * px + 40 * U;
    const x = mine ? X + box - w : X + (AVATAR + 16) * U;
    // `outer` is the edge on the speaker's side, where the tail sits and the pop begins. The sign
    // of `outward` mirrors the tail: it reaches 14 units out and 20 back under the bubble.
    const [outer, outward] = mine ? [x + w, U] : [x, -U];
    const [fill, color] = mine ? [look.mine, look.mineText] : [look.other, look.otherText];
    const [times, pop, bubble] = [during(k, at), popAt(k, outer, top), k.rrect(w, h, 26 * U)];
    k.shape(x, top + 8 * U, bubble, {
      ...times,
      color: BLACK,
      tags: blur(12 * U) + popAt(k, outer, top, 'B0', 120),
    });
    k.shape(x, top, bubble, { ...times, color: fill, tags: pop });
    if (opensRun) {
      const tail = whole`m ${-20 * outward} 0 l ${14 * outward} 0 l ${-20 * outward} ${26 * U}`;
      k.shape(outer, top, tail, { ...times, color: fill, tags: pop });
    }
    for (const [row, words] of rows.entries()) {
      const y = top + 20 * U + (row * 1.34 - 0.04) * px;
      emit(k, x + 28 * U, y, words, px, {
        ...times,
        an: 7,
        color,
        tags: `${INFO_FONTS.body}\\bord0\\shad0${pop}`,
      });
    }
    top += h;

    if (mine) {
      // The 1 vanishes when the first later turn from someone else appears. For turn 0 answered by
      // turn 2 it lasts 1400 - 200 = 1200 ms; with no answer, no duration is passed.
      const reply = turns.findIndex((turn, later) => later > index && !turn.mine);
      // `top` has already moved past the bubble, so anchor 3 puts the lower right corner of the 1
      // at the bubble's lower left.
      emit(k, x - 10 * U, top, '1', 30 * U, {
        ...during(k, at, reply < 0 ? undefined : turnAt(reply) - at),
        an: 3,
        color: look.read,
        tags: INFO_FONTS.title + haloIn(k, 30 * U, 80, 160),
      });
    }
    k.entered(at + 220);
  }
}
