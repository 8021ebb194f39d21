/** Default services for plans, exports and stills, for tests in which they don't matter. */
import { createBrandDrawing } from '../picture/brand-drawing.ts';
import type { FilterServices } from '../picture/filter-overlays.ts';
import type { RenderPlanServices } from '../render-plan.ts';

const getRenderFontsDir = () => null;
const resolveCaptionFontOverride = () => ({ extra: {}, warnings: [] });

export const PLAIN_FILTERS: FilterServices = {
  getRenderFontsDir,
  readImageOrientation: () => 1,
  isAllowedLayerPath: () => true,
  brandMark: createBrandDrawing(getRenderFontsDir),
};

export const PLAIN_PLAN: RenderPlanServices = {
  sourceMediaInfo: async () => null,
  placeSourceAspect: async () => null,
  ensureSilenceMap: async () => [],
  angleFile: () => null,
  plates: { findVoiceOnlyFor: async () => null, findMusicLevelFor: async () => null },
  narration: {
    ensureNarrationFile: async () => 'outside',
    isNarrationPathAllowed: (_path): _path is string => false,
  },
  backgrounds: { isAllowed: () => true, readOrientation: () => 1 },
  isBrandMarkPathAllowed: () => true,
  isAllowedLayerPath: () => true,
  canDrawLayerFile: async () => true,
  resolveCaptionFontOverride,
};

export const PLAIN_RENDER = {
  ensureAudioLevels: async (): Promise<number[]> => [],
  ...PLAIN_FILTERS,
  resolveCaptionFontOverride,
  personBlurOptions: async () => ({}),
  resolveBgmTrackReady: async () => ({ track: null, failed: false }),
  pickAttachedVideo: () => null,
  thumbnail: {
    pickedThumbnail: () => null,
    drawThumbnail: () => Promise.reject(new Error('no thumbnail was picked')),
  },
  log() {},
};
