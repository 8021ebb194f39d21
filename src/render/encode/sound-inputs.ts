import type { BgmMix } from '#audio/audio-graph.ts';
import { clamp, finiteNumber, looseNumber } from '#shared/numbers.ts';
import {
  DEFAULT_BGM_VOLUME,
  MAX_BGM_GAIN,
  MAX_BGM_VOLUME,
  MIN_BGM_VOLUME,
  type Narration,
} from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';

export interface BgmSelection extends BgmMix {
  id: string;
}

type NarrationSelection = Pick<Narration, 'path' | 'from' | 'volume'>;

/** Returns null for no music. */
export function normalizeBgmSelection(value: unknown): BgmSelection | null {
  const bgm = asRecord(value);
  if (typeof bgm?.id !== 'string' || !bgm.id || bgm.id === 'none') return null;
  const { gain } = bgm;
  return {
    id: bgm.id,
    volume: clamp(looseNumber(bgm.volume) || DEFAULT_BGM_VOLUME, MIN_BGM_VOLUME, MAX_BGM_VOLUME),
    fade: bgm.fade !== false,
    ducking: bgm.ducking !== false,
    ...(typeof gain === 'number' && gain > 1 && gain <= MAX_BGM_GAIN && { gain }),
  };
}

/** `isAllowed` checks that the path is in the narration folder. Returns null for no narration. */
export function normalizeNarration(
  value: unknown,
  isAllowed: (path: string) => boolean,
): NarrationSelection | null {
  const narration = asRecord(value);
  const volume = finiteNumber(narration?.volume);
  const path = narration?.path;
  if (volume === null || typeof path !== 'string' || !path || !isAllowed(path)) return null;
  return { path, from: Math.max(0, finiteNumber(narration?.from) ?? 0), volume: clamp(volume, 0, 1) };
}
