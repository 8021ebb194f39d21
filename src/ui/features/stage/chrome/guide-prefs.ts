import { asRecord } from '#shared/record.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';

const GUIDES_KEY = 'stage-guides';

export const STAGE_PLATFORMS = ['none', 'youtube', 'instagram', 'tiktok'] as const;
export type StagePlatform = (typeof STAGE_PLATFORMS)[number];
export type Platform = Exclude<StagePlatform, 'none'>;

interface GuidePrefs {
  /** Shades the areas that the platform's buttons and texts cover. */
  deadzone: boolean;
  grid: boolean;
  platform: StagePlatform;
}

/** If any stored field is invalid, all defaults are used. */
export function readStageGuides(): GuidePrefs {
  const { deadzone, grid, platform: id } = asRecord(readKept(GUIDES_KEY)) ?? {};
  const platform = STAGE_PLATFORMS.find((known) => known === id);
  return platform && typeof deadzone === 'boolean' && typeof grid === 'boolean'
    ? { deadzone, grid, platform }
    : { deadzone: false, grid: false, platform: 'none' };
}

export const guidePrefs = createStore(readStageGuides());

export function setGuides(change: Partial<GuidePrefs>): void {
  guidePrefs.set(change);
  writeKept(GUIDES_KEY, guidePrefs.get());
}
