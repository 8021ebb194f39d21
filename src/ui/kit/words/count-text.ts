import { clamp } from '#shared/numbers.ts';

const SHORT = new Intl.NumberFormat('ko', { notation: 'compact', maximumFractionDigits: 1 });
const SHARE = new Intl.NumberFormat('ko', { style: 'percent', maximumSignificantDigits: 2 });

/** Formats counts from ten thousand on like "1.3만", and smaller ones in full. */
export const countText = (count: number) =>
  count < 10_000 ? Math.round(count).toLocaleString('ko') : SHORT.format(count);

/** Whole percent, rounded down: 100 would say that the work has ended. */
export const runningPercent = (percent: number) => Math.floor(clamp(percent, 0, 99));

/** Formats a share from 0 to 1 as percent. */
export const percentText = (share: number) => SHARE.format(share);
