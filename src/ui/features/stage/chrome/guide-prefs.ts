import { asRecord } from '#shared/record.ts';
import { writeKept } from '#ui/kit/state/page-storage.ts';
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

const DEFAULTS: GuidePrefs = { deadzone: false, grid: false, platform: 'none' };

/** If any stored field is invalid, all defaults are used. */
export function readStageGuides(storage: Pick<Storage, 'getItem'>): GuidePrefs {
  try {
    const { deadzone, grid, platform: id } = asRecord(JSON.parse(storage.getItem(GUIDES_KEY) ?? '')) ?? {};
    const platform = STAGE_PLATFORMS.find((known) => known === id);
    if (platform && typeof deadzone === 'boolean' && typeof grid === 'boolean')
      return { deadzone, grid, platform };
  } catch {
    // Unreadable settings are treated as missing.
  }
  return { ...DEFAULTS };
}

export const guidePrefs = createStore(readStageGuides(localStorage));

export function setGuides(change: Partial<GuidePrefs>): void {
  guidePrefs.set(change);
  writeKept(GUIDES_KEY, guidePrefs.get());
}
