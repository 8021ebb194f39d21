// Limits for thumbnails, checked by both page and core.

export const SIZES = ['wide', 'tall', 'square'] as const;
export type ThumbSize = (typeof SIZES)[number];
export const isThumbSize = (value: unknown): value is ThumbSize => SIZES.includes(value as ThumbSize);

export const SIZE_LABELS: Record<ThumbSize, string> = { wide: '유튜브', tall: '쇼츠', square: '정사각' };

export const MAX_BYTES = 30 * 1024 * 1024;
export const MAX_SIDE = 4096;
export const MAX_LOOKS = 20;
export const MAX_PREACHERS = 10;
/** Longest name of a card or look. These three limits count code points. */
export const NAME_MAX = 40;
export const CARD_TITLE_MAX = 120;
export const PREACHER_FIELD_MAX = 20;

const ID_RE = /^[a-z0-9-]{8,64}(\.cut)?$/;

/** An id that ends with `.cut` belongs to the photo's cutout. */
export const isPhotoId = (value: unknown): value is string => typeof value === 'string' && ID_RE.test(value);
export const isBasePhotoId = (value: unknown): value is string => isPhotoId(value) && !value.endsWith('.cut');
export const basePhotoId = (id: string) => id.replace(/\.cut$/, '');

export const firstLetters = (text: string, count: number) => [...text].slice(0, count).join('');
export const oneLine = (text: string) => text.replace(/\s+/g, ' ').trim();
