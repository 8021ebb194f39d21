/** The user's choices for a photo video. Together with the template's id they are stored as the recipe. */
import type { ClipSpan, MediaKind, StageAspect } from './stage-plan.ts';

export interface PhotoCell {
  /** The `file` of its look, which is the picked path unless another photo had that before. */
  id: string;
  /** The picked path where the id differs from it. */
  path?: string;
  kind: MediaKind;
  /** Tells it from another photo that has the same path later, such as one on the next memory card. */
  takenAt?: string;
  caption?: string;
  /** True when the user restored the photo, although another one is nearly identical. */
  kept?: boolean;
  /** Part of a clip to show. When absent, the planner chooses one. */
  span?: ClipSpan;
  /** For a clip, false removes its sound. */
  sound?: boolean;
}

/** Each name is also the `key` of the text in a plan. */
export interface PhotoTexts {
  title: string;
  date: string;
  verse: string;
  reference: string;
  /** Text of the name plate, and the small line below it. */
  name: string;
  years: string;
  church: string;
}

export interface PhotoContent extends PhotoTexts {
  media: PhotoCell[];
  /** True when the user has sorted `media`. Otherwise photos are ordered by their time. */
  reordered: boolean;
  aspect: StageAspect;
  /** Index in the theme's `palettes`. */
  palette: number;
  bgmId: string | null;
  seed: number;
}

/** Returns the `key` of a cell's caption in a plan. */
export const captionKey = (id: string) => `caption:${id}`;

/** Longest texts in characters that fit every template. Only the verse may have several lines. */
export const TEXT_LIMITS: Record<keyof PhotoTexts | 'caption', number> = {
  title: 40,
  date: 24,
  verse: 300,
  reference: 20,
  name: 12,
  years: 20,
  church: 24,
  caption: 36,
};

export function emptyContent(seed: number): PhotoContent {
  const texts = { title: '', date: '', verse: '', reference: '', name: '', years: '', church: '' };
  return { ...texts, media: [], reordered: false, aspect: '9:16', palette: 0, bgmId: null, seed };
}
