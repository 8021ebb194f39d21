/** Draws wide cards with one short message and a strong mark. */

import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  every,
  glide,
  INFO,
  INK,
  infoEm,
  infoFit,
  infoLook,
  infoText,
  infoWidth,
  infoWrap,
  type Pair,
  scalePath,
  segPath,
  stepsFrom,
  unveil,
  WHITE,
  whole,
} from '../style/index.ts';
import {
  blink,
  cardWidth,
  clipBox,
  dot,
  glyph,
  iconDisc,
  kickerColor,
  org,
  plate,
  popIn,
  redLabel,
  riseIn,
  roomLeft,
  TITLE,
  textRows,
  titleText,
} from './pieces.ts';

const AMBER = '#ffc21a';
/** Diameter of the icon in units, and the time at which it pops in. */
const ICON = 96;
const ICON_AT = 180;

interface IconCard {
  kicker?: string;
  body: string;
  /** Units. */
  bodySize: number;
  /** Colour of the small heading and of the warning stripes. */
  accent: string;
  hazard?: boolean;
  disc: string;
  /** Draws the symbol on the disc. */
  icon(cx: number, cy: number, breath: string): void;
}

function hazardBand(k: MotionKit, w: number, color: string, tags: string): void {
  const { X, Y, U } = k;
  const stripes = stepsFrom(0, 36 * U, (x) => x + 32 * U <= w).map(
    (x) => whole`m ${x} 0 l ${x + 18 * U} 0 l ${x + 32 * U} ${14 * U} l ${x + 14 * U} ${14 * U}`,
  );
  k.shape(X, Y, k.rrect(w, 14 * U, 0), { color, tags });
  k.shape(X, Y, stripes.join(' '), { color: INK, tags });
}

function iconCard(k: MotionKit, { kicker, body, bodySize, accent, hazard, disc, icon }: IconCard): void {
  const { X, Y, U } = k;
  const w = cardWidth(k, roomLeft(k));
  const text = infoWrap(k, body, bodySize, w - 210 * U, 2, TITLE);
  const [kickerH, band] = [kicker ? 57 * U : 0, hazard ? 14 * U : 0];
  const textH = kickerH + 1.1 * text.px + 1.2 * text.px * (text.rows.length - 1);
  const h = Math.max(154.8 * U, textH + 67.2 * U);
  const tags = glide(k, { dy: 36 * U, dur: 480 });
  const panel = plate(k, X, Y, w, h + band, { tags });
  if (hazard) hazardBand(k, w, accent, panel.clip + appear(k, 120, 160) + tags);
  const [cx, cy] = [X + 90 * U, Y + band + h / 2];
  iconDisc(k, cx, cy, ICON * U, disc, ICON_AT, (breath) => icon(cx, cy, breath));
  const [tx, ty] = [X + 168 * U, cy - textH / 2 + 0.05 * text.px];
  if (kicker)
    infoText(k, tx, ty, kicker, 38 * U, { color: accent, track: INFO.kickerTrack, delay: 200, tags });
  textRows(k, tx, ty + kickerH, text, {
    font: 'title',
    color: infoLook(k).text,
    pitch: 1.2,
    delay: 260,
    stagger: 80,
    enter: (delay) => glide(k, { dy: 20 * U, delay, dur: 420 }),
  });
  panel.shimmer(1000);
}

/** Draws a letter on the disc. `share` is its size relative to the disc. */
function discLetter(
  k: MotionKit,
  [cx, cy]: Pair,
  letter: string,
  share: number,
  color: string,
  tags: string,
): void {
  const d = ICON * k.U;
  glyph(k, cx, cy + 0.02 * d, letter, share * d, { color, delay: 240, tags: popIn(k, ICON_AT) + tags });
}

function question(k: MotionKit): void {
  const { accent, onAccent } = infoLook(k);
  iconCard(k, {
    body: k.line(0, '여러분이라면 어떻게 할까요?'),
    bodySize: 58,
    accent,
    disc: accent,
    icon: (cx, cy, breath) => discLetter(k, [cx, cy], 'Q', 0.6, onAccent, breath),
  });
}

const lightBulb = (s: number) =>
  scalePath(
    `m 0.38 0.66 b 0.33 0.56 0.2 0.49 0.2 0.32 b 0.2 0.15 0.34 0.02 0.5 0.02 b 0.66 0.02 0.8 0.15 0.8 0.32
     b 0.8 0.49 0.67 0.56 0.62 0.66 m 0.37 0.7 l 0.63 0.7 l 0.63 0.77 l 0.37 0.77
     m 0.37 0.8 l 0.63 0.8 l 0.63 0.86 l 0.37 0.86 m 0.42 0.89 l 0.58 0.89 b 0.58 0.96 0.42 0.96 0.42 0.89`,
    s,
  );

function tip(k: MotionKit): void {
  const look = infoLook(k);
  const [s, color] = [0.6 * ICON * k.U, look.onAccent];
  function bulb(cx: number, cy: number, breath: string): void {
    k.shape(cx, cy + 0.04 * s, lightBulb(s), { an: 5, color, tags: popIn(k, 240) + breath });
    const twinkle = every(
      k,
      2000,
      980,
      6,
      (at) => `\\t(${at},${at + 250},\\1a&HB0&)\\t(${at + 250},${at + 500},\\1a&H00&)`,
    );
    for (const [index, degrees] of [-150, -115, -90, -65, -30].entries()) {
      const angle = (degrees * Math.PI) / 180;
      const out = (share: number): Pair => [
        cx + Math.cos(angle) * share * s,
        cy - 0.12 * s + Math.sin(angle) * share * s,
      ];
      k.shape(0, 0, segPath(...out(0.46), ...out(0.62), 0.09 * s), {
        color,
        tags: appear(k, 480 + 50 * index, 120) + twinkle,
      });
    }
  }
  iconCard(k, {
    kicker: '꿀팁',
    body: k.line(0, '밥은 식기 전에 얼리면 촉촉해요'),
    bodySize: 54,
    accent: kickerColor(look),
    disc: look.accent,
    icon: bulb,
  });
}

function warning(k: MotionKit): void {
  const wobble = every(k, 2000, 1080, 6, (at) => k.shake(at, [-8, 8, -5, 5, 0]));
  iconCard(k, {
    kicker: '주의',
    body: k.line(0, '뜨거운 기름에 물 붓지 마세요'),
    bodySize: 54,
    accent: infoLook(k).light ? '#b45309' : AMBER,
    hazard: true,
    disc: AMBER,
    icon: (cx, cy, breath) => discLetter(k, [cx, cy], '!', 0.66, INK, breath + wobble),
  });
}

function breaking(k: MotionKit): void {
  const { X, Y, U } = k;
  const w = cardWidth(k, roomLeft(k));
  const [text, track] = [k.line(0, '속보'), 0.04];
  const tp = infoFit(k, text, 50, 0.6 * w, { track });
  const [d, th] = [0.36 * tp, text ? 1.7 * tp : 0];
  if (text) {
    const tags = glide(k, { dx: -50 * U, dur: 420, over: 0.14 });
    const label = plate(k, X, Y, infoWidth(text, tp, track) + 1.3 * tp + d + 14 * U, th, {
      ...redLabel('B0'),
      radius: 8 * U,
      tags,
    });
    dot(k, X + 0.6 * tp + d / 2, Y + th / 2, d, WHITE, tags + blink(k, 500, 12, { dim: 'C0' }));
    titleText(k, X + 0.6 * tp + d + 14 * U, Y + th / 2, text, tp, { an: 4, track, delay: 80, tags });
    label.shimmer(900, { alpha: 'B0', band: 0.4 });
  }

  const news = k.line(1, '서울 첫눈, 예년보다 2주 빨라');
  if (!news) return;
  const headline = infoWrap(k, news, 62, w - 92 * U, 2, TITLE);
  const [top, h] = [Y + th + 12 * U, 1.3 * headline.px * headline.rows.length + 52 * U];
  const panel = plate(k, X, top, w, h, {
    delay: 160,
    tags: unveil(k, X - 4 * U, top - 4 * U, w + 8 * U, h + 60 * U, 160, 460),
  });
  k.shape(X, top, k.rrect(10 * U, h, 0), { color: '#e8262b', tags: panel.clip + appear(k, 160, 120) });
  textRows(k, X + 52 * U, top + 26 * U, headline, {
    font: 'title',
    color: infoLook(k).text,
    pitch: 1.3,
    delay: 320,
    stagger: 90,
    tags: clipBox(X, top, w, h),
    enter: (delay) => riseIn(k, 0.7 * headline.px, delay, 440),
  });
}

function step(k: MotionKit): void {
  const { X, Y, U } = k;
  const look = infoLook(k);
  const w = cardWidth(k, roomLeft(k));
  const [kicker, track] = [k.line(0, '1단계'), INFO.kickerTrack];
  const kp = infoFit(k, kicker, 40, w - 232 * U, { track });
  const task = infoWrap(k, k.line(1, '재료를 먼저 손질해요'), 58, w - 232 * U, 2, TITLE);
  const textH = 1.5 * kp + 1.26 * task.px * task.rows.length;
  const h = Math.max(200 * U, textH + 72 * U);
  const tags = glide(k, { dy: 36 * U });
  const panel = plate(k, X, Y, w, h, { tags });

  const [side, cx, cy] = [128 * U, X + 100 * U, Y + h / 2];
  const pop = org(cx, cy) + popIn(k, 160);
  const label = /\d+/.exec(kicker)?.[0] ?? kicker.split(' ')[0]!;
  const lp = side * Math.min(0.62, 0.78 / Math.max(0.5, infoEm(label)));
  k.shape(cx, cy, k.rrect(side, side, 0.26 * side), { an: 5, color: look.accent, tags: pop });
  glyph(k, cx, cy + 0.03 * lp, label, lp, { color: look.onAccent, track: -0.03, delay: 220, tags: pop });

  const [tx, ty] = [X + 196 * U, cy - textH / 2];
  infoText(k, tx, ty, kicker, kp, { color: kickerColor(look), track, delay: 260, tags });
  textRows(k, tx, ty + 1.5 * kp, task, {
    font: 'title',
    color: look.text,
    pitch: 1.26,
    delay: 320,
    stagger: 80,
    enter: (delay) => glide(k, { dx: -30 * U, delay, dur: 420 }),
  });
  panel.shimmer(1000);
}

function term(k: MotionKit): void {
  const { X, Y, U } = k;
  const look = infoLook(k);
  const w = cardWidth(k, roomLeft(k));
  const word = k.line(0, '완주율');
  const wp = infoFit(k, word, 56, w - 124 * U, TITLE);
  const [cw, ch] = [infoWidth(word, wp, TITLE.track) + wp, word ? 1.56 * wp : -26 * U];
  const meaning = infoWrap(
    k,
    k.linesFrom(1, ['영상을 끝까지 본 사람의 비율']).join(' '),
    INFO.body,
    w - 84 * U,
    3,
  );
  const tags = glide(k, { dy: 36 * U });
  const panel = plate(k, X, Y, w, 101.6 * U + ch + 1.4 * meaning.px * meaning.rows.length, { tags });
  const [left, cy] = [X + 42 * U, Y + 42 * U + ch / 2];
  const pop = tags + popIn(k, 160, 70);
  if (word) k.shape(left, cy, k.rrect(cw, ch, 0.22 * ch), { an: 4, color: look.accent, tags: pop });
  titleText(k, left + 0.5 * wp, cy + 0.02 * wp, word, wp, {
    an: 4,
    color: look.onAccent,
    delay: 200,
    tags: pop,
  });
  textRows(k, left, Y + 68 * U + ch, meaning, {
    color: look.text,
    pitch: 1.4,
    delay: 340,
    stagger: 90,
    enter: (delay) => glide(k, { dy: 18 * U, delay, dur: 400 }),
  });
  panel.shimmer(1000);
}

export const ICON_CARDS: Record<string, Drawing> = { question, tip, warning, breaking, step, term };
