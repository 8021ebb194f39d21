/** Draws players and screens: a music card, a search box, a camera's frame and a video's progress bar. */

import { graphemesOf } from '#shared/letters.ts';
import { clamp } from '#shared/numbers.ts';
import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  during,
  emit,
  every,
  glide,
  halo,
  INFO_FONTS,
  INFO_LOOKS,
  INK,
  infoFit,
  infoLook,
  infoText,
  infoWidth,
  NO_FADE,
  type Pair,
  scale,
  scaleKeys,
  scalePath,
  stroke,
  themeId,
  WHITE,
  whole,
} from '../style/index.ts';
import {
  against,
  blink,
  cardWidth,
  centredCard,
  clipPath,
  dot,
  grow,
  hollow,
  onVideo,
  org,
  overshoot,
  plate,
  popIn,
  roomLeft,
  roomMid,
  stepOf,
  strongAccent,
  TITLE,
  titleText,
} from './pieces.ts';

const MEDIA_LOOKS = {
  ink: { art: '#7b5cff', artLight: '#ff5aa5', search: '#ff3b30', played: '#ff0033' },
  white: { art: '#ff3b30', artLight: '#ffb020', search: INK, played: '#ff3b30' },
  yellow: { art: '#ffb000', artLight: '#ff6a00', search: '#f5b700', played: '#ffd23f' },
  red: { art: '#e53935', artLight: '#7a1aff', search: '#e53935', played: '#e53935' },
  blue: { art: '#1e6fff', artLight: '#00c2ff', search: '#1e6fff', played: '#1e6fff' },
};

/** Fills a bar to the share `first` between two times, then slowly to `last` until the layer ends. */
function playing(k: MotionKit, [from, to]: Pair, first: number, last: number): string {
  k.entered(to);
  return whole`\\fscx0\\t(${from},${to},0.5,\\fscx${100 * first})\\t(${to},${Math.max(to + 100, k.ms)},\\fscx${100 * last})`;
}

function albumArt(k: MotionKit, x: number, y: number, a: number): void {
  const { art, artLight } = MEDIA_LOOKS[themeId(k)];
  const [cx, cy, square, r] = [x + a / 2, y + a / 2, k.rrect(a, a, 22 * k.U), 0.62 * a];
  k.shape(cx, cy, square, { an: 5, color: art, tags: org(cx, cy) + popIn(k, 120) });
  k.shape(x, y, scalePath('m 0.3 0 l 1 0 l 1 1 l 0.9 1', a), {
    color: artLight,
    tags: clipPath(k, square, x, y) + appear(k, 200, 160),
  });
  const shown = appear(k, 240, 160);
  dot(k, cx, cy, r, '#111111', shown);
  dot(
    k,
    cx,
    cy,
    0.72 * r,
    WHITE,
    stroke(k, WHITE, 1.5 * k.U) + appear(k, 240, 160, { fill: 'FF', line: 'C8' }),
  );
  dot(k, cx, cy, 0.34 * r, artLight, shown);
  const turning = whole`\\t(300,${Math.max(400, k.ms)},\\frz${-0.12 * k.ms})`;
  dot(k, cx + 0.08 * r, cy - 0.08 * r, 0.08 * r, WHITE, org(cx, cy) + shown + turning);
}

function equaliser(k: MotionKit, left: number, top: number): void {
  const { U } = k;
  for (const [n, level] of [0.5, 0.9, 0.65, 0.8].entries()) {
    const beat = (at: number) =>
      whole`\\t(${at},${at + 220},\\fscy${30 + 70 * level})\\t(${at + 220},${at + 440},\\fscy${100 - 50 * level})`;
    k.shape(left + 13 * n * U, top + 44 * U, k.rrect(8 * U, 44 * U, 3 * U), {
      an: 1,
      color: strongAccent(k),
      tags: whole`\\fscy${100 * level}${appear(k, 300, 120)}${every(k, 520 + 70 * n, 400 + 60 * n, 12, beat)}`,
    });
  }
}

function musicCard(k: MotionKit): void {
  const { X, Y, U } = k;
  const look = infoLook(k);
  const [w, m, art] = [cardWidth(k, roomLeft(k)), 30 * U, 170 * U];
  const [tx, right] = [X + m + art + 30 * U, X + w - m];
  const column = right - tx;
  const [title, artist] = [k.line(0, '여름밤의 꿈'), k.line(1, '새벽 세 시')];
  // Both texts end before the equaliser.
  const t = infoFit(k, title, 52, column - 70 * U, TITLE);
  const ap = infoFit(k, artist, 40, column - 54 * U);
  const tags = glide(k, { dy: 40 * U, dur: 480 });
  const panel = plate(k, X, Y, w, art + 2 * m, { tags });
  albumArt(k, X + m, Y + m, art);
  titleText(k, tx, Y + m + 4 * U, title, t, { color: look.text, delay: 200, tags });
  infoText(k, tx, Y + m + 4 * U + 1.24 * t, artist, ap, { font: 'light', color: look.sub, delay: 260, tags });
  equaliser(k, right - 50 * U, Y + m + 0.95 * t);

  const [barY, bar] = [Y + m + art - 34 * U, k.rrect(column, 6 * U, 3 * U)];
  k.shape(tx, barY, bar, {
    color: against(look),
    tags: appear(k, 300, 160, { fill: look.light ? 'D8' : 'B0' }),
  });
  const reached = Math.min(0.95, 0.32 + k.ms / 200_000);
  k.shape(tx, barY, bar, {
    color: strongAccent(k),
    tags: org(tx, barY) + playing(k, [300, 700], 0.32, reached),
  });
  const knobY = barY + 3 * U;
  dot(k, tx, knobY, 18 * U, WHITE, appear(k, 300, 120), {
    move: [tx, knobY, tx + 0.32 * column, knobY, 300, 700],
  });
  const time = { font: 'light', color: look.sub, delay: 360 } as const;
  infoText(k, tx, barY + 16 * U, '1:12', 28 * U, time);
  infoText(k, right, barY + 16 * U, '3:38', 28 * U, { ...time, an: 9 });
  panel.shimmer(1100);
}

/** Types a text with a cursor. Returns when the typing ends. */
function typeIn(k: MotionKit, x: number, text: string, px: number): number {
  const { Y, U } = k;
  const signs = graphemesOf(text);
  const pace = clamp((0.6 * k.ms) / signs.length, 40, 120);
  const caret = (dx: number, step: ReturnType<typeof stepOf>, blinking: string) =>
    k.shape(x + dx, Y - 0.6 * px, k.rrect(4 * U, 1.2 * px, 2 * U), {
      ...step.times,
      color: '#1e6fff',
      tags: step.tags + blinking,
    });
  caret(4 * U, stepOf(k, 0, 300 + pace, false), '');
  for (let count = 1; count <= signs.length; count += 1) {
    const [typed, isWhole] = [signs.slice(0, count).join(''), count === signs.length];
    const step = stepOf(k, 300 + pace * count, pace, isWhole);
    emit(k, x, Y, typed, px, {
      ...step.times,
      an: 4,
      color: INK,
      tags: `${step.tags}${INFO_FONTS.body}\\bord0\\shad0`,
    });
    caret(infoWidth(typed, px) + 6 * U, step, isWhole ? blink(k, 400, 20) : '');
  }
  return 300 + pace * signs.length;
}

function searchType(k: MotionKit): void {
  const { Y, U, W } = k;
  const [w, h, lens, b] = [Math.min(roomMid(k), 0.84 * W), 124 * U, 46 * U, 100 * U];
  const { x0, settle } = centredCard(k, w, h, { look: INFO_LOOKS.white, radius: h / 2, from: 90 });
  const [left, grey] = [x0 + 40 * U, '#5b6170'];
  k.shape(left, Y - 0.62 * lens, k.disc(0.8 * lens), { tags: hollow(k, grey, 5 * U) + settle });
  k.shape(left + 0.62 * lens, Y + 0.08 * lens, scalePath('m 0 0 l 7 -7 l 24 10 l 17 17', U), {
    color: grey,
    tags: settle,
  });

  const [text, tx] = [k.line(0, '자취 요리 10분 레시피'), left + lens + 26 * U];
  const typed = typeIn(k, tx, text, infoFit(k, text, 52, x0 + w - b - 30 * U - tx));
  k.entered(typed);

  const cx = x0 + w - 12 * U - b / 2;
  const press = whole`\\t(${typed + 120},${typed + 200},${scale(88)})\\t(${typed + 200},${typed + 320},${scale(100)})`;
  const tags = org(cx, Y) + popIn(k, 200) + press;
  dot(k, cx, Y, b, MEDIA_LOOKS[themeId(k)].search, tags);
  dot(
    k,
    cx - 0.03 * b,
    Y - 0.06 * b,
    0.28 * b,
    WHITE,
    stroke(k, WHITE, 4 * U) + org(cx, Y) + popIn(k, 200, 60, 'FF') + press,
  );
  k.shape(cx + 0.08 * b, Y + 0.06 * b, scalePath('m 0 0 l 5 -5 l 17 8 l 12 13', U), { color: WHITE, tags });
}

/** For each corner, the directions from it into the frame. */
const CORNERS: readonly Pair[] = [
  [1, 1],
  [-1, 1],
  [1, -1],
  [-1, -1],
];

/** Returns an L shape with its corner at 0, 0. */
const bracket = (arm: number, t: number, [sx, sy]: Pair) =>
  scalePath(`m 0 0 l ${arm} 0 l ${arm} ${t} l ${t} ${t} l ${t} ${arm} l 0 ${arm}`, sx, sy);

const CLOCK_SECONDS = 60;

function recFrame(k: MotionKit): void {
  const { W, H, U } = k;
  const inset = 56 * U;
  for (const [sx, sy] of CORNERS) {
    const at: Pair = [W / 2 - sx * (W / 2 - inset), H / 2 - sy * (H / 2 - inset)];
    const path = bracket(96, 7, [sx * U, sy * U]);
    const tags = glide(k, { dx: -30 * sx * U, dy: -30 * sy * U, at, exit: false });
    k.shape(...at, path, { color: BLACK, tags: blur(4 * U) + appear(k, 0, 160, { fill: '90' }) + tags });
    k.shape(...at, path, { color: WHITE, tags: appear(k, 0, 120) + tags });
  }
  const focus = CORNERS.map(([sx, sy]) =>
    k.shiftPath(bracket(34, 4, [sx * U, sy * U]), -75 * sx * U, -75 * sy * U),
  );
  const closing = overshoot(k, 200, [150, 94], [320, 440]);
  k.shape(W / 2, H / 2, focus.join(' '), {
    an: 5,
    color: onVideo(k),
    tags: `${org(W / 2, H / 2)}${closing}${appear(k, 200, 120)}\\t(1300,1600,\\alpha&HFF&)`,
  });

  const [y, label] = [inset + 64 * U, k.line(0, '촬영 중')];
  dot(k, inset + 44 * U, y, 30 * U, '#ff2e2e', appear(k, 100, 100) + blink(k, 600, 30, { length: 400 }));
  infoText(k, inset + 74 * U, y, label, infoFit(k, label, 46, W - 2 * inset - 400 * U), {
    an: 4,
    shade: true,
    delay: 100,
  });
  const seconds = Math.min(Math.ceil(k.ms / 1000), CLOCK_SECONDS);
  for (let second = 0; second < seconds; second += 1) {
    emit(k, W - inset - 30 * U, y, `00:00:${String(second).padStart(2, '0')}`, 44 * U, {
      ...during(k, 1000 * second, 1000),
      an: 6,
      tags: (second + 1 < seconds ? NO_FADE : '') + INFO_FONTS.body + halo(k, 44 * U),
    });
  }
}

/** Converts "1:23" to 83. */
function secondsOf(time = ''): number {
  const seconds = time.split(':').reduce((sum, part) => sum * 60 + (Number(part) || 0), 0);
  return Number.isFinite(seconds) ? seconds : 0;
}

function ytBar(k: MotionKit): void {
  const { X, Y, U } = k;
  const { played } = MEDIA_LOOKS[themeId(k)];
  const time = k.line(0, '1:23 / 3:45');
  const [now = 0, total = 0] = time.split('/').map(secondsOf);
  const share = total > 0 ? clamp(now / total, 0.02, 1) : 0.4;
  const reached = Math.min(1, share + (total > 0 ? k.ms / 1000 / total : 0.02));
  const w = roomLeft(k);
  const bar = (part: number, color: string, tags: string, dy = 0) =>
    k.shape(X, Y + dy, k.rrect(w * part, 10 * U, 5 * U), { color, tags });
  bar(1, BLACK, blur(4 * U) + appear(k, 0, 160, { fill: 'A0' }), 4 * U);
  bar(1, WHITE, appear(k, 0, 160, { fill: '90' }));
  bar(
    Math.min(1, share + 0.18),
    WHITE,
    org(X, Y) + grow('x', 100, 700, 0.5) + appear(k, 100, 160, { fill: '60' }),
  );
  bar(1, played, org(X, Y) + playing(k, [100, 600], share, reached));

  const knobY = Y + 5 * U;
  const pop = scaleKeys(k, 500, 0, [
    [140, 120],
    [120, 100],
  ]);
  dot(k, X, knobY, 30 * U, played, whole`\\4c&H000000&\\yshad${2 * U}\\4a&H80&${pop}`, {
    move: [X + 15 * U, knobY, X + w * share, knobY, 100, 600],
  });
  const cy = Y + 62 * U;
  k.shape(X + 4 * U, cy - 20 * U, scalePath('m 0 0 l 0.86 0.5 l 0 1', 40 * U), {
    color: WHITE,
    tags: stroke(k, BLACK, 2 * U) + blur(2 * U) + appear(k, 200, 140),
  });
  infoText(k, X + 70 * U, cy, time, infoFit(k, time, 40, w - 80 * U), { an: 4, shade: true, delay: 220 });
}

export const MEDIA: Record<string, Drawing> = {
  'music-card': musicCard,
  'search-type': searchType,
  'rec-frame': recFrame,
  'yt-bar': ytBar,
};
