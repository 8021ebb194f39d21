/*
 * Draws the sample video in which a teacher explains a to-do list, as a room and a set of shots. A
 * shot's draw function gets the pen and a scene; the board shots compare the scene's time with its
 * starts and turn the difference into progress through ease. That progress drives positions,
 * opacity and stroke lengths. Nothing is remembered between calls here, so a change in timing
 * belongs in the offsets added to starts.
 */
import { TEACHER } from './looks.mjs';
import { at, box, clamp, ease, fill, line, mix, oval, shade, text, widthOf } from './pen.mjs';
import { drawPerson } from './person.mjs';
import { drawPlant, drawShelf, drawWall, drawWindow } from './room.mjs';

const INK = '#2c3148';
const QUIET = '#9aa0b8';
const ACCENT = '#f57f5b';

function drawRoom(pen) {
  drawWall(pen, { light: '#e6e8f8', base: '#b4bbe2', dark: '#5d669c' });
  drawWindow(pen, 90, 90, 300, 420, '#f6f5ff');
  drawShelf(pen, 1380, 300, 430, '#4d5583', [104, 84, 116, 0, 0, 92, 110, 98]);
  drawPlant(pen, 1530, 300, '#5f9a80', '#f3eee6');
}

const counts = { 5: 1, 9: 2, 11: 3 };
const teacher = (pen, { pose }, x, scale) =>
  at(pen, { x, y: 640, scale }, () => drawPerson(pen, TEACHER, pose('a', { counts })));

/**
 * Paints the shadow first, 12 to the right and 20 below, then the sheet, then three clips across
 * its top edge at y 130. The callback comes last, so that its content lies on top. The gradient's
 * corners repeat the sheet's box, 100 + 1000 and 130 + 800, and must change with it.
 */
function drawBoard(pen, draw) {
  box(pen, 112, 150, 1000, 800, 36, 'rgba(32,36,72,0.22)');
  box(
    pen,
    100,
    130,
    1000,
    800,
    36,
    shade(
      pen,
      [100, 130, 1100, 930],
      [
        [0, '#ffffff'],
        [1, '#f0eee9'],
      ],
    ),
  );
  for (const x of [320, 600, 880]) box(pen, x - 14, 100, 28, 66, 14, '#5d669c');
  draw();
}

/**
 * Draws a task of the list. `done` and `marked` go from 0 to 1 while the tick and the highlight over some words are
 * drawn.
 */
function drawTask(pen, words, y, { done = 0, marked = [words, 0], colour = INK, scale = 1, alpha = 1 } = {}) {
  at(pen, { x: 190, y, alpha, scale }, () => {
    line(
      pen,
      'M-6 -28H34Q42 -28 42 -20V20Q42 28 34 28H-6Q-14 28 -14 20V-20Q-14 -28 -6 -28Z',
      done > 0 ? ACCENT : QUIET,
      7,
    );
    if (done > 0) {
      // Covers the same square as the outline above, from -14 to 42 and from -28 to 28, so the two
      // must change together.
      box(pen, -14, -28, 56, 56, 10, ACCENT);
      // The first half of `done` draws the short stroke and the second half the long one. At 0.75,
      // low is 1 and high is 0.5, so the tick has passed 12,14 and reached 23,0.
      const [low, high] = [clamp(done * 2), clamp(done * 2 - 1)];
      line(
        pen,
        `M0 0L${12 * low} ${14 * low}${high > 0 ? `L${12 + 22 * high} ${14 - 28 * high}` : ''}`,
        '#ffffff',
        9,
      );
    }
    const [part, share] = marked;
    const how = { size: 66, colour };
    // Measures the text before the marked part to find where the highlight begins. The part must
    // occur in the words, since its position comes from indexOf.
    const [before, width] = [words.slice(0, words.indexOf(part)), part].map((piece) =>
      widthOf(pen, piece, how),
    );
    // Drawn before the words, so that they stay on top. It begins 8 before the text at 84 and is
    // 16 wider, which leaves the same margin on both sides.
    if (share > 0) box(pen, 76 + before, -42, (width + 16) * share, 84, 10, 'rgba(255,190,120,0.75)');
    text(pen, words, 84, 3, how);
  });
}

/**
 * The teacher is drawn first, at the right, so the board covers whatever of him reaches behind it.
 */
const onBoard = (draw) => ({
  blur: 5,
  draw(pen, scene) {
    teacher(pen, scene, 1500, 0.98);
    drawBoard(pen, () => draw(pen, scene));
  },
});

export const INFO = {
  drawRoom,
  shots: {
    near: { view: [960, 480, 1.3], blur: 7, draw: (pen, scene) => teacher(pen, scene, 960, 1.1) },
    board: onBoard((pen, { time, starts }) => {
      const doubt = ease(time, starts[1] + 0.6, starts[1] + 1);
      text(pen, '할 일', 180, 250, { size: 58, colour: QUIET });
      drawTask(pen, '보고서', 400, { marked: ['보고서', ease(time, starts[0] + 0.4, starts[0] + 1)] });
      drawTask(pen, '방 청소', 550);
      drawTask(pen, '운동', 700);
      if (doubt > 0) {
        at(
          pen,
          { x: 780, y: 400 + 6 * Math.sin(time * 5), scale: doubt, turn: 0.04 * Math.sin(time * 3) },
          () => {
            fill(
              pen,
              'M-190 -62H190Q230 -62 230 -22V22Q230 62 190 62H-150L-214 96L-196 54Q-230 46 -230 22V-22Q-230 -62 -190 -62Z',
              INK,
            );
            text(pen, '걱정거리', 0, 3, { size: 62, colour: '#ffffff', align: 'center' });
          },
        );
      }
    }),
    verb: onBoard((pen, { time, starts }) => {
      const better = ease(time, starts[1] + 0.9, starts[1] + 1.5);
      text(pen, '1. 동사로 끝내기', 180, 250, { size: 58, colour: ACCENT });
      drawTask(pen, '보고서', 430, { colour: better > 0 ? QUIET : INK });
      // Strikes out the old task from left to right. Until the stroke begins, it has no length,
      // and the tiny width keeps it from showing as a dot.
      line(
        pen,
        `M266 432H${mix(266, 464, ease(time, starts[1] + 0.1, starts[1] + 0.7))}`,
        ACCENT,
        better > 0 || time > starts[1] + 0.1 ? 9 : 0.01,
      );
      if (better > 0) {
        line(
          pen,
          `M330 500V${mix(500, 580, better)}M306 ${mix(500, 556, better)}L330 ${mix(500, 582, better)}L354 ${mix(500, 556, better)}`,
          QUIET,
          9,
        );
        drawTask(pen, '보고서 첫 문단 쓰기', 680, {
          alpha: better,
          marked: ['쓰기', ease(time, starts[1] + 1.9, starts[1] + 2.4)],
        });
      }
    }),
    clock: onBoard((pen, { time, starts }) => {
      // A full share is a quarter of the circle, as 15 minutes are of an hour. Halfway, the sector
      // spans 45 degrees and the label rounds 7.5 up to 8.
      const share = ease(time, starts[0] + 0.4, starts[0] + 1.8);
      const late = ease(time, starts[1] + 0.3, starts[1] + 1);
      text(pen, '2. 15분 안에 끝나게', 180, 250, { size: 58, colour: ACCENT });
      // The clock moves left to make room: its right edge goes from 826 to 626, while the card's
      // left edge ends at 720.
      const [x, y] = [mix(600, 400, late), 600];
      oval(pen, x, y, 226, 226, '#e4e2ee');
      pen.fillStyle = ACCENT;
      pen.beginPath();
      pen.moveTo(x, y);
      pen.arc(x, y, 226, -Math.PI / 2, -Math.PI / 2 + (share * Math.PI) / 2);
      pen.fill();
      oval(pen, x, y, 150, 150, '#ffffff');
      text(pen, `${Math.round(15 * share)}분`, x, y + 4, { size: 92, colour: INK, align: 'center' });
      at(pen, { x: mix(1000, 850, late), y, alpha: late }, () => {
        box(pen, -130, -110, 260, 220, 26, '#d9dbe9');
        text(pen, '3시간짜리', 0, -28, { size: 48, colour: INK, align: 'center' });
        text(pen, '내일…', 0, 40, { size: 48, colour: QUIET, align: 'center' });
      });
    }),
    three: onBoard((pen, { time, starts }) => {
      // Rises as the second part starts and falls back to 0 just as the third starts, so the list
      // is crowded only in between. This shot therefore needs three starts.
      const many =
        ease(time, starts[1] - 0.1, starts[1] + 0.6) * (1 - ease(time, starts[2] - 0.4, starts[2]));
      text(pen, '3. 하루에 세 개만', 180, 250, { size: 58, colour: ACCENT });
      const tasks = ['보고서 첫 문단 쓰기', '책상 위 비우기', '10분 걷기'];
      for (const [index, words] of tasks.entries()) {
        const shown = ease(time, starts[0] + 0.9 + index * 0.35, starts[0] + 1.2 + index * 0.35);
        const done = ease(time, starts[2] + 0.3 + index * 0.55, starts[2] + 0.7 + index * 0.55);
        // Crowding shrinks the tasks and moves them from 420, 580 and 740 to 356, 416 and 476,
        // where the filler rows continue the same spacing of 60.
        drawTask(pen, words, mix(420 + index * 160, 356 + index * 60, many), {
          done,
          alpha: shown,
          scale: mix(1, 0.6, many),
        });
      }
      for (let row = 3; row < 10; row++) {
        const left = ease(time, starts[1] + 1.4, starts[1] + 2.2);
        at(pen, { x: 190, y: 356 + row * 60, alpha: many * mix(1, 0.4, left) }, () => {
          line(pen, 'M-8 -17H25V17H-8Z', QUIET, 4);
          // The width depends on the row alone, so it stays the same in every frame: row 3 gets
          // 549, row 4 gets 372.
          box(pen, 50, -12, 300 + ((row * 83) % 260), 24, 12, '#cfd2e2');
        });
      }
    }),
  },
};
