/*
 * Draws a film about a tumbler: a room that stands still, and shots with a person, a clock and
 * steam, the lid coming apart, or a scale. `main.mjs` picks a shot by name and calls its `draw`
 * for each moment, on top of the blurred room. Nothing is kept between calls: movement comes from
 * `time`, `pose` and `starts`, the start times of the lines spoken in the shot. `steam` and
 * `parts` need two such lines, since a missing start would turn their numbers into NaN.
 */
import { REVIEWER } from './looks.mjs';
import { at, box, ease, fill, glow, line, mix, oval, shade, text } from './pen.mjs';
import { drawHand, drawPerson } from './person.mjs';
import { drawPlant, drawShelf, drawTable, drawWall, drawWindow } from './room.mjs';

const TABLE = { light: '#b9825c', dark: '#7f5138' };
const STEEL = [
  [0, '#8f9699'],
  [0.3, '#eef1f1'],
  [0.55, '#b6bcbe'],
  [1, '#747b7f'],
];

function drawRoom(pen) {
  drawWall(pen, { light: '#fce6c8', base: '#efc7a0', dark: '#9d6a58' });
  drawWindow(pen, 130, 110, 330, 470, '#fff3d6');
  drawShelf(pen, 1420, 330, 400, '#7d5442', [0, 96, 116, 84, 104, 0, 0, 92, 110]);
  drawShelf(pen, 1420, 570, 400, '#7d5442', [0, 0, 0, 0, 0, 88, 108, 96]);
  // Stands on the lower shelf, in the gap that the five zeros at the start of its plan leave.
  drawPlant(pen, 1508, 570, '#5d8f6c', '#f0e2cf');
}

/**
 * Draws a tumbler that stands on the origin and is 340 high. `open` moves the lid beside it, `apart` takes the lid to
 * pieces above it, and `inside` draws its content.
 */
function drawTumbler(pen, { open = 0, apart = 0, coffee = true, inside } = {}) {
  oval(pen, 6, 2, 82, 13, 'rgba(50,22,14,0.28)');
  const body = [
    [0, '#1c5f5b'],
    [0.22, '#49a79b'],
    [0.5, '#2f8a80'],
    [1, '#174c4a'],
  ];
  fill(pen, 'M-70 -282H70L55 -8Q54 6 40 6H-40Q-54 6 -55 -8Z', shade(pen, [-70, 0, 70, 0], body));
  box(pen, -46, -262, 9, 232, 5, 'rgba(255,255,255,0.3)');
  fill(pen, 'M-2 -156C-30 -140 -26 -108 -2 -102C22 -108 26 -140 -2 -156Z', 'rgba(255,255,255,0.55)');
  oval(pen, 0, -284, 68, 16, '#e3e7e7');
  oval(pen, 0, -283, 59, 12, coffee ? '#4b2c1d' : '#8b9497');
  if (inside) {
    pen.save();
    // Hides the content where it is behind the front of the rim.
    pen.clip(new Path2D('M-400 -1400H400V-283H59A59 12 0 0 1 -59 -283H-400Z'));
    inside();
    pen.restore();
  }
  // Carries the lid over the rim in a curve. Halfway it has moved by (98, -193), and at 1 by (196,
  // 274), which puts it beside the tumbler, level with its base.
  const arc = 330 * Math.sin(Math.PI * open);
  // `apart` wins over `open`, so the lid must be closed before it is taken to pieces, or it would
  // jump.
  const place = apart > 0 ? { y: -90 * apart } : { x: 196 * open, y: 274 * open - arc };
  at(pen, place, () => {
    box(pen, -74, -296, 148, 28, 9, shade(pen, [-74, 0, 74, 0], STEEL));
    // Nested in the first shift, so the top part rises by 190 in total while the steel ring rises
    // by 90.
    at(pen, { y: -100 * apart }, () => {
      fill(pen, 'M-62 -298L-54 -334Q-52 -340 -44 -340H44Q52 -340 54 -334L62 -298Z', '#2b2f33');
      box(pen, -20, -354, 58, 18, 8, '#f57f5b');
    });
  });
}

function drawSteam(pen, x, y, time, strength) {
  for (let index = 0; index < 6; index++) {
    // A wisp starts again after 3.125 seconds, and the six are spread evenly over that time. The
    // sine in `alpha` is 0 at both ends, which hides the jump.
    const rise = (time * 0.32 + index / 6) % 1;
    const sway = 26 * Math.sin(time * 1.6 + index * 2 + rise * 5);
    const alpha = strength * 0.5 * Math.sin(Math.PI * rise);
    const from = y - 260 * rise;
    const shift = (((index * 5) % 6) - 2.5) * 24;
    line(
      pen,
      `M${x + shift} ${from}C${x + shift + sway} ${from - 50} ${x + shift - sway} ${from - 100} ${x + shift + sway * 0.6} ${from - 150}`,
      `rgba(255,255,255,${alpha.toFixed(3)})`,
      20,
    );
  }
}

function drawClock(pen, x, y, hours) {
  oval(pen, x + 8, y + 12, 176, 176, 'rgba(60,28,18,0.22)');
  oval(pen, x, y, 176, 176, '#fffaf0');
  for (let mark = 0; mark < 12; mark++) {
    const [dx, dy] = [Math.sin((mark * Math.PI) / 6), -Math.cos((mark * Math.PI) / 6)];
    line(
      pen,
      `M${x + 146 * dx} ${y + 146 * dy}L${x + 158 * dx} ${y + 158 * dy}`,
      '#b99a80',
      mark % 3 ? 5 : 10,
    );
  }
  const hand = (turn, length, width, colour) => {
    const angle = turn * 2 * Math.PI;
    line(pen, `M${x} ${y}L${x + length * Math.sin(angle)} ${y - length * Math.cos(angle)}`, colour, width);
  };
  // The short hand turns once in 12 hours, the long one with the fraction of an hour: 7.25 gives
  // about 0.6 and 0.25 turns, clockwise from the top.
  hand(hours / 12, 84, 15, '#2d2226');
  hand(hours % 1, 124, 9, '#2d2226');
  oval(pen, x, y, 11, 11, '#f57f5b');
}

const speaker = (pen, { pose }) => {
  at(pen, { x: 1010, y: 600, scale: 1.08 }, () => drawPerson(pen, REVIEWER, pose('a')));
  drawTable(pen, 900, TABLE);
};

export const REVIEW = {
  drawRoom,
  shots: {
    talk: {
      draw(pen, scene) {
        speaker(pen, scene);
        at(pen, { x: 590, y: 985, scale: 1.16 }, () => drawTumbler(pen));
      },
    },
    near: { view: [1010, 420, 1.52], blur: 7, draw: speaker },
    steam: {
      view: [960, 600, 1],
      blur: 14,
      draw(pen, { time, starts }) {
        // The second line brings the evening. The lid shuts about two seconds into the first line
        // and begins to open again 1.5 seconds into the second.
        const [, evening] = starts;
        const closed =
          ease(time, starts[0] + 1.9, starts[0] + 2.4) * (1 - ease(time, evening + 1.5, evening + 2));
        const hours = mix(7, 18, ease(time, evening - 0.5, evening + 1.2));
        drawTable(pen, 860, TABLE);
        drawClock(pen, 1380, 380, hours);
        at(pen, { x: 700, y: 1000, scale: 1.95 }, () => drawTumbler(pen, { open: 1 - closed }));
        drawSteam(pen, 700, 520, time, 1 - closed);
        // Turns the light reddish, as the evening comes.
        pen.fillStyle = `rgba(214,92,52,${(0.24 * ease(hours, 12, 18)).toFixed(3)})`;
        // Comes last and reaches past the canvas, so that the whole picture is tinted alike.
        pen.fillRect(-200, -200, 2400, 1500);
      },
    },
    parts: {
      blur: 14,
      draw(pen, { time, starts }) {
        const [first, second] = starts;
        // Three steps that must not overlap: the arm is withdrawn by `second - 0.1`, the lid
        // closes until `second + 0.4`, and it comes apart from `second + 0.7`.
        const reach = ease(time, first + 0.5, first + 1.7) * (1 - ease(time, second - 0.7, second - 0.1));
        const closed = ease(time, second - 0.1, second + 0.4);
        drawTable(pen, 860, TABLE);
        glow(pen, 960, 520, 620, '#fff3d655');
        const drawReach = () =>
          at(pen, { y: mix(-640, -210, reach), turn: Math.PI }, () => {
            line(pen, 'M0 20V260', REVIEWER.skin.dark, 50);
            line(pen, 'M0 250V700', REVIEWER.top.base, 92);
            drawHand(pen, REVIEWER.skin, 1);
          });
        at(pen, { x: 960, y: 1010, scale: 1.8 }, () =>
          drawTumbler(pen, {
            open: 1 - closed,
            apart: ease(time, second + 0.7, second + 1.4),
            coffee: false,
            ...(reach > 0 && { inside: drawReach }),
          }),
        );
      },
    },
    scale: {
      blur: 14,
      draw(pen, { time, starts }) {
        const drop = ease(time, starts[0] + 0.1, starts[0] + 0.55);
        const grams = Math.round(412 * ease(time, starts[0] + 0.5, starts[0] + 1.5));
        drawTable(pen, 860, TABLE);
        oval(pen, 960, 1010, 430, 30, 'rgba(50,22,14,0.3)');
        box(
          pen,
          560,
          850,
          800,
          156,
          38,
          shade(
            pen,
            [0, 850, 0, 1006],
            [
              [0, '#fbf7f0'],
              [1, '#d3c8ba'],
            ],
          ),
        );
        box(pen, 640, 812, 640, 40, 18, shade(pen, [640, 0, 1280, 0], STEEL));
        box(pen, 800, 880, 320, 98, 18, '#25292d');
        text(pen, `${grams} g`, 960, 931, { size: 68, colour: '#ffb79e', align: 'center' });
        // 812 is the top of the steel plate. The tumbler lands there 0.55 seconds into the line,
        // just after the number has begun to rise.
        at(pen, { x: 960, y: mix(520, 812, drop), scale: 1.75 }, () => drawTumbler(pen));
      },
    },
  },
};
