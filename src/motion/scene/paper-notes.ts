/** Draws things made of paper: a newspaper, sticky notes, a photo frame and a typed strip. */

import { graphemesOf } from '#shared/letters.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  type Drop,
  during,
  emit,
  every,
  fitLabels,
  glideAt,
  hasExit,
  NO_FADE,
  paper,
  ROW_PITCH,
  rectPath,
  sceneLook,
  speckle,
  stroke,
  switchAt,
  tape,
  themeId,
  WHITE,
  whole,
} from '../style/index.ts';
import {
  cardW,
  centred,
  FONT_OF,
  fitPx,
  HAND,
  HIDDEN,
  type Lettering,
  OPAQUE,
  origin,
  rise,
  roomRight,
  rowCentre,
  SERIF,
  say,
  thereAndBack,
  tilt,
  tween,
  widestOf,
  wrapPx,
} from './pieces.ts';

/**
 * The handwriting keeps this colour in all themes, while the paper under it changes.
 */
const PENCIL = '#2b2b2b';

/**
 * Works out all font sizes first, because the height of the sheet and the centre of its spin
 * depend on them. Then it draws from top to bottom.
 */
export function headline(k: MotionKit): void {
  const { U, X, Y } = k;
  const look = sceneLook(k);
  const [sheet, print] = themeId(k) === 'ink' ? ['#f4efe4', '#1b1712'] : [look.paper, look.paperInk];
  const [masthead, sub] = [k.line(0, '주간 쇼츠 신문'), k.line(2)];
  // The minimum of 360 units wins over the room on the right, so a sheet placed far to the right
  // can extend past it.
  const w = Math.max(360 * U, Math.min(roomRight(k), 0.84 * k.W, 900 * U));
  const [left, inner, cx] = [X + 40 * U, w - 80 * U, X + w / 2];
  const mastType: Lettering = { font: 'serif', track: 0.12 };
  const mp = fitPx(k, masthead, 48, inner, mastType);
  const { px, rows } = wrapPx(k, k.line(1, '오늘의 큰 소식'), 96, inner, 2, SERIF);
  const sp = sub ? fitPx(k, sub, 48, inner) : 0;
  // Must match the steps of `y` below. The fixed 194 units are 96 of gaps (32 + 10 + 30 + 24), 72
  // for the four bars (3 × 21 + 9) and 26 of bottom margin.
  const h = 194 * U + 1.2 * mp + rows.length * 1.24 * px + 1.5 * sp;
  // Every piece gets these same tags with the same origin, so the sheet and its print turn as one.
  // It goes from -380 to -3 degrees, a little more than one full turn.
  const spin =
    origin(cx, Y + h / 2) +
    tilt(-380) +
    tween(0, 560, tilt(-3), 0.35) +
    (hasExit(k) ? tween(k.ms - 200, k.ms, tilt(6), 2) : '');
  k.entered(560);

  const shown = (fill = '00') => appear(k, 0, 120, { fill }) + spin;
  const page = k.rrect(w, h, 4 * U);
  k.shape(X + 10 * U, Y + 22 * U, page, {
    color: BLACK,
    tags: blur(22 * U) + appear(k, 0, 220, { fill: '70' }) + spin,
  });
  k.shape(X, Y, page, { color: sheet, tags: shown() });
  // The count follows the area, so the grain is equally dense on each sheet: 900 by 480 units get
  // 180 specks.
  const grain = speckle(0, 0, w, h, { count: Math.round((w * h) / (2400 * U * U)), seed: 2, size: 1.6 * U });
  k.shape(X, Y, grain, { color: k.mixColor(sheet, BLACK, 0.2), tags: shown('B0') });

  const printed = { color: print, fade: 120, tags: spin };
  const rule = (x: number, y: number, length: number, thick: number, alpha?: string) =>
    k.shape(x, y, k.rrect(length, thick * U, 2 * U), { color: print, tags: shown(alpha) });
  let y = Y + 32 * U;
  say(k, cx, y + 0.6 * mp, masthead, mp, { ...mastType, ...printed });
  y += 1.2 * mp + 10 * U;
  rule(left, y, inner, 5);
  rule(left, y + 10 * U, inner, 2);
  y += 30 * U;
  for (const row of rows) {
    say(k, cx, y + 0.6 * px, row, px, { ...SERIF, ...printed });
    y += 1.24 * px;
  }
  // Without a third line `sp` is 0, so nothing is written and the step below adds no height for
  // it.
  if (sub) say(k, cx, y + 0.7 * sp, sub, sp, { ...printed, color: k.mixColor(print, WHITE, 0.35) });
  y += 1.5 * sp + 24 * U;
  // Three columns and two gaps of 20 units fill the inner width: at 900 units, 3 × 260 + 2 × 20 =
  // 820.
  const columnW = (w - 120 * U) / 3;
  for (const column of [0, 1, 2]) {
    for (const [bar, share] of [1, 1, 1, 0.6].entries()) {
      rule(left + column * (columnW + 20 * U), y + 21 * U * bar, share * columnW, 9, 'A8');
    }
  }
}

/**
 * There must be an entry for each note that `postit` can draw, which is at most three.
 */
const NOTES = [
  { onInk: '#ffe066', lean: -4 },
  { onInk: '#ffb3c7', lean: 3 },
  { onInk: '#a8e6ff', lean: -2 },
];

export function postit(k: MotionKit): void {
  const { U } = k;
  const notes = k.lines.length > 0 ? k.lines.slice(0, 3) : ['기억할 것', '잊지 말자'];
  // Each note starts 0.86 of a side after the previous one, so two notes take 1.86 sides. A room
  // of 930 would give 500, which is cut to 360 when a unit is one pixel.
  const s = clamp(roomRight(k) / (1 + 0.86 * (notes.length - 1)), 160 * U, 360 * U);
  for (const [i, note] of notes.entries()) {
    const { onInk, lean } = NOTES[i]!;
    const [x, y, t] = [k.X + 0.86 * s * i, k.Y + 60 * U * (i % 2), 220 * i];
    const [cx, cy] = [x + s / 2, y + s / 2];
    // Each sway ends at `lean`, the angle at which the entrance also stops, so the movement has no
    // jumps.
    const sways = every(k, 2200, 900 + 300 * i, 4, (at) =>
      thereAndBack(at, 1100, tilt(roundTo(lean + 1.2, 1)), 1100, tilt(lean)),
    );
    // The paper, the tape and the text share these tags and so tilt about the note's centre. The
    // second note starts at 10 degrees, passes to 1.5 at 480 ms and rests at 3 at 620 ms.
    const tags =
      origin(cx, cy) +
      tilt(lean + 7) +
      tween(t, t + 260, tilt(lean - 1.5), 0.5) +
      tween(t + 260, t + 400, tilt(lean)) +
      sways;
    // The text falls by the same 110 units in the same 240 ms through `rise`. Change both
    // together, or the writing comes off its note.
    const fall: Drop = [110 * U, t, t + 240];
    const color = themeId(k) === 'ink' ? onInk : k.mixColor(sceneLook(k).chips[i]!, WHITE, 0.55);
    paper(k, x, y, s, s, { color, radius: 3, delay: t, fade: 100, seed: 4 + i, tags, drop: fall });
    tape(k, cx, y + 2 * U, 0.36 * s, 40 * U, { delay: t + 80, tags, drop: fall });
    // The next note covers the right edge of this one.
    const room = Math.min(s - 56 * U, i < notes.length - 1 ? 0.64 * s : s);
    // The text is centred, so on a covered note 0.64 of the side ends at 0.82, before the next
    // note begins at 0.86.
    const { px, rows } = wrapPx(k, note, 60, room, 3, HAND);
    for (const [r, row] of rows.entries()) {
      const ty = rowCentre(cy, r, rows.length, 1.24 * px);
      say(k, cx, ty, row, px, {
        ...HAND,
        color: PENCIL,
        delay: t + 60,
        fade: 100,
        tags: rise(k, cx, ty, t, { dy: -110, dur: 240 }) + tags,
      });
    }
    k.entered(t + 380);
  }
}

export function polaroid(k: MotionKit): void {
  const { U, X, Y } = k;
  const color = themeId(k) === 'ink' ? '#fbfbf7' : sceneLook(k).paper;
  const w = Math.max(240 * U, Math.min(roomRight(k), 600 * U, 0.62 * k.W));
  // The wide foot leaves an almost square opening: a frame 600 wide is 708 high, with an opening
  // of 534 by 531.
  const [h, border, foot, cx] = [1.18 * w, 0.055 * w, 0.24 * w, X + w / 2];
  // This path runs in the opposite direction to the outer rectangle, so it cuts a hole.
  const photo = rectPath(w - border, border, border, h - foot);
  const frame = `${rectPath(0, 0, w, h)} ${photo}`;
  // The pivot lies 30 units above the frame, so it swings as if it were hung up. The swings shrink
  // from 14 degrees to 1 and end at 560 + 200 + 160 = 920 ms, the time reported below.
  const swing =
    origin(cx, Y - 30 * U) +
    tilt(14) +
    tween(0, 320, tilt(-5), 0.6) +
    tween(320, 560, tilt(2.5)) +
    thereAndBack(560, 200, tilt(-1), 160, tilt(1)) +
    every(k, 3000, 1600, 3, (at) => thereAndBack(at, 1500, tilt(2), 1500, tilt(1)));
  k.entered(920);

  k.shape(X + 10 * U, Y + 22 * U, frame, {
    color: BLACK,
    tags: blur(20 * U) + appear(k, 0, 200, { fill: '70' }) + swing,
  });
  k.shape(X, Y, frame, { color, tags: appear(k) + swing });
  // The specks are spread over the full height of the frame, so this clip keeps them out of the
  // opening.
  const offPhoto = whole`\\iclip(${X + border},${Y + border},${X + w - border},${Y + h - foot})`;
  k.shape(X, Y, speckle(0.2 * border, 0, w - 0.4 * border, h, { count: 70, seed: 6, size: 1.5 * U }), {
    color: k.mixColor(color, BLACK, 0.16),
    tags: offPhoto + appear(k, 0, 90, { fill: 'A8' }) + swing,
  });
  // The fill is fully transparent. Only the blurred outline shows, as a soft shadow along the edge
  // of the opening.
  k.shape(X, Y, photo, {
    color: BLACK,
    tags: stroke(k, BLACK, 6 * U) + blur(6 * U) + appear(k, 0, 200, { fill: 'FF', line: '90' }) + swing,
  });
  tape(k, cx, Y + 4 * U, 0.34 * w, 46 * U, { delay: 120, tags: swing });
  const caption = k.line(0, '그날의 추억');
  const { px, rows } = fitLabels(k, [caption], 62, w - 4 * border, { tall: 0.9 * foot, font: FONT_OF.hand });
  for (const [i, row] of rows[0]!.entries()) {
    const y = rowCentre(Y + h - foot / 2, i, rows[0]!.length, ROW_PITCH * px);
    say(k, cx, y, row, px, { ...HAND, color: PENCIL, delay: 200, tags: swing });
  }
}

/**
 * Types by drawing one event per sign, which holds the row up to that sign. Inside a row an event
 * lasts one step until the next replaces it, while the event that completes a row stays.
 */
export function typewriter(k: MotionKit): void {
  const { U } = k;
  const { hot, paper: sheet, paperInk } = sceneLook(k);
  const [w, pad] = [cardW(k, { share: 0.86, cap: 940 }), 46 * U];
  const { px, rows } = wrapPx(k, k.line(0, '오늘의 기록을 남겨요'), 80, w - 112 * U, 2, SERIF);
  const rowH = 1.5 * px;
  const h = rows.length * rowH + 1.4 * pad;
  const x = k.X - w / 2 + pad;
  const rowY = (r: number) => rowCentre(k.Y, r, rows.length, rowH);
  // Tags count time from the start of their own event. A later event therefore passes its start as
  // the offset, to join the glide where the paper already is.
  const move = (offset: number) => glideAt(k, { dy: 40 * U, dur: 420 }, offset);
  paper(k, x - pad, k.Y - h / 2, w, h, { color: sheet, seed: 12, curl: false, tags: move(0) });
  for (const r of rows.keys()) {
    k.shape(x, rowY(r) + rowH / 2 - 0.18 * px, k.rrect(w - 2 * pad, Math.max(1, 2 * U), 0), {
      color: paperInk,
      tags: appear(k, 200, 160, { fill: 'D8' }) + move(0),
    });
  }

  const count = graphemesOf(rows.join('')).length;
  // Typing takes about 60 % of the layer, within 40 to 110 ms per sign. The 11 signs of the
  // default text in 6000 ms would get 327, so they get 110 and end at 380 + 1210 = 1590 ms.
  const step = clamp((0.6 * k.ms) / count, 40, 110);
  const strike = `\\fscy122${tween(0, 90, '\\fscy100')}`;
  // Sets its own height, because the stretch of the sign before it would otherwise carry over
  // within the event.
  const caret = { text: '|', tags: `\\1c${k.ass(hot)}\\fscy100` };
  let typed = 0;
  for (const [r, row] of rows.entries()) {
    const signs = graphemesOf(row);
    for (const [index, sign] of signs.entries()) {
      typed += 1;
      const [at, endsRow] = [380 + step * typed, index === signs.length - 1];
      const before = signs.slice(0, index).join('');
      const parts = [{ text: before }, { text: before.endsWith(' ') ? ` ${sign}` : sign, tags: strike }];
      // The very last sign has no text caret, because the blinking bar drawn at the end takes
      // over. Events inside a row don't fade, or the row would flicker at each step.
      emit(k, x, rowY(r), typed === count ? parts : [...parts, caret], px, {
        an: 4,
        color: paperInk,
        tags: `${FONT_OF.serif}\\bord0\\shad0${endsRow ? '' : NO_FADE}${move(Math.round(at))}`,
        ...during(k, at, endsRow ? undefined : step),
      });
    }
  }
  const done = Math.round(380 + step * count);
  k.entered(done);
  // The bar starts hidden and first appears when typing is done. Each cycle shows it for 450 of
  // 900 ms.
  const blinks = every(k, 900, done, 8, (at) => switchAt(at, OPAQUE) + switchAt(at + 450, HIDDEN));
  const lastW = widestOf(rows.slice(-1), px, SERIF);
  centred(
    k,
    x + lastW + 10 * U,
    rowY(rows.length - 1),
    k.rrect(6 * U, 1.05 * px, 2 * U),
    hot,
    HIDDEN + blinks + move(0),
  );
}
