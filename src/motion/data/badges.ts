/** Draws one big statement directly on the video. */

import { priceLabelOf } from '#shared/scratch/price-label.ts';
import { priceOf } from '#shared/scratch/prices.ts';
import type { MotionThemeId } from '../catalogue.ts';
import type { MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  bigTextWidth,
  blur,
  clipRect,
  countUp,
  dataLook,
  drawStroke,
  during,
  emit,
  every,
  FONTS,
  fitLabels,
  INK,
  infoFit,
  infoText,
  infoWidth,
  type Pair,
  scale,
  scalePath,
  splitNumber,
  stroke,
  swell,
  themeId,
  tracking,
  WHITE,
  whole,
} from '../style/index.ts';
import { discAt } from './curves.ts';
import { SAMPLES } from './ko-rows.ts';
import { markColor, stampGrain, stampIn, stampRipple } from './marks.ts';
import { TITLE } from './panel.ts';
import { badgeText, hollow, inkOn, popIn } from './pieces.ts';
import { percentText } from './series.ts';
import { numberFit, numberWidth, optionalFit, TRACKED, usableWidth, widest } from './sizes.ts';

const RED = '#ff3b30';

const roomV = ({ H, Y, U }: MotionKit) => Math.max(120 * U, 2 * Math.min(Y, H - Y) - 80 * U);

/** Returns the accent for letters with a dark outline. In the yellow theme the accent is dark and couldn't be read. */
const outlinedAccent = (k: MotionKit) => (themeId(k) === 'yellow' ? k.theme.bg : dataLook(k).series[0]!);

/**
 * A dark outline keeps letters readable on bright and dark pictures. A blurred shadow would make white pictures look
 * dirty.
 */
const darkOutline = (k: MotionKit, px: number) => stroke(k, INK, 0.07 * px);

export function statPop(k: MotionKit): void {
  const { U, X, Y } = k;
  const [text, label] = [k.line(0, SAMPLES.statPop), k.line(1)];
  const [room, color] = [usableWidth(k), outlinedAccent(k)];
  const [np, lp] = [numberFit(k, [text], 210, 0.86 * room), optionalFit(k, label, 50, 0.8 * room)];
  const [nw, lw] = [numberWidth(text, np), infoWidth(label, lp)];

  const R = Math.min(roomV(k) / 2.3, Math.max(0.62 * nw, 0.9 * np));
  const flash = `${scale(40)}\\t(980,1300,0.5,${scale(100)})\\1a&HFF&\\t(980,1060,\\1a&H30&)\\t(1300,1700,\\1a&HFF&)`;
  k.shape(X, Y, k.burstLines(0.82 * R, 1.1 * R, 16, 9 * U), { an: 5, color, alpha: '30', tags: flash });
  if (label) {
    const centre: Pair = [X, Y - 0.62 * np - 0.9 * lp];
    const pops = (delay: number) => popIn(k, delay, { from: 50, over: 108 });
    k.shape(...centre, k.rrect(lw + 48 * U, 1.56 * lp, 0.78 * lp), { an: 5, color, tags: pops(160) });
    badgeText(k, centre, label, lp, { color: inkOn(k, color), tags: pops(200) });
  }
  const y = Y + 0.5 * lp;
  countUp(k, X + 0.03 * np, y + 0.06 * np, text, np, {
    color: BLACK,
    delay: 380,
    extra: `${blur(0.06 * np)}\\1a&H70&`,
    alphas: { fill: '70' },
  });
  countUp(k, X, y, text, np, { color, delay: 380, extra: darkOutline(k, np) });
}

/** Size of the old price relative to the new one. A smaller one can't be read on a phone. */
const OLD_PRICE = 0.5;

function struckPrice(k: MotionKit, y: number, text: string, px: number): void {
  const [{ X }, reach] = [k, 0.56 * infoWidth(text, px)];
  infoText(k, X, y, text, px, { an: 5, font: 'title', color: WHITE, shade: true, delay: 120 });
  const line: Pair[] = [
    [X - reach, y + 0.12 * px],
    [X, y - 0.02 * px],
    [X + reach, y - 0.14 * px],
  ];
  drawStroke(k, line, { color: RED, width: 8 * k.U, delay: 420, dur: 260, pieces: 6, shadow: false });
}

export function priceTag(k: MotionKit): void {
  const { W, U, X, still } = k;
  const [told, room] = [k.line(0, SAMPLES.priceTag), usableWidth(k)];
  // Both prices may stand in the first field.
  const cut = k.line(1) ? null : priceLabelOf(told);
  const [price, old] = cut?.old ? [`${cut.name} ${cut.price}`.trim(), cut.old] : [told, k.line(1)];
  const np = numberFit(k, [price], 170, 0.82 * room);
  const op = optionalFit(k, old, Math.max(46, (OLD_PRICE * np) / U), 0.82 * room);
  const [nw, y] = [numberWidth(price, np), k.Y + 0.7 * op];
  if (old) struckPrice(k, y - 0.62 * np - 0.75 * op, old, op);

  const [now, before = 0] = [priceOf(price) ?? undefined, priceOf(old) ?? undefined];
  // Only the price's first number is compared.
  const first = splitNumber(price)?.value ?? 0;
  const counting = still
    ? { from: first, delay: old ? 420 : 120, dur: 200, steps: 1 }
    : { from: now ? (before * first) / now : before, delay: old ? 640 : 300 };
  countUp(k, X, y, price, np, {
    ...counting,
    color: outlinedAccent(k),
    extra: darkOutline(k, np),
    unitScale: 0.56,
  });
  if (still || now === undefined || before <= Math.max(0, now)) return;

  const D = Math.max(170 * U, 1.05 * np);
  const centre: Pair = [Math.min(W - D / 2 - 20 * U, X + nw / 2 + 0.12 * D), y - 0.6 * np - 0.18 * D];
  const tags = `\\frz-12${stampIn(k, 1560)}`;
  k.shape(...centre, k.spikes(D, 18, 0.88), { an: 5, color: RED, tags });
  badgeText(k, centre, `-${percentText(Math.round(((before - now) / before) * 100))}`, 0.34 * D, {
    color: WHITE,
    tags,
  });
}

/** Fixed colours for two themes. In the others, the colour depends on the word. */
const VERDICT_INKS: Partial<Record<MotionThemeId, string>> = { yellow: '#ffd23f', red: RED, blue: '#3a86ff' };

/** Matches whole words only, so that 불고기 and NOW don't count as failures. */
const FAILURE =
  /불합격|탈락|실패|오답|(?<!\p{L})(?:불(?:통과|허|만족|인정|승인|량|법)|불가(?:능|(?!\p{L}))|거절|반려|금지|(?:NO|FAIL(?:ED)?|REJECTED|X)(?!\p{L}))/iu;

export function verdict(k: MotionKit): void {
  const { U, X, Y } = k;
  const [word, caption, room] = [k.line(0, SAMPLES.verdict), k.line(1), usableWidth(k)];
  const color = VERDICT_INKS[themeId(k)] ?? (FAILURE.test(word) ? RED : '#16b364');
  const px = Math.min(190 * U, (0.7 * room) / Math.max(0.5, bigTextWidth(word, 1)));
  // Long words have wide letter spacing, so they need a larger margin.
  const [w, h] = [px * (bigTextWidth(word, 1) + Math.max(0.9, 0.5 + 0.06 * [...word].length)), 1.5 * px];
  const tilted = `\\frz-8${stampGrain(k, w + 40 * U, h + 40 * U, 90, 3)}`;
  const [frame, lands] = [k.rrect(w, h, 22 * U), tilted + stampIn(k, 0, '3a')];
  stampRipple(k, frame, color);
  k.shape(X, Y, frame, hollow(k, color, 0.075 * px, lands));
  k.shape(X, Y, k.rrect(w - 0.3 * px, h - 0.3 * px, 14 * U), hollow(k, color, 0.022 * px, lands));
  emit(k, X, Y, word, px, {
    color,
    tags: `${FONTS.big}\\bord0\\shad0${tracking(px, 0.06)}${tilted}${stampIn(k)}`,
  });
  if (!caption) return;
  const cp = infoFit(k, caption, 50, room);
  // The tilted stamp's right end is lower, and a long caption must stay clear of it.
  const gap = Math.max(46 * U, 12 * U + 0.07 * Math.min(w, infoWidth(caption, cp)));
  infoText(k, X, Y + h / 2 + gap, caption, cp, {
    an: 8,
    font: 'title',
    shade: true,
    delay: 420,
  });
}

/** Moves a band of light once over a disc. */
function shimmerDisc(k: MotionKit, [cx, cy]: Pair, d: number, at: number): void {
  if (at + 700 > k.ms) return;
  k.shape(cx - d, cy - d / 2, scalePath('m 0.4 0 l 0.62 0 l 0.22 1 l 0 1', d), {
    color: WHITE,
    move: [cx - d, cy - d / 2, cx + 0.3 * d, cy - d / 2, 0, 700],
    tags: `\\clip(${discAt(k, [cx, cy], d)})${blur(6 * k.U)}\\1a&HFF&\\t(0,150,\\1a&H90&)\\t(500,700,\\1a&HFF&)`,
    ...during(k, at, 800),
  });
}

const MEDAL_BANDS = ['#fff3b0', '#ffe066', '#ffcf3f', '#f2b31e', '#d9930f'];
/** Positions and sizes as shares of the medal's diameter. */
const SPARKLES = [
  [-0.62, -0.42, 0.2],
  [0.6, -0.5, 0.16],
  [0.68, 0.18, 0.12],
  [-0.58, 0.3, 0.1],
] as const;
const RIBBON = 'm 0.06 0.2 l 0.36 0.2 l 0.42 0.86 l 0.26 0.74 l 0.12 0.86';

export function rankBadge(k: MotionKit): void {
  const { U, X } = k;
  const [rank, label, room] = [k.line(0, SAMPLES.rankBadge), k.line(1), usableWidth(k)];
  const [D, y] = [Math.min(300 * U, 0.5 * room), label ? k.Y - 40 * U : k.Y];
  const spring = (delay: number) => popIn(k, delay, { from: 20, over: 114, dur: 420 });
  k.shape(X, y, scalePath(RIBBON, -D, D), { color: markColor(k), tags: appear(k, 260, 160) });
  k.shape(X, y, scalePath(RIBBON, D), { color: dataLook(k).series[1], tags: appear(k, 260, 160) });
  k.shape(X, y + 0.05 * D, k.disc(1.02 * D), {
    an: 5,
    color: BLACK,
    alpha: '70',
    tags: blur(14 * U) + spring(0),
  });
  k.shape(X, y, k.spikes(D, 24, 0.9), { an: 5, color: '#c98a0c', tags: spring(0) });
  const face = 0.86 * D;
  for (const [band, color] of MEDAL_BANDS.entries()) {
    const top = y + face * (band / 5 - 0.5);
    k.shape(X, y, k.disc(face), {
      an: 5,
      color,
      tags: clipRect(X - D, top - 1, X + D, top + face / 5 + 1) + spring(40),
    });
  }
  k.shape(X, y, k.disc(0.68 * D), hollow(k, '#c98a0f', 4 * U, spring(60)));
  const size = { maxRows: 3, tall: 0.42 * D, font: FONTS.big };
  const { px, rows } = fitLabels(k, [rank], (0.36 * D) / U, 0.6 * D, size);
  for (const [i, row] of rows[0]!.entries()) {
    const at = y + 0.04 * px + (i - (rows[0]!.length - 1) / 2) * px;
    emit(k, X, at, row, px, { color: '#5a3a00', tags: `${FONTS.big}\\bord0\\shad0${spring(100)}` });
  }
  shimmerDisc(k, [X, y], face, 900);
  for (const [j, [dx, dy, size]] of SPARKLES.entries()) {
    const at = 520 + 110 * j;
    const tags = popIn(k, at, { over: 130 }) + every(k, 1400, at + 600, 6, (t) => swell(t, 700, 60));
    k.shape(X + dx * D, y + dy * D, k.sparkleStar(size * D), { an: 5, color: '#fff6c8', tags });
  }
  if (!label) return;
  infoText(k, X, y + 0.92 * D, label, infoFit(k, label, 70, room, TRACKED), {
    ...TITLE,
    an: 8,
    shade: true,
    delay: 420,
  });
}

export function wait(k: MotionKit): void {
  const { U, X, Y } = k;
  const [word, room] = [k.line(0, SAMPLES.wait), Math.min(usableWidth(k), roomV(k))];
  const size = { maxRows: 3, tall: 0.36 * room, font: FONTS.big };
  const { px, rows } = fitLabels(k, [word], 120, 0.56 * room, size);
  const D = Math.min(room, 1.6 * widest(rows[0]!, px, bigTextWidth) + 120 * U);
  const shakes = every(k, 1500, 700, 8, (t) => k.shake(t, [-3, 3, 0]));
  const slam = popIn(k, 0, { from: 30, over: 116, dur: 380 }) + shakes;
  const [body, face] = [k.spikes(D, 16, 0.76), k.spikes(0.94 * D, 16, 0.76)];
  k.shape(X + 10 * U, Y + 14 * U, body, { an: 5, color: BLACK, alpha: '60', tags: blur(10 * U) + slam });
  k.shape(X, Y, body, { an: 5, color: INK, tags: stroke(k, INK, 10 * U) + slam });
  k.shape(X, Y, face, { an: 5, color: '#ffd23f', tags: slam });
  k.shape(X, Y, face, { an: 5, color: '#fff3a6', tags: clipRect(X - D, Y - D, X + D, Y - 0.12 * D) + slam });
  const pops = popIn(k, 90, { from: 30, over: 122, dur: 380 });
  const lettering = `${FONTS.big}${stroke(k, WHITE, 0.05 * px)}\\shad0${whole`\\org(${X},${Y})`}\\frz-6${pops}${shakes}`;
  for (const [i, row] of rows[0]!.entries())
    emit(k, X, Y + (i - (rows[0]!.length - 1) / 2) * px, row, px, { color: INK, tags: lettering });
}
