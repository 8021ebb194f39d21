/*
 * Declares the messages about fonts that the page can send. Each key of `FontRequests` names a
 * request, and its function type gives the payload and the answer.
 */
import type { OkAnswer } from '#shared/answer.ts';
import type { CurrentFontPreset } from '../shorts-font-presets.ts';
import type { AddFontResult, UserFont } from '../user-fonts.ts';
import type { CatalogFont } from './font-catalog.ts';
import type { InstalledFont } from './font-store.ts';

/** A font of the catalogue as the page sees it. The page never learns download addresses. */
export type OfferedFont = Pick<CatalogFont, 'id' | 'family' | 'label' | 'category' | 'size'> & {
  /**
   * Null, not a missing field, stands for a font without a preset.
   */
  preset: CurrentFontPreset | null;
};

export interface FontOffer {
  categories: readonly { id: string; label: string }[];
  fonts: OfferedFont[];
}

/**
 * For `add`, `canceled` must be checked first: the result's fields exist only when it is false.
 */
export interface FontRequests {
  'qx:shorts:fonts:list': () => UserFont[];
  'qx:shorts:fonts:add': () => { canceled: true } | ({ canceled: false } & AddFontResult);
  'qx:shorts:fonts:remove': (payload: { file: string }) => OkAnswer;
  'qx:shorts:fonts:catalog': () => FontOffer;
  'qx:shorts:fonts:install': (payload: { id: string }) => InstalledFont;
}
