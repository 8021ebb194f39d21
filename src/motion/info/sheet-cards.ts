/** Draws centred sheets: a checklist, a question with its answer, and a handwritten note. */

import { graphemesOf } from '#shared/letters.ts';
import { clamp } from '#shared/numbers.ts';
import type { Drawing, MotionKit } from '../kit/motion-kit.ts';
import {
  appear,
  during,
  emit,
  glide,
  INFO_FONTS,
  INFO_LOOKS,
  infoFit,
  infoLook,
  infoText,
  infoWidth,
  infoWrap,
  roundTop,
  themeId,
  unveil,
} from '../style/index.ts';
import { SAMPLE_SPECS } from './ko-rows.ts';
import {
  blink,
  cardWidth,
  centredCard,
  commonFit,
  dot,
  glyph,
  inkOn,
  popIn,
  roomMid,
  rule,
  stepOf,
  strongAccent,
  TITLE,
  textRows,
  titleText,
} from './pieces.ts';

function specsList(k: MotionKit): void {
  const { U } = k;
  const [look, accent] = [infoLook(k), strongAccent(k)];
  const rows = k.lines.length > 0 ? k.lines : SAMPLE_SPECS;
  const [w, m, check] = [cardWidth(k, roomMid(k)), 40 * U, 58 * U];
  const px = commonFit(k, rows, 52, w - 2 * m - check - 24 * U);
  const pitch = 1.95 * px;
  // The discs get smaller when the rows have become lower than they are.
  const d = Math.min(check, 0.9 * pitch);
  const { x0, y0, settle, shimmer } = centredCard(k, w, rows.length * pitch + 0.8 * m);
  for (const [index, text] of rows.entries()) {
    const [delay, top] = [200 + 100 * index, y0 + 0.4 * m + index * pitch];
    const [cx, cy] = [x0 + m + check / 2, top + pitch / 2];
    if (index > 0) rule(k, x0 + m, top, w - 2 * m, look, delay - 60, settle);
    dot(k, cx, cy, d, accent, popIn(k, delay));
    k.shape(cx - 0.3 * d, cy - 0.3 * d, k.checkMark(0.6 * d), {
      color: inkOn(k, accent),
      tags: unveil(k, cx - 0.3 * d, cy - 0.4 * d, 0.6 * d, 0.8 * d, delay + 180, 200),
    });
    const tags = glide(k, { dx: -30 * U, delay, dur: 400, at: [x0, cy] });
    infoText(k, x0 + m + check + 24 * U, cy, text, px, { an: 4, color: look.text, delay, tags });
  }
  shimmer(700 + 100 * rows.length);
}

function qnaCard(k: MotionKit): void {
  const { U } = k;
  const [look, accent] = [infoLook(k), strongAccent(k)];
  const [w, m, d] = [cardWidth(k, roomMid(k)), 40 * U, 72 * U];
  const column = w - 2 * m - d - 26 * U;
  const question = infoWrap(k, k.line(0, '편집은 얼마나 걸려요?'), 54, column, 2, TITLE);
  const answer = infoWrap(k, k.line(1, '처음엔 한 시간, 익숙해지면 20분이면 돼요'), 46, column, 3);
  const [askedH, answeredH] = [
    question.rows.length * 1.28 * question.px,
    answer.rows.length * 1.36 * answer.px,
  ];
  const [qh, ah] = [Math.max(d, askedH), Math.max(d, answeredH)];
  const { x0, y0, settle, shimmer } = centredCard(k, w, 2 * m + qh + 56 * U + ah);
  const [left, tx] = [x0 + m, x0 + m + d + 26 * U];
  function badge(letter: string, top: number, fill: string, color: string, at: number): void {
    dot(k, left + d / 2, top + d / 2, d, fill, popIn(k, at));
    glyph(k, left + d / 2, top + d / 2, letter, 0.56 * d, { color, delay: at + 40, tags: popIn(k, at) });
  }

  const q = y0 + m;
  badge('Q', q, accent, inkOn(k, accent), 140);
  textRows(k, tx, q + (qh - askedH) / 2, question, {
    font: 'title',
    color: look.text,
    pitch: 1.28,
    delay: 200,
    stagger: 70,
    tags: settle,
  });
  rule(k, left, q + qh + 28 * U, w - 2 * m, look, 360, settle);
  const a = q + qh + 56 * U;
  badge('A', a, look.light ? '#e8eaee' : '#3a3e48', look.text, 520);
  textRows(k, tx, a + (ah - answeredH) / 2, answer, {
    color: look.light ? '#3f4450' : '#dfe3ea',
    pitch: 1.36,
    delay: 600,
    stagger: 80,
    enter: (delay) => glide(k, { dy: 16 * U, delay, dur: 380 }),
  });
  shimmer(1300);
}

const MEMO_BANDS = { ink: '#ffd23f', white: '#ff6b5b', yellow: '#ffb000', red: '#ff6b6b', blue: '#6ea8ff' };
const PAPER = { ...INFO_LOOKS.white, panel: '#fffaf0' };
const PEN = '#2b2b2b';
/** Row height as a share of the note's font size. */
const MEMO_PITCH = 1.55;

function handwrite(k: MotionKit, x: number, top: number, { px, rows }: ReturnType<typeof infoWrap>): void {
  const { U } = k;
  const pace = clamp((0.6 * k.ms) / graphemesOf(rows.join('')).length, 30, 90);
  const rowY = (index: number) => top + index * MEMO_PITCH * px;
  let letters = 0;
  for (const [index, row] of rows.entries()) {
    let written = '';
    for (const letter of graphemesOf(row)) {
      written += letter;
      letters += 1;
      const step = stepOf(k, 200 + pace * letters, pace, written === row);
      emit(k, x, rowY(index), written, px, {
        ...step.times,
        an: 7,
        color: PEN,
        tags: `${step.tags}${INFO_FONTS.hand}\\bord0\\shad0`,
      });
    }
  }
  const end = 200 + pace * letters;
  k.entered(end);
  if (end >= k.ms - 300) return;
  const caretX = x + infoWidth(rows.at(-1) ?? '', px) + 6 * U;
  k.shape(caretX, rowY(rows.length - 1) + 0.1 * px, k.rrect(4 * U, 1.05 * px, 2 * U), {
    ...during(k, end),
    color: PEN,
    tags: blink(k, 500, 20),
  });
}

function memoCard(k: MotionKit): void {
  const { U } = k;
  const band = MEMO_BANDS[themeId(k)];
  const [w, m, head, radius] = [cardWidth(k, roomMid(k)), 44 * U, 96 * U, 22 * U];
  const title = k.line(0, '오늘 할 일');
  const memo = infoWrap(k, k.linesFrom(1, ['장보기 운동 30분 편집 마무리']).join(' '), 50, w - 2 * m, 4);
  const [pitch, ruled] = [MEMO_PITCH * memo.px, Math.max(2, memo.rows.length)];
  const h = head + 1.4 * m + ruled * pitch;
  const { x0, y0, settle: tags } = centredCard(k, w, h, { look: PAPER, radius, tags: '\\frz-1.2' });
  // A clip wouldn't turn with the card, so the band itself has the card's rounded corners.
  k.shape(x0, y0, roundTop(w, head, radius), { color: band, tags });
  const tp = infoFit(k, title, 48, w - 2 * m, TITLE);
  titleText(k, x0 + m, y0 + head / 2, title, tp, { an: 4, color: inkOn(k, band), delay: 120, tags });
  const top = y0 + head + 0.7 * m;
  for (let line = 0; line < ruled; line += 1) {
    k.shape(x0 + m, top + (line + 0.88) * pitch, k.rrect(w - 2 * m, Math.max(1, 2 * U), 0), {
      color: '#9fb8d8',
      tags: appear(k, 160, 160, { fill: '70' }) + tags,
    });
  }
  handwrite(k, x0 + m, top, memo);
}

export const SHEET_CARDS: Record<string, Drawing> = {
  'specs-list': specsList,
  'qna-card': qnaCard,
  'memo-card': memoCard,
};
