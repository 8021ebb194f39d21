/** Prints a book of the application as PDF, one at a time, in a window without scripts that can't load anything. */
import { randomUUID } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { replaceFile } from '#kit/atomic-file.ts';
import { rm } from '#kit/patient-files.ts';
import type { Shell } from '#platform/types.ts';
import { sanitizeFileName } from '#shared/file-name.ts';
import { asRecord } from '#shared/record.ts';
import { causeOf, savingInto } from '../save-failure.ts';
import { inlineEbookImages, type ReadBytes } from './ebook-embed.ts';
import type { EbookPdfAnswer } from './requests.ts';

export const EBOOK_PDF_MAX_HTML = 8 * 1024 * 1024;
/** How many milliseconds to wait for fonts. Without scripts the page can't report that they have loaded. */
const SETTLE_MS = 400;

interface EbookPdfDeps {
  /** Asks the user for a file. Returns a path that ends in ".pdf", or null when the dialog was closed. */
  pickTarget(fileName: string): Promise<string | null>;
  fontCss(): Promise<string>;
  readImage: ReadBytes<string>;
  tmpDir(): string;
  createWindow: Shell['createWindow'];
}

export const ebookPdfName = (title: string) =>
  `${sanitizeFileName(title, { instead: '', fallback: 'ebook' })}.pdf`;

const allowEbookRequest = (url: string, pageUrl: string) => url.startsWith('data:') || url === pageUrl;

const isPrintable = (html: unknown): html is string =>
  typeof html === 'string' &&
  html.length <= EBOOK_PDF_MAX_HTML &&
  html.includes('</head>') &&
  !/<script\b/i.test(html);

export function createEbookPdfService({
  pickTarget,
  fontCss,
  readImage,
  tmpDir,
  createWindow,
}: EbookPdfDeps) {
  let busy = false;

  async function print(html: string): Promise<Uint8Array> {
    const path = join(tmpDir(), `qx-ebook-${randomUUID()}.html`);
    const pageUrl = pathToFileURL(path).href;
    // Created early, so that its browser starts while the document is being prepared.
    const window = createWindow({
      width: 600,
      height: 800,
      title: '',
      show: false,
      scripts: false,
      session: { allow: (url) => allowEbookRequest(url, pageUrl) },
    });
    try {
      const [fonts, whole] = await Promise.all([fontCss(), inlineEbookImages(html, readImage)]);
      await writeFile(
        path,
        whole.replace('</head>', () => `<style>${fonts}</style></head>`),
      );
      await window.page.loadURL(pageUrl);
      await pause(SETTLE_MS);
      return await window.page.printPdf();
    } finally {
      window.destroy();
      await rm(path, { force: true }).catch(() => {});
    }
  }

  return {
    isBusy: () => busy,

    async handle(input: unknown): Promise<EbookPdfAnswer> {
      const { html, name } = asRecord(input) ?? {};
      if (!isPrintable(html) || typeof name !== 'string') return { ok: false, reason: 'invalid' };
      if (busy) return { ok: false, reason: 'busy' };
      busy = true;
      try {
        const path = await pickTarget(ebookPdfName(name));
        if (!path) return { canceled: true };
        const pdf = await print(html);
        await savingInto(dirname(path), replaceFile(path, pdf, { temporaryPath: `${path}.part` }));
        return { ok: true, path };
      } catch (error) {
        return { ok: false, reason: 'failed', ...causeOf(error) };
      } finally {
        busy = false;
      }
    },
  };
}
