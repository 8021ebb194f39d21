/** Built-in church emblems. They are round, as a film shows a mark, and drawn from -256 to 256. */
import { at, box, fill, line, oval, shade } from '../../samples/picture/pen.mjs';
import { arch } from './backdrops.mjs';

/**
 * The LEAF outline grows from its base at the origin up to y -72, so moving and turning the pen
 * places a leaf by its base.
 */
const [CREAM, GOLD] = ['#fbf3df', '#ecc570'];
const LEAF = 'M0 0C-24 -18 -22 -50 0 -72C22 -50 24 -18 0 0Z';

/**
 * `y` is the top edge and `tall` the full height; the other measures follow from `tall`. At 320
 * the beam is about 49 thick, and the arms span 218 and start 74 below the top.
 */
function latinCross(pen, y, tall, colour) {
  const beam = tall / 6.5;
  box(pen, -beam / 2, y, beam, tall, beam / 7, colour);
  box(pen, -tall * 0.34, y + tall * 0.23, tall * 0.68, beam, beam / 7, colour);
}

function cross(pen) {
  for (let ray = 0; ray < 24; ray++) {
    // Rays stand 15 degrees apart. Every sixth is left out, since the beams of the cross point up,
    // down and sideways there, which leaves 20. Odd rays are 36 long, even ones 56.
    if (ray % 6)
      at(pen, { y: -52, turn: (ray * Math.PI) / 12 }, () =>
        line(pen, `M0 -72V${ray % 2 ? -108 : -128}`, GOLD, 7),
      );
  }
  // Drawn after the rays, because it covers the inner ends of those next to its arms.
  latinCross(pen, -152, 320, CREAM);
}

function bible(pen) {
  latinCross(pen, -176, 124, GOLD);
  fill(pen, 'M-164 -2H164V122Q70 104 22 136H-22Q-70 104 -164 122Z', GOLD);
  for (const side of [-1, 1]) {
    // Multiplying each x by `side` mirrors the page. Both stop 5 short of the middle, so the gold
    // cover shows between them as the spine.
    fill(
      pen,
      `M${side * 5} -6Q${side * 60} -50 ${side * 146} -28V100Q${side * 60} 80 ${side * 5} 120Z`,
      CREAM,
    );
    for (const y of [14, 42, 70])
      line(pen, `M${side * 32} ${y}Q${side * 70} ${y - 22} ${side * 120} ${y - 12}`, '#c9a98a', 7);
  }
}

function dove(pen) {
  // The far wing comes first, so that the body hides its lower end.
  fill(pen, 'M40 -20C0 -70 10 -130 44 -172C60 -130 80 -80 70 -20Z', '#cfe0ea');
  fill(
    pen,
    'M150 -38L122 -24C118 60 50 104 -40 92L-112 150C-140 128 -164 92 -172 58L-66 42C-120 10 -150 -40 -150 -128C-80 -104 -10 -90 40 -24C50 -72 106 -80 124 -48Z',
    CREAM,
  );
  line(pen, 'M-112 -62Q-70 -22 -16 -10M-92 -16Q-58 14 -10 22', '#c2d3dd', 7);
  oval(pen, 97, -42, 6, 6, '#24506e');
  line(pen, 'M142 -34Q166 10 150 66', GOLD, 6);
  for (const [x, y, turn] of [
    [156, 6, 2.1],
    [157, 28, -2.3],
    [152, 56, 3.3],
  ])
    at(pen, { x, y, turn, scale: 0.55 }, () => fill(pen, LEAF, GOLD));
}

function fish(pen) {
  // One stroke runs from the lower tail tip over the back to the nose and returns below; its ends
  // cross to form the tail.
  line(pen, 'M150 42C60 -110 -70 -130 -160 -22C-70 86 60 66 150 -86', CREAM, 24);
  // From -44 to 44 the cross is centred on the origin, so it turns about its middle and its top
  // points to the nose.
  at(pen, { x: -36, y: -22, turn: -Math.PI / 2 }, () => latinCross(pen, -44, 88, GOLD));
  line(pen, 'M-120 118q30 -28 60 0t60 0t60 0t60 0M-60 160q30 -28 60 0t60 0', GOLD, 11);
}

function lamp(pen) {
  fill(
    pen,
    'M6 -176C10 -110 84 -84 78 -18C74 24 40 44 0 44C-44 44 -78 18 -78 -26C-78 -56 -60 -76 -46 -94C-42 -76 -36 -68 -28 -62C-36 -110 -22 -146 6 -176Z',
    GOLD,
  );
  fill(pen, 'M0 -56C34 -22 46 30 0 32C-46 30 -32 -20 0 -56Z', CREAM);
  fill(pen, 'M-144 60H144C126 112 76 134 28 138L56 172H-56L-28 138C-76 134 -126 112 -144 60Z', CREAM);
}

function wheat(pen) {
  // The ears fan out from one point at y 120, where the band drawn last ties them. The upright ear
  // follows the leaning ones to lie on top.
  for (const [turn, scale, colour] of [
    [-0.5, 0.84, GOLD],
    [0.5, 0.84, GOLD],
    [0, 1, CREAM],
  ]) {
    at(pen, { y: 120, turn, scale }, () => {
      line(pen, 'M0 62V-240', colour, 9);
      at(pen, { y: -244, scale: 0.78 }, () => fill(pen, LEAF, colour));
      for (let row = 0; row < 4; row++) {
        for (const side of [-1, 1])
          at(pen, { x: side * 3, y: -104 - row * 39, turn: side * 0.68, scale: 0.72 }, () =>
            fill(pen, LEAF, colour),
          );
      }
    });
  }
  box(pen, -24, 110, 48, 18, 8, CREAM);
}

function chapel(pen) {
  latinCross(pen, -192, 76, GOLD);
  fill(pen, 'M-118 140V44L-48 -6V-56L0 -108L48 -56V-6L118 44V140Z', CREAM);
  line(pen, 'M-140 44L-62 -12M140 44L62 -12M-62 -56L0 -122L62 -56M-126 146H126', GOLD, 13);
  // The arguments of `arch` are the middle, the bottom, half the width and the height: the door is
  // 58 wide and reaches from y 139 up to 39.
  for (const outline of [arch(0, 139, 29, 100), arch(-76, 110, 13, 50), arch(76, 110, 13, 50)])
    fill(pen, outline, '#4a3574');
  oval(pen, 0, -24, 19, 19, '#4a3574');
}

/**
 * Returns a painter for a 512 by 512 picture, with the origin moved to its centre for `draw`. It
 * takes no time, so emblems stand still.
 */
const emblem = (light, dark, draw) => (pen) =>
  at(pen, { x: 256, y: 256 }, () => {
    oval(
      pen,
      0,
      0,
      255,
      255,
      shade(
        pen,
        [-140, -220, 140, 220],
        [
          [0, light],
          [1, dark],
        ],
      ),
    );
    // The ring needs two half arcs, since an arc that ends where it starts draws nothing.
    line(pen, 'M-230 0a230 230 0 1 0 460 0a230 230 0 1 0 -460 0', GOLD, 6);
    draw(pen);
  });

/**
 * The keys are the ids that `drawPicture` looks up. A key also used in BACKDROPS would hide that
 * backdrop, since the marks are spread after it.
 */
export const MARKS = {
  cross: emblem('#31508f', '#182a55', cross),
  bible: emblem('#93343e', '#571a26', bible),
  dove: emblem('#4a93bd', '#24587f', dove),
  fish: emblem('#1f8583', '#0e4b53', fish),
  lamp: emblem('#c25a2c', '#81301a', lamp),
  wheat: emblem('#4d7d43', '#244a2c', wheat),
  chapel: emblem('#6a4ea0', '#3a2862', chapel),
};
