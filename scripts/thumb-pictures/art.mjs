// The pictures of the thumbnail themes. A scene fits any shape: its subject is low and to one side, and the sky stays
// free for text. A symbol has no background, so that it can be placed anywhere on the theme's colour.
import * as pen from './pen.mjs';
import { PLANTS } from './plants.mjs';
import { candle, THINGS } from './things.mjs';

const { around, at, blurred, box, disc, down, faint, flame, glow, icon, leaf, line, mirrored, oval } = pen;
const { path, ring, seededRandom, shadowed, slant, times } = pen;

const GOLD = slant('#fbe9a6', '#d9a83c');
const sticker = (id, x, y, scale, angle = 0) => at(x, y, scale, angle, (PLANTS[id] ?? THINGS[id])[1]);
const cross = (x, y, scale, fill) =>
  at(x, y, scale, 0, box(-9, -220, 18, 240, fill), box(-62, -170, 124, 17, fill));
const star = (x, y, scale) =>
  at(
    ...[x, y, scale, 0],
    around(4, () => path('M0 -64L9 0H-9Z', '#ffe9a8'), 45),
    around(4, (index) => path(`M0 ${index === 2 ? -190 : -120}L13 0H-13Z`, '#fffbe8')),
  );
const fir = (x, y, scale, fill) =>
  at(
    x,
    y,
    scale,
    0,
    times(6, (tier) =>
      path(`M0 ${tier * 30 - 220}l${22 + tier * 11} 68q${-22 - tier * 11} -12 ${-44 - tier * 22} 0Z`, fill),
    ),
  );
const chapel = (x, y, scale, fill) =>
  at(
    ...[x, y, scale, 0],
    path('M-50 40V-200L0 -330L50 -200V-130H190L240 -70H224V40Z', fill),
    cross(0, -326, 0.26, fill),
    glow(110, -30, 150, '#ffb45e'),
    ...[-13, 78, 124, 170].map((left) => path(`M${left} -10v-36a13 13 0 0 1 26 0v36Z`, '#ffe2a0')),
    disc(0, -160, 17, '#ffe2a0'),
  );
const bible = mirrored(
  path('M0 -96L236 -110V138L0 150Z', '#6b2a20'),
  path('M0 -100Q100 -150 220 -118V120Q100 96 0 138Z', pen.across('#cdbb94', '#fffaf0', '#f7edd6')),
  times(7, (row) => line(`M28 ${row * 28 - 78}q80 -32 166 -14`, '#9c8a6488', 5)),
);

/** Returns the functions that draw the elements of a scene of this size. Heights are shares of the picture. */
function scenery(width, height, seed) {
  const random = seededRandom(seed);
  const scatter = (count, from, to, draw) =>
    times(count, () => draw(random() * width, (from + random() * (to - from)) * height, random()));
  return {
    scatter,
    sky: (...colours) => box(0, 0, width, height, down(...colours)),
    stars: (count, to) =>
      scatter(count, 0, to, (x, y, size) => faint(0.25 + size / 2, disc(x, y, 0.8 + size ** 3 * 2, '#fff'))),
    motes: (count, from, colour, radius) =>
      blurred(
        radius / 12,
        scatter(count, from, 1, (x, y, size) =>
          faint(0.08 + size / 5, disc(x, y, radius * (1.2 - size), colour)),
        ),
      ),
    clouds: (from, to, colour) =>
      blurred(
        16,
        scatter(16, from, to, (x, y, size) =>
          faint(0.35, oval(x, y, 140 + 240 * size, 10 + 20 * size, colour)),
        ),
      ),
    rays: (x, y, colour) =>
      blurred(
        10,
        at(
          x,
          y,
          1,
          0,
          around(22, () =>
            faint(
              0.05 + random() / 9,
              path(`M0 0L${-40 - random() * 70} -1100H60Z`, down(`${colour}00`, colour)),
            ),
          ),
        ),
      ),
    /** Draws a line of hills. `rough` goes from 0 (rolling) to 1 (rocky). */
    ridge(level, rise, rough, ...colours) {
      const waves = [1, 2.1, 4.3, 9.1, 19, 41].map((pace, index) => [
        pace / 260,
        random() * 7,
        (0.22 + rough / 4) ** index,
      ]);
      const top = (x) =>
        level * height +
        rise * waves.reduce((sum, [pace, phase, size]) => sum + size * Math.sin(x * pace + phase), 0);
      return path(
        `M0 ${height}${times(width / 6 + 1, (step) => `L${step * 6} ${top(step * 6)}`)}V${height}Z`,
        down(...colours),
      );
    },
    mound: (x, y, ...colours) =>
      path(
        `M${x - 1100} ${height + 60}C${x - 400} ${y + 200} ${x - 330} ${y} ${x} ${y}S${x + 400} ${y + 200} ${x + 1100} ${height + 60}Z`,
        down(...colours),
      ),
    water: (level, x, light, ...colours) =>
      box(0, level * height, width, height * (1 - level), down(...colours)) +
      scatter(260, level + 0.004, 1, (anywhere, y, size) => {
        const spread = 0.07 + (y / height - level) * 0.9;
        return faint(
          0.15 + size / 2,
          oval(x + (anywhere - width / 2) * spread * size, y, 14 + 150 * spread * size, 1.8, light),
        );
      }),
  };
}

/**
 * Each scene is [focus, function]. `focus` is the horizontal position of the subject in the wide picture. The function
 * gets the elements, that position in pixels, the height, and `low`, which converts a height so that the distance to
 * the lower edge is the same as in the wide picture.
 */
const SCENES = {
  'center-title': [
    0.5,
    (s, x, h, low) => [
      s.sky('#0c1c3a', '#1d3f6e', '#5b86ad', '#f0d2a8'),
      s.stars(110, 0.45),
      glow(x, low(0.86) * h, 760, '#ffe2b0'),
      s.clouds(low(0.62), low(0.8), '#ffe9d0'),
      s.ridge(low(0.82), 44, 1, '#6f8fb3', '#b8c3cf'),
      s.ridge(low(0.88), 36, 1, '#3c5c86', '#7891b0'),
      s.ridge(low(0.95), 30, 0.8, '#14284a', '#1b3358'),
    ],
  ],
  'preacher-left': [
    0.22,
    (s, x, h, low) => {
      const pane = path('M-170 330V-120Q-170 -290 0 -390Q170 -290 170 -120V330Z', '#0a1226');
      const glass = ['#2f6fb8', '#f2c14e', '#4aa3c7', '#c9524a', '#3f8fd0', '#f7e3a1', '#2a559c'];
      const tiles = times(150, (index) =>
        at(
          (index % 10) * 60 - 270 + (Math.floor(index / 10) % 2) * 30,
          Math.floor(index / 10) * 52 - 390,
          1,
          0,
          path('M0 -31L27 -16V16L0 31L-27 16V-16Z', glass[(index * index + (index >> 2)) % 7]),
        ),
      );
      return [
        s.sky('#0a1226', '#16264a', '#0c152c'),
        glow(x, low(0.5) * h, 820, '#3f6fc0'),
        at(
          x,
          low(0.52) * h,
          1,
          0,
          at(0, -2, 1.09, 0, pane),
          pen.within(pane, tiles, glow(0, -90, 300, '#fff6d8')),
          cross(0, 230, 2.1, '#0a1226'),
          blurred(26, path('M-170 -100L170 -200L900 620H60Z', down('#ffe9b833', '#ffe9b800'))),
        ),
        s.motes(50, 0.2, '#cfe0ff', 9),
      ];
    },
  ],
  'preacher-right': [
    0.78,
    (s, x, h, low) => [
      s.sky('#0d3330', '#1d5a4c', '#6da57e', '#f1e6ae'),
      glow(x, low(0.7) * h, 700, '#fff2b8'),
      s.rays(x, low(0.7) * h, '#fff6cf'),
      s.ridge(low(0.74), 30, 0.6, '#6fa383', '#a9c79a'),
      s.ridge(low(0.82), 34, 0, '#4c8c58', '#2f6b45'),
      s.mound(x, low(0.8) * h, '#5f9f4c', '#1d4a2e'),
      ...[
        [-150, 0.83, 0.24],
        [40, 0.79, 0.2],
        [170, 0.87, 0.28],
      ].map(([off, level, scale]) =>
        at(x + off, low(level) * h, scale, 0, icon('sheep', down('#fffdf2', '#d9dcc0'))),
      ),
      s.ridge(low(0.97), 18, 0, '#173f2a', '#0f2c1e'),
    ],
  ],
  'verse-band': [
    0.68,
    (s, x, h) => [
      s.sky('#33427a', '#e58f7c', '#ffd9a0', '#ffd9a0'),
      glow(x, 0.4 * h, 620, '#fff0c4'),
      disc(x, 0.39 * h, 62, '#fffbe8'),
      s.clouds(0.08, 0.34, '#ffd2bd'),
      s.ridge(0.44, 26, 1, '#8a6a94', '#c08a94'),
      s.ridge(0.475, 12, 0.8, '#54477a', '#54477a'),
      s.water(0.49, x, '#fff0c4', '#e0a08c', '#5a5288', '#1e2450'),
      at(
        x - 300,
        0.55 * h,
        1,
        0,
        path('M-96 -8H100Q70 26 40 26H-60Z', '#231f42'),
        path('M0 -190Q70 -90 84 -18H0ZM-8 -160L-76 -18H-8Z', '#3a3160'),
      ),
    ],
  ],
  'series-badge': [
    0.8,
    (s, x, h, low) => [
      s.sky('#06222e', '#0c4152', '#2b8791', '#9fd6c6'),
      s.stars(140, 0.55),
      s.clouds(low(0.6), low(0.8), '#c9f0e2'),
      s.water(low(0.82), x - 260, '#d6fff0', '#2b7f8a', '#06222e'),
      s.mound(x + 60, low(0.8) * h, '#0a2c38', '#04161e'),
      at(
        x,
        low(0.81) * h,
        1,
        0,
        blurred(12, mirrored(path('M0 -362L620 -450V-290Z', pen.across('#fff3c488', '#fff3c400')))),
        path('M-56 20L-34 -330H34L56 20Z', pen.across('#f1f5f2', '#8aa5aa')),
        path('M-49 -90H49L45 -150H-45ZM-41 -210H41L38 -270H-38Z', '#c9524a'),
        box(-26, -390, 52, 56, '#fff3c4'),
        box(-48, -338, 96, 13, '#0a2c38'),
        path('M-40 -388L0 -428L40 -388Z', '#0a2c38'),
        glow(0, -362, 170, '#fff3c4'),
      ),
    ],
  ],
  'dawn-prayer': [
    0.76,
    (s, x, h, low) => [
      s.sky('#10143a', '#2a2c66', '#7a5a94', '#f7b48c'),
      s.stars(170, 0.5),
      glow(x, low(0.86) * h, 720, '#ffc79a'),
      s.clouds(low(0.58), low(0.78), '#f7c0b4'),
      s.ridge(low(0.82), 30, 0.9, '#6a5590', '#a87c9c'),
      s.ridge(low(0.9), 24, 0.5, '#3a3268', '#4f3f78'),
      s.mound(x + 60, low(0.83) * h, '#171638', '#0d0d26'),
      fir(x - 170, low(0.88) * h, 0.8, '#171638'),
      fir(x + 300, low(0.88) * h, 1, '#171638'),
      chapel(x - 40, low(0.83) * h, 1, '#171638'),
    ],
  ],
  advent: [
    0.77,
    (s, x, h, low) => [
      s.sky('#170c2e', '#2e1852', '#3f1f5c'),
      glow(x, low(0.6) * h, 760, '#b8683c'),
      s.motes(46, low(0.35), '#ffcf8a', 46),
      ...[
        [-210, 270],
        [70, 390],
        [-70, 330],
        [210, 230],
      ].map(([off, tall], index) =>
        at(
          x + off,
          low(0.93) * h,
          0.95,
          0,
          glow(0, -tall - 60, 190, '#ffcf7a'),
          candle(
            tall,
            ...(index === 3 ? ['#b85c84', '#f7b8d0', '#8f3f66'] : ['#4f2a8a', '#a883e0', '#3a1d6b']),
          ),
        ),
      ),
      times(90, (index) =>
        leaf(
          x - 330 + index * 7.4,
          low(0.95) * h + ((index * 29) % 40),
          96,
          17,
          ((index * 67) % 200) - 100,
          down('#4c8a52', '#12351f'),
        ),
      ),
      times(12, (index) =>
        disc(x - 300 + index * 55, low(0.93) * h + ((index * 31) % 50), 11, pen.ball('#ff7a6a', '#9c1420')),
      ),
    ],
  ],
  christmas: [
    0.78,
    (s, x, h, low) => [
      s.sky('#06122e', '#0f2a5c', '#2c5a9c', '#7fa8d6'),
      s.stars(220, 0.7),
      glow(x, low(0.42) * h, 420, '#ffe9a8'),
      star(x, low(0.42) * h, 0.8),
      s.ridge(low(0.82), 26, 0.5, '#4f79b3', '#86a9d6'),
      s.scatter(26, low(0.87), low(0.89), (left, y, size) => fir(left, y, 0.3 + size / 4, '#27508a')),
      s.mound(x, low(0.85) * h, '#e3eefc', '#86a9d6'),
      chapel(x - 50, low(0.85) * h, 0.62, '#16294f'),
      fir(x + 230, low(0.91) * h, 1.25, '#12384a'),
      fir(x - 220, low(0.92) * h, 0.95, '#12384a'),
      s.ridge(low(0.96), 14, 0, '#f2f7ff', '#b5cbe8'),
      s.motes(120, 0, '#ffffff', 8),
    ],
  ],
  'new-year': [
    0.5,
    (s, x, h, low) => [
      s.sky('#1b2a5c', '#54407f', '#d9686a', '#ffc46b', '#ffc46b'),
      s.rays(x, low(0.85) * h, '#ffe2a0'),
      glow(x, low(0.85) * h, 640, '#ffe2a0'),
      disc(x, low(0.85) * h, 84, down('#fffbe8', '#ffd27a')),
      s.clouds(low(0.62), low(0.8), '#ffd9b0'),
      s.water(low(0.85), x, '#fff0c4', '#d9795f', '#2a2a5c'),
      times(5, (index) =>
        at(
          x + 300 + index * 44,
          low(0.74) * h - ((index * 37) % 70),
          0.8,
          -8,
          mirrored(line('M0 0Q10 -14 24 -8', '#3a2450', 3.5)),
        ),
      ),
    ],
  ],
  lent: [
    0.78,
    (s, x, h, low) => [
      s.sky('#15121f', '#2e2540', '#64486b', '#c9917c'),
      glow(x, low(0.66) * h, 640, '#f0c09a'),
      s.rays(x, low(0.62) * h, '#f7d9b8'),
      s.clouds(0.05, low(0.6), '#1c1728'),
      s.ridge(low(0.86), 30, 1, '#4a3855', '#6b4c60'),
      s.mound(x, low(0.79) * h, '#17121f', '#0b0910'),
      cross(x, low(0.79) * h, 1.6, '#17121f'),
      cross(x - 190, low(0.82) * h, 0.95, '#17121f'),
      cross(x + 190, low(0.82) * h, 0.95, '#17121f'),
    ],
  ],
  easter: [
    0.78,
    (s, x, h, low) => [
      s.sky('#bfe3f5', '#eaf6f7', '#fff6d8', '#ffe9b0'),
      s.rays(x, low(0.72) * h, '#ffffff'),
      s.clouds(0.05, low(0.5), '#ffffff'),
      s.ridge(low(0.82), 26, 0.5, '#b8d9b8', '#dcebc4'),
      at(
        x,
        low(0.9) * h,
        1,
        0,
        path(
          'M-420 30L-372 -96L-318 -128L-290 -232L-196 -276L-132 -362L-10 -384L70 -346L176 -352L262 -262L338 -226L380 -110L446 30Z',
          pen.ball('#e0d6c2', '#a89c88', '#7d7466'),
        ),
        path('M-290 -232L-196 -276L-132 -362L-10 -384L70 -346L-60 -306L-150 -236Z', '#f0e8d6aa'),
        path('M176 -352L262 -262L338 -226L380 -110L446 30H300L250 -190Z', '#5f574a44'),
        times(26, (index) =>
          leaf(
            index < 13 ? -330 : 380,
            20,
            110 + ((index * 37) % 70),
            24,
            (index % 13) * 12 - 72,
            down('#9ccb72', '#3f7d3c'),
          ),
        ),
        line('M-250 -150l60 -30l20 -60M150 -270l30 60l70 26M-60 -300l50 26', '#6b625444', 5),
        path('M-150 30V-110C-150 -250 70 -250 70 -110V30Z', '#6b6254'),
        path('M-134 30V-108C-134 -228 54 -228 54 -108V30Z', down('#fff2c0', '#ffffff')),
        glow(-40, -80, 260, '#fffbe8'),
        shadowed(disc(196, -84, 116, pen.ball('#d6ccb8', '#857b6b'))),
      ),
      s.ridge(low(0.91), 12, 0, '#9ccb72', '#5a9a4c'),
      s.scatter(70, low(0.93), 1, (left, y, size) => sticker('white-daisy', left, y, 0.04 + size / 14)),
    ],
  ],
  pentecost: [
    0.77,
    (s, x, h, low) => [
      s.sky('#3a0810', '#7d1418', '#c43a1c', '#f08a2a'),
      s.rays(x, low(0.58) * h, '#ffd98a'),
      glow(x, low(0.58) * h, 600, '#ffc45e'),
      at(x, low(0.58) * h, 0.95, 0, icon('dove', down('#ffffff', '#ffefcf'))),
      faint(
        0.5,
        blurred(
          10,
          s.scatter(40, 1.02, 1.06, (left, y, size) => flame(left, y, 1 + size * 1.3)),
        ),
      ),
      s.motes(80, low(0.4), '#ffd98a', 10),
    ],
  ],
  thanksgiving: [
    0.78,
    (s, x, h, low) => [
      s.sky('#3f2210', '#7d4318', '#d98c34', '#ffdf94'),
      glow(x, low(0.72) * h, 720, '#fff0b8'),
      disc(x, low(0.7) * h, 70, '#fffbe8'),
      s.clouds(low(0.5), low(0.7), '#ffe2a8'),
      s.ridge(low(0.77), 20, 0.6, '#b8783a', '#dba04c'),
      s.ridge(low(0.83), 14, 0, '#e8b548', '#8f5a1c'),
      s.scatter(150, low(0.87), low(0.95), (left, y, size) =>
        faint(0.7, sticker('wheat-stem', left, y, 0.14 + size / 9, size * 16 - 4)),
      ),
      s.scatter(44, low(0.97), 1.02, (left, y, size) =>
        sticker('wheat-stem', left, y, 0.35 + size / 4, size * 20 - 6),
      ),
      times(3, (index) =>
        sticker('wheat-stem', x + 110 + index * 80, low(0.82) * h + index * 24, 1.05, index * 9 - 6),
      ),
    ],
  ],
};

const laurel = (fill) =>
  mirrored(
    times(11, (index) =>
      at(0, 0, 1, 172 - index * 11, leaf(0, -350, 96, 24, -62, fill), leaf(0, -350, 96, 24, -124, fill)),
    ),
  );
const FIR = down('#5f9f62', '#1d4a2e');
const wreath =
  around(72, (index) => leaf(0, -330, 104, 18, 40 + (index % 3) * 45, FIR)) +
  around(14, (index) => disc(0, -318 - (index % 2) * 30, 13, pen.ball('#ff7a6a', '#9c1420')));

const SYMBOLS = {
  'center-title': ['#9cc4ff', laurel(GOLD), sticker('wood-cross', 0, -20, 1.2)],
  'preacher-left': ['#6f9cf0', laurel(GOLD), cross(0, -60, 1, GOLD), at(0, 90, 1, 0, bible)],
  'preacher-right': ['#b8f0b0', laurel(down('#c9dca0', '#6f9452')), sticker('ceramic-dove', 0, -20, 1.1)],
  'verse-band': [
    '#ffc9a8',
    laurel(GOLD),
    sticker('blank-scroll', 0, -10, 1.05),
    sticker('olive-branch', 0, -10, 0.55),
  ],
  'series-badge': [
    '#8ff0dc',
    around(48, (index) => line(`M0 -330v${index % 4 ? -20 : -50}`, '#9fd6c6', 5)),
    sticker('pocket-compass', 0, -44, 1.25),
  ],
  'dawn-prayer': [
    '#ffc79a',
    around(12, (index) => star(0, -350, index % 2 ? 0.14 : 0.24)),
    at(0, 140, 0.95, 0, bible),
    sticker('clay-oil-lamp', 20, -90, 0.9),
  ],
  advent: ['#e0a8ff', wreath, at(0, 220, 1.05, 0, candle(290, '#4f2a8a', '#a883e0', '#3a1d6b'))],
  christmas: ['#ffe9a8', wreath, sticker('brass-hand-bell', 0, 10, 0.95), star(0, -340, 0.7)],
  'new-year': [
    '#ffd27a',
    around(24, (index) => path(`M0 ${index % 2 ? -370 : -420}L10 -310H-10Z`, GOLD)),
    sticker('open-wood-door', 0, 0, 1.1),
  ],
  lent: [
    '#c9a8e0',
    sticker('wood-cross', 0, 0, 1.65),
    at(0, -130, 0.78, -20, icon('crown-of-thorns', slant('#d9c4a0', '#8a7150'))),
  ],
  easter: [
    '#ffffff',
    laurel(down('#a9d47e', '#4c8c48')),
    sticker('wood-cross', 0, -40, 1.15),
    ...[-130, 130, 0].map((x) => sticker('white-daisy', x, x ? 290 : 320, x ? 0.3 : 0.4)),
  ],
  pentecost: [
    '#ffb45e',
    around(12, () => flame(0, -300, 0.9)),
    at(0, 0, 0.95, 0, icon('dove', down('#ffffff', '#ffefcf'))),
  ],
  thanksgiving: [
    '#ffd27a',
    laurel(GOLD),
    sticker('wheat-stem', 0, -110, 0.85),
    sticker('pomegranate', -90, 10, 0.55),
    sticker('grape-cluster', 110, 10, 0.6, -30),
    sticker('woven-basket', 0, 70, 1),
  ],
};

export const THEME_IDS = Object.keys(SCENES);

export function scene(theme, width, height) {
  const [focus, draw] = SCENES[theme];
  const x = width > height ? focus * width : width / 2;
  const low = (share) => 1 - ((1 - share) * 1080) / height;
  return pen.svg(
    width,
    height,
    ...draw(scenery(width, height, THEME_IDS.indexOf(theme) + 5), x, height, low),
  );
}

export function symbol(theme) {
  const [light, ...parts] = SYMBOLS[theme];
  const halo = faint(0.75, glow(0, 0, 480, light)) + faint(0.3, ring(0, 0, 444, light, 2));
  return pen.svg(960, 960, at(480, 480, 1, 0, halo, ...parts.map((part) => shadowed(part))));
}
