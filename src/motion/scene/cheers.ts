/** Draws big words of joy and shock, with objects and flashes around them. */

import type { MotionKit, ShapeOptions } from '../kit/motion-kit.ts';
import {
  appear,
  type BigFit,
  BLACK,
  big,
  blur,
  breathe,
  drop,
  during,
  emit,
  every,
  type LayeredOptions,
  layered,
  leave,
  palette,
  roomOf,
  SLAM,
  SPRING,
  scale,
  scaleKeys,
  sceneLook,
  seeded,
  stroke,
  switchAt,
  type TextLook,
  themeId,
  WHITE,
  ZOOM,
} from '../style/index.ts';
import {
  centred,
  FONT_OF,
  HIDDEN,
  OPAQUE,
  rise,
  roomTall,
  springIn,
  thereAndBack,
  tilt,
  tween,
  vanish,
} from './pieces.ts';

/**
 * Draws the fitted rows with one shared look and one shared motion, so they enter and leave as a
 * single block. popBurst needs a separate delay for each row and therefore runs its own loop.
 */
function bigRows(k: MotionKit, { px, rows, rowY }: BigFit, look: TextLook, options: LayeredOptions): void {
  for (const [i, row] of rows.entries()) layered(k, k.X, rowY(i), row, px, look, options);
}

/** Returns how far objects fly from the anchor. All three parameters are in units. */
function flightRadius(k: MotionKit, side: number, cap: number, edge: number): number {
  const { U } = k;
  // The smallest of half the room, the cap and half the height wins, but never less than 120
  // units. That floor is applied last, so in a very small room objects may fly past the limits.
  // With 1000 units of room, a side of 30 and a cap of 420, the width allows 470 and the cap
  // reduces it to 420.
  return Math.max(120 * U, Math.min(roomOf(k) / 2 - side * U, cap * U, roomTall(k, 2 * edge) / 2));
}

/**
 * Throws 26 pieces outwards from the anchor and then lays the words over them. The pieces start at
 * the anchor and end on a flattened ring of radius R, while the words spring in row by row.
 */
export function popBurst(k: MotionKit): void {
  const { U, X, Y, ms } = k;
  const { face, line, deep, dark, glow, hi } = palette(k);
  const R = flightRadius(k, 30, 420, 60);
  // Each piece takes five numbers from this one generator, in the order angle, reach, size, spin
  // and start. An added, removed or moved call changes the values of the pieces that follow.
  const rand = seeded(17);
  const confetti = [
    (s: number) => k.rrect(0.6 * s, 1.2 * s, 3 * U),
    (s: number) => k.disc(0.8 * s),
    (s: number) => k.sparkleStar(1.3 * s),
    (s: number) => k.heart(1.1 * s),
  ];
  for (let i = 0; i < 26; i += 1) {
    // The pieces are about 0.24 radians apart. The random part stays under 0.2, so neighbours vary
    // without swapping places.
    const angle = (2 * Math.PI * i) / 26 + 0.2 * rand();
    const reach = R * (0.62 + 0.38 * rand());
    const path = confetti[i % 4]!((26 + 18 * rand()) * U);
    const [spin, at] = [Math.round(360 * rand()), Math.round(80 * rand())];
    const [x, y] = [X + Math.cos(angle) * reach, Y + 0.86 * Math.sin(angle) * reach];
    // The first two tags set the starting state, and the tween then grows and turns the piece
    // during the same 520 ms as its move. The tween must come after them, because it animates from
    // the values already set.
    const flight = tilt(spin) + scale(20) + tween(at, at + 520, scale(100) + tilt(spin + 200), 0.5);
    // Only the horizontal scale changes, so a piece seems to turn like paper. The flips start at
    // 600 + at, after the flight has ended at at + 520, so they don't compete with its scaling.
    const flips = every(k, 900, 600 + at, 4, (t) => thereAndBack(t, 450, '\\fscx30', 450, '\\fscx100'));
    // The fade follows the end of the scene: with 3000 ms it runs from 2300 to 2750. The lower
    // bounds of 700 and 900 keep a short scene from fading its pieces while they are still flying.
    k.shape(x, y, path, {
      an: 5,
      color: sceneLook(k).chips[i % 6],
      move: [X, Y, x, y, at, at + 520],
      tags: flight + flips + vanish(Math.max(700, ms - 700), Math.max(900, ms - 250)),
    });
  }
  // The latest piece starts at 80 ms and flies for 520 ms, which gives 600.
  k.entered(600);
  const { px, rows, rowY } = big(k, k.line(0, '축하해요!'), { cap: 190, share: 0.74 });
  const look = {
    face,
    line,
    extrude: { front: deep, back: dark },
    glow: { color: glow, alpha: 'A0' },
    shine: { color: hi, alpha: '70' },
  };
  // Row i starts at 60 + 60 * i, so the first two rows start at 60 and 120 ms.
  for (const [i, row] of rows.entries()) {
    const delay = 60 + 60 * i;
    layered(k, X, rowY(i), row, px, look, { delay, fade: 80, motion: springIn(k, delay) });
  }
}

export function surprise(k: MotionKit): void {
  const { U, X, Y } = k;
  const { face, line, deep, dark } = palette(k);
  // Clamped at zero, because the badge diameter and the text share are both derived from it.
  const limit = Math.max(0, Math.min(roomOf(k), roomTall(k, 60)));
  // In a wide frame the height limits the badge, and the text must fit on it.
  const fit = big(k, k.line(0, '헉!'), { cap: 210, share: Math.min(0.5, (0.7 * limit) / k.W) });
  // The badge grows with the text and is at least 380 units wide, but limit overrides both. The
  // text is held to about 0.7 of limit, so it still fits on the face, which is 0.74 of D.
  const D = Math.min(limit, Math.max(1.7 * fit.width, 2 * fit.height, 380 * U));
  centred(
    k,
    X,
    Y,
    k.burstLines(0.42 * D, 0.5 * D, 28, 7 * U),
    WHITE,
    scale(40) +
      tween(0, 260, scale(100), 0.5) +
      appear(k, 0, 120, { fill: '60' }) +
      breathe(k, 600, { amount: 4, period: 700 }),
  );
  // Shared by the badge layers, whose spikes would drift apart if each layer turned on its own.
  // The badge straightens within 320 ms, and the slow swing starts at 700 ms.
  const spin =
    tilt(-24) +
    tween(0, 320, tilt(0), 0.5) +
    every(k, 1200, 700, 6, (at) => thereAndBack(at, 600, tilt(4), 600, tilt(0)));
  // Only the scaling is delayed by the argument. The rotation keeps the same clock for all layers.
  const zoom = (at: number) => scaleKeys(k, at, 0, ZOOM) + spin;
  const badge = (share: number) => k.spikes(share * D, 16, 0.76);
  // The order of the next three calls is the stacking order: blurred shadow, outer badge, face.
  // The face is 0.74 of D on a badge of 0.9, which leaves a rim of 0.08 of D on each side.
  centred(
    k,
    X + 8 * U,
    Y + 14 * U,
    badge(0.9),
    BLACK,
    blur(14 * U) + appear(k, 0, 120, { fill: '70' }) + zoom(0),
  );
  centred(k, X, Y, badge(0.9), deep, stroke(k, line, 7 * U) + appear(k, 0, 80) + zoom(0));
  centred(k, X, Y, badge(0.74), face, appear(k, 60, 80) + zoom(60));
  // Four tweens of 50 ms follow each other from 420 to 620 ms. The last angle must be 0, or the
  // words would stay crooked, and 620 is also the time given to k.entered.
  const shake = [-5, 5, -3, 0].map((angle, i) => tween(420 + 50 * i, 470 + 50 * i, tilt(angle))).join('');
  bigRows(
    k,
    fit,
    { face: WHITE, line, hard: { color: dark }, soft: { dy: 0.1, alpha: '90' } },
    { delay: 120, fade: 60, motion: scaleKeys(k, 120, 220, SLAM) + shake + leave(k) },
  );
  k.entered(620);
}

/**
 * The base look for bracket and questionPop. bracket spreads it and replaces the font and the soft
 * shadow.
 */
function reactLook(k: MotionKit): TextLook {
  const { line, deep } = palette(k);
  return { face: WHITE, line, hard: { color: deep }, soft: { dy: 0.12, alpha: '88' } };
}

export function bracket(k: MotionKit): void {
  const { face, line, deep } = palette(k);
  const fit = big(k, k.line(0, '당황'), { cap: 150, share: 0.56, font: FONT_OF.hand });
  const { px, rows, width, height } = fit;
  bigRows(
    k,
    fit,
    { ...reactLook(k), font: FONT_OF.hand, soft: { dy: 0.1, alpha: '90' } },
    { delay: 160, fade: 70, motion: springIn(k, 160, { amount: 3, period: 1200 }) },
  );
  // Brackets grow with the height of the text, but the second term limits them by the number of
  // rows. For a single row the limit is 1.6 times the font size.
  const size = Math.min(1.25 * height + 0.4 * px, (0.6 + rows.length) * px);
  const lettering = FONT_OF.hand + stroke(k, line, 0.06 * size) + drop(k, deep, 0.03 * size, 0.04 * size);
  // The width goes from 130 to 92 and back to 100 per cent in 240 + 140 ms, which is the 380
  // passed to k.entered. The repeated squeeze starts later, at 900 ms.
  const squeeze = `\\fscx130${thereAndBack(0, 240, '\\fscx92', 140, '\\fscx100')}${every(k, 1200, 900, 6, (at) => thereAndBack(at, 160, '\\fscx84', 260, '\\fscx100'))}`;
  // Alignment 6 puts the right edge of the opening bracket on its point, and 4 puts the left edge
  // of the closing one there. The inner edges therefore keep their distance from the word while
  // the width changes.
  for (const [sign, side, an] of [
    ['(', -1, 6],
    [')', 1, 4],
  ] as const) {
    const [x, y] = [k.X + side * (width / 2 + 0.34 * px), k.Y - 0.04 * size];
    const slide = rise(k, x, y, 0, { dx: 130 * side, dur: 240 });
    emit(k, x, y, sign, size, {
      an,
      color: face,
      tags: slide + lettering + appear(k, 0, 80) + squeeze + leave(k),
    });
  }
  k.entered(380);
}

/**
 * across is a share of the text width, share multiplies the font size, t delays the entry in ms
 * and dir mirrors the tilt. The middle mark is the largest and comes first. The order also selects
 * the chip colour.
 */
const QUESTION_MARKS = [
  { across: -0.34, share: 1, t: 140, dir: -1 },
  { across: 0.02, share: 1.45, t: 0, dir: 1 },
  { across: 0.34, share: 0.85, t: 260, dir: -1 },
];

export function questionPop(k: MotionKit): void {
  const { U } = k;
  const fit = big(k, k.line(0, '이게 뭐지?'), { cap: 140, share: 0.7 });
  bigRows(k, fit, reactLook(k), { fade: 80, motion: springIn(k) });
  const top = fit.rowY(0) - 0.62 * fit.px;
  for (const [n, { across, share, t, dir }] of QUESTION_MARKS.entries()) {
    // A mark may fill at most 95% of the space above the text. With a font size of 140 and top at
    // 200 units, the middle mark wants 203 but gets 0.95 * 170 = 161.5. The floor of 60 units
    // keeps marks visible when the text sits near the top edge.
    const size = Math.min(share * fit.px, 0.95 * Math.max(60 * U, top - 30 * U));
    // Short text counts as 300 units wide, so that the three marks don't crowd together. Alignment
    // 2 makes y the foot of a mark, and a larger one grows upwards, away from the text.
    const [x, y] = [k.X + across * Math.max(fit.width, 300 * U), top - 6 * U];
    const lettering =
      FONT_OF.big + stroke(k, palette(k).line, 0.06 * size) + drop(k, BLACK, 0.03 * size, 0.05 * size);
    const entry = rise(k, x, y, t + 120, { dy: 70, dur: 260 }) + appear(k, t + 120, 80, { shadow: '60' });
    // The mark is upright at t + 420, before the swinging starts at 700 + t.
    const wobble =
      tilt(-dir * 10) +
      tween(t + 120, t + 420, tilt(0)) +
      every(k, 1400, 700 + t, 6, (at) => thereAndBack(at, 350, tilt(dir * 12), 350, tilt(0)));
    emit(k, x, y, '?', size, {
      an: 2,
      color: sceneLook(k).chips[n],
      tags: lettering + entry + wobble + leave(k),
    });
  }
}

export function clap(k: MotionKit): void {
  const { U } = k;
  const { face, line, deep, dark } = palette(k);
  const fit = big(k, k.line(0, '짝짝짝'), { cap: 170, share: 0.6, side: 220 * U });
  // The punches of the words and the flashes beside them share this timing. Separate calls of
  // every with different numbers would let them drift apart.
  const onBeat = (make: (at: number) => string) => every(k, 520, 640, 8, make);
  const punches = onBeat((at) => thereAndBack(at, 70, scale(110), 150, scale(100)));
  bigRows(
    k,
    fit,
    { face, line, extrude: { front: deep, back: dark }, soft: { dy: 0.2, alpha: '80' } },
    { fade: 80, motion: scaleKeys(k, 0, 0, SPRING) + punches + leave(k) },
  );
  const r = Math.min(0.9 * fit.px, 120 * U);
  // The flash jumps to its small, opaque state at the beat and grows from 1 ms later, so the jump
  // is not part of the growth. It is gone after 320 ms, well before the next beat at 520.
  const flashes = onBeat(
    (at) =>
      switchAt(at, OPAQUE + scale(70)) + tween(at + 1, at + 160, scale(112)) + vanish(at + 160, at + 320),
  );
  // The outline has its own alpha, \3a, and would show before the first flash if only the fill
  // were hidden. It switches on at 640 ms, which must match the first beat in onBeat.
  const tags = `${stroke(k, line, 3 * U)}${HIDDEN}\\3a&HFF&${switchAt(640, '\\3a&H00&')}${flashes}`;
  for (const side of [-1, 1]) {
    // The rays reach r from their centre, and the centre is 1.15 * r from the text, so a gap of
    // 0.15 * r remains.
    centred(k, k.X + side * (fit.width / 2 + 1.15 * r), k.Y, k.burstLines(0.45 * r, r, 7, 9 * U), face, tags);
  }
}

function heartColors(k: MotionKit): [string, string, string] {
  const { face, deep } = palette(k);
  // These two themes get fixed pinks. The others use palette colours, and a white face is replaced
  // by the deep colour so that the first heart colour is never plain white there.
  if (['ink', 'white'].includes(themeId(k))) return ['#ff4d8d', '#ff85ad', '#ff2e63'];
  return [face === WHITE ? deep : face, '#ff85ad', deep];
}

/**
 * Sends out up to three waves of hearts and then draws words if the scene has a line. The first
 * heart colour also serves as the glow of the words, and the third as their hard shadow.
 */
export function burst(k: MotionKit): void {
  const { U, X, Y } = k;
  const colors = heartColors(k);
  const R = flightRadius(k, 50, 380, 70);
  const rand = seeded(23);
  const flight = scale(20) + tween(0, 560, scale(100), 0.5) + vanish(820, 1200);
  // A wave needs more than 600 ms of the scene after its start. In 3000 ms the waves at 0 and 1400
  // run, while the one at 2800 is dropped. A scene of 600 ms or less has no hearts.
  for (let wave = 0; wave < 3 && 1400 * wave < k.ms - 600; wave += 1) {
    // The times in move and in the flight tags count from the start of the wave's own event, so
    // the same values serve every wave. The look is spread first, so it can't replace the timing,
    // alignment or move.
    const fly = (x: number, y: number, path: string, look: ShapeOptions) =>
      k.shape(x, y, path, { ...look, ...during(k, 1400 * wave, 1300), an: 5, move: [X, Y, x, y, 0, 560] });
    for (let i = 0; i < 12; i += 1) {
      // Hearts are about 0.52 radians apart, and each wave is turned by a further 0.4, so it
      // doesn't retrace the paths of the one before.
      const angle = (2 * Math.PI * i) / 12 + 0.26 + 0.4 * wave;
      const reach = R * (0.72 + 0.28 * rand());
      const [x, y, s] = [X + Math.cos(angle) * reach, Y + Math.sin(angle) * reach, (48 + 18 * (i % 3)) * U];
      fly(x, y, k.heart(s), { color: colors[i % 3], tags: tilt(Math.round(50 * (rand() - 0.5))) + flight });
      fly(x - 0.18 * s, y - 0.16 * s, k.disc(0.22 * s), { color: WHITE, alpha: '60', tags: flight });
    }
  }
  k.entered(560);
  // The hearts work without words. The entry time is set before this return, so it holds in both
  // cases.
  if (!k.line(0)) return;
  const line = themeId(k) === 'ink' ? '#7a0f3a' : palette(k).line;
  bigRows(
    k,
    big(k, k.line(0), { cap: 150, share: 0.62 }),
    { face: WHITE, line, glow: { color: colors[0], alpha: '80' }, hard: { color: colors[2] } },
    { delay: 120, fade: 80, motion: springIn(k, 120) },
  );
}
