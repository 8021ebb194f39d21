/** Draws centred cards of social services: a profile, a link, two kinds of posts, and a row of hashtags. */

import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  BLACK,
  blur,
  card,
  fitLabels,
  glide,
  INFO_LOOKS,
  INK,
  infoFit,
  infoLook,
  infoText,
  infoWidth,
  infoWrap,
  pulse,
  ROW_PITCH,
  scale,
  scalePath,
  themeId,
  WHITE,
} from '../style/index.ts';
import { SAMPLE_CHANNEL, SAMPLE_HANDLE, SAMPLE_TAGS } from './ko-rows.ts';
import {
  against,
  cardWidth,
  centredCard,
  commonFit,
  dot,
  glyph,
  inkOn,
  onWhite,
  org,
  overshoot,
  popIn,
  roomMid,
  rule,
  strongAccent,
  TITLE,
  textRows,
  titleText,
} from './pieces.ts';
import { followButton, pressedText } from './press.ts';

const recolor = (k: MotionKit, at: number, color: string) => `\\t(${at},${at + 1},\\1c${k.ass(color)})`;

/** Changes to a colour at `at` and grows for `rise` ms. The size is normal again 120 ms later. */
function lightUp(k: MotionKit, at: number, color: string, percent: number, rise: number): string {
  const top = at + rise;
  k.entered(top + 120);
  return `${recolor(k, at, color)}\\t(${at},${top},0.5,${scale(percent)})\\t(${top},${top + 120},${scale(100)})`;
}

function profileCard(k: MotionKit): void {
  const { Y, U } = k;
  const [look, accent] = [infoLook(k), strongAccent(k)];
  const [name, second, label] = [
    k.line(0, `@${SAMPLE_CHANNEL}`),
    k.line(1, '팔로워 1.2만'),
    k.line(2, '팔로우'),
  ];
  const w = cardWidth(k, roomMid(k));
  const { x0, settle: tags, shimmer } = centredCard(k, w, 212 * U);
  const pressed = pressedText(label);
  const q = infoFit(k, label, 40, 0.26 * w);
  const buttonW = Math.max(infoWidth(label, q), infoWidth(pressed, q)) + 2.2 * q;
  const [cx, tx, right] = [x0 + 106 * U, x0 + 206 * U, x0 + w - 36 * U];
  const column = right - buttonW - 24 * U - tx;

  dot(k, cx, Y, 140 * U, accent, popIn(k, 120) + pulse(k, 1400, 1600, 104));
  dot(k, cx, Y, 128 * U, look.panel, popIn(k, 120));
  dot(k, cx, Y, 116 * U, k.avatarColor(name), popIn(k, 140));
  k.shape(cx, Y + 0.04 * 116 * U, k.person(116 * U), {
    an: 5,
    color: WHITE,
    tags: appear(k, 200, 160, { fill: '30' }),
  });
  const np = infoFit(k, name, 52, column, TITLE);
  titleText(k, tx, Y - 0.1 * np, name, np, { an: 1, color: look.text, delay: 200, tags });
  const { px, rows } = fitLabels(k, [second], 40, column);
  for (const [index, row] of rows[0]!.entries()) {
    const y = Y + 8 * U + index * ROW_PITCH * px;
    infoText(k, tx, y, row, px, { font: 'light', color: look.sub, delay: 260, tags });
  }
  const click = followButton(k, {
    right,
    cy: Y,
    w: buttonW,
    h: 2 * q,
    radius: 0.6 * q,
    delay: 380,
    font: 'title',
    fill: accent,
    label: { text: label, px: q, color: inkOn(k, accent) },
    pressedLabel: { text: pressed, px: q },
    cursorFrom: [120, 220],
    clickShare: 0.62,
  });
  shimmer(click + 600);
}

const THUMBNAILS = { ink: '#2a3550', white: '#d9dee8', yellow: '#ffcf33', red: '#7a1418', blue: '#163a8a' };

function linkCard(k: MotionKit): void {
  const { X, U } = k;
  const look = infoLook(k);
  const [w, m] = [cardWidth(k, roomMid(k)), 36 * U];
  const t = 0.42 * w;
  const title = infoWrap(k, k.line(0, '숏폼 편집 30분 만에 끝내는 법'), 52, w - 2 * m, 2, TITLE);
  const site = k.line(1, `${SAMPLE_CHANNEL} 블로그`);
  const s = infoFit(k, site, 36, w - 2 * m - 40 * U);
  const h = t + 1.8 * m + 1.5 * s + title.rows.length * 1.28 * title.px;
  const { x0, y0, settle: tags, clip, shimmer } = centredCard(k, w, h);

  k.shape(x0, y0, k.rrect(w, t, 0), { color: THUMBNAILS[themeId(k)], tags: clip + tags });
  k.shape(x0 + 0.35 * w, y0, scalePath('m 0 0 l 0.4 0 l 0.2 1 l -0.2 1', w, t), {
    color: WHITE,
    alpha: 'D8',
    tags: clip + blur(30 * U) + tags,
  });
  k.shape(x0, y0 + t - 1, k.rrect(w, Math.max(1, 2 * U), 0), { color: against(look), alpha: 'D0', tags });
  const [d, cy] = [0.38 * t, y0 + t / 2];
  dot(k, X, cy, d, BLACK, popIn(k, 200, 60, '60') + pulse(k, 1300, 1600, 106));
  k.shape(X + 0.06 * d, cy, scalePath('m 0 0 l 0.36 0.21 l 0 0.42', d), {
    an: 5,
    color: WHITE,
    tags: popIn(k, 220),
  });

  const [left, top] = [x0 + m, y0 + t + 0.9 * m];
  k.shape(left, top + 0.18 * s, k.disc(0.8 * s), { color: strongAccent(k), tags: appear(k, 260, 120) });
  infoText(k, left + 1.2 * s, top, site, s, { font: 'light', color: look.sub, delay: 260, tags });
  textRows(k, left, top + 1.5 * s, title, {
    font: 'title',
    color: look.text,
    pitch: 1.28,
    delay: 320,
    stagger: 80,
    enter: (delay) => glide(k, { dy: 18 * U, delay, dur: 400 }),
  });
  shimmer(1100);
}

/** A heart in the text is removed, because the card draws its own. */
const cleanCounts = (line: string) =>
  line
    .replace(/[♥❤]\uFE0F?|💬/gu, '')
    .replace(/\s{2,}/g, '   ')
    .trim();

function postCard(k: MotionKit): void {
  const { U } = k;
  const look = INFO_LOOKS.white;
  const [w, m] = [cardWidth(k, roomMid(k)), 40 * U];
  const inner = w - 2 * m;
  const handle = k.line(0, SAMPLE_HANDLE);
  const body = infoWrap(k, k.line(1, '오늘 처음 숏폼을 만들어 봤는데 생각보다 재밌다'), 46, inner, 4);
  const counts = cleanCounts(k.line(2, '♥ 1.2천   ↻ 320'));
  const r = infoFit(k, counts, 38, inner - 60 * U);
  const bodyH = body.rows.length * 1.38 * body.px;
  const { x0, y0, settle: tags, shimmer } = centredCard(k, w, 1.7 * m + 154 * U + bodyH + 1.4 * r, { look });

  const [left, faceY] = [x0 + m, y0 + m + 42 * U];
  const [initial = ''] = handle.replace(/^@/, '');
  dot(k, left + 42 * U, faceY, 84 * U, k.avatarColor(handle), popIn(k, 120));
  glyph(k, left + 42 * U, faceY, initial, 0.44 * 84 * U, { delay: 160, tags: popIn(k, 120) });
  const [hp, hx] = [infoFit(k, handle, 42, inner - 284 * U), left + 104 * U];
  glyph(k, hx, faceY, handle, hp, { an: 4, color: INK, delay: 180, tags });
  infoText(k, hx + infoWidth(handle, hp) + 14 * U, faceY, '· 2시간', 0.86 * hp, {
    an: 4,
    font: 'light',
    color: '#8a909c',
    delay: 220,
    tags,
  });

  const bodyTop = y0 + m + 108 * U;
  textRows(k, left, bodyTop, body, {
    color: '#1b1d22',
    pitch: 1.38,
    delay: 260,
    stagger: 70,
    enter: (delay) => glide(k, { dy: 16 * U, delay, dur: 380 }),
  });
  const ruleY = bodyTop + bodyH + 20 * U;
  rule(k, left, ruleY, inner, look, 400, tags);
  const y = ruleY + 26 * U + 0.7 * r;
  k.shape(left + 0.55 * r, y, k.heart(1.1 * r), {
    an: 5,
    color: '#c4c8d0',
    tags: appear(k, 400, 120) + lightUp(k, 700, onWhite(k), 135, 140),
  });
  infoText(k, left + 1.4 * r, y, counts, r, { an: 4, color: '#5b6170', delay: 440, tags });
  shimmer(1200, { alpha: 'DC' });
}

function communityPost(k: MotionKit): void {
  const { Y, U } = k;
  const [look, accent] = [infoLook(k), strongAccent(k)];
  const [w, m, v] = [cardWidth(k, roomMid(k)), 36 * U, 120 * U];
  const column = w - 2 * m - v - 24 * U;
  const [board, votes] = [k.line(0, '숏폼 게시판'), k.line(2, '1.4천')];
  const b = infoFit(k, board, 38, column);
  const title = infoWrap(k, k.line(1, '편집 30분 만에 끝내는 법 공유해요'), 52, column, 3, TITLE);
  const textH = 1.5 * b + title.rows.length * 1.3 * title.px;
  const h = Math.max(1.6 * v, 1.7 * m + textH);
  const { x0, y0, settle: tags, clip, shimmer } = centredCard(k, w, h);

  k.shape(x0, y0, k.rrect(v, h, 0), { color: against(look), alpha: 'F0', tags: clip + tags });
  const { px: n, rows: counts } = fitLabels(k, [votes], 38, v - 16 * U, { maxRows: 1 });
  const arrow = scalePath('m 0.5 0 l 1 0.56 l 0.68 0.56 l 0.68 1 l 0.32 1 l 0.32 0.56 l 0 0.56', 50 * U);
  const [cx, away] = [x0 + v / 2, 0.9 * n + 25 * U];
  k.shape(cx, Y - away, arrow, {
    an: 5,
    color: look.sub,
    tags: popIn(k, 160) + lightUp(k, 600, accent, 125, 120),
  });
  glyph(k, cx, Y, counts[0]![0] ?? '', n, { color: look.text, delay: 220, tags: recolor(k, 600, accent) });
  k.shape(cx, Y + away, arrow, { an: 5, color: look.sub, tags: `\\frz180${popIn(k, 200)}` });

  const [tx, top] = [x0 + v + 24 * U, Y - textH / 2];
  infoText(k, tx, top, board, b, { font: 'light', color: look.sub, delay: 180, tags });
  textRows(k, tx, top + 1.5 * b, title, {
    font: 'title',
    color: look.text,
    pitch: 1.3,
    delay: 240,
    stagger: 80,
    enter: (delay) => glide(k, { dy: 16 * U, delay, dur: 400 }),
  });
  shimmer(1100);
}

function hashtagRow(k: MotionKit): void {
  const { X, Y, U } = k;
  const words = (k.lines.length > 0 ? k.lines : SAMPLE_TAGS).map((line) => line.replace(/^#+/, ''));
  const [room, gap] = [roomMid(k), 16 * U];
  const px = commonFit(
    k,
    words.map((word) => `#${word}`),
    50,
    room - 60 * U,
  );
  const [hashW, h] = [infoWidth('#', px) + 4 * U, 1.9 * px];

  const rowWidths: number[] = [];
  const pills = words.map((word) => {
    const w = hashW + infoWidth(word, px) + 1.2 * px;
    const taken = rowWidths.at(-1) ?? Infinity;
    const offset = taken + gap + w > room ? 0 : rowWidths.pop()! + gap;
    return { word, w, offset, row: rowWidths.push(offset + w) - 1 };
  });
  for (const [index, { word, w, offset, row }] of pills.entries()) {
    const left = X - rowWidths[row]! / 2 + offset;
    const cy = Y + (row - (rowWidths.length - 1) / 2) * (h + gap);
    const delay = 110 * index;
    const shown = {
      delay,
      fade: 120,
      tags: org(left + w / 2, cy) + overshoot(k, delay, [70, 106], [200, 320]),
    };
    card(k, left, cy - h / 2, w, h, { ...shown, radius: h / 2 });
    glyph(k, left + 0.6 * px, cy, '#', px, { ...shown, an: 4, color: strongAccent(k) });
    infoText(k, left + 0.6 * px + hashW, cy, word, px, { ...shown, an: 4, color: infoLook(k).text });
  }
}

export const POST_CARDS: Record<string, Drawing> = {
  'profile-card': profileCard,
  'link-card': linkCard,
  'post-card': postCard,
  'community-post': communityPost,
  'hashtag-row': hashtagRow,
};
