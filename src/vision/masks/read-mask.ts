/** Hands the stage the very mask that the film is going to read. */

import { readFile } from 'node:fs/promises';
import type { Handler } from '#bridge/contract.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { coverFor, hasFrameTimes, MASK_BYTES_PER_SECOND_MAX, type StoredMask } from './person-mask.ts';

export interface MaskServices {
  isTimelineSourceAllowed(projectId: string, videoPath: string): Promise<boolean>;
  fingerprintFile(path: string): Promise<string>;
  readMasks(projectId: string): Promise<StoredMask[]>;
}

export function createMaskReader(services: MaskServices): Handler<'qx:shorts:person-mask:read'> {
  return async (_event, payload) => {
    const { projectId, videoPath, start, end } = payload ?? {};
    if (!isValidId(projectId)) return failed('invalid-id');
    if (typeof videoPath !== 'string' || !videoPath) return failed('invalid-path');
    if (!(await services.isTimelineSourceAllowed(projectId, videoPath))) return failed('invalid-path');
    const print = await services.fingerprintFile(videoPath).catch(() => null);
    if (!print) return failed('invalid-path');
    if (typeof start !== 'number' || typeof end !== 'number' || !(end > start))
      return failed('invalid-range');

    const mask = coverFor(await services.readMasks(projectId), print, start, end);
    if (!mask) return failed('missing');
    const { path, fileBytes, tb, t0, ticks, ...head } = mask;
    if (fileBytes > (mask.end - mask.start) * MASK_BYTES_PER_SECOND_MAX) return failed('too-big');
    const bytes = await readFile(path).catch(() => null);
    if (!bytes) return failed('missing');
    return { ok: true, meta: hasFrameTimes(mask) ? { ...head, tb, t0, ticks } : head, bytes };
  };
}
