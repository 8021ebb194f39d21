import { fixedText } from '#shared/numbers.ts';

/** A time range on the joined timeline, in seconds. */
export interface Span {
  from: number;
  to: number;
}

export const secondsText = (seconds: number) => fixedText(Math.max(0, seconds), 3);

/**
 * Returns the option that enables a filter during a time range, including both ends. The comma is escaped, because it
 * would end the filter.
 */
export const buildEnable = ({ from, to }: Span) =>
  `enable='between(t\\,${secondsText(from)}\\,${secondsText(to)})'`;

/**
 * After an `overlay`, the end of the video is unknown, and a following `fps` drops the last frame. This adds one frame
 * to be dropped; if none is dropped, the extra one lies after the exported length.
 */
export const SPARE_FRAME = 'tpad=stop=1:stop_mode=clone';
