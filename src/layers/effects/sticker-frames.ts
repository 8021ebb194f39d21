/** Our own animated stickers as subtitle documents: one second, drawn frame by frame, which loops smoothly. */
import { documentText, shapeStyleLine } from '#ass/ass-lines.ts';
import { dialogueLine } from '#ass/ass-text.ts';
import { FRAMES, SIZE, type StickerId } from '#media/emoji/own-stickers.ts';
import { ANIM_FPS } from '#shared/project/layers/animated-picture.ts';
import { alpha, ass, normalizePath } from './effect-drawing.ts';
import {
  along,
  anger,
  boxAt,
  circle,
  drop,
  heart,
  outline,
  sparkle,
  star,
  TURN,
  times,
  whole,
  zee,
} from './shapes.ts';

/**
 * `place` fills in what an element leaves out: the middle of the square, scale 1 and no rotation.
 * `piece` adds full opacity, a white border colour and no border.
 */
interface Element {
  /** A path centred on (0, 0). */
  shape: string;
  color: string;
  opacity?: number;
  border?: number;
  borderColor?: string;
  x?: number;
  y?: number;
  /**
   * Multiplies the path's own numbers. A path drawn from -1 to 1 needs its size in pixels here,
   * such as 190, while one already drawn in pixels stays near 1.
   */
  scale?: number;
  /**
   * `sx` and `sy` stretch along the shape's own axes, because `place` applies them before it
   * rotates.
   */
  sx?: number;
  sy?: number;
  /** In degrees, clockwise. */
  rot?: number;
}

const RED = '#ff3b5c';
const PINK = '#ff8fab';
const YELLOW = '#ffd23f';
const ORANGE = '#ff8c1a';
const BLUE = '#46b4ff';
const GREEN = '#2ec27e';
const PURPLE = '#9b6bff';
const WHITE = '#ffffff';

/**
 * The loop closes only if `turns` grows by a whole number while `t` goes from 0 to 1, or by a half
 * under `Math.abs`.
 */
const wave = (turns: number, phase = 0) => Math.sin(TURN * (turns + phase));
/** The progress from 0 to 1 of one of several things that follow each other. */
const lifeOf = (t: number, lead: number) => (t + lead) % 1;
/**
 * Falls evenly from 1 at `from` to 0 at the end of the life: with `from` 0.7, a life of 0.85 gives
 * 0.5. Reaching 0 hides the jump back to the start.
 */
const fading = (life: number, from: number, before = 1) => (life < from ? before : (1 - life) / (1 - from));

// These paths reach from about -1 to 1, and are scaled to their size.
const FLAME =
  'm 0 -1 b 0.35 -0.5 0.75 -0.1 0.7 0.35 b 0.65 0.85 -0.65 0.85 -0.7 0.35 ' +
  'b -0.75 -0.05 -0.3 -0.25 -0.15 -0.6 b -0.05 -0.35 0.1 -0.3 0 -1';
const CHECK = 'm -1 0 l -0.76 -0.24 l -0.3 0.45 l 0.76 -0.75 l 1 -0.51 l -0.3 0.834';
const ARROW_DOWN = 'm -0.28 -1 l 0.28 -1 l 0.28 0 l 0.7 0 l 0 1 l -0.7 0 l -0.28 0';

/**
 * Takes 19 points, 15 degrees apart, from the left over the top and the right to the bottom.
 */
const arc = (radius: number) => times(19, (step) => along(TURN * (0.5 + (0.75 * step) / 18), radius));
/**
 * The inner arc runs backwards so that both arcs form one closed band, 60 wide. The stem begins at
 * 100, inside the band's end at 110, so no gap shows.
 */
const HOOK = `${outline([...arc(110), ...arc(50).reverse()])} ${boxAt(-30, 100, 60, 75)}`;

/** The elements of a frame at `t`, from 0 to 1. Later elements are drawn above earlier ones. */
const DRAWINGS: Record<StickerId, (t: number) => Element[]> = {
  'heart-pop': (t) => [
    { shape: heart(240), color: RED, y: 300, scale: 1 + 0.1 * wave(2 * t), border: 10 },
    ...[110, 400, 256].map((x, index) => {
      const life = lifeOf(t, index / 3);
      const [y, scale] = [300 - 250 * life, 0.6 + 0.6 * life];
      return { shape: heart(80), color: PINK, x, y, scale, opacity: fading(life, 0.7), border: 6 };
    }),
  ],
  'heart-beat': (t) => {
    // A narrow bell curve that peaks at `t` 0.08 and 0.58, so the heart beats twice per loop. It
    // is almost 0 where the halves meet, which keeps the jump there tiny.
    const beat = Math.exp(-(((t % 0.5) - 0.08) ** 2) / 0.002);
    return [{ shape: heart(300), color: RED, scale: 1 + 0.18 * beat, border: 12 }];
  },
  exclaim: (t) => {
    const [rot, bounce] = [10 * wave(3 * t), 8 * Math.abs(wave(t))];
    return [
      { shape: boxAt(-34, -170, 68, 230), color: RED, y: 250 + bounce, rot, border: 10 },
      { shape: circle(40), color: RED, y: 380 + bounce, rot, border: 10 },
    ];
  },
  question: (t) => [
    { shape: HOOK, color: PURPLE, y: 190, rot: 12 * wave(t), border: 10 },
    { shape: circle(38), color: PURPLE, y: 420 + 10 * wave(2 * t), border: 10 },
  ],
  sweat: (t) => {
    // Half a loop ahead of the large drop, so this one starts again at the top when `t` is 0.5.
    const life = lifeOf(t, 0.5);
    return [
      { shape: drop(240), color: BLUE, x: 300, y: 150 + 200 * t, opacity: fading(t, 0.8), border: 8 },
      {
        shape: drop(140),
        color: BLUE,
        x: 170,
        y: 200 + 160 * life,
        opacity: fading(life, 0.8, 0.9),
        border: 6,
      },
    ];
  },
  sparkles: (t) => [
    { shape: sparkle(240), color: YELLOW, x: 230, y: 250, scale: 0.75 + 0.35 * wave(t), rot: 20 * wave(t) },
    {
      shape: sparkle(120),
      color: WHITE,
      x: 370,
      y: 140,
      scale: 0.6 + 0.4 * wave(t, 0.33),
      border: 6,
      borderColor: YELLOW,
    },
    { shape: sparkle(140), color: YELLOW, x: 360, y: 380, scale: 0.6 + 0.4 * wave(t, 0.66) },
  ],
  fire: (t) => [
    {
      shape: FLAME,
      color: ORANGE,
      y: 280,
      scale: 190,
      sx: 1 + 0.06 * wave(2 * t),
      sy: 1 + 0.08 * wave(3 * t, 0.25),
    },
    {
      shape: FLAME,
      color: YELLOW,
      y: 330,
      scale: 110,
      sx: 1 + 0.08 * wave(3 * t, 0.5),
      sy: 1 + 0.1 * wave(2 * t),
    },
  ],
  'star-spin': (t) => [{ shape: star(330), color: YELLOW, rot: 360 * t, border: 10, borderColor: ORANGE }],
  // `Math.max` cuts off the negative half of each swing, so the sign swells twice and rests at its
  // normal size in between.
  anger: (t) => [{ shape: anger(340, 0.26), color: RED, scale: 1 + 0.12 * Math.max(0, wave(2 * t)) }],
  zzz: (t) =>
    times(3, (index) => {
      const life = lifeOf(t, index / 3);
      const [x, y, scale] = [130 + 250 * life, 420 - 320 * life, 0.6 + 0.9 * life];
      return { shape: zee(120, 0.3), color: BLUE, x, y, scale, opacity: fading(life, 0.75), border: 6 };
    }),
  check: (t) => [{ shape: CHECK, color: GREEN, scale: 170 * (1 + 0.1 * Math.max(0, wave(t))), border: 10 }],
  'arrow-down': (t) => [
    { shape: ARROW_DOWN, color: RED, y: 240 + 50 * Math.abs(wave(t / 2)), scale: 150, border: 10 },
  ],
};

/** Returns the element's path on the square, in whole pixels. */
function place({ shape, x = SIZE / 2, y = SIZE / 2, scale = 1, sx = 1, sy = 1, rot = 0 }: Element): string {
  const [cos, sin] = along((rot / 360) * TURN, 1);
  // Replaces each pair of numbers and leaves the drawing commands between them alone. Coordinates
  // must therefore come in pairs separated by one space.
  return shape.replace(/(-?[\d.]+) (-?[\d.]+)/g, (_, across, down) => {
    const [px, py] = [across * scale * sx, down * scale * sy];
    return whole`${x + px * cos - py * sin} ${y + px * sin + py * cos}`;
  });
}

/**
 * Makes one event that lasts a single frame and ends when the next frame's begins. All events
 * share layer 0, so their order in the document decides what covers what.
 */
function piece(element: Element, frame: number): string {
  const { color, opacity = 1, border, borderColor = WHITE } = element;
  const { path, least } = normalizePath(place(element));
  // The border gets the same alpha as the fill, so both fade together.
  const edge = border ? `\\bord${border}\\3c${ass(borderColor)}\\3a${alpha(opacity)}` : '\\bord0';
  const text = `{\\an7\\pos(${least})\\p1\\1c${ass(color)}\\1a${alpha(opacity)}${edge}\\shad0}${path}{\\p0}`;
  return dialogueLine({ layer: 0, start: frame / ANIM_FPS, end: (frame + 1) / ANIM_FPS, style: 'S', text });
}

export function stickerAss(id: StickerId): string {
  // `t` stops one step short of 1, since that picture would equal the first and show twice when
  // the loop repeats.
  const frames = times(FRAMES, (frame) => DRAWINGS[id](frame / FRAMES).map((each) => piece(each, frame)));
  const styles = [shapeStyleLine('S', '&H00FFFFFF')];
  return documentText({ x: SIZE, y: SIZE }, { info: ['WrapStyle: 2'], styles, events: frames.flat() });
}
