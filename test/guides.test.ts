// `QX_PICTURES=folder` keeps pictures, `QX_WINDOW=1280x680` sets the window's size.
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { EBOOK_CATALOG } from '#guides/catalog.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { newFolder } from './harness.ts';
import { signIn, startAgainst } from './sign-in.ts';

/**
 * Runs the program without a shell and returns its stdout. A non-zero exit code throws, so a bare
 * call such as `qpdf --check` is an assertion by itself.
 */
const printed = (program: string, ...args: string[]) => execFileSync(program, args, { encoding: 'utf8' });

test('a vote on the guide goes with the next message; a book is read and saved as a PDF', async () => {
  const standIn = await startStandIn();
  // Runs even if an assertion fails. The application needs no such hook, because the harness kills
  // every core after the tests.
  onTestFinished(standIn.close);
  const folder = newFolder('books');
  const app = await startAgainst(standIn, { env: { QX_DEV_EBOOK_PDF_DIR: folder } });
  const { page } = app;
  const { keyboard, press, sees, picture } = handsOn(app);
  await sizeWindow(app);
  await signIn(app, standIn);

  await press('가이드');
  await page.locator('summary ::-p-text(링크로 시작하기)').click();
  await page.locator('[data-guide-vote="link"] [data-guide-vote-no]').click();
  await (await page.waitForSelector('[data-guide-reason]'))!.focus();
  await picture('guide');
  await keyboard.press('ArrowRight');
  await keyboard.press('Enter');
  await sees('어떤 화면이 달랐는지');
  // The vote is sent only after this reload, so it has to outlive the page's memory.
  await page.reload();
  await press('가이드');
  await press('문의·의견 보내기');
  await page.locator('dialog textarea').fill('링크 칸을 못 찾겠어요');
  // The text includes the count, so this click also requires that exactly one vote is waiting.
  await page.locator('::-p-text(가이드 평가 1개)').click();
  await press('보내기');
  await expect
    .poll(() => standIn.requests('POST /api/feedback')[0]?.json.votes)
    .toEqual([{ article: 'link', helpful: false, reason: 'differs', at: expect.any(String) }]);
  // A sent vote must leave the store, or the next message would carry it again.
  await expect.poll(() => page.evaluate(() => localStorage.getItem('guide-votes'))).toBe('[]');
  await page.reload();

  // The Korean title of this book names the button on the shelf, the PDF file and the text
  // searched for in it.
  const book = EBOOK_CATALOG.find(({ id }) => id === 'titles')!;
  await press('전자책');
  await page.waitForSelector('.ebk-cover');
  await picture('shelf');
  await press(book.title.ko);
  await (await page.waitForSelector('.ebk-toc-item'))!.focus();
  await keyboard.press('ArrowDown');
  await keyboard.press('Enter');
  // Keeps the heading as the reader shows it, to look for its first word in the outline of the
  // PDF.
  const title = await (await page.waitForSelector('#ch-01-job h1'))!.evaluate(
    ({ textContent }) => textContent,
  );
  await picture('chapter');
  await page.locator('.eb-fn a').click();
  await page.waitForSelector('.eb-sources a:focus');

  await page.locator('.ebk-pdf').click();
  // The file is read straight from the disk below, so the test first waits for the button that
  // opens it.
  await page.waitForSelector('.ebk-pdf-open');
  await picture('saved');
  const pdf = join(folder, `${book.title.ko}.pdf`);
  printed('qpdf', '--check', pdf);
  // A5 is 419.53 x 595.28 points. The pattern leaves room for rounding.
  expect(printed('pdfinfo', pdf)).toMatch(/Page size: +(419\.\d+|420) x 59[45]/);
  expect(printed('qpdf', '--json', '--json-key=outlines', pdf)).toContain(title.split(' ')[0]);
  // Starts at page 4, so a title on the first three pages doesn't count. White space is removed on
  // both sides because extracted text can break a line anywhere in the title.
  expect(printed('pdftotext', '-f', '4', pdf, '-').replace(/\s/g, '')).toContain(
    book.title.ko.replace(/\s/g, ''),
  );
  // The built-in fonts appear under their own name or without one. Any other name is a font of this machine.
  expect(printed('pdffonts', pdf).match(/^[A-Z]{6}\+(?!Pretendard|NanumMyeongjo)\S+/gm)).toBeNull();
  expect(printed('pdfimages', '-list', pdf)).toMatch(/ image /);

  // An `onerror` attribute passes the check for script elements, but must not run either.
  const html = '<head></head><p>그대로</p><img src="x" onerror="document.body.textContent=\'ran\'">';
  await page.evaluate((html) => qxDesktop!.shorts.ebook.pdf({ html, name: 'trial' }), html);
  // If the handler ran, "ran" would replace the whole text. A missing PDF fails too, since
  // `pdftotext` then exits with an error.
  expect(printed('pdftotext', join(folder, 'trial.pdf'), '-')).not.toContain('ran');
  await app.quit();
});
