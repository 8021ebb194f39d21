/**
 * Counts the pages of a PDF by searching for their markers, without parsing it. Size and time of the search are
 * limited.
 */
import { promisify } from 'node:util';
import { inflate } from 'node:zlib';

const PDF_COUNT_LIMITS = { inflateEach: 4 * 2 ** 20, inflateTotal: 16 * 2 ** 20, streams: 256, ms: 1000 };
/** Largest distance in characters between the marker of an object stream and its data. */
const DICTIONARY_MAX = 4096;

/** Matches a page, but not the "Pages" entry of the page tree. */
const PAGE_MARK = /\/Type[ \t\n\r\f\0]*\/Page(?![A-Za-z])/g;

const inflateStream = promisify(inflate);

const countPageMarks = (text: string) => text.match(PAGE_MARK)?.length ?? 0;

/** Yields the start and end of each object stream's data. Newer PDF writers store the pages there. */
function* objectStreamsOf(text: string): Generator<[number, number]> {
  let keyword = -1;
  for (let at = 0; ; ) {
    const mark = text.indexOf('/ObjStm', at);
    if (mark < 0) return;
    // The last match is reused while it lies ahead. Searching again from each marker would take quadratic time.
    if (keyword < mark) keyword = text.indexOf('stream', mark);
    if (keyword < 0) return;
    at = mark + 1;
    if (keyword - mark > DICTIONARY_MAX) continue;
    let start = keyword + 'stream'.length;
    if (text[start] === '\r') start += 1;
    if (text[start] === '\n') start += 1;
    const end = text.indexOf('endstream', start);
    if (end < 0) return;
    yield [start, end];
    at = end + 'endstream'.length;
  }
}

/** Returns 0 when no pages were found, and -1 when the time ran out. */
export async function pdfPageCount(pdf: Buffer, { ms = PDF_COUNT_LIMITS.ms } = {}): Promise<number> {
  const { inflateEach, inflateTotal, streams } = PDF_COUNT_LIMITS;
  const deadline = performance.now() + ms;
  const text = pdf.toString('latin1');
  let pages = countPageMarks(text);
  let budget = inflateTotal;
  let opened = 0;
  for (const [start, end] of objectStreamsOf(text)) {
    if (opened === streams || budget <= 0) break;
    opened += 1;
    const maxOutputLength = Math.min(inflateEach, budget);
    const objects = await inflateStream(pdf.subarray(start, end), { maxOutputLength }).catch(() => null);
    budget -= objects?.length ?? inflateEach;
    if (objects) pages += countPageMarks(objects.toString('latin1'));
    if (performance.now() > deadline) return -1;
  }
  return pages;
}
