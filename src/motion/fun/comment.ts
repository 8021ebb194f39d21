/** Draws a viewer's comment as a card, in three looks. It uses the clip's caption font, also for measuring. */

import type { MotionKit } from '../kit/motion-kit.ts';
import { BLACK, blur, cutToWidth, scaleKeys, stroke, WHITE } from '../style/index.ts';

/** Measures in units. */
interface CardMeasures {
  pad: number;
  /** Diameter of the avatar, font size of its initial, and distance to the text column. */
  face: number;
  initial: number;
  gap: number;
  /** Width of the text column. */
  inner: number;
  nick: number;
  /** The mosaic that covers the nickname. */
  bar: number;
  body: number;
  /** Row height as a share of `body`. */
  pitch: number;
  radius: number;
}

const CARD_WIDTH = 880;
const MAX_ROWS = 6;
const YOUTUBE: CardMeasures = {
  pad: 40,
  face: 104,
  initial: 50,
  gap: 28,
  inner: 672,
  nick: 38,
  bar: 230,
  body: 58,
  pitch: 1.32,
  radius: 34,
};
const INSTAGRAM: CardMeasures = {
  pad: 34,
  face: 84,
  initial: 40.32,
  gap: 24,
  inner: 648,
  nick: 36,
  bar: 200,
  body: 52,
  pitch: 1.32,
  radius: 28,
};
const TIKTOK: CardMeasures = {
  pad: 36,
  face: 96,
  initial: 46.08,
  gap: 24,
  inner: 624,
  nick: 36,
  bar: 200,
  body: 54,
  pitch: 1.3,
  radius: 24,
};

/** A text with its font size in units and its width in pixels of the frame. */
interface Small {
  text: string;
  size: number;
  width: number;
}

/** Shrinks a text that is too wide, down to 60 %, and cuts off the rest. */
function fitted(k: MotionKit, text: string, base: number, room = Infinity): Small {
  const size = base * Math.max(0.6, Math.min(1, room / (k.widthOf(text, base * k.U) + 1)));
  const widthOf = (part: string) => k.widthOf(part, size * k.U);
  const shown = cutToWidth(text, room, widthOf);
  return { text: shown, size, width: widthOf(shown) };
}

/** Computes the sizes of the card's texts and the positions of its columns and rows. */
function layOut(k: MotionKit, measures: CardMeasures) {
  const { U } = k;
  const { pad, face, gap, nick, body } = measures;
  const [top, inner, pitch] = [k.Y + pad * U, measures.inner * U, measures.pitch * body * U];
  const rows = k
    .wrapRows(k.line(1, '댓글을 적어요'), inner, (row) => k.widthOf(row, body * U))
    .slice(0, MAX_ROWS);
  const bodyTop = top + 1.5 * nick * U;
  return {
    measures,
    nickname: k.line(0, '@닉네임'),
    likes: k.hide.includes('likes') ? null : k.line(2, '1.2천'),
    date: k.hide.includes('date') ? null : k.line(3, '3일 전'),
    left: k.X + (pad + face + gap) * U,
    top,
    inner,
    rows: rows.map((text, index) => ({ text, y: bodyTop + index * pitch })),
    bodyEnd: bodyTop + rows.length * pitch,
  };
}
type Layout = ReturnType<typeof layOut>;

const withoutAt = (nickname: string) => nickname.replace(/^@(?=.)/, '');

/** Draws the card down to `contentEnd` plus its padding. Returns its height. */
function socialCard(k: MotionKit, { measures }: Layout, contentEnd: number): number {
  const { U, X, Y } = k;
  const height = contentEnd + measures.pad * U - Y;
  const path = k.rrect(CARD_WIDTH * U, height, measures.radius * U);
  k.shape(X, Y + 14 * U, path, { color: BLACK, tags: blur(20 * U) + k.fadeTo('B4') });
  k.shape(X, Y, path, {
    tags:
      k.fadeIn() +
      scaleKeys(k, 0, 90, [
        [180, 102, 0.6],
        [100, 100],
      ]),
  });
  return height;
}

function mosaic(k: MotionKit, x: number, y: number, cells: string[], outline: string, delay: number): void {
  const tags = `\\clip(${k.shiftPath(outline, x, y)})${k.fadeIn(delay)}`;
  for (const [index, shade] of [0.22, 0.36, 0.5].entries()) {
    k.shape(x, y, cells[index]!, { color: k.mixColor(k.theme.bg, k.theme.fg, shade), tags });
  }
}

/**
 * Draws avatar and nickname. The nickname is cut so that `reserved` pixels stay free beside it. Returns the position of
 * its end.
 */
function socialHead(
  k: MotionKit,
  layout: Layout,
  nick: { text: string; bold: boolean; color: string; reserved: number },
): number {
  const { U } = k;
  const { measures, nickname, left, top, inner } = layout;
  const [x, face, px, bar] = [k.X + measures.pad * U, measures.face * U, measures.nick * U, measures.bar * U];
  if (k.masked) {
    mosaic(k, x, top, k.mosaicCells(face, face, 4, 4), k.disc(face), 120);
    mosaic(k, left, top + 2 * U, k.mosaicCells(bar, px, 12, 2), k.rrect(bar, px, 8 * U), 160);
    return left + bar;
  }
  const [initial = ''] = withoutAt(nickname);
  k.shape(x, top, k.disc(face), { color: k.avatarColor(nickname), tags: k.fadeIn(120) });
  k.text(x + face / 2, top + face / 2, initial.toUpperCase(), {
    size: measures.initial,
    color: WHITE,
    bold: true,
    an: 5,
    tags: k.fadeIn(120),
  });
  const shown = cutToWidth(nick.text, inner - nick.reserved, (text) => k.widthOf(text, px));
  k.text(left, top, shown, { size: measures.nick, color: nick.color, bold: nick.bold, tags: k.fadeIn(160) });
  return left + k.widthOf(shown, px);
}

function commentRows(k: MotionKit, { measures, left, rows }: Layout): void {
  for (const [index, { text, y }] of rows.entries()) {
    k.text(left, y, text, { size: measures.body, tags: k.fadeIn(260 + 60 * index) });
  }
}

function smallText(
  k: MotionKit,
  x: number,
  y: number,
  { text, size }: Small,
  { delay = 420, an = 7, bold = false, color = k.theme.sub } = {},
): void {
  k.text(x, y, text, { size, an, bold, color, tags: k.fadeIn(delay) });
}

/** Returns the space for a date beside the nickname, which is at least half of the column. */
function dateRoom(k: MotionKit, { measures, nickname, inner }: Layout): number {
  const name = k.masked ? measures.bar * k.U : k.widthOf(nickname, measures.nick * k.U);
  return Math.max(inner / 2, inner - name - 18 * k.U);
}

function defaultComment(k: MotionKit): void {
  const { U, theme } = k;
  const layout = layOut(k, YOUTUBE);
  const { left, inner, bodyEnd, likes } = layout;
  const icon = 50 * U;
  socialCard(k, layout, likes ? bodyEnd + 18 * U + icon : bodyEnd);
  const date = layout.date ? fitted(k, layout.date, 38, dateRoom(k, layout)) : null;
  const reserved = date ? date.width + 18 * U : 0;
  const nickEnd = socialHead(k, layout, { text: layout.nickname, bold: true, color: theme.sub, reserved });
  if (date) smallText(k, nickEnd + 18 * U, layout.top, date, { delay: 160 });
  commentRows(k, layout);
  if (!likes) return;

  const y = bodyEnd + 18 * U + icon / 2;
  const reply = fitted(k, '답글', 40);
  const count = fitted(k, likes, 40, inner - 2 * icon - 106 * U - reply.width);
  const downX = left + icon + 60 * U + count.width;
  k.shape(left + icon / 2, y, k.thumb(icon), { an: 5, color: theme.fg, tags: k.pop(700, 130) });
  smallText(k, left + icon + 14 * U, y, count, { an: 4 });
  k.shape(downX + icon / 2, y, k.thumb(icon), { an: 5, color: theme.fg, tags: `\\frx180${k.fadeIn(420)}` });
  smallText(k, downX + icon + 46 * U, y, reply, { an: 4, bold: true, color: theme.fg });
}

const ACTION_SIZE = 34;
const heartX = (k: MotionKit) => k.X + (CARD_WIDTH - 50) * k.U;

/** Writes the line below the comment: a first text if there is one, then the reply's label `gap` units after it. */
function actionLine(
  k: MotionKit,
  { left, inner }: Layout,
  y: number,
  line: { first: string | null; bold: boolean; gap: number; reply: string },
): void {
  const reply = fitted(k, line.reply, ACTION_SIZE);
  const first = line.first && fitted(k, line.first, ACTION_SIZE, inner - line.gap * k.U - reply.width);
  if (first) smallText(k, left, y, first, { bold: line.bold });
  smallText(k, first ? left + first.width + line.gap * k.U : left, y, reply, { bold: true });
}

function igComment(k: MotionKit): void {
  const { U, theme } = k;
  const layout = layOut(k, INSTAGRAM);
  const actionTop = layout.bodyEnd + 14 * U;
  const height = socialCard(k, layout, actionTop + 1.4 * ACTION_SIZE * U);
  const time = layout.date ? fitted(k, layout.date.replace(/\s*전$/, ''), 34, dateRoom(k, layout)) : null;
  const reserved = time ? time.width + 16 * U : 0;
  const nickEnd = socialHead(k, layout, {
    text: withoutAt(layout.nickname),
    bold: true,
    color: theme.fg,
    reserved,
  });
  if (time) smallText(k, nickEnd + 16 * U, layout.top + 2 * U, time, { delay: 160 });
  commentRows(k, layout);
  actionLine(k, layout, actionTop, {
    first: layout.likes && `좋아요 ${layout.likes}개`,
    bold: true,
    gap: 30,
    reply: '답글 달기',
  });
  // Only the outline fades in, because changing the alpha of the whole event would make the fill visible.
  k.shape(heartX(k), k.Y + height / 2, k.heart(44 * U), {
    an: 5,
    tags: `\\1a&HFF&${stroke(k, theme.sub, 3 * U)}\\3a&HFF&\\t(420,640,\\3a&H00&)`,
  });
  k.entered(640);
}

function ttComment(k: MotionKit): void {
  const { U, theme } = k;
  const layout = layOut(k, TIKTOK);
  const actionTop = layout.bodyEnd + 12 * U;
  socialCard(k, layout, actionTop + 1.4 * ACTION_SIZE * U);
  socialHead(k, layout, { text: withoutAt(layout.nickname), bold: false, color: theme.sub, reserved: 0 });
  commentRows(k, layout);
  actionLine(k, layout, actionTop, { first: layout.date, bold: false, gap: 36, reply: '답글' });
  if (!layout.likes) return;
  const [heartTop, heartHeight] = [layout.top + 6 * U, 39.6 * U];
  k.shape(heartX(k), heartTop + heartHeight / 2, k.heart(44 * U), {
    an: 5,
    color: theme.sub,
    tags: k.pop(700, 130),
  });
  smallText(k, heartX(k), heartTop + heartHeight + 8 * U, fitted(k, layout.likes, 32, 92 * U), { an: 8 });
}

export function comment(k: MotionKit): void {
  if (k.look === 'instagram') igComment(k);
  else if (k.look === 'tiktok') ttComment(k);
  else defaultComment(k);
}
