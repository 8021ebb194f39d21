import { clamp } from '#shared/numbers.ts';

const SHORT = new Intl.NumberFormat('ko', { notation: 'compact', maximumFractionDigits: 1 });
const SHARE = new Intl.NumberFormat('ko', { style: 'percent', maximumSignificantDigits: 2 });

/** "1.3만" from ten thousand on, and in full below. */
export const countText = (count: number) =>
  count < 10_000 ? Math.round(count).toLocaleString('ko') : SHORT.format(count);

/** In whole percent. 100 would say that the work has ended. */
export const runningPercent = (percent: number) => Math.floor(clamp(percent, 0, 99));

/** Of a share from 0 to 1. */
export const percentText = (share: number) => SHARE.format(share);
