// The stickers of our own drawing, as SVG around (0, 0) within about 250 each way, in the order of the picker.
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { scratchPackage } from '../scratch-package.mjs';

/**
 * ES modules have no require of their own. This one loads the CommonJS build of the font library
 * and finds the font files inside their packages.
 */
const require = createRequire(import.meta.url);
const opentype = require(join(await scratchPackage('opentype.js', '1.3.4'), 'dist/opentype.js'));
/**
 * A Buffer may be a window into a larger shared block of memory. Copying it into a new Uint8Array
 * gives a buffer that holds exactly the font, starting at its first byte.
 */
const fontOf = (file) => opentype.parse(new Uint8Array(readFileSync(require.resolve(file))).buffer);
const PLAIN = fontOf('pretendard/dist/public/static/Pretendard-ExtraBold.otf');
const LOUD = fontOf('@expo-google-fonts/black-han-sans/400Regular/BlackHanSans_400Regular.ttf');
const ROUND = fontOf('@expo-google-fonts/jua/400Regular/Jua_400Regular.ttf');

const [RED, YELLOW, ORANGE, BLUE, GREEN] = ['#ff3347', '#ffd23f', '#ff8c1a', '#2f80ff', '#22b873'];
const [PINK, PURPLE, INK, WHITE] = ['#ff6b9d', '#8b5cf6', '#1d1f27', '#ffffff'];

const fill = (path, colour) => `<path d="${path}" fill="${colour}"/>`;
/**
 * The round ends and joins come from the group that make-stickers.mjs puts around each drawing;
 * soft depends on them for its corners.
 */
const line = (path, colour, width) =>
  `<path d="${path}" fill="none" stroke="${colour}" stroke-width="${width}"/>`;
/**
 * A stroke lies half inside and half outside its path. It is therefore drawn twice as wide, and
 * the fill on top hides the inner half: a width of 14 gives a stroke of 28, of which 14 show.
 */
const edged = (path, colour, edge, width) => line(path, edge, 2 * width) + fill(path, colour);
/** Draws a shape with round corners. */
const soft = (path, colour, radius = 12) => edged(path, colour, colour, radius);
const moved = (transform, ...parts) => `<g transform="${transform}">${parts.join('')}</g>`;
/**
 * The outline is centred on (0, 0) and starts after the upper left corner: box(440, 180, 34)
 * begins at (-186, -90) and runs 372 to the right. The radius may be at most half of the shorter
 * side, or the straight parts turn backwards.
 */
const box = (w, h, r) =>
  `M${r - w / 2} ${-h / 2}h${w - 2 * r}a${r} ${r} 0 0 1 ${r} ${r}v${h - 2 * r}a${r} ${r} 0 0 1 ${-r} ${r}` +
  `h${2 * r - w}a${r} ${r} 0 0 1 ${-r} ${-r}v${2 * r - h}a${r} ${r} 0 0 1 ${r} ${-r}z`;
/**
 * Takes two half circles, since SVG draws nothing for an arc that ends where it starts.
 */
const disc = (r, x = 0, y = 0) => `M${x - r} ${y}a${r} ${r} 0 1 1 ${2 * r} 0a${r} ${r} 0 1 1 ${-2 * r} 0z`;

/** Returns the outline of a star. The distances in `radii` are used in turn for its corners. */
function burst(corners, radii, squash = 1) {
  // The first corner points straight up, as y grows downwards in SVG. Tips and notches both count
  // as corners, so their number should be a multiple of the number of radii: 28 corners with 4
  // radii repeat 7 times without a seam.
  const points = Array.from({ length: corners }, (_, index) => {
    const [angle, radius] = [(2 * Math.PI * index) / corners, radii[index % radii.length]];
    return `${radius * Math.sin(angle)} ${-radius * Math.cos(angle) * squash}`;
  });
  return `M${points.join('L')}z`;
}

/** Returns the outline of a text with the given width and its middle at (x, y). */
function words(text, font, width, x = 0, y = 0) {
  // Measures the text at size 1000 first. If it is 2100 wide there and 420 are wanted, the scale
  // is 0.2 and the final size 200. Subtracting the scaled middle of the box centres the visible
  // shapes, not the baseline.
  const { x1, x2, y1, y2 } = font.getPath(text, 0, 0, 1000).getBoundingBox();
  const scale = width / (x2 - x1);
  return font
    .getPath(text, x - (scale * (x1 + x2)) / 2, y - (scale * (y1 + y2)) / 2, 1000 * scale)
    .toPathData(2);
}

const BELL =
  'M0-46c-22 0-33 17-33 37v19l-11 16v5h88v-5l-11-16v-19c0-20-11-37-33-37zM-13 38a13 13 0 0 0 26 0z';
const THUMB = 'M-46-6h16v48h-16zM-19-6l20-38c12 0 15 8 13 18l-3 15h27c7 0 10 6 9 11l-8 33c-1 6-6 9-11 9h-47z';
const PLAY = 'M-24-34l58 34l-58 34z';
const CHAT =
  'M-26-36h52a16 16 0 0 1 16 16v28a16 16 0 0 1-16 16h-26l-22 18v-18h-4a16 16 0 0 1-16-16v-28a16 16 0 0 1 16-16z';
const SHARE = 'M8-38l38 34l-38 34v-20c-24 0-40 8-52 26c2-32 18-52 52-55z';
const MARK = 'M-28-40h56v80l-28-22l-28 22z';

/** Draws a button with a symbol and a word. */
function button(text, sign, colour, ink = WHITE) {
  // Each character except spaces gets 92 units, and 230 more hold the symbol and the margins. Two
  // characters make 184 + 230 = 414, which the scale below enlarges to 480. Every button thus ends
  // up equally wide, and longer words make it lower.
  const width = 92 * [...text.replaceAll(' ', '')].length;
  const whole = width + 230;
  const face = moved(`translate(${92 - whole / 2} 0)`, soft(sign, ink, 3));
  return moved(
    `scale(${480 / whole})`,
    fill(box(whole, 170, 85), colour),
    face,
    fill(words(text, PLAIN, width, 52), ink),
  );
}

const shout = (text, colour, turn) => {
  // The shadow has the same 14 units of edge as the letters, so its outline matches theirs. It
  // comes first because later shapes cover earlier ones.
  const letters = words(text, LOUD, 420);
  return moved(
    `rotate(${turn})`,
    moved('translate(5 10)', soft(letters, INK, 14)),
    edged(letters, colour, INK, 14),
  );
};
/**
 * Only the word's width is set and its height follows, so short words need a smaller width to stay
 * within the 180 units of the label.
 */
const tag = (text, colour, ink, width = 330) =>
  moved('rotate(-6)', fill(box(440, 180, 34), colour), fill(words(text, PLAIN, width), ink));

/**
 * Reaches from -210 to 210 across and from -128 to 128 down, so the other directions can turn it
 * about (0, 0) without shifting it.
 */
const ARROW = soft('M-210-42h220v-86l200 128l-200 128v-86h-220z', RED, 16);
const BUBBLE =
  'M-130-160h260a100 100 0 0 1 100 100v70a100 100 0 0 1-100 100h-140l-120 84l22-84h-22a100 100 0 0 1-100-100v-70a100 100 0 0 1 100-100z';
/**
 * The discs are joined into one path so that edged draws all strokes before the fill, which then
 * hides the edges inside the cloud. The two smallest discs form the trail below it.
 */
const CLOUD = [
  [-140, -40, 82],
  [-60, -110, 88],
  [55, -115, 90],
  [145, -45, 82],
  [85, 30, 84],
  [-40, 35, 90],
  [0, -40, 110],
  [-150, 150, 28],
  [-205, 200, 15],
]
  .map(([x, y, r]) => disc(r, x, y))
  .join('');

/** Stickers that are laid over something, and so get no white edge, which would cover it. */
export const BARE = ['circle-hand', 'underline', 'highlight', 'frame'];

/**
 * A key and its position give the file name: the first entry becomes a001-subscribe. A key that is
 * a whole number would break the order, since JavaScript lists such keys first.
 */
export const OWN_STICKERS = {
  subscribe: button('구독', PLAY, RED),
  like: button('좋아요', THUMB, BLUE),
  bell: button('알림 설정', BELL, YELLOW, INK),
  comment: button('댓글', CHAT, GREEN),
  share: button('공유', SHARE, PURPLE),
  save: button('저장', MARK, INK),
  'arrow-right': ARROW,
  'arrow-left': moved('rotate(180)', ARROW),
  'arrow-up': moved('rotate(-90)', ARROW),
  'arrow-down': moved('rotate(90)', ARROW),
  'arrow-curve':
    line('M-200-170C-30-200 110-80 130 120', YELLOW, 50) + soft('M40 95l180-22l-78 140z', YELLOW),
  'arrow-loop': line(
    'M-220 120C-90 140 40 60 20-40C5-110-100-90-85-10C-65 90 110 70 205-85M115-62l96-36l12 102',
    PINK,
    30,
  ),
  'circle-hand': line(
    'M70-150C-90-185-232-90-228 15C-224 130-60 175 70 148C190 122 245 30 218-50C190-130 50-160-70-118',
    RED,
    20,
  ),
  underline: line('M-230 0C-90-26 90-34 232-22C90-14-40 4-130 30C-30 16 70 14 160 20', RED, 17),
  highlight: `<path d="M-232-40L236-50L226-14L238 10L228 42L-238 50L-228 14L-240-8z" fill="${YELLOW}" opacity=".6"/>`,
  frame: [0, 90, 180, 270]
    .map((turn) => moved(`rotate(${turn})`, line('M-220-110v-110h110', YELLOW, 26)))
    .join(''),
  right: line(disc(175), BLUE, 72),
  wrong: line('M-160-160L160 160M160-160L-160 160', RED, 84),
  check: fill(disc(215), GREEN) + line('M-100 5l72 72l132-150', WHITE, 52),
  'bubble-talk': edged(BUBBLE, WHITE, INK, 11),
  'bubble-yellow': moved('scale(-1 1)', edged(BUBBLE, YELLOW, INK, 11)),
  'bubble-think': edged(CLOUD, WHITE, INK, 11),
  'bubble-shout': edged(burst(28, [235, 165, 215, 170], 0.8), WHITE, INK, 11),
  wow:
    edged(burst(24, [240, 165, 220, 170], 0.82), RED, INK, 9) +
    moved('scale(.72)', shout('대박', YELLOW, -7)),
  gasp: shout('헐!', '#5fd0ff', -6),
  laugh: moved('rotate(-6)', edged(words('ㅋㅋㅋ', ROUND, 430), YELLOW, INK, 14)),
  really: shout('실화?', PINK, 5),
  wait: shout('잠깐!', ORANGE, -5),
  tip: tag('꿀팁', YELLOW, INK, 250),
  best:
    soft(burst(36, [215, 190]), ORANGE, 10) +
    line(disc(160), WHITE, 7) +
    moved('rotate(-8)', fill(words('추천', LOUD, 250), WHITE)),
  new: tag('NEW', RED, WHITE),
  before: tag('BEFORE', INK, WHITE, 360),
  after: tag('AFTER', GREEN, WHITE, 310),
  versus: shout('VS', RED, -8),
};
