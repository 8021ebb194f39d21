/**
 * Makes the colour table with which ffmpeg's `lut3d` converts HDR pictures for ordinary screens. It does what happens in
 * the editor, so that film and editor look alike: the browser dims the picture, and the stage brightens it again.
 */
export type HdrTransfer = 'hlg' | 'pq';
type Rgb = [red: number, green: number, blue: number];

/** Number of steps for each colour channel. With half as many, skin turns greenish. */
const SIZE = 33;
/** Brightness of white paper in an HDR picture, and the brightness at which the curve ends. */
const WHITE_NITS = 203;
const PEAK_NITS = 1000;

/**
 * Maps light to screen brightness as browsers do, both as shares of white. White paper gets about half of the screen's
 * brightness, the rest is left for highlights.
 */
const DIMMING = [
  [0, 0],
  [1.06, 0.52],
  [1.28, 0.597],
  [1.55, 0.658],
  [1.87, 0.716],
  [2.26, 0.776],
  [2.93, 0.855],
  [3.79, 0.922],
  [PEAK_NITS / WHITE_NITS, 1],
] as const;

/**
 * A dimmed picture becomes as bright as other videos when it is blended with this grey in the mode `color-dodge`. A little
 * room is left for highlights.
 */
export const HDR_LIFT = { grey: 98, opacity: 0.63 };

function lifted(value: number): number {
  const dodged = Math.min(1, value / (1 - HDR_LIFT.grey / 255));
  return value + HDR_LIFT.opacity * (dodged - value);
}

function dimmed(light: number): number {
  const next = DIMMING.findIndex(([from]) => from > light);
  if (next < 0) return 1;
  const [[x0, y0], [x1, y1]] = [DIMMING[next - 1]!, DIMMING[next]!];
  return y0 + ((light - x0) / (x1 - x0)) * (y1 - y0);
}

/** Converts the picture's stored values to light, as shares of white. */
const LIGHT: Readonly<Record<HdrTransfer, (signal: Rgb) => Rgb>> = {
  pq: (signal) =>
    signal.map((value) => {
      const power = value ** (1 / 78.84375);
      const share = Math.max(power - 0.8359375, 0) / (18.8515625 - 18.6875 * power);
      return (10_000 * share ** (1 / 0.1593017578125)) / WHITE_NITS;
    }) as Rgb,
  hlg: (signal) => {
    const scene = signal.map((value) =>
      value <= 0.5 ? value ** 2 / 3 : (Math.exp((value - 0.55991073) / 0.17883277) + 0.28466892) / 12,
    ) as Rgb;
    const brightness = 0.2627 * scene[0] + 0.678 * scene[1] + 0.0593 * scene[2];
    return scene.map((value) => (value * brightness ** 0.2 * PEAK_NITS) / WHITE_NITS) as Rgb;
  },
};

/** Converts HDR colour primaries to those of ordinary screens. */
const TO_SCREEN = [
  [1.6605, -0.5876, -0.0728],
  [-0.1246, 1.1329, -0.0083],
  [-0.0182, -0.1006, 1.1187],
] as const;

const encoded = (value: number) => (value <= 0.0031308 ? 12.92 * value : 1.055 * value ** (1 / 2.4) - 0.055);

export function screenColour(transfer: HdrTransfer, signal: Rgb): Rgb {
  const light = LIGHT[transfer](signal);
  const brightest = Math.max(...light);
  const gain = brightest > 0 ? dimmed(brightest) / brightest : 0;
  return TO_SCREEN.map((row) => {
    const value = row.reduce((sum, factor, index) => sum + factor * light[index]! * gain, 0);
    return lifted(encoded(Math.min(1, Math.max(0, value))));
  }) as Rgb;
}

/** Making a table takes a while, and every cut and still needs one. */
const made = new Map<HdrTransfer, string>();

export function hdrCube(transfer: HdrTransfer): string {
  const kept = made.get(transfer);
  if (kept) return kept;
  const steps = Array.from({ length: SIZE }, (_, index) => index / (SIZE - 1));
  const rows = steps.flatMap((blue) =>
    steps.flatMap((green) =>
      steps.map((red) =>
        screenColour(transfer, [red, green, blue])
          .map((value) => value.toFixed(5))
          .join(' '),
      ),
    ),
  );
  const cube = [`LUT_3D_SIZE ${SIZE}`, ...rows, ''].join('\n');
  made.set(transfer, cube);
  return cube;
}
