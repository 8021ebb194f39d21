// Draws the covers, and the diagnosis book's scenes: node scripts/books/scenes.mjs [NAME…]
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { env, platform } from 'node:process';
import puppeteer from 'puppeteer-core';
import sharp from 'sharp';
import { loadAppModules } from '../app-modules.mjs';
import {
  arrowHead,
  at,
  box,
  CORAL,
  DEEP,
  daylight,
  dot,
  evening,
  faint,
  line,
  MINT,
  MIST,
  NIGHT,
  PAPER,
  phone,
  SAND,
  SKY,
  SLATE,
  SUN,
  shadow,
  shape,
  sheet,
  shot,
  strip,
  thing,
  tick,
  times,
  wave,
  words,
} from './scene-kit.mjs';

/**
 * Relative to the working directory, like the path of the font below, so the script has to be run
 * from the root of the repository. The subfolder for each book has to exist already, since sharp
 * doesn't create folders.
 */
const FOLDER = 'src/guides/img';
const { EBOOK_CATALOG, findBrowser } = await loadAppModules(
  `export * from './src/guides/catalog.ts'; export * from './src/platform/browser/find-browser.ts';`,
);

/**
 * Names of objects in the icon set; `thing` throws on a name that the set lacks. The order
 * matters, as scenes take viewers by position: 'paths' uses the first four, and 'mixed-count'
 * places all six 148 apart, from 130 to 870. A seventh would stand at 1018, beyond the right edge,
 * and have no colour for its dot.
 */
const VIEWERS = [
  'woman-light',
  'man-medium',
  'girl-medium-light',
  'old-man-light',
  'woman-medium-dark',
  'boy-light',
];
const GREY = '#8f9bb5';
/**
 * Draws one heartbeat that starts at (x, y) and ends 190 further right at the same height, since
 * its ups and downs cancel out: -70 + 140 - 104 + 34 = 0. That lets a flat line carry on from it.
 * On the diagnosis cover the beat runs from 735 to 925, where the next line begins. Changing a
 * step of the path means moving that line too.
 */
const pulse = (x, y, ink = CORAL, width = 10) =>
  line(`M${x} ${y}h40l22-70l40 140l30-104l18 34h40`, ink, width);
/**
 * Draws a pill with its middle at (x, y). Its width is estimated, not measured: 30 for each
 * character, the size of the type, plus 36 for the ends. '검색' gets 96, and '첫 3초' gets 156 because
 * the space counts as well. Narrow letters would leave the pill too wide. The text sits 11 below
 * the middle, as y is its baseline.
 */
const label = (x, y, text, fill = DEEP, ink = PAPER) => [
  box(x - text.length * 15 - 18, y - 26, text.length * 30 + 36, 52, fill, 26),
  words(x, y + 11, text, 30, ink),
];
/**
 * Made to lie on a `shot`, whose middle is the origin and which is 180 wide, so the bars leave 12
 * on each side. The rows cover -130 to -96 and -92 to -58. SVG text neither wraps nor shrinks, so
 * a longer title would run out of its bar. Pass it to `phone` after the shot, or the picture would
 * cover it.
 */
const titled = (first, second) => [
  box(-78, -130, 156, 34, PAPER, 6),
  words(0, -105, first, 21, NIGHT),
  box(-78, -92, 156, 34, SUN, 6),
  words(0, -67, second, 21, NIGHT),
];
/**
 * Sits near the foot of a `shot`, from 96 to 132 where the picture ends at 160, so it can be
 * combined with a title at the top.
 */
const captioned = (text) => [box(-80, 96, 160, 36, NIGHT, 8), words(0, 121, text, 19, PAPER)];

/** Draws a book's cover in its own colour: the title at the top, and below it a scene. */
function cover(id, rows, ...parts) {
  // Throws for an id that the catalog doesn't have. As the covers are all built when the script
  // loads, that stops every run, even one that asks for a different picture.
  const { no, accent, sub } = EBOOK_CATALOG.find((book) => book.id === id);
  // Later parts are painted over earlier ones, so the background and the two discs come first and
  // the book's own scene last. The title rows have their baselines at 297 and 424. A third would
  // land on 551, below the subtitle at 514, so a title may have two rows at most. The discs are
  // centred on (560, 1010), around which a scene is best arranged.
  return {
    size: [1000, 1419],
    parts: [
      box(0, 0, 1000, 1419, NIGHT, 0),
      dot(560, 1010, 470, '#18223b'),
      dot(560, 1010, 340, DEEP),
      words(95, 149, `쇼츠 만드는 사람의 책 0${no}`, 31, accent, 'start', 700),
      rows.map((text, row) => words(95, 297 + row * 127, text, 101, PAPER, 'start', 900)),
      words(95, 514, sub.ko, 35, MIST, 'start', 400),
      parts,
    ],
  };
}

const [GOLD, CYAN] = ['#f2b84b', '#4fd2ea'];
/**
 * Each key becomes the folder of the finished file, and the same id is given to `cover` to find
 * the book's number, accent and subtitle. On the cover of 'views', the rings are listed clockwise
 * from the top left, so every second one is CYAN. Their centres lie 400 apart across and 370 down
 * with a radius of 205, so neighbours overlap like links.
 */
const COVERS = {
  // A short on an examination table. Its heartbeat is flat on one side and strong on the other.
  diagnosis: cover(
    'diagnosis',
    ['조회수가 멈춘', '쇼츠 진단법'],
    line('M0 1040H400', SLATE, 12),
    at(
      540,
      1000,
      -5,
      1.7,
      phone(shot('woman-cook-light', SAND, CORAL), titled('3분이면 되는', '달걀 한 접시')),
    ),
    pulse(735, 1040, CORAL, 12),
    line('M925 1040h80', CORAL, 12),
    thing('stethoscope', 290, 1170, 280, -12),
    thing('sparkles', 830, 760, 120),
  ),
  // A feed that scrolls past, and the one title at which the thumb stops.
  titles: cover(
    'titles',
    ['손을 멈추게 하는', '쇼츠 제목'],
    faint(0.45, at(190, 900, -8, 1.15, phone(shot('potted-plant', MIST, SLATE)))),
    faint(0.45, at(880, 1150, 8, 1.15, phone(shot('bicycle', MIST, SLATE)))),
    at(
      540,
      1000,
      3,
      1.75,
      phone(shot('hot-beverage', SAND, GOLD), titled('3주 쓴 텀블러', '뚜껑이 문제였어요')),
    ),
    thing('raised-hand-light', 300, 1190, 270, -14),
    thing('sparkles', 830, 740, 120),
  ),
  // Four links of a chain: stop, stay, watch again, come back.
  views: cover(
    'views',
    ['조회수를 만드는', '네 개의 고리'],
    [
      ['raised-hand-light', 300, 800],
      ['eyes', 700, 800],
      ['counterclockwise-arrows-button', 700, 1170],
      ['house-with-garden', 300, 1170],
    ].map(([object, x, y], place) => [
      `<circle cx="${x}" cy="${y}" r="205" fill="none" stroke="${place % 2 ? PAPER : CYAN}" stroke-width="26"/>`,
      thing(object, x, y, 170),
    ]),
  ),
  // A short under a shield, surrounded by what its maker should check before posting.
  copyright: cover(
    'copyright',
    ['올리기 전에 읽는', '쇼츠 저작권'],
    at(430, 990, -5, 1.7, phone(shot('guitar', SKY, MINT), titled('퇴근하고', '한 곡만 칠게요'))),
    thing('shield', 730, 1150, 330, 6),
    tick(722, 1146, PAPER, 4),
    thing('headphone', 790, 770, 170, 8),
    thing('framed-picture', 165, 1240, 170, -8),
  ),
};

/**
 * Each key becomes a file name in the folder of the diagnosis book. Parts may be nested arrays,
 * which are flattened and joined when a scene is drawn, and their order is the order of painting.
 * Where a part is left out, it has to be an empty string: joining would write `false` into the
 * picture as text. Repeated objects are spaced by their place, so the columns of 'promise' stand
 * at 190, 500 and 810, and the test for place < 2 leaves out an arrow after the last.
 */
const SCENES = {
  promise: daylight(
    [
      ['magnifying-glass-tilted-right', '찾고', GREY],
      ['wrench', '고치고', SUN],
      ['chart-increasing', '견줘요', MINT],
    ].map(([tool, name, ground], place) => [
      shadow(190 + place * 310, 478, 105),
      at(190 + place * 310, 290, 0, 1, phone(shot('potted-plant', place ? SKY : MIST, ground))),
      thing(tool, 262 + place * 310, 385, 140),
      label(190 + place * 310, 535, name),
      place < 2 ? arrowHead(355 + place * 310, 270, 0, CORAL) : '',
    ]),
  ),

  'seven-axes': daylight(
    line('M0 300H380M610 300H1000', CORAL, 10),
    at(500, 300, 0, 0.72, phone(box(-90, -160, 180, 320, DEEP, 16))),
    line('M380 300h65l20-60l40 120l28-88l17 28h60', CORAL, 10),
    [
      ['speech-balloon', '첫 3초', 130, 120],
      ['stopwatch', '호흡', 320, 105],
      ['label', '제목', 680, 105],
      ['memo', '자막', 870, 120],
      ['compass', '주제', 200, 425],
      ['shield', '권리', 680, 440],
      ['spiral-calendar', '루틴', 870, 425],
    ].map(([object, name, x, y]) => [
      line(`M${x} ${y}V300`, '#e9bfa3', 5, '2 14'),
      dot(x, 300, 11, CORAL),
      dot(x, y, 70, PAPER),
      thing(object, x, y, 92),
      label(x, y + 92, name),
    ]),
  ),

  'open-read': evening(
    [250, 300, 110, 280, 340].map((height, place) => [
      box(150 + place * 145, 630 - height, 110, height, place === 2 ? CORAL : SLATE),
      at(
        205 + place * 145,
        560 - height,
        0,
        0.36,
        shot(['hot-beverage', 'bread', 'cooking', 'green-salad', 'steaming-bowl'][place]),
      ),
    ]),
    line('M90 350H930', SUN, 7, '4 20'),
    `<circle cx="495" cy="500" r="135" fill="#ffffff1c" stroke="${PAPER}" stroke-width="20"/>`,
    line('M594 598l110 110', SUN, 38),
  ),

  'mixed-count': daylight(
    VIEWERS.map((viewer, place) => [
      line(
        `M${130 + place * 148} 140Q${130 + place * 148} 220 ${440 + place * 24} 275`,
        '#e9bfa3',
        5,
        '2 14',
      ),
      thing(viewer, 130 + place * 148, 85, 105),
      dot(180 + place * 128, 190 + (place % 5 ? 8 : 0), 20, [MINT, GREY, GREY, CORAL, GREY, MINT][place]),
    ]),
    shadow(500, 535, 190),
    box(350, 285, 300, 245, '#ffffffcc', 44),
    box(385, 262, 230, 30, DEEP),
    times(21, (ball) =>
      dot(
        392 + (ball % 7) * 36,
        495 - Math.floor(ball / 7) * 36,
        18,
        [GREY, MINT, GREY, GREY, CORAL][ball % 5],
      ),
    ),
    label(500, 350, '조회수'),
    [
      [GREY, '바로 넘김'],
      [CORAL, '보다 나감'],
      [MINT, '끝까지 봄'],
    ].map(([ink, name], row) => [
      dot(725, 345 + row * 52, 16, ink),
      words(755, 356 + row * 52, name, 30, DEEP, 'start', 700),
    ]),
  ),

  'fill-later': daylight(
    [
      ['첫날', 30, 'seedling', 70],
      ['사흘 뒤', 105, 'herb', 125],
      ['이레 뒤', 190, 'sunflower', 165],
    ].map(([name, level, plant, size], place) => {
      // The middle of a jar: 210, 500 and 790. The water always ends at 473 and grows upwards, so
      // a level of 190 starts at 283; one above 223 would rise past the rim at 250. A plant of any
      // size ends at 262, because its middle is raised by half its size. The jar is painted after
      // it and hides the lowest 12, which makes the plant seem to grow out of it.
      const x = 210 + place * 290;
      return [
        shadow(x, 490, 105),
        thing(plant, x, 262 - size / 2, size),
        box(x - 85, 250, 170, 235, PAPER, 26),
        box(x - 73, 473 - level, 146, level, SKY, 16),
        line(`M${x} 258V455`, MINT, 8),
        times(3, (mark) => line(`M${x + 45} ${310 + mark * 55}h26`, SLATE, 5)),
        label(x, 545, name),
      ];
    }),
    thing('hourglass-not-done', 90, 110, 110, -10),
    line('M170 130Q420 20 660 90', CORAL, 7, '2 18'),
    arrowHead(680, 96, 15, CORAL),
  ),

  'open-hook': evening(
    at(500, 385, 0, 1.45, phone(shot('astonished-face', SAND, CORAL))),
    shape('M600 130h290q30 0 30 30v90q0 30-30 30H690l-70 60l14-60h-34q-30 0-30-30v-90q0-30 30-30z', PAPER),
    words(745, 225, '이게 된다고?', 52, NIGHT),
    thing('stopwatch', 200, 300, 230, -10),
    label(200, 460, '첫 3초', SUN, NIGHT),
    faint(
      0.5,
      times(3, (trail) => line(`M${735 + trail * 40} 715v-60`, MIST, 7)),
    ),
    thing('backhand-index-pointing-up-light', 690, 540, 240, -28),
  ),

  'feed-swipe': daylight(
    [
      ['teacup-without-handle', 190, 150, -28, 0.5],
      ['potted-plant', 330, 200, -14, 0.7],
    ].map(([subject, x, y, turn, size]) => faint(size, at(x, y, turn, size, shot(subject, MIST, GREY)))),
    shadow(560, 528, 140),
    at(560, 305, 0, 1.25, phone(shot('cat-face', SUN, CORAL))),
    line('M800 430Q840 280 770 140', CORAL, 10),
    arrowHead(766, 132, -118, CORAL),
    thing('backhand-index-pointing-up-light', 680, 440, 220, -25),
    line('M130 330q60 60 150 70M180 410q50 30 110 36', '#e9bfa3', 8),
  ),

  'pull-forward': daylight(
    shadow(560, 490, 380),
    strip(
      210,
      300,
      [[MIST, 'waving-hand'], [MIST, 'speech-balloon'], [MIST, 'books'], [DEEP], [MIST, 'smiling-face']],
      142,
    ),
    `<rect x="60" y="330" width="130" height="110" rx="8" fill="none" stroke="${CORAL}" stroke-width="6" stroke-dasharray="14 12"/>`,
    line('M710 285Q680 130 520 130M330 140Q150 160 126 305', CORAL, 8, '2 20'),
    arrowHead(125, 312, 98, CORAL),
    at(425, 135, -10, 1.25, box(-70, -60, 140, 120, SUN), thing('collision', 0, 0, 95)),
    label(125, 490, '맨 앞'),
  ),

  'open-pace': evening(
    strip(-20, 400, [
      [SKY, 'speaking-head'],
      [SUN, 'light-bulb'],
      [MINT, 'thumbs-up'],
    ]),
    strip(620, 400, [
      [SUN, 'speaking-head'],
      [SKY, 'party-popper'],
      [MINT, 'smiling-face'],
    ]),
    at(470, 520, 22, 0.85, strip(0, 0, [[SLATE, 'zzz']])),
    wave(20, 300, 20, MINT),
    line('M410 300H600', MIST, 7, '2 20'),
    wave(640, 300, 20, MINT),
    thing('scissors', 505, 250, 270),
  ),

  chunks: daylight(
    shadow(500, 500, 440),
    [
      [40, SKY, ['red-question-mark', 'egg', 'cooking']],
      [560, SUN, ['red-question-mark', 'onion', 'pot-of-food']],
    ].map(([x, fill, story], place) => [
      strip(
        x,
        300,
        story.map((subject) => [fill, subject]),
      ),
      line(`M${x + 6} 270v-26h390v26`, DEEP, 7),
      label(x + 200, 180, ['첫째 이야기', '둘째 이야기'][place]),
    ]),
    line('M501 250V520', CORAL, 7, '14 18'),
    thing('scissors', 501, 165, 135),
  ),

  'open-title': evening(
    shape('M500-40L220 640H780z', '#f7c35c26'),
    [170, 830].map((x, place) =>
      faint(
        0.55,
        at(
          x,
          455,
          place ? 7 : -7,
          0.95,
          phone(shot('cup-with-straw', GREY, SLATE), box(-50, -120, 100, 16, MIST, 8)),
        ),
      ),
    ),
    at(500, 375, 0, 1.55, phone(shot('cup-with-straw'), titled('3주 쓴 텀블러', '뚜껑이 문제'))),
    thing('eyes', 790, 150, 150),
  ),

  'two-lines': daylight(
    shadow(250, 540, 150),
    at(250, 300, 0, 1.35, phone(shot('bread', SAND, CORAL), titled('굳은 식빵', '30초면 돌아와요'))),
    line('M365 145H520M365 200Q450 200 460 290T520 380', SLATE, 6, '2 14'),
    [
      [PAPER, 'eyes', '무엇이 보이나', 145],
      [SUN, 'light-bulb', '왜 봐야 하나', 380],
    ].map(([fill, object, text, y]) => [
      box(530, y - 70, 410, 140, fill, 24),
      thing(object, 605, y, 90),
      words(670, y + 15, text, 42, NIGHT, 'start'),
    ]),
  ),

  'open-caption': evening(
    wave(60, 330, 13, SKY, 70),
    thing('speaker-high-volume', 170, 520, 160),
    at(520, 375, 0, 1.55, phone(shot('woman-teacher-light', SAND, SUN), captioned('한 번에 읽혀요'))),
    [0.25, 0.45, 0.7].map((opacity, row) =>
      faint(
        opacity,
        box(760 - row * 22, 250 + row * 85, 200, 56, PAPER),
        box(782 - row * 22, 271 + row * 85, 150 - row * 26, 14, DEEP, 7),
      ),
    ),
    thing('eyes', 810, 570, 140, -8),
  ),

  'mute-reading': daylight(
    times(3, (pane) => [
      box(40 + pane * 200, 70, 180, 170, SKY, 20),
      thing(['cityscape', 'deciduous-tree', 'cloud'][pane], 130 + pane * 200, 172, 125),
    ]),
    line('M0 36H640', SLATE, 10),
    box(30, 380, 590, 120, SLATE, 26),
    ['sleeping-face', 'woman-light', 'old-man-light'].map((rider, place) => [
      box(65 + place * 190, 385, 140, 110, [MINT, CORAL, SUN][place], 46),
      thing(rider, 135 + place * 190, 335, 125),
    ]),
    at(370, 430, 12, 0.22, phone(shot())),
    shape('M395 400L680 110V500z', '#ffffff77'),
    at(800, 305, 0, 1.25, phone(shot('man-cook-light', SUN, CORAL), captioned('불은 약하게'))),
    dot(915, 105, 56, PAPER),
    thing('muted-speaker', 915, 105, 76),
  ),

  'open-topic': evening(
    at(
      450,
      400,
      -5,
      1,
      shape('M-330-200l220-30l220 30l220-30v400l-220 30l-220-30l-220 30z', SAND),
      shape('M-110-230l220 30v400l-220-30z', '#f7dcc6'),
      line('M-240 100Q-200-90-60-60T40 90T220-40', CORAL, 8, '2 20'),
      [
        ['books', -240, 110],
        ['hot-beverage', -150, -100],
        ['running-shoe', 30, 95],
      ].map(([topic, x, y]) => [dot(x, y, 58, PAPER), thing(topic, x, y, 76)]),
      dot(220, -50, 84, SUN),
      thing('cooking', 220, -50, 116),
      thing('round-pushpin', 220, -175, 130),
    ),
    thing('compass', 820, 570, 230, 12),
  ),

  paths: daylight(
    [
      ['magnifying-glass-tilted-left', '검색', 110],
      ['mobile-phone', '피드', 290],
      ['bell', '구독', 470],
    ].map(([way, name, y], place) => [
      line(`M170 ${y}C480 ${y} 480 330 760 330`, PAPER, 62),
      line(`M170 ${y}C480 ${y} 480 330 760 330`, [SKY, CORAL, SUN][place], 6, '16 20'),
      dot(110, y, 66, PAPER),
      thing(way, 110, y, 84),
      label(250, y - 52, name),
    ]),
    [
      [400, 135],
      [410, 275],
      [520, 290],
      [430, 400],
    ].map(([x, y], place) => thing(VIEWERS[place], x, y, 80)),
    shadow(830, 515, 125),
    at(830, 315, 0, 1.12, phone(shot('cooking', SUN, CORAL))),
  ),

  'open-rights': evening(
    line('M500 170V630M380 630H620M200 230H800', SUN, 18),
    dot(500, 200, 44, SUN),
    [220, 780].map((x) => [
      line(`M${x} 232l-125 270M${x} 232l125 270`, MIST, 5),
      shape(`M${x - 145} 500h290q-30 70-145 70t-145-70z`, SUN),
    ]),
    at(220, 400, 0, 0.56, phone(shot('musical-notes', SAND, CORAL))),
    thing('scroll', 770, 425, 165),
    dot(842, 455, 36, MINT),
    tick(842, 456, PAPER, 1.2),
  ),

  'minute-line': daylight(
    box(60, 440, 880, 56, PAPER, 8),
    times(22, (mark) => line(`M${80 + mark * 40} 442v${mark % 7 ? 16 : 34}`, SLATE, 4)),
    box(80, 130, 480, 100, MINT, 20),

    box(80, 290, 800, 100, GREY, 20),
    [180, 340].map((y) => [thing('musical-notes', 140, y, 72), wave(210, y, 18, PAPER, 26)]),
    line('M640 100V496', CORAL, 9),
    label(640, 70, '1분', CORAL),
    thing('construction', 770, 305, 165),
  ),

  'open-routine': evening(
    box(150, 150, 620, 470, PAPER, 26),
    box(150, 150, 620, 90, CORAL, 26),
    [270, 650].map((x) => line(`M${x} 125v55`, MIST, 20)),
    times(21, (day) => {
      // Counts the days through three weeks of seven. Day 11 is in column 4 of row 1, so its tile
      // starts at 506 and 378. The last tile ends at 742 and 598, inside the paper, which ends at
      // 770 and 620; a fourth week wouldn't fit.
      const [x, y] = [178 + (day % 7) * 82, 262 + Math.floor(day / 7) * 116];
      // Keyed by the column, not the day, so the same two weekdays have a short in every week: six
      // in all. For the other columns this is undefined, and a blank tile is drawn.
      const subject = { 1: 'cooking', 4: 'bread' }[day % 7];
      // At 0.34 a shot measures about 61 by 109, and its origin is its middle, so it is moved to
      // the middle of the 72 by 104 tile. Column 4 gets SUN as its sky and column 1 SKY.
      return subject
        ? at(x + 36, y + 52, 0, 0.34, shot(subject, day % 7 > 1 ? SUN : SKY))
        : box(x, y, 72, 104, '#e8ecf4', 10);
    }),
    thing('alarm-clock', 820, 540, 250, 10),
  ),

  'one-change': daylight(
    [270, 730].map((x, place) => [
      shadow(x, 500, 190),
      box(x - 190, 130, 380, 350, DEEP, 28),
      times(4, (knob) => {
        // True for one slider in the whole scene, the second on the right panel. All others take
        // their height from the same list on both panels, so the two differ in exactly this one.
        const isMoved = place === 1 && knob === 1;
        // The middle of a slider's track, despite the name: the knob is drawn from 30 to the left
        // of it and is 60 wide. On the right panel the tracks stand at 604, 688, 772 and 856.
        const left = x - 126 + knob * 84;
        // The track comes first, the coral trace over it and the knob on top. The moved knob goes
        // from 360, its height on the left panel, up to 200, and the trace from 370 to 220 shows
        // the way it went.
        return [
          line(`M${left} 180V420`, SLATE, 12),
          isMoved ? line(`M${left} 370V220`, CORAL, 12) : '',
          box(left - 30, isMoved ? 200 : [280, 360, 230, 320][knob], 60, 38, isMoved ? CORAL : MIST),
        ];
      }),
      label(x, 75, ['지난 편', '이번 편'][place]),
    ]),
    arrowHead(512, 305, 0, CORAL),
    thing('backhand-index-pointing-left-light', 785, 232, 130),
  ),

  'open-checklist': evening(
    at(
      330,
      390,
      -6,
      1.2,
      box(-170, -215, 340, 435, '#b9834f', 22),
      sheet(-150, -192, 7, 7),
      box(-55, -232, 110, 42, MIST),
    ),
    line('M560 600Q760 580 790 400', SUN, 8, '2 22'),
    at(
      800,
      260,
      14,
      0.75,
      shape('M-50 170h100L0 300z', CORAL),
      shape('M-26 170h52L0 245z', SUN),
      phone(shot('smiling-face', SAND, CORAL)),
    ),
    thing('pencil', 530, 520, 170),
  ),

  'print-sheet': daylight(
    box(40, 470, 920, 26, '#b9834f', 8),
    at(520, 245, 3, 1, sheet(-150, -196, 7, 4)),
    thing('pushpin', 545, 48, 72),
    thing('printer', 195, 360, 250),
    line('M215 215Q250 130 335 130', CORAL, 7, '2 16'),
    arrowHead(345, 130, 0, CORAL),
    thing('laptop', 825, 375, 230),
    at(825, 340, 0, 0.27, shot('cooking', SUN, CORAL)),
  ),
};

/**
 * Read as base64 text so that it can be put into the page's style as a data URL. The page is set
 * from a string and has no folder from which it could load a font file. One variable font covers
 * the weights in use, from 400 to 900.
 */
const font = await readFile(
  'node_modules/pretendard/dist/web/variable/woff2/PretendardVariable.woff2',
  'base64',
);
/**
 * puppeteer-core comes without a browser, so the app's own search has to find one that is
 * installed. It is handed the platform, the environment, the home folder and a test for files.
 */
const browser = await puppeteer.launch({
  executablePath: findBrowser({ platform, env, home: homedir(), exists: existsSync }),
  args: ['--no-sandbox'],
});
// From here on a browser process is running, so whatever fails below, it still has to be closed.
try {
  const page = await browser.newPage();
  // The single character matters: a browser loads a font only once some text uses it. On an empty
  // page, the wait for fonts could end with nothing loaded, and the first picture might be drawn
  // in a fallback font.
  await page.setContent(`<style>@font-face{font-family:Own;font-weight:45 920;src:url(data:font/woff2;base64,${font})}
    body{margin:0;font-family:Own}svg{display:block}</style>가`);
  await page.evaluate(() => document.fonts.ready);
  // Names are given with their folder, as in 'titles/cover' or 'diagnosis/promise'. With none,
  // everything is drawn. A name that matches nothing is passed over without a message.
  const wanted = process.argv.slice(2);
  // Covers and scenes share one list from here on. A scene with the key 'cover' would replace the
  // cover of the diagnosis book, since both would be called 'diagnosis/cover'.
  const pictures = {
    ...Object.fromEntries(Object.entries(COVERS).map(([id, scene]) => [`${id}/cover`, scene])),
    ...Object.fromEntries(Object.entries(SCENES).map(([name, scene]) => [`diagnosis/${name}`, scene])),
  };
  for (const [
    name,
    {
      size: [width, height],
      parts,
    },
  ] of Object.entries(pictures)) {
    if (wanted.length > 0 && !wanted.includes(name)) continue;
    // The window takes the size of the picture, because the screenshot captures just what the
    // window shows. At a scale of 1.5, a scene of 1000 by 600 becomes 1500 by 900 pixels.
    await page.setViewport({ width, height, deviceScaleFactor: 1.5 });
    // Flattens the nested parts before joining them. An array left inside would be turned into
    // text with commas between its items.
    const svg = `<svg width="${width}" height="${height}">${parts.flat(9).join('')}</svg>`;
    // Only the body is replaced. The style with the font stays in the head, so the font is loaded
    // once and serves every picture.
    await page.evaluate((html) => {
      document.body.innerHTML = html;
    }, svg);
    // Smart subsampling keeps coloured edges sharper, which matters for flat shapes and text. An
    // existing file of the same name is overwritten.
    await sharp(await page.screenshot())
      .webp({ quality: 90, smartSubsample: true })
      .toFile(`${FOLDER}/${name}.webp`);
  }
} finally {
  await browser.close();
}
