import { existsSync } from 'node:fs';
import { resolve } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';
import { roundTo } from '#shared/numbers.ts';
import type { SegmentAngle } from '#shared/render/render-payload.ts';

/** Finds the file of a cut's second camera. Only files of the source library may be read. */
export function createAngleFile(getSourceMediaDir: () => string) {
  return function angleFile({ path, offset }: SegmentAngle): SegmentAngle | null {
    const file = resolve(path);
    if (!isPathInside(resolve(getSourceMediaDir()), file) || !existsSync(file)) return null;
    return { path: file, offset: roundTo(offset, 3) };
  };
}
