/** Extracts the text of subtitle files and of the XML that word processors write. */
import { decodeXML } from 'entities/decode';
import { plainSubtitle } from '#shared/subtitle-text.ts';
import { scanTags, tidyLines } from '../markup.ts';

const NOT_SPOKEN = /^\d+$|-->|^(WEBVTT|NOTE|STYLE|REGION)\b/;

/** Returns the spoken lines of an SRT or VTT file. Lines that rolling captions repeat are kept once. */
export function captionText(text: string): string {
  return text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => !NOT_SPOKEN.test(line))
    .map(plainSubtitle)
    .filter(Boolean)
    .filter((line, index, lines) => line !== lines[index - 1])
    .join('\n');
}

/** Returns one line for each paragraph. `prefix` is the XML namespace prefix of the elements. */
export function xmlRunsText(xml: string, prefix: string): string {
  const [run, paragraph] = [`${prefix}:t`, `${prefix}:p`];
  // Without these characters, "세트 2 15,000원" would read "세트 215,000원".
  const marks = new Map([
    [`${prefix}:tab`, '\t'],
    [`${prefix}:br`, '\n'],
    [`${prefix}:linebreak`, '\n'],
    [`${prefix}:nbspace`, ' '],
    [`${prefix}:fwspace`, ' '],
    [`${prefix}:hyphen`, '-'],
    [`${prefix}:nobreakhyphen`, '-'],
  ]);
  const pieces: string[] = [];
  let isInRun = false;
  // Word stores text boxes twice, for programs that don't support them. Hancom keeps what was deleted while changes were
  // tracked, such as an old price. The second copy and the deleted text are skipped.
  let isSkipped = false;
  scanTags(
    xml,
    (_tag, name, isEnd, isSelfClosing) => {
      if (name === 'mc:fallback') isSkipped = !isEnd && !isSelfClosing;
      else if (/^hp:delete(?:begin|end)$/.test(name)) isSkipped = name === 'hp:deletebegin';
      else if (name === run) isInRun = !isEnd && !isSelfClosing;
      else if (name === paragraph && (isEnd || isSelfClosing)) pieces.push('\n');
      else if (!isEnd && !isSkipped && marks.has(name)) pieces.push(marks.get(name)!);
    },
    (text) => {
      if (isInRun && !isSkipped) pieces.push(decodeXML(text));
    },
  );
  return tidyLines(pieces.join(''));
}
