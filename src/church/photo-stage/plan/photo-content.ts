/** What the user chose for a photo video. With the template's id it is the recipe. */
import type { ClipSpan, MediaKind, StageAspect } from './stage-plan.ts';

export interface PhotoCell {
  /** The picked path. */
  id: string;
  kind: MediaKind;
  caption?: string;
  /** Taken back by the user: it stays although another photo is nearly the same. */
  kept?: boolean;
  /** Of a clip. The planner chooses one when it is absent. */
  span?: ClipSpan;
  /** Of a clip: false leaves its sound out. */
  sound?: boolean;
}

/** Each name is also the `key` of its text in a plan. */
export interface PhotoTexts {
  title: string;
  date: string;
  verse: string;
  reference: string;
  /** The name plate, and the small line under it. */
  name: string;
  years: string;
  church: string;
}

export interface PhotoContent extends PhotoTexts {
  media: PhotoCell[];
  /** The user has ordered `media`. Until then the film follows the time of taking. */
  reordered: boolean;
  aspect: StageAspect;
  /** A place in the theme's `palettes`. */
  palette: number;
  bgmId: string | null;
  seed: number;
}

/** The `key` of a cell's caption in a plan. */
export const captionKey = (id: string) => `caption:${id}`;

/** The most characters of each text for which every template has room. Only the verse may have several lines. */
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
