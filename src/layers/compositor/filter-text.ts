import { fixedText } from '#shared/numbers.ts';

/** On the joined time line, in seconds. */
export interface Span {
  from: number;
  to: number;
}

export const secondsText = (seconds: number) => fixedText(Math.max(0, seconds), 3);

/** The option that switches a filter on for a span, both ends included. A bare comma would end the filter. */
export const buildEnable = ({ from, to }: Span) =>
  `enable='between(t\\,${secondsText(from)}\\,${secondsText(to)})'`;

/**
 * Behind an `overlay` nobody knows any more when the video ends, and an `fps` drops the last frame. This gives it one to
 * drop; where that is one too many, it lies behind the film's length.
 */
export const SPARE_FRAME = 'tpad=stop=1:stop_mode=clone';
