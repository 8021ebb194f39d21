/**
 * Draws frames and small ornaments at slightly random places. The middle of a photo stays free, because faces are
 * there.
 */
import { pick, type Random, seededRandom } from '#layers/effects/seeded-random.ts';
import { clamp } from '#shared/numbers.ts';
import { boardOf, boxNode, framedWindow, hasDarkPaper, r1, wholeOf, windowBox } from '../kit/board.ts';
import { isWide } from '../kit/scene-context.ts';
import type { ChapterNote } from '../parts/chapter.ts';
import type { StageScene, TapeColour } from '../plan/stage-plan.ts';
import { LEVELS, type NodeSpec } from '../stage-nodes.ts';
import { type DecorSetting, ornament } from './decor-files.ts';

/**
 * Rounds to a tenth of a degree, so -12.3456 becomes `rotate(-12.3deg)`. Positive angles turn
 * clockwise.
 */
const turned = (degrees: number) => `rotate(${r1(degrees)}deg)`;

/** Returns the border around the photo window. */
export function matNode(key: string, { theme, aspect, palette }: DecorSetting): NodeSpec | null {
  const frame = theme.decor?.frame;
  if (!frame || frame === 'none' || !framedWindow(theme, aspect)) return null;
  const [border, colour] = frame === 'ivory' ? [16, '#EFE6D3'] : [12, '#FBF8F2'];
  const { x, y, w, h } = windowBox(theme, aspect);
  // In calm themes photos fade to dark between scenes, and a filled border would flash there.
  const fill =
    theme.feel === 'calm'
      ? { border: `${border}px solid ${colour}`, boxSizing: 'border-box' }
      : { background: colour };
  const boxShadow = hasDarkPaper(palette)
    ? '0 26px 70px rgba(0, 0, 0, 0.55)'
    : '0 22px 56px rgba(40, 32, 20, 0.22)';
  // Grows the window by the border on all four sides. With a border of 16, a window of 1000 by 600
  // at (100, 80) gives a box of 1032 by 632 at (84, 64). The calm variant needs `border-box` for
  // this, because otherwise its border would be added outside the enlarged box.
  const box = { x: x - border, y: y - border, w: w + 2 * border, h: h + 2 * border };
  return boxNode(key, box, { ...fill, borderRadius: 3, zIndex: LEVELS.mat, boxShadow });
}

/** Each corner has a name, a place in shares of the window, and a rotation. */
const CORNERS = [
  ['tl', 0, 0, 135],
  ['tr', 1, 0, -135],
  ['br', 1, 1, -45],
  ['bl', 0, 1, 45],
] as const;

export function cornerNode(key: string, setting: DecorSetting): NodeSpec | null {
  const { theme, aspect } = setting;
  if (!theme.decor?.ornaments?.corners || !framedWindow(theme, aspect)) return null;
  const frame = windowBox(theme, aspect);
  const { w, h, at } = ornament(setting.base, 'paper-corner', isWide(setting) ? 92 : 84);
  // Puts the bottom centre of each piece exactly on a window corner and turns it about that point,
  // which is why the origin is `50% 100%`. Unturned, a piece points up. Turned by 135 degrees it
  // points down and to the right, so the top left piece reaches into the window, and the other
  // angles do the same for their corners.
  const corners = CORNERS.map(([name, across, down, angle]) =>
    at(`${key}-orn-${name}`, frame.x + across * frame.w - w / 2, frame.y + down * frame.h - h, {
      transform: turned(angle),
      transformOrigin: '50% 100%',
      opacity: 0.97,
    }),
  );
  // The wrapper starts at the board's origin, so the children can keep their board coordinates.
  return boxNode(key, wholeOf(boardOf(aspect)), { zIndex: LEVELS.corners }, corners);
}

/** Returns warm light over one corner of the board. The builder fades it in and out. */
export function leakNode(key: string, setting: DecorSetting, seed: number): NodeSpec {
  // The constant makes this sequence start from another number than the one in `ornamentNodes`,
  // even when both get the same seed.
  const random = seededRandom(seed ^ 0x1eaf);
  const { width, height } = boardOf(setting.aspect);
  const { w, h, at } = ornament(setting.base, 'light-leak-warm', (isWide(setting) ? 0.5 : 0.8) * width);
  // Leaves 45 percent of the width on the board, at the right or at the left. With `w` at 960 on a
  // board of 1920, `x` is 1488 or -528. The next line decides separately between bottom and top,
  // so each of the four corners can come up.
  const x = random() < 0.5 ? width - 0.45 * w : -0.55 * w;
  const y = random() < 0.5 ? height - 0.45 * h : -0.55 * h;
  const transform = turned(40 * random() - 20);
  return at(key, x, y, { zIndex: LEVELS.passingLight, opacity: 0, mixBlendMode: 'screen', transform });
}

/** Places tape on the top corners only, because captions and the page counter need the lower ones. */
function windowTapes(key: string, setting: DecorSetting, colour: TapeColour, random: Random): NodeSpec[] {
  const frame = windowBox(setting.theme, setting.aspect);
  // On a wide board the tape takes 16 percent of the window's width, up to 180 pixels. On a
  // vertical one it takes 24 percent, held between 150 and 230, so a window of 900 gives 216. The
  // next line varies this by up to 5 percent either way.
  const usual = isWide(setting) ? Math.min(180, 0.16 * frame.w) : clamp(0.24 * frame.w, 150, 230);
  const { w, h, at } = ornament(setting.base, `tape-${colour}`, usual * (0.95 + 0.1 * random()));
  const inset = isWide(setting) ? 22 : 12;
  // `inwards` points from the corner towards the window's middle: 1 at the left, -1 at the right.
  // It mirrors both the angle and the inset.
  return [1, -1].map((inwards, index) => {
    const transform = turned(-45 * inwards + 12 * random() - 6);
    const slide = 20 * random() - 10;
    // Half of `slide` moves the centre sideways and the same half moves it vertically. This shifts
    // the tape by up to 5 pixels on each axis, roughly along its own length, so it still crosses
    // the corner.
    const x = frame.x + index * frame.w + inwards * (inset + slide / 2);
    return at(`${key}-orn-tape${index}`, x - w / 2, frame.y + inset - slide / 2 - h / 2, {
      transform,
      opacity: 0.96,
    });
  });
}

function leaf(key: string, setting: DecorSetting, random: Random): NodeSpec {
  const { width, height } = boardOf(setting.aspect);
  const share = (isWide(setting) ? 0.24 : 0.42) * (0.92 + 0.16 * random());
  const { w, h, at } = ornament(setting.base, 'leaf-pressed', share * width);
  const x = width - w * (0.86 + 0.08 * random());
  // The factor can exceed 1, so the leaf may hang over the lower edge or stay clear of it. With
  // `h` at 400 on a wide board, its unturned box ends between 8 pixels below the edge and 32 above
  // it.
  const y = height - h * (0.92 + 0.1 * random()) - (isWide(setting) ? 24 : 60);
  return at(`${key}-orn-leaf`, x, y, { transform: turned(-12 + 18 * random() - 9), opacity: 0.94 });
}

function noteTape(
  key: string,
  base: string,
  colour: TapeColour,
  note: ChapterNote,
  random: Random,
): NodeSpec {
  const { w, h, at } = ornament(base, `tape-${colour}`, Math.min(200, note.w / 2));
  // Centres the tape on the note's top edge, give or take 15 pixels. The angle follows the note's
  // own tilt within 5 degrees.
  const x = note.x + note.w / 2 - w / 2 + 30 * random() - 15;
  const transform = turned(note.angle + 10 * random() - 5);
  return at(`${key}-orn-notetape`, x, note.y - h / 2, { transform, opacity: 0.95 });
}

function sparkles(key: string, base: string, card: { w: number; h: number }, random: Random): NodeSpec {
  const { w, at } = ornament(base, 'star-sparkles', card.w * (0.26 + 0.06 * random()));
  // Measured from the card's own top left corner, with a gap of 5 to 9 percent at the right.
  const x = card.w - w - card.w * (0.05 + 0.04 * random());
  return at(`${key}-orn-spark`, x, card.h * (0.06 + 0.05 * random()), { opacity: 0.8 });
}

function ribbon(key: string, setting: DecorSetting, top: number, random: Random): NodeSpec {
  const { width } = boardOf(setting.aspect);
  const { w, at } = ornament(setting.base, 'ribbon-gold', (isWide(setting) ? 0.2 : 0.34) * width);
  return at(`${key}-orn-ribbon`, (width - w) / 2, top, {
    transform: turned(6 * random() - 3),
    opacity: 0.92,
  });
}

interface OrnamentPlaces {
  scene: StageScene;
  key: string;
  seed: number;
  card: { w: number; h: number; note?: ChapterNote | null } | null;
  /** Top edge of the ribbon. */
  closeY: number | null;
}

/** Returns what enters and leaves with a scene. `nodes` belong in its box, `card` inside its chapter card. */
export function ornamentNodes(setting: DecorSetting, { scene, key, seed, card, closeY }: OrnamentPlaces) {
  const wanted = setting.theme.decor?.ornaments ?? {};
  const tapes = wanted.tapes ?? [];
  // All ornaments below draw from this one sequence, and a skipped one draws nothing. Adding,
  // removing or reordering a draw therefore changes the ornaments after it for the same seed.
  const random = seededRandom(seed ^ 0xa11ce);
  const isFramed =
    scene.media.length > 0 && scene.part !== 'bleed' && framedWindow(setting.theme, setting.aspect);
  const nodes: NodeSpec[] = [];
  const onCard: NodeSpec[] = [];
  // The colour is picked before `windowTapes` runs, so both window tapes share it. The note's tape
  // picks again and may differ.
  if (isFramed && tapes.length > 0) nodes.push(...windowTapes(key, setting, pick(random, tapes), random));
  if (wanted.leaf && scene.part === 'open-title') nodes.push(leaf(key, setting, random));
  if (card?.note && tapes.length > 0)
    onCard.push(noteTape(key, setting.base, pick(random, tapes), card.note, random));
  if (wanted.sparkle && card) onCard.push(sparkles(key, setting.base, card, random));
  // Compared with null because 0 is a valid top edge.
  if (wanted.ribbon && closeY !== null) nodes.push(ribbon(key, setting, closeY, random));
  return { nodes, card: onCard };
}
