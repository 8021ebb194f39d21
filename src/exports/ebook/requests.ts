import type { SaveCause } from '#shared/save-cause.ts';

export type EbookPdfAnswer =
  | { ok: true; path: string }
  | { ok: false; reason: 'invalid' | 'busy' | 'failed'; cause?: SaveCause }
  | { canceled: true };

export interface EbookRequests {
  /** Prints a book. `html` is the complete document, `name` the book's title. */
  'qx:ebook:pdf': (payload: { html: string; name: string }) => EbookPdfAnswer;
}
