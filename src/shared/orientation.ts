// Rotation and mirroring of the source, and what they mean for crops and positions. Aligns are in percent, 50 is the
// centre. Preview and render use the same rules.
import { roundTo } from './numbers.ts';
import {
  type Design,
  type DualFrame,
  type FramePart,
  MAX_PLACE_SIZE,
  MIN_PLACE_SIZE,
  type Rotation,
  type SourceCrop,
  type VideoPlace,
} from './project/project-types.ts';
import { asRecord } from './record.ts';

/** A source crop that keeps less than this share of the picture is taken for a mistake. */
const MIN_SOURCE_CROP_AREA = 0.35;

export function normalizeRotate(value: unknown): Rotation {
  return value === 90 || value === 180 || value === 270 ? value : 0;
}

/**
 * The rotation after turning the visible picture to the right. A mirrored picture turns the other way, because it is
 * mirrored after the rotation.
 */
export function turnedRight({ rotate = 0, mirror }: Pick<Design, 'rotate' | 'mirror'>, degrees: number) {
  return normalizeRotate((rotate + (mirror ? 360 - degrees : degrees)) % 360);
}

/** A cut's own mirroring takes precedence over the clip's. */
export function segmentMirrored(own: unknown, clipMirror: unknown): boolean {
  return typeof own === 'boolean' ? own : clipMirror === true;
}

/** Converts a horizontal align between the mirrored and the unmirrored picture. */
export function alignXFor<Value>(value: Value, fromMirrored: boolean, toMirrored: boolean): Value | number {
  return fromMirrored !== toMirrored && typeof value === 'number' ? 100 - value : value;
}

export function alignFor<Part extends FramePart | undefined>(
  part: Part,
  fromMirrored: boolean,
  toMirrored: boolean,
): Part {
  if (fromMirrored === toMirrored || typeof part?.alignX !== 'number') return part;
  return { ...part, alignX: 100 - part.alignX };
}

export function dualFrameFor<Dual extends Partial<DualFrame>>(
  dual: Dual,
  fromMirrored: boolean,
  toMirrored: boolean,
): Dual {
  if (fromMirrored === toMirrored || !asRecord(dual)) return dual;
  const turned = { ...dual };
  if (dual.top) turned.top = alignFor(dual.top, fromMirrored, toMirrored);
  if (dual.bottom) turned.bottom = alignFor(dual.bottom, fromMirrored, toMirrored);
  return turned;
}

/**
 * Moves hand-set aligns with a picture that turns by `delta` degrees. At 90 and 270 the window changes its shape, so it
 * keeps to the same side of the picture but not to the same pixels. An align of 50 is left out, since absent means the
 * centre.
 */
export function rotatedAlign<Part extends FramePart>(part: Part, delta: number, mirrored = false): Part {
  const turn = normalizeRotate(((delta % 360) + 360) % 360);
  if (turn === 0 || !asRecord(part)) return part;
  const { alignX: x = 50, alignY: y = 50, ...rest } = part;
  const seen = mirrored && turn !== 180 ? 360 - turn : turn;
  const [alignX, alignY] = seen === 90 ? [100 - y, x] : seen === 180 ? [100 - x, 100 - y] : [y, 100 - x];
  return { ...rest, ...(alignX !== 50 && { alignX }), ...(alignY !== 50 && { alignY }) } as Part;
}

/** The part of the source without its black bars; null when there is nothing to crop. */
export function normalizeSourceCrop(value: unknown): SourceCrop | null {
  const box = asRecord(value);
  const sides = [box?.x, box?.y, box?.w, box?.h];
  if (!sides.every((side) => typeof side === 'number' && side >= 0 && side <= 1)) return null;
  const [x, y, w, h] = (sides as number[]).map((side) => roundTo(side, 6)) as [
    number,
    number,
    number,
    number,
  ];
  const inside = w > 0 && h > 0 && x + w <= 1 + 1e-6 && y + h <= 1 + 1e-6;
  const whole = w >= 1 && h >= 1;
  return inside && !whole && w * h >= MIN_SOURCE_CROP_AREA - 1e-9 ? { x, y, w, h } : null;
}

export function cleanVideoPlace(value: unknown): VideoPlace | null {
  const place = asRecord(value);
  if (!place || Object.keys(place).some((key) => key !== 'x' && key !== 'y' && key !== 'size')) return null;
  const { x, y, size } = place;
  if (typeof x !== 'number' || typeof y !== 'number' || typeof size !== 'number') return null;
  if (!(x >= 0 && x <= 1 && y >= 0 && y <= 1 && size >= MIN_PLACE_SIZE && size <= MAX_PLACE_SIZE))
    return null;
  return { x: roundTo(x, 3), y: roundTo(y, 3), size: roundTo(size, 2) };
}
