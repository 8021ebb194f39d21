/*
 * Draws two people who talk at a table in front of bookshelves. `main.mjs` paints the room once
 * for each blur and calls `draw` for each moment. The three shots share that one function and
 * differ only in view and blur, so a cut changes the framing but not the poses. Movement within
 * the scene comes from `pose` alone, and the order of calls decides what covers what.
 */
import { BOOKSELLER, HOST } from './looks.mjs';
import { at, box, line, oval, shade } from './pen.mjs';
import { drawPerson } from './person.mjs';
import { drawLamp, drawPlant, drawShelf, drawTable, drawWall } from './room.mjs';

const WOOD = '#4b6a55';

function drawRoom(pen) {
  drawWall(pen, { light: '#dcebd8', base: '#a3c6a8', dark: '#3f6a58' });
  const rows = [
    [104, 92, 118, 84, 0, 110, 96, 104, 88, 0, 0, 112],
    [96, 110, 0, 0, 90, 116, 102, 84, 0, 98, 108, 92],
    [112, 88, 100, 106, 94, 0, 0, 0, 116, 90, 104, 98],
  ];
  for (const [index, row] of rows.entries()) {
    drawShelf(pen, 60, 270 + index * 180, 520, WOOD, row);
    drawShelf(pen, 700, 270 + index * 180, 520, WOOD, row.toReversed());
    // Gives a third order of the same heights, sorted by a remainder: 104 gives 2 and 92 gives 6,
    // so 104 stands first. `toSorted` returns a copy, so `row` keeps its order.
    drawShelf(
      pen,
      1340,
      270 + index * 180,
      520,
      WOOD,
      row.toSorted((one, other) => ((one * 7) % 11) - ((other * 7) % 11)),
    );
  }
  drawPlant(pen, 960, 630, '#5d9a6c', '#f3ead9');
  // The lamps hang midway between the shelves, which end at 580 and 1220 and go on at 700 and
  // 1340.
  for (const x of [640, 1280]) drawLamp(pen, x, 90, '#f2b84b');
}

function drawMicrophone(pen, x, side) {
  const tip = { x: x + side * 96, y: 770 };
  line(pen, `M${x} 930V850L${tip.x} ${tip.y}`, '#2a2e33', 13);
  oval(pen, x, 934, 62, 13, '#2a2e33');
  at(pen, { ...tip, turn: side * 0.9 }, () => {
    box(
      pen,
      -27,
      -70,
      54,
      92,
      26,
      shade(
        pen,
        [-27, 0, 27, 0],
        [
          [0, '#3b4148'],
          [0.4, '#6b737c'],
          [1, '#23272b'],
        ],
      ),
    );
    box(pen, -27, -14, 54, 9, 0, '#f57f5b');
  });
}

function drawCup(pen, x, colour) {
  oval(pen, x, 1000, 74, 13, 'rgba(28,40,30,0.3)');
  // Drawn before the cup, whose side covers both ends of the handle.
  line(pen, `M${x + 44} 930Q${x + 88} 936 ${x + 40} 974`, colour, 12);
  box(pen, x - 48, 908, 96, 90, 20, colour);
  oval(pen, x, 910, 48, 10, '#5a3522');
}

function drawBooks(pen, x) {
  for (const [index, colour] of ['#e8765a', '#f2c879', '#3f5f7a'].entries()) {
    const width = 250 - index * 26;
    box(pen, x - width / 2 + index * 6, 968 - index * 36, width, 34, 6, colour);
    box(pen, x - width / 2 + index * 6 + 12, 976 - index * 36, width - 18, 5, 0, 'rgba(255,255,255,0.4)');
  }
}

function draw(pen, { pose }) {
  // Opposite `gaze` values turn the two towards each other.
  at(pen, { x: 540, y: 610, scale: 0.98 }, () => drawPerson(pen, HOST, pose('a', { gaze: 0.62 })));
  at(pen, { x: 1380, y: 600, scale: 1.02 }, () => drawPerson(pen, BOOKSELLER, pose('b', { gaze: -0.62 })));
  drawTable(pen, 880, { light: '#a9794f', dark: '#6b462d' });
  drawMicrophone(pen, 760, -1);
  drawMicrophone(pen, 1160, 1);
  drawBooks(pen, 960);
  drawCup(pen, 330, '#f4ecdf');
  drawCup(pen, 1600, '#dcebd8');
}

export const TALK = {
  drawRoom,
  shots: {
    both: { blur: 3, draw },
    left: { view: [610, 430, 1.55], blur: 7, draw },
    right: { view: [1310, 430, 1.55], blur: 7, draw },
  },
};
