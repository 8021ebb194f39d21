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
  const marks = new Map([
    [`${prefix}:tab`, '\t'],
    [`${prefix}:br`, '\n'],
    [`${prefix}:linebreak`, '\n'],
  ]);
  const pieces: string[] = [];
  let isInRun = false;
  // Word stores text boxes twice, for programs that don't support them. The second copy is skipped.
  let isSecond = false;
  scanTags(
    xml,
    (_tag, name, isEnd, isSelfClosing) => {
      if (name === 'mc:fallback') isSecond = !isEnd && !isSelfClosing;
      else if (name === run) isInRun = !isEnd && !isSelfClosing;
      else if (name === paragraph && (isEnd || isSelfClosing)) pieces.push('\n');
      else if (!isEnd && marks.has(name)) pieces.push(marks.get(name)!);
    },
    (text) => {
      if (isInRun && !isSecond) pieces.push(decodeXML(text));
    },
  );
  return tidyLines(pieces.join(''));
}
