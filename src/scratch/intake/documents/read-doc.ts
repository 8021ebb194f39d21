/**
 * Reads the document that the user dropped: its text, or a whole PDF. A hostile file ends in a reason and never blocks.
 */
import { basename, extname } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { decodeTextFile } from '#kit/decode-text.ts';
import { hasLetters } from '#kit/read-parts.ts';
import { readPlainFile } from '#kit/read-plain-file.ts';
import {
  DOC_KINDS,
  type DocReadResult,
  SCRATCH_PDF_BYTES_MAX,
  SCRATCH_PDF_PAGES_MAX,
  SCRATCH_TEXT_MAX,
} from '#shared/scratch/read-types.ts';
import { captionText, xmlRunsText } from './document-text.ts';
import { pdfPageCount } from './pdf-pages.ts';
import { unzipWithReason } from './unzip.ts';

const TEXT_FILE_MAX = 2 * 2 ** 20;
const ZIP_FILE_MAX = 30 * 2 ** 20;
const XML_PIECE_BYTES = 2 ** 17;

type DocKind = (typeof DOC_KINDS)[keyof typeof DOC_KINDS];

interface Reader {
  bytesMax: number;
  read(name: string, bytes: Buffer): DocReadResult | Promise<DocReadResult>;
}

function textAnswer(name: string, text: string): DocReadResult {
  if (text === '') return { ok: false, reason: 'failed' };
  if (text.length <= SCRATCH_TEXT_MAX) return { ok: true, name, text };
  // An emoji takes two code units, which must not be separated.
  const cut = text.slice(0, SCRATCH_TEXT_MAX).replace(/[\ud800-\udbff]$/, '');
  return { ok: true, name, text: cut, truncated: true };
}

const plainReader = (wordsOf: (text: string) => string): Reader => ({
  bytesMax: TEXT_FILE_MAX,
  read: (name, bytes) => textAnswer(name, wordsOf(decodeTextFile(bytes).replace(/\r\n?/g, '\n'))),
});

const numberIn = (name: string) => Number(/\d+/.exec(name)?.[0] ?? 0);

/** Splits a long XML part after paragraphs, so that the core can do other work between the pieces. */
function* piecesOf(xml: Buffer, prefix: string): Generator<string> {
  const paragraphEnd = `</${prefix}:p>`;
  for (let from = 0; from < xml.length; ) {
    const found = xml.indexOf(paragraphEnd, from + XML_PIECE_BYTES);
    const to = found < 0 ? xml.length : found + paragraphEnd.length;
    yield xml.toString('utf8', from, to);
    from = to;
  }
}

/** Headers, footers, notes and comments are in other parts of the file and aren't read. */
const zipReader = (partNames: RegExp, prefix: string): Reader => ({
  bytesMax: ZIP_FILE_MAX,
  async read(name, bytes) {
    const zip = await unzipWithReason(bytes, (entry) => partNames.test(entry));
    if ('reason' in zip) return { ok: false, reason: zip.reason };
    let text = '';
    for (const [, xml] of [...zip.entries].sort(([a], [b]) => numberIn(a) - numberIn(b))) {
      for (const piece of piecesOf(xml, prefix)) {
        text = [text, xmlRunsText(piece, prefix)].filter(Boolean).join('\n');
        if (text.length > SCRATCH_TEXT_MAX) return textAnswer(name, text);
        await setImmediate();
      }
    }
    return textAnswer(name, text);
  },
});

async function readPdf(name: string, bytes: Buffer): Promise<DocReadResult> {
  const pages = hasLetters(bytes, '%PDF-') ? await pdfPageCount(bytes) : 0;
  if (pages < 0) return { ok: false, reason: 'size' };
  if (pages === 0) return { ok: false, reason: 'failed' };
  if (pages > SCRATCH_PDF_PAGES_MAX) return { ok: false, reason: 'pages' };
  return { ok: true, name, pdf: bytes.toString('base64'), pages };
}

const READERS: Readonly<Record<DocKind, Reader>> = {
  text: plainReader((text) => text.trim()),
  caption: plainReader(captionText),
  docx: zipReader(/^word\/document\.xml$/, 'w'),
  hwpx: zipReader(/^Contents\/section\d+\.xml$/, 'hp'),
  pdf: { bytesMax: SCRATCH_PDF_BYTES_MAX, read: readPdf },
};

export async function readDoc(filePath: string): Promise<DocReadResult> {
  const name = basename(filePath);
  const kinds: Readonly<Record<string, DocKind>> = DOC_KINDS;
  const kind = kinds[extname(name).toLowerCase()];
  if (!kind) return { ok: false, reason: 'type' };
  const { bytesMax, read } = READERS[kind];
  const bytes = await readPlainFile(filePath, bytesMax);
  return typeof bytes === 'string' ? { ok: false, reason: bytes } : read(name, bytes);
}
