import { decodeHTMLStrict } from 'entities/decode';

/** The markup of SRT and WebVTT. Other text in angle brackets is meant to be read. */
const MARKUP =
  /<\/?(?:[bcipsuv]|br|div|em|font|lang|rt|ruby|span|strong)(?:[\s.][^<>]*)?\/?>|<\d+:[\d:.]+>|\{\\[^{}]*\}/gi;
const DIRECTION_MARKS = /[\u200e\u200f]/g;

/** The text of a subtitle line as a viewer reads it. */
export function plainSubtitle(line: string): string {
  const written = line.replace(MARKUP, (mark) => (/^<br/i.test(mark) ? ' ' : ''));
  return decodeHTMLStrict(written).replace(DIRECTION_MARKS, '').replace(/\s+/g, ' ').trim();
}
