/**
 * Upright backdrops. A video covers their middle and a title their top, so the subject is at the bottom under a calm
 * sky.
 */
import { at, box, fill, glow, line, oval, shade } from '../../samples/picture/pen.mjs';

/**
 * `make-scenes.mjs` asks for backdrops of exactly this size, and the positions below are pixels
 * within it.
 */
const [WIDTH, HEIGHT] = [1080, 1920];

/**
 * A repeatable source of numbers between 0 and 1, so a backdrop comes out the same each time. The
 * products stay below 2 ** 53 and are therefore exact. The seed must be a whole number and not 0,
 * since 0 would give nothing but zeros.
 */
function randomOf(seed) {
  let state = seed;
  return () => {
    state = (state * 48271) % 2147483647;
    return state / 2147483647;
  };
}

/**
 * Spreads the colours evenly from top to bottom: five of them lie at 0, 0.25, 0.5, 0.75 and 1. It
 * needs at least two, because the step is divided by their count less one.
 */
const downwards = (pen, from, to, colours) =>
  shade(
    pen,
    [0, from, 0, to],
    colours.map((colour, index) => [index / (colours.length - 1), colour]),
  );
/**
 * Paints the whole picture, though the colours reach their end at `to`, where the land takes over.
 */
const sky = (pen, to, colours) => box(pen, 0, 0, WIDTH, HEIGHT, 0, downwards(pen, 0, to, colours));

/**
 * The filter stays set on the pen until it is restored, so everything drawn in between is blurred
 * and nothing after it.
 */
function blurred(pen, pixels, draw) {
  pen.save();
  pen.filter = `blur(${pixels}px)`;
  draw();
  pen.restore();
}

/** Draws land from a hilly outline down to the lower edge. Returns a function for its height at any place. */
function hill(pen, { y, rise = 0, peak = WIDTH / 2, spread = 400, rough = 14, seed, colours }) {
  // A smaller y is higher up, so the bell around `peak` is subtracted. The three waves add at most
  // 1.57 times `rough`. With y 1820, rise 190 and spread 380, the ground is at about 1630 on the
  // peak and at about 1676 when 200 pixels away from it.
  const heightAt = (x) =>
    y -
    rise * Math.exp(-(((x - peak) / spread) ** 2)) +
    rough * (Math.sin(x / 131 + seed) + 0.45 * Math.sin(x / 53 + 3 * seed) + 0.12 * Math.sin(x / 19 + seed));
  // A point every 4 pixels, including both edges of the picture.
  const outline = Array.from({ length: WIDTH / 4 + 1 }, (_, step) => `L${4 * step} ${heightAt(4 * step)}`);
  fill(pen, `M0 ${HEIGHT}${outline.join('')}V${HEIGHT}Z`, downwards(pen, y - rise, y + 300, colours));
  return heightAt;
}

/**
 * `width` is the reach to each side of `x`, so the centres of the puffs span twice as much.
 */
function cloud(pen, { x, y, width, height, colour, blur, seed }) {
  const random = randomOf(seed * 7919);
  let puffs = '';
  for (let puff = 0; puff < 34; puff++) {
    const along = 2 * random() - 1;
    // Puffs are tallest in the middle and shrink to almost nothing at the ends.
    const tall = height * (1.05 - Math.abs(along)) * (0.35 + 0.65 * random());
    const wide = Math.max(tall * 1.25, width / 7);
    // Each puff is an ellipse of two arcs that hangs only 0.3 of its half height below `y`, which
    // gives the cloud a fairly flat base. All puffs form a single path, so a translucent colour
    // doesn't get denser where they overlap.
    puffs += `M${x + along * width - wide} ${y - tall * 0.7}a${wide} ${tall} 0 1 0 ${2 * wide} 0a${wide} ${tall} 0 1 0 ${-2 * wide} 0`;
  }
  blurred(pen, blur, () => fill(pen, puffs, colour));
}

function stars(pen, count, until) {
  const random = randomOf(4242);
  for (let star = 0; star < count; star++) {
    // The fourth power makes most stars small, with a few up to 2.5 pixels.
    const [x, y, size] = [random() * WIDTH, random() * until, 0.7 + 1.8 * random() ** 4];
    // The stars fade towards `until`, where they vanish in the brighter sky. Halfway down they
    // keep 75 % of their strength.
    oval(pen, x, y, size, size, `rgba(255,248,232,${(0.25 + 0.6 * random()) * (1 - (y / until) ** 2)})`);
  }
}

function rays(pen, x, y, colour) {
  const random = randomOf(977);
  const light = pen.createRadialGradient(x, y, 0, x, y, 1300);
  light.addColorStop(0, colour);
  // Keeps `#rrggbb` and makes it fully transparent, so `colour` has to be written with six digits,
  // or eight with alpha. Fading within one colour avoids a dirty edge.
  light.addColorStop(1, `${colour.slice(0, 7)}00`);
  blurred(pen, 14, () => {
    // The angle is in radians from straight up. Steps of 0.2 to 0.34 make 9 to 15 rays.
    for (let turn = -1.5; turn < 1.5; turn += 0.2 + 0.14 * random()) {
      const half = 30 + 70 * random();
      // The rays are 1500 long but their light ends at 1300, so the cut at their tips can't be
      // seen.
      const tip = (side) =>
        `${x + 1500 * Math.sin(turn) + side * half * Math.cos(turn)} ${y - 1500 * Math.cos(turn) + side * half * Math.sin(turn)}`;
      fill(pen, `M${x} ${y}L${tip(-1)}L${tip(1)}Z`, light);
    }
  });
}

/**
 * `heightAt` is the function that `hill` returned, so that the blades follow that hill.
 */
function grass(pen, heightAt, colour, length) {
  const random = randomOf(31337);
  for (let blade = 0; blade < 700; blade++) {
    const [x, tall, lean] = [random() * WIDTH, length * (0.3 + random() ** 2), random() - 0.35];
    // The foot is 4 pixels below the outline, so that no blade seems to float. The lean runs from
    // -0.35 to 0.65, as if a light wind came from the left.
    line(pen, `M${x} ${heightAt(x) + 4}q0 ${-tall / 2} ${(lean * tall) / 2} ${-tall}`, colour, 1.8);
  }
}

/**
 * Draws seven tiers from the top down. Each is a quarter of the height but starts only 2/17 below
 * the one before, so they overlap.
 */
function fir(pen, x, y, tall, colour) {
  for (let tier = 0; tier < 7; tier++) {
    const [top, half] = [y - tall + (tier * tall) / 8.5, (tall * (tier + 1.6)) / 34];
    const low = top + tall / 4;
    fill(
      pen,
      `M${x} ${top}Q${x + half / 3} ${low - tall / 14} ${x + half} ${low}H${x - half}Q${x - half / 3} ${low - tall / 14} ${x} ${top}Z`,
      colour,
    );
  }
  box(pen, x - tall / 50, y - tall / 8, tall / 25, tall / 5, 0, colour);
}

/**
 * The seed comes from `x`, so trees at different places differ. `x` must therefore not be 0.
 */
function tree(pen, x, y, size, [dark, light]) {
  const random = randomOf(x * 104729);
  line(pen, `M${x} ${y + 10}V${y - size}`, '#4c4034', size / 7);
  // The light leaves come second, in a smaller crown shifted to the upper left, so the tree looks
  // lit from there.
  for (const [colour, lift, reach] of [
    [dark, 0, 0.62],
    [light, 0.2, 0.42],
  ]) {
    for (let leaf = 0; leaf < 46; leaf++) {
      // The square root spreads the leaves evenly over the disc. Without it, they would crowd
      // around its centre.
      const [turn, far, radius] = [
        random() * 7,
        size * reach * random() ** 0.5,
        size * (0.1 + 0.13 * random()),
      ];
      oval(
        pen,
        x - size * lift + far * Math.cos(turn),
        y - size * (1.25 + lift) + far * Math.sin(turn),
        radius,
        radius,
        colour,
      );
    }
  }
}

/**
 * `y` is the foot. The upright goes 8 pixels deeper, so that uneven ground leaves no gap beneath
 * it.
 */
const cross = (pen, x, y, tall, colour) => {
  const beam = tall / 13;
  box(pen, x - beam / 2, y - tall, beam, tall + 8, 1, colour);
  box(pen, x - tall * 0.27, y - tall * 0.76, tall * 0.54, beam, 1, colour);
};

/**
 * A pointed arch that stands on `y`. Its sides are straight until 1.7 times `half` below the tip,
 * so `tall` must be larger than that. With half 92 and height 700, they are straight for about 544
 * pixels.
 */
export const arch = (x, y, half, tall) =>
  `M${x - half} ${y}V${y - tall + 1.7 * half}Q${x - half} ${y - tall + half * 0.55} ${x} ${y - tall}Q${x + half} ${y - tall + half * 0.55} ${x + half} ${y - tall + 1.7 * half}V${y}Z`;

/** Draws a church with the foot of its tower at the origin. */
function church(pen, { wall, side, roof, pane, door, isLit }) {
  // Painted from back to front: the nave with its roof, then the gable, then the tower. The walls
  // go 20 units below the origin, to be hidden by ground that is painted later.
  fill(pen, 'M40 20V-130H300V20Z', side);
  fill(pen, 'M30 -122L60 -216H268L318 -122Z', roof);
  fill(pen, 'M-104 20V-130L0 -232L104 -130V20Z', wall);
  line(pen, 'M-116 -120L0 -234L116 -120', roof, 13);
  box(pen, -44, -320, 88, 340, 0, wall);
  box(pen, 32, -320, 12, 340, 0, side);
  box(pen, -51, -232, 102, 7, 2, side);
  fill(pen, 'M-56 -316Q-20 -370 0 -470Q20 -370 56 -316Z', roof);
  cross(pen, 0, -466, 62, isLit ? '#ffe2a6' : roof);
  // Each window is [x, foot, half its width, height].
  for (const [x, y, half, tall] of [
    [0, -246, 15, 54],
    [-74, -38, 12, 62],
    [74, -38, 12, 62],
    [148, -30, 15, 70],
    [204, -30, 15, 70],
    [260, -30, 15, 70],
  ]) {
    // The light comes before the pane, so that it surrounds the window without veiling it.
    if (isLit) glow(pen, x, y - tall / 2, 70, '#ffc46b40');
    fill(pen, arch(x, y, half, tall), pane);
    line(pen, `M${x} ${y}V${y - tall}M${x - half} ${y - tall / 2}H${x + half}`, side, 2.5);
  }
  oval(pen, 0, -166, 22, 22, pane);
  line(pen, 'M-22 -166H22M0 -188V-144M-15 -181L15 -151M15 -181L-15 -151', wall, 2.5);
  fill(pen, arch(0, 8, 27, 108), door);
  line(pen, 'M0 8V-98', side, 2);
}

/**
 * Widens from 52 pixels at the door to 280 at the lower edge, which makes it seem to come closer.
 */
const path = (pen, x, y, colours) =>
  fill(
    pen,
    `M${x - 26} ${y}C${x - 90} ${y + 70} ${x + 90} ${y + 90} ${x - 90} ${HEIGHT}H${x + 190}C${x + 230} ${y + 90} ${x - 10} ${y + 60} ${x + 26} ${y}Z`,
    downwards(pen, y, HEIGHT, colours),
  );

/**
 * The layers go from far to near: sky, stars, rays, clouds, sun, two distant hills and the dark
 * hill in front.
 */
function crossHill(pen) {
  sky(pen, 1700, ['#141a3c', '#2a2a5c', '#5a3a6e', '#b85a62', '#fbb061']);
  stars(pen, 140, 800);
  rays(pen, 560, 1600, '#ffd9a03c');
  glow(pen, 560, 1580, 620, '#ffd58acc');
  for (const [x, y, width, colour] of [
    [150, 1240, 300, '#f09a7a70'],
    [930, 1120, 280, '#d9827a60'],
    [900, 1420, 240, '#ffc08c90'],
    [260, 880, 330, '#9a5c8448'],
  ]) {
    cloud(pen, { x, y, width, height: 26, colour, blur: 9, seed: x });
  }
  blurred(pen, 5, () => oval(pen, 560, 1590, 120, 120, '#fff0c4'));
  hill(pen, { y: 1680, rise: 110, peak: 60, spread: 260, seed: 1, colours: ['#9a5468', '#c47462'] });
  hill(pen, { y: 1720, rise: 120, peak: 1020, spread: 240, seed: 4, colours: ['#6c3c5a', '#8c4c54'] });
  // The outline is kept, because the crosses and the grass have to stand on this hill.
  const top = hill(pen, {
    y: 1820,
    rise: 190,
    spread: 380,
    rough: 5,
    seed: 2,
    colours: ['#2a1a32', '#120e1e'],
  });
  for (const [x, tall] of [
    [540, 330],
    [340, 150],
    [740, 150],
  ])
    cross(pen, x, top(x), tall, '#27182f');
  // Comes after the crosses, so that blades cover their feet.
  grass(pen, top, '#24162d', 18);
}

function dawnChapel(pen) {
  box(
    pen,
    0,
    0,
    WIDTH,
    HEIGHT,
    0,
    downwards(pen, 0, HEIGHT, ['#181720', '#2c2733', '#4d3c3c', '#57402f', '#1c130f']),
  );
  // Each rib is wider and taller than the last, like a vault that comes towards the viewer. The
  // outermost is wider than the picture. A blurred dark line under each gives it depth.
  for (let rib = 0; rib < 4; rib++) {
    const outline = arch(540, 1660, 300 + rib * 105, 1130 + rib * 170);
    blurred(pen, 16, () => line(pen, outline, '#0c0a1070', 52));
    line(pen, outline, downwards(pen, 100, 1600, ['#2a273340', '#a5826078']), 20);
  }
  glow(pen, 540, 1220, 640, '#ffcf8f66');
  const random = randomOf(5150);
  for (const [x, half, tall] of [
    [540, 92, 700],
    [356, 56, 520],
    [724, 56, 520],
  ]) {
    const outline = arch(x, 1480, half, tall);
    fill(pen, outline, downwards(pen, 780, 1480, ['#7f9cd0', '#e6c4c0', '#ffdca0', '#fff3d0']));
    // The panes reach beyond the window, so they are clipped to its outline. The clip has to end
    // before the frame is drawn, or the outer half of that line would be lost.
    pen.save();
    pen.clip(new Path2D(outline));
    for (let row = 0; row < 22; row++) {
      for (let column = -3; column < 4; column++) {
        // Diamonds of 46 by 72 pixels. Odd rows move by half a diamond and rows are half a diamond
        // apart, so they interlock without gaps.
        const pane = `M${x + (column + (row % 2) / 2) * 46} ${740 + row * 36}l23 36l-23 36l-23 -36Z`;
        fill(pen, pane, ['#ffffff30', '#f0a05030', '#6f9ad028', '#ffffff00'][Math.floor(random() * 4)]);
        line(pen, pane, '#4a363066', 1.6);
      }
    }
    pen.restore();
    line(pen, outline, '#33262a', 13);
  }
  box(pen, 0, 1650, WIDTH, 270, 0, downwards(pen, 1650, HEIGHT, ['#4d3524', '#1c130f']));
  blurred(pen, 26, () =>
    fill(pen, 'M430 1660H650L780 1920H300Z', downwards(pen, 1650, HEIGHT, ['#ffd69a90', '#ffd69a18'])),
  );
  box(pen, 390, 1566, 300, 90, 2, '#33211a');
  box(pen, 370, 1550, 340, 20, 4, '#e6d2b0');
  box(pen, 506, 1568, 68, 66, 0, '#c9b28c');
  cross(pen, 540, 1544, 250, '#33211a');
  for (const x of [420, 660]) {
    box(pen, x - 6, 1502, 12, 48, 2, '#fbeed2');
    glow(pen, x, 1488, 46, '#ffe0a0c0');
    oval(pen, x, 1490, 4.5, 10, '#fff8e0');
  }
  // The pews go from the rear to the front, and each row covers the lower part of the one before.
  // The rows start at 1640, 1697, 1772 and 1865, and the aisle widens with them, which gives the
  // perspective.
  for (let row = 0; row < 4; row++) {
    const [y, gap] = [1640 + row * 48 + row * row * 9, 170 + row * 44];
    for (const x of [-30, 540 + gap]) {
      box(pen, x, y, 570 - gap, 200, 14, downwards(pen, y, y + 80, ['#3a2418', '#140d0a']));
      line(pen, `M${x + 10} ${y + 2}h${550 - gap}`, `rgba(235,180,115,${0.6 - row * 0.11})`, 3);
    }
  }
}

function nightChurch(pen) {
  sky(pen, 1700, ['#060a1e', '#0b1535', '#14285a', '#35548a']);
  cloud(pen, { x: 700, y: 820, width: 480, height: 150, colour: '#6f84d01c', blur: 70, seed: 3 });
  stars(pen, 620, 1600);
  glow(pen, 900, 170, 220, '#cfdcff30');
  fill(pen, 'M905 122A50 50 0 1 0 947 190A44 44 0 0 1 905 122Z', '#fbf3d8');
  hill(pen, { y: 1620, rise: 130, peak: 900, seed: 5, rough: 22, colours: ['#1d3262', '#243e6e'] });
  // The firs share the upper colour of this hill, so together they read as the edge of a wood.
  const wood = hill(pen, { y: 1700, seed: 2, colours: ['#122148', '#0e1a38'] });
  const random = randomOf(8080);
  for (let x = 0; x < WIDTH; x += 26) fir(pen, x, wood(x) + 12, 60 + 70 * random(), '#122148');
  glow(pen, 500, 1680, 380, '#ffbe6a30');
  // Drawn before the ground. The walls end at about 1768 and the ground there begins at about
  // 1754, so it hides their lower edge.
  at(pen, { x: 450, y: 1750, scale: 0.9 }, () =>
    church(pen, {
      wall: '#46527e',
      side: '#2b3660',
      roof: '#111935',
      pane: '#ffd488',
      door: '#ffbf66',
      isLit: true,
    }),
  );
  const ground = hill(pen, {
    y: 1790,
    rise: 36,
    peak: 480,
    rough: 2,
    seed: 1,
    colours: ['#131e3e', '#060a18'],
  });
  // Starts where the ground meets the church, below the door.
  blurred(pen, 4, () => path(pen, 450, ground(450), ['#ffc678a0', '#ffc67808']));
  for (const [x, tall] of [
    [70, 400],
    [190, 270],
    [880, 280],
    [1010, 430],
  ])
    fir(pen, x, ground(x) + 30, tall, '#080e22');
}

function skyChurch(pen) {
  sky(pen, 1700, ['#1f5cae', '#3579c6', '#62a3df', '#c4e4f6']);
  glow(pen, 60, 1000, 760, '#fff6d848');
  for (const [x, y, width, height] of [
    [900, 1400, 290, 150],
    [120, 1520, 260, 110],
    [180, 940, 190, 50],
    [940, 700, 170, 40],
  ]) {
    // The tall clouds are nearly solid, and the flat ones let the sky through.
    const alpha = height > 100 ? 'f0' : '70';
    // Both calls have the same seed and therefore the same puffs. The bluish copy lies lower and
    // stays visible as the shaded underside of the white one.
    cloud(pen, { x, y: y + 14, width, height, colour: `#c6dcf2${alpha}`, blur: 9, seed: x });
    cloud(pen, { x: x - 10, y: y - 12, width, height, colour: `#ffffff${alpha}`, blur: 6, seed: x });
  }
  hill(pen, { y: 1650, rise: 90, peak: 950, seed: 3, colours: ['#86b2c4', '#a9cfc0'] });
  hill(pen, { y: 1710, rise: 70, peak: 120, seed: 6, colours: ['#6fa981', '#84b874'] });
  for (const [x, size] of [
    [250, 96],
    [130, 66],
    [860, 104],
    [980, 70],
  ])
    tree(pen, x, 1770, size, ['#356b47', '#5a9654']);
  at(pen, { x: 470, y: 1746, scale: 0.9 }, () =>
    church(pen, { wall: '#fffaf0', side: '#d8dce4', roof: '#b5523e', pane: '#4c76a8', door: '#8a5636' }),
  );
  // Painted after the church, so that it covers the foot of its walls.
  const meadow = hill(pen, {
    y: 1790,
    rise: 42,
    peak: 520,
    rough: 2,
    seed: 1,
    colours: ['#78ad52', '#24552f'],
  });
  path(pen, 470, meadow(470), ['#eadcb6', '#b9a478']);
  const random = randomOf(6006);
  for (let flower = 0; flower < 240; flower++) {
    // `near` sets both the place and the size, so flowers grow towards the lower edge.
    const [x, near] = [random() * WIDTH, random()];
    // Leaves out the strip where the path runs, so fewer than 240 flowers may appear.
    if (x < 370 || x > 680)
      oval(pen, x, 1800 + near * 120, 1.5 + 3 * near, 1.2 + 2.4 * near, flower % 3 ? '#fffdf0' : '#ffd75e');
  }
}

/**
 * The keys are the ids that `make-scenes.mjs` draws and the names of its files.
 * `bench-sermon-intake.mjs` reads the picture of `cross-hill` by its name.
 */
export const BACKDROPS = {
  'cross-hill': crossHill,
  'dawn-chapel': dawnChapel,
  'night-church': nightChurch,
  'sky-church': skyChurch,
};
