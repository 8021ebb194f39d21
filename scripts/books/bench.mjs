// How long a chapter takes to open, and a PDF against a plain Chromium that prints the same document:
//
//     node scripts/books/bench.mjs
import { execFileSync } from 'node:child_process';
import { linkSync, mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildApplication } from '../build.mjs';
import { runApplication } from '../running-app.mjs';

/**
 * Also serves as the temporary folder of the application, where keepDocument looks for the printed
 * document.
 */
const work = mkdtempSync(join(tmpdir(), 'books-'));
const seconds = (since) => (performance.now() - since) / 1000;

/** Runs in the page. Opens each chapter from the contents, and returns the milliseconds until it is drawn. */
async function openEach() {
  const times = [];
  // The wait below ends only when another chapter id appears. The first row is left out, since a
  // row whose chapter is already open would never get there.
  for (const row of [...document.querySelectorAll('.ebk-toc-item')].slice(1)) {
    const [before, began] = [document.querySelector('.eb-chapter').id, performance.now()];
    row.click();
    while (document.querySelector('.eb-chapter').id === before) await new Promise(requestAnimationFrame);
    // One more frame, so that the new chapter is painted and not only present in the document.
    await new Promise(requestAnimationFrame);
    times.push(Math.round(performance.now() - began));
  }
  // Sorted, so the caller can read the median in the middle and the longest time at the end.
  return times.sort((one, other) => one - other);
}

/** The core deletes its document after printing. A hard link keeps it. */
function keepDocument(to) {
  // Looks ten times a second, because the document exists only while the core prints, and stops
  // once it has been linked. A hard link must stay on the same file system, which holds as both
  // names lie in the work folder.
  const timer = setInterval(() => {
    for (const folder of readdirSync(work).filter((name) => /-\d+$/.test(name))) {
      const name = readdirSync(join(work, folder)).find((each) => each.startsWith('qx-ebook-'));
      if (!name) continue;
      linkSync(join(work, folder, name), to);
      clearInterval(timer);
    }
  }, 100);
}

await buildApplication();
// Set before the start, so that the application puts its document below the work folder.
Object.assign(process.env, { TMPDIR: work, QX_DEV_EBOOK_PDF_DIR: join(work, 'saved') });
const { page, quit } = await runApplication(join(work, 'data'));
try {
  // Printing a whole book can take longer than the 30 seconds that Puppeteer waits by default.
  page.setDefaultTimeout(180_000);
  for (let no = 1; no <= 4; no += 1) {
    await page.locator('nav ::-p-text(전자책)').click();
    await page.locator(`.ebk-book:nth-child(${no}) button`).click();
    await page.waitForSelector('.eb-chapter');
    const opens = await page.evaluate(openEach);
    const [kept, plainPdf] = [join(work, `${no}.html`), join(work, 'plain.pdf')];
    // Must begin before the click. After the PDF is ready, the document may already be deleted.
    // Each book has its own file name, as a link cannot replace an existing file.
    keepDocument(kept);
    let began = performance.now();
    await page.locator('.ebk-pdf').click();
    await page.waitForSelector('.ebk-pdf-open');
    const ours = seconds(began);
    began = performance.now();
    // The separate profile below keeps this Chromium apart from any other. Its time includes its
    // own start, while the application is already running.
    const flags = ['--headless', '--no-sandbox', '--no-pdf-header-footer', `--print-to-pdf=${plainPdf}`];
    execFileSync('chromium', [...flags, `--user-data-dir=${join(work, 'plain')}`, kept], { stdio: 'ignore' });
    const plain = seconds(began);
    console.log(
      `book ${no}: a chapter opens in ${opens[opens.length >> 1]} ms (at most ${opens.at(-1)});`,
      `PDF ${ours.toFixed(1)} s, ${(ours / plain).toFixed(2)} of plain, ${(statSync(plainPdf).size / 1e6).toFixed(1)} MB`,
    );
  }
  console.log(`load ${loadavg()[0].toFixed(0)}`);
} finally {
  await quit();
  rmSync(work, { recursive: true, force: true, maxRetries: 5 });
}
