/** Counts the pages of a PDF by their marks, without parsing it. The work is bounded in bytes and in time. */
import { promisify } from 'node:util';
import { inflate } from 'node:zlib';

const PDF_COUNT_LIMITS = { inflateEach: 4 * 2 ** 20, inflateTotal: 16 * 2 ** 20, streams: 256, ms: 1000 };
/** From an object stream's mark to its data. */
const DICTIONARY_MAX = 4096;

/** Not the "Pages" of the page tree. */
const PAGE_MARK = /\/Type[ \t\n\r\f\0]*\/Page(?![A-Za-z])/g;

const inflateStream = promisify(inflate);

const countPageMarks = (text: string) => text.match(PAGE_MARK)?.length ?? 0;

/** Where the data of each object stream begins and ends. Newer writers keep their pages in those. */
function* objectStreamsOf(text: string): Generator<[number, number]> {
  let keyword = -1;
  for (let at = 0; ; ) {
    const mark = text.indexOf('/ObjStm', at);
    if (mark < 0) return;
    // Kept while it lies ahead; searching anew from each mark would take quadratic time.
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

/** 0 when none were found, -1 when the time ran out. */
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
