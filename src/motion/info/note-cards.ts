/** Draws a source, a footnote and a quotation. */

import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import { speakerOf } from '../kit/texts.ts';
import {
  card,
  emit,
  FONTS,
  glide,
  INFO,
  infoFit,
  infoLook,
  infoText,
  infoWidth,
  infoWrap,
} from '../style/index.ts';
import { cardWidth, grow, kickerColor, org, plate, popIn, roomLeft, TITLE, textRows } from './pieces.ts';

type Wrapped = ReturnType<typeof infoWrap>;

const widestRow = ({ px, rows }: Wrapped) => Math.max(0, ...rows.map((row) => infoWidth(row, px)));

function source(k: MotionKit): void {
  const { X, Y, U } = k;
  const look = infoLook(k);
  const [kicker, kp, track] = ['출처', 36 * U, INFO.kickerTrack];
  const text = infoWrap(k, k.line(0, '2026 숏폼 시청 행태 조사 (n=1,204)'), INFO.label, roomLeft(k) - 64 * U);
  const w = Math.max(widestRow(text), infoWidth(kicker, kp, track)) + 64 * U;
  const tags = glide(k, { dx: -30 * U, dur: 420 });
  card(k, X, Y, w, 100.2 * U + 1.3 * text.px * text.rows.length, { radius: 14 * U, tags });
  infoText(k, X + 32 * U, Y + 28.8 * U, kicker, kp, { color: kickerColor(look), track, delay: 120, tags });
  textRows(k, X + 32 * U, Y + 81 * U, text, { color: look.text, pitch: 1.3, delay: 200, stagger: 80, tags });
}

function footnote(k: MotionKit): void {
  const { X, Y, U } = k;
  const look = infoLook(k);
  const text = infoWrap(k, k.line(0, '개인의 경험이며 효과는 다를 수 있어요'), 46, roomLeft(k) - 114 * U);
  const tags = glide(k, { dy: 20 * U, dur: 400 });
  card(k, X, Y, widestRow(text) + 114 * U, 1.34 * text.px * text.rows.length + 30.8 * U, {
    radius: 12 * U,
    alpha: look.light ? '20' : '40',
    tags,
  });
  const top = Y + 15.4 * U;
  infoText(k, X + 28 * U, top, '*', 50.6 * U, { font: 'title', color: kickerColor(look), delay: 120, tags });
  textRows(k, X + 86 * U, top, text, {
    font: 'light',
    color: look.text,
    pitch: 1.34,
    delay: 180,
    stagger: 80,
    tags,
  });
}

const MAX_QUOTE_ROWS = 5;

/** Several lines keep their line breaks. Their common font size is chosen so that none takes more than two rows. */
function quoteRows(k: MotionKit, lines: readonly string[], width: number): Wrapped {
  const joined = infoWrap(k, lines.join(' '), 56, width, 4, TITLE);
  if (lines.length === 1) return joined;
  const px = Math.min(...lines.map((line) => infoWrap(k, line, joined.px / k.U, width, 2, TITLE).px));
  const rows = lines.flatMap((line) => k.wrapRows(line, width, (row) => infoWidth(row, px, TITLE.track)));
  return { px, rows: rows.slice(0, MAX_QUOTE_ROWS) };
}

function quote(k: MotionKit): void {
  const { X, Y, U } = k;
  const look = infoLook(k);
  const w = cardWidth(k, roomLeft(k));
  const speaker = k.lines.length > 1 ? speakerOf(k.lines.at(-1)) : undefined;
  const said = speaker ? k.lines.slice(0, -1) : [k.line(0, '잘하는 것보다 계속하는 게 어렵다')];
  const text = quoteRows(k, said, w - 96 * U);
  const count = text.rows.length;
  const [left, top] = [X + 48 * U, Y + 102.6 * U];
  const bottom = top + 1.34 * text.px * count;
  const tags = glide(k, { dy: 40 * U, dur: 480 });
  const panel = plate(k, X, Y, w, bottom - Y + 38.4 * U + (speaker ? 84.6 * U : 0), { tags });
  emit(k, X + 40 * U, Y - 36.4 * U, '“', 208 * U, {
    an: 7,
    color: look.accent,
    tags: `${FONTS.serif}\\bord0\\shad0${org(X + 100 * U, Y + 52 * U)}${popIn(k, 160, 40)}`,
  });
  textRows(k, left, top, text, {
    font: 'title',
    color: look.text,
    pitch: 1.34,
    delay: 300,
    stagger: 110,
    enter: (delay) => glide(k, { dy: 20 * U, delay, dur: 440 }),
  });
  if (speaker) {
    const [wy, at] = [bottom + 30 * U, 380 + 110 * count];
    k.shape(left, wy + 26.04 * U, k.rrect(36 * U, 3 * U, 1.5 * U), {
      color: look.accent,
      tags: org(left, wy) + grow('x', at, at + 300),
    });
    const px = infoFit(k, speaker, 42, w - 148 * U);
    // A smaller name stays level with the dash.
    const y = wy + 0.62 * (42 * U - px);
    infoText(k, X + 100 * U, y, speaker, px, { font: 'light', color: look.sub, delay: at + 100, tags });
  }
  panel.shimmer(1100 + 110 * count);
}

export const NOTE_CARDS: Record<string, Drawing> = { source, footnote, quote };
