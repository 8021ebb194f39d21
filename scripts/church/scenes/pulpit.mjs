/** A preacher behind a wooden pulpit, before a blue wall. */
import { TEACHER } from '../../samples/picture/looks.mjs';
import { at, box, fill, glow, line, oval, shade } from '../../samples/picture/pen.mjs';
import { drawPerson } from '../../samples/picture/person.mjs';
import { drawPlant } from '../../samples/picture/room.mjs';
import { arch } from './backdrops.mjs';

/**
 * The spread must stay first, so that the hair and clothes given here replace those of TEACHER.
 */
const PREACHER = {
  ...TEACHER,
  hairLight: '#6d6a70',
  hairDark: '#38353c',
  top: { kind: 'collar', light: '#3c4050', base: '#292c39', dark: '#191b25' },
};

/**
 * The gradient runs sideways from `from` to `to`, and is lightest at 40% of the way: for 640 to
 * 1280 at x 896. Pass the edges of the piece to be filled.
 */
const wood = (pen, from, to) =>
  shade(
    pen,
    [from, 0, to, 0],
    [
      [0, '#7a4a28'],
      [0.4, '#a96f3e'],
      [1, '#69401f'],
    ],
  );

/**
 * Walls and floor reach 20 beyond the 1920 by 1080 picture, so that the blur set by `drawSermon`
 * doesn't fade its borders.
 */
function drawChancel(pen) {
  box(
    pen,
    -20,
    -20,
    1960,
    1120,
    0,
    shade(
      pen,
      [0, 0, 0, 1080],
      [
        [0, '#27508f'],
        [1, '#142b58'],
      ],
    ),
  );
  fill(pen, arch(960, 1100, 400, 1160), '#5b8fd638');
  line(pen, arch(960, 1100, 400, 1160), '#9cc0f040', 12);
  glow(pen, 960, 380, 620, '#8fbaf566');
  for (const x of [280, 1640]) {
    glow(pen, x, 420, 330, '#bcd8ff40');
    fill(
      pen,
      arch(x, 700, 92, 560),
      shade(
        pen,
        [0, 140, 0, 700],
        [
          [0, '#8db8ee'],
          [1, '#f6e3b4'],
        ],
      ),
    );
    // One path holds the frame, the upright bar and two crossbars; 140 is the arch's top, 700 less
    // 560, and 92 half its width.
    line(pen, `${arch(x, 700, 92, 560)}M${x} 140V700M${x - 92} 340h184M${x - 92} 520h184`, '#1b3566', 11);
  }
  box(pen, -20, 860, 1960, 240, 0, '#3d2a20');
  box(pen, -20, 850, 1960, 18, 0, '#6b4629');
  for (const x of [440, 1480]) drawPlant(pen, x, 960, '#4f8f66', '#ece3d0');
}

/**
 * Works from back to front: the body with its cross, the open book, the ledge just below it, and
 * the microphone on its bent stem.
 */
function drawPulpit(pen) {
  fill(pen, 'M640 850H1280L1240 1080H680Z', wood(pen, 640, 1280));
  box(pen, 640, 850, 640, 18, 0, '#00000038');
  line(pen, 'M730 1090L716 898H1204L1190 1090', '#5b361b', 5);
  box(pen, 949, 918, 22, 140, 3, '#ecc570');
  box(pen, 912, 950, 96, 22, 3, '#ecc570');
  fill(pen, 'M800 804L812 778Q890 760 960 784Q1030 760 1108 778L1120 804Z', '#f6eedc');
  line(pen, 'M796 804H1124', '#571a26', 9);
  box(pen, 600, 806, 720, 46, 8, wood(pen, 600, 1320));
  line(pen, 'M720 806C720 700 760 650 830 610', '#15171b', 8);
  at(pen, { x: 842, y: 603, turn: -0.5 }, () => oval(pen, 0, 0, 26, 14, '#15171b'));
}

/**
 * The pose depends on `time` alone, without state between calls, so frames can be drawn in any
 * order.
 */
export function drawSermon(pen, time) {
  // The filter stays on the pen until it is reset, and would otherwise blur the preacher and the
  // pulpit too.
  pen.filter = 'blur(4px)';
  drawChancel(pen);
  pen.filter = 'none';
  // The mouth opens between 0.10 and 0.62, so it never quite shuts. The sines have different
  // speeds, which keeps the movements from repeating together.
  const pose = {
    mouth: { open: 0.36 + 0.26 * Math.sin(time * 13), wide: 0.3 },
    brows: 0.3,
    tilt: 0.02 * Math.sin(time * 1.4),
    nod: Math.sin(time * 4),
    breath: Math.sin(time * 1.7),
    hands: [{ side: 1, lift: 1, x: 30, y: 14 * Math.sin(time * 3) - 50 }],
  };
  // The tie shares the person's origin and scale, and follows `drawPerson` to lie over the shirt.
  at(pen, { x: 960, y: 560, scale: 0.88 }, () => {
    drawPerson(pen, PREACHER, pose);
    fill(pen, 'M-15 20H15L9 48L24 118L0 160L-24 118L-9 48Z', '#8f2f3c');
  });
  // Comes last, since the pulpit must cover the preacher's lower body.
  drawPulpit(pen);
}
