/**
 * Animations of pictures, from one table: as numbers for the stage and as expressions for ffmpeg. `u` is the time since
 * the layer appeared.
 */
import { FINAL_FRAME_RATE } from '#shared/limits.ts';
import { decimalText, roundTo } from '#shared/numbers.ts';
import type { IMAGE_LAYER_ANIMS } from '#shared/project/project-types.ts';

type ImageAnim = (typeof IMAGE_LAYER_ANIMS)[number];

/** Distances are shares of the drawn width, angles are in radians, rates in cycles per second, times in seconds. */
export const MOTION = {
  bounce: { rate: 1.8, amount: 0.12 },
  float: { rate: 0.45, amount: 0.06 },
  shake: { rate: 9, amount: 0.035 },
  pulse: { rate: 1.4, amount: 0.08 },
  heartbeat: { period: 0.9, first: 0.12, second: 0.34, big: 0.14, small: 0.09, width: 0.0018 },
  pop: { up: 0.18, settle: 0.32, over: 1.15 },
  spin: { rate: 0.6 },
  wiggle: { rate: 2.5, amount: 0.2 },
} as const;

const { bounce, float, shake, pulse, heartbeat, pop, spin, wiggle } = MOTION;
const LEAST_POP = 0.05;

/**
 * The maximum drawn height of a picture. Rotating pictures need a square as large as their diagonal, which would take
 * gigabytes for a long screenshot, so the part far below the frame is cut off.
 */
export function mostHeight(anim: ImageAnim | undefined, frameHeight: number): number {
  return anim === 'spin' || anim === 'wiggle' ? Math.round(1.25 * frameHeight) : Number.POSITIVE_INFINITY;
}

// ---- For the stage ----------------------------------------------------------------------------------------

/** Offsets are shares of the drawn width. Scale and clockwise angle are relative to the picture's centre. */
export interface ImageMotion {
  dx: number;
  dy: number;
  scale: number;
  angle: number;
}

const swing = ({ rate, amount }: { rate: number; amount: number }, u: number) =>
  amount * Math.sin(2 * Math.PI * rate * u);

const STATES: Record<ImageAnim, (u: number) => Partial<ImageMotion>> = {
  bounce: (u) => ({ dy: -Math.abs(Math.sin(Math.PI * bounce.rate * u)) * bounce.amount }),
  float: (u) => ({ dy: swing(float, u) }),
  shake: (u) => ({ dx: swing(shake, u) }),
  pulse: (u) => ({ scale: 1 + swing(pulse, u) }),
  heartbeat(u) {
    const { period, first, second, big, small, width } = heartbeat;
    const beat = (at: number) => Math.exp(-(((Math.max(0, u) % period) - at) ** 2) / width);
    return { scale: 1 + big * beat(first) + small * beat(second) };
  },
  pop(u) {
    const { up, settle, over } = pop;
    if (u < up) return { scale: Math.max(LEAST_POP, (over * u) / up) };
    return { scale: u < settle ? over - ((over - 1) * (u - up)) / (settle - up) : 1 };
  },
  spin: (u) => ({ angle: 2 * Math.PI * spin.rate * u }),
  wiggle: (u) => ({ angle: swing(wiggle, u) }),
};

export function imageMotionAt(anim: ImageAnim | undefined, u: number): ImageMotion {
  return { dx: 0, dy: 0, scale: 1, angle: 0, ...(anim && STATES[anim](u)) };
}

// ---- For the film -----------------------------------------------------------------------------------------

/**
 * `rotate` smears a picture's outermost pixels. A transparent border keeps the edge smooth and in place. Colours are
 * multiplied by their alpha meanwhile, because the border's black would otherwise be visible.
 */
const CLEAR_RIM = ',format=gbrap,premultiply=inplace=1,pad=iw+4:ih+4:2:2:black@0';

const computed = (value: number) => decimalText(roundTo(value, 6));
const sine = (rate: number, u: string) => `sin(2*PI*${rate}*${u})`;

function scaleExpr(anim: 'pulse' | 'heartbeat' | 'pop', u: string): string {
  const since = `max(0,${u})`;
  if (anim === 'pulse') return `(1+${pulse.amount}*${sine(pulse.rate, u)})`;
  if (anim === 'heartbeat') {
    const { period, first, second, big, small, width } = heartbeat;
    const beat = (at: number) => `exp(-pow(mod(${since},${period})-${at},2)/${width})`;
    return `(1+${big}*${beat(first)}+${small}*${beat(second)})`;
  }
  const { up, settle, over } = pop;
  const back = `${over}-${computed(over - 1)}*(${since}-${up})/${computed(settle - up)}`;
  return `max(${LEAST_POP},if(lt(${since},${up}),${over}*${since}/${up},if(lt(${since},${settle}),${back},1)))`;
}

/** Repeats a still picture for each frame of the exported video between `from` and `to`. */
function repeated(from: number, to: number, frameRate: number): string {
  const first = Math.max(0, Math.floor(from * frameRate));
  const count = Math.max(1, Math.ceil(to * frameRate) - first);
  // A still has a time base of 1/25 second, in which several frames would get the same timestamp.
  return `,loop=loop=${count}:size=1:start=0,settb=AVTB,setpts=(N+${first})/(${decimalText(frameRate)}*TB)`;
}

interface MotionOptions {
  /** When the animation began. In a still, that is before 0. */
  from: number;
  to: number;
  drawWidth: number;
  /** The left edge without animation. */
  x: number;
  y: number;
  /** The file itself is animated and already has its frames. */
  streamed?: boolean;
  /** Frame rate of the video below. */
  frameRate?: number;
}

/** `chain` belongs at the end of the picture's chain; `x` and `y` are options of the `overlay` that places it. */
export function imageMotionFilter(
  anim: ImageAnim | undefined,
  { from, to, drawWidth, x, y, streamed, frameRate = FINAL_FRAME_RATE }: MotionOptions,
): { chain: string; x: string; y: string } {
  const u = `(t${from < 0 ? '+' : '-'}${computed(Math.abs(from))})`;
  const width = Math.max(2, Math.round(drawWidth));
  const atRest = { chain: '', x: String(x), y: String(y) };
  const reach = ({ amount }: { amount: number }) => computed(amount * width);
  const stream = streamed ? '' : repeated(from, to, frameRate);
  // Centres the picture by its actual size, because calculating the size again could be off by a pixel.
  const centredX = `'${x}+(${width}-w)/2'`;
  const turned = (angle: string) => ({
    // Unpainted corners would show earlier frames, so they are filled with transparency.
    chain: `${CLEAR_RIM}${stream},rotate=a='${angle}':c=black@0:ow='hypot(iw-4,ih-4)':oh=ow,unpremultiply=inplace=1`,
    x: centredX,
    y: `'${y}+(sqrt(max(0,w*w-${width * width}))-h)/2'`,
  });

  switch (anim) {
    case undefined:
      return atRest;
    case 'bounce':
      return { ...atRest, y: `'${y}-abs(sin(PI*${bounce.rate}*${u}))*${reach(bounce)}'` };
    case 'float':
      return { ...atRest, y: `'${y}+${sine(float.rate, u)}*${reach(float)}'` };
    case 'shake':
      return { ...atRest, x: `'${x}+${sine(shake.rate, u)}*${reach(shake)}'` };
    case 'spin':
      return turned(`2*PI*${spin.rate}*${u}`);
    case 'wiggle':
      return turned(`${wiggle.amount}*${sine(wiggle.rate, u)}`);
    default: {
      const scaled = `max(trunc(${width}*${scaleExpr(anim, u)}/2)*2,2)`;
      return {
        chain: `${stream},scale=w='${scaled}':h='max(round(ow*ih/iw/2)*2,2)':eval=frame`,
        x: centredX,
        y: `'${y}+h*(${width}/w-1)/2'`,
      };
    }
  }
}
