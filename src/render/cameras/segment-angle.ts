import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';
import { roundTo } from '#shared/numbers.ts';
import { MAX_ANGLE_OFFSET_SECONDS } from '#shared/project/editor-limits.ts';
import { asRecord } from '#shared/record.ts';
import type { SegmentAngle } from '#shared/render/render-payload.ts';

/** Validates the second camera of a cut. Only files of the source library may be read. */
export function createSegmentAngleCheck(getSourceMediaDir: () => string) {
  return function normalizeSegmentAngle(value: unknown): SegmentAngle | null {
    const { path, offset } = asRecord(value) ?? {};
    if (typeof path !== 'string' || !path || typeof offset !== 'number') return null;
    if (!(Math.abs(offset) <= MAX_ANGLE_OFFSET_SECONDS)) return null;
    const file = resolve(path);
    if (!isPathInside(resolve(getSourceMediaDir()), file) || !existsSync(file)) return null;
    return { path: file, offset: roundTo(offset, 3) };
  };
}
