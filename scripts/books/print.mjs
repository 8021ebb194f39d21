// Saves books as a user does, and lays their pages out on sheets to look at:
//
//     node scripts/books/print.mjs FOLDER [BOOK…]
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import sharp from 'sharp';
import { loadAppModules } from '../app-modules.mjs';
import { buildApplication } from '../build.mjs';
import { runApplication } from '../running-app.mjs';

/**
 * Eight pages fit on a sheet, which is 4 × 492 = 1968 pixels wide and 2 × 693 = 1386 high.
 */
const [ACROSS, DOWN, WIDTH, HEIGHT, GAP] = [4, 2, 480, 681, 12];

/**
 * Only the first argument is a path; the others are ids of books and stay as typed.
 */
const [folder, ...wanted] = process.argv.slice(2).map((arg, at) => (at === 0 ? resolve(arg) : arg));
const work = mkdtempSync(join(tmpdir(), 'books-'));

async function layOut(id, pdf) {
  execFileSync(
    'pdftoppm',
    ['-png', '-scale-to-x', WIDTH, '-scale-to-y', HEIGHT, pdf, join(work, id)].map(String),
  );
  // pdftoppm pads page numbers to equal length, so sorting by name gives the page order.
  const pages = readdirSync(work)
    .filter((name) => name.startsWith(`${id}-`))
    .sort();
  const size = {
    width: ACROSS * (WIDTH + GAP),
    height: DOWN * (HEIGHT + GAP),
    channels: 3,
    background: '#888',
  };
  // The sixth page of a sheet has at = 5, so it lands in the second column and second row, at 492
  // and 693. Sheets are named after their first page: 001, 009, 017.
  for (let first = 0; first < pages.length; first += ACROSS * DOWN) {
    const placed = pages.slice(first, first + ACROSS * DOWN).map((name, at) => ({
      input: join(work, name),
      left: (at % ACROSS) * (WIDTH + GAP),
      top: Math.floor(at / ACROSS) * (HEIGHT + GAP),
    }));
    await sharp({ create: size })
      .composite(placed)
      .toFile(join(folder, `${id}-${String(first + 1).padStart(3, '0')}.png`));
  }
  return pages.length;
}

mkdirSync(folder, { recursive: true });
await buildApplication();
const { EBOOK_CATALOG } = await loadAppModules("export * from './src/guides/catalog.ts'");
// Has to be set before the application starts, so that the PDFs land where they are read below.
process.env.QX_DEV_EBOOK_PDF_DIR = folder;
const { page, quit } = await runApplication(join(work, 'data'));
try {
  page.setDefaultTimeout(180_000);
  for (const { id, title } of EBOOK_CATALOG.filter(
    (book) => wanted.length === 0 || wanted.includes(book.id),
  )) {
    await page.locator('nav ::-p-text(전자책)').click();
    await page.locator(`button[aria-label="${title.ko}"]`).click();
    await page.locator('.ebk-pdf').click();
    // Times from just after the click until the page offers the finished PDF.
    const began = performance.now();
    await page.waitForSelector('.ebk-pdf-open');
    const seconds = ((performance.now() - began) / 1000).toFixed(1);
    const pdf = join(folder, `${title.ko}.pdf`);
    console.log(
      `${id}: ${await layOut(id, pdf)} pages, ${(statSync(pdf).size / 1e6).toFixed(1)} MB, ${seconds} s`,
    );
  }
} finally {
  // Quits first, since the app's data folder lies inside the one being removed.
  await quit();
  rmSync(work, { recursive: true, force: true, maxRetries: 5 });
}
