// Dates and times as the user's clock shows them, for texts that are sorted, compared or put into file names.

/** A time such as "2026-12-28T09:05:00"; empty for an invalid one. */
export function localTimeText(time: Date | number): string {
  const date = new Date(time);
  if (Number.isNaN(date.getTime())) return '';
  return new Date(date.getTime() - 60_000 * date.getTimezoneOffset()).toISOString().slice(0, 19);
}

/** A day such as "2026-12-28". */
export const localDay = (time: Date | number) => localTimeText(time).slice(0, 10);

/** A month such as "2026-12". */
export const localMonth = (time: Date | number) => localTimeText(time).slice(0, 7);

/** The ending of a file's name, such as "20261228-090500". */
export const fileStamp = (time: Date | number) =>
  localTimeText(time).replaceAll(/[-:]/g, '').replace('T', '-');
