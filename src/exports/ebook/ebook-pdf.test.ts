import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Win } from '#platform/types.ts';
import { EBOOK_PDF_MAX_IMAGE, inlineEbookImages, ownPictureReader } from './ebook-embed.ts';
import { createEbookPdfService, EBOOK_PDF_MAX_HTML, ebookPdfName } from './ebook-pdf.ts';

const REQUEST = { html: '<head></head>', name: '책' };

function newFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'ebook-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 9 }));
  return folder;
}

test.each([
  [' ..a/b:\t\u3000 c?.. ', 'ab c.pdf'],
  ['<..>', 'ebook.pdf'],
  ['😀'.repeat(100), `${'😀'.repeat(60)}.pdf`],
])('the name of %j', (title, name) => expect(ebookPdfName(title)).toBe(name));

test("only the page's own pictures get into a document", async () => {
  const app = newFolder();
  mkdirSync(join(app, 'ui', 'assets'), { recursive: true });
  const sizes = { 'assets/full.webp': 0, 'assets/over.webp': 1, 'assets/a.png': 0, 'beside.webp': 0 };
  for (const [name, more] of Object.entries(sizes))
    writeFileSync(join(app, 'ui', name), Buffer.alloc(EBOOK_PDF_MAX_IMAGE + more));
  const own = (path: string) => `http://127.0.0.1:1/ui/assets/${path}`;
  const kept = [own('full.webp'), own('full.webp'), 'data:image/jpeg;base64,/9j/4A=='];
  const refused = [
    ...['over.webp', 'a.png', '..%2Fbeside.webp', 'gone.webp'].map(own),
    'https://example.invalid/ui/assets/full.webp',
    'data:image/jpeg;base64,AAAAAA==',
  ];
  const tags = [...kept, ...refused].map(
    (src) => `<img class="eb-open-img" src="${src}" alt="$&" onerror="x">`,
  );
  const html = await inlineEbookImages(tags.join(''), ownPictureReader(app));
  expect(html.match(/<\w+/g)).toEqual([...kept.map(() => '<img'), ...refused.map(() => '<span')]);
  expect(html).not.toMatch(/http|onerror/);
});

test('whatever ends a print, the earlier file is whole, nothing is left, and the next one works', async () => {
  const folder = newFolder();
  const path = join(folder, '책.pdf');
  writeFileSync(path, 'earlier');
  const printPdf = vi.fn(async () => Buffer.from('new'));
  const destroy = vi.fn();
  const pickTarget = vi.fn(async (name: string): Promise<string | null> => join(folder, name));
  const { handle } = createEbookPdfService({
    pickTarget,
    fontCss: async () => '',
    readImage: async () => null,
    tmpDir: () => folder,
    createWindow: () => ({ destroy, page: { loadURL: async () => {}, printPdf } }) as unknown as Win,
  });

  for (const html of ['<p>', '</head><SCRIPT>', '</head>'.padEnd(EBOOK_PDF_MAX_HTML + 1), null])
    expect(await handle({ ...REQUEST, html })).toEqual({ ok: false, reason: 'invalid' });
  pickTarget.mockResolvedValueOnce(null).mockResolvedValueOnce(join(folder, 'gone', 'a.pdf'));
  expect(await handle(REQUEST)).toEqual({ canceled: true });
  expect(await handle(REQUEST)).toEqual({ ok: false, reason: 'failed', cause: 'folder-gone' });
  printPdf.mockRejectedValueOnce(new Error('Target closed'));
  expect(await Promise.all([handle(REQUEST), handle(REQUEST)])).toEqual([
    { ok: false, reason: 'failed' },
    { ok: false, reason: 'busy' },
  ]);
  expect([readdirSync(folder), readFileSync(path, 'utf8')]).toEqual([['책.pdf'], 'earlier']);

  expect(await handle(REQUEST)).toEqual({ ok: true, path });
  expect([readdirSync(folder), readFileSync(path, 'utf8')]).toEqual([['책.pdf'], 'new']);
  expect(destroy).toHaveBeenCalledTimes(3);
});
