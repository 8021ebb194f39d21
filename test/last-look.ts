import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, type TestContext } from 'vitest';

const PICTURES = 'dist/failed';
/** A page that is stuck or shows a message box never answers. */
const ANSWER_MS = 10_000;
const pages: Page[] = [];

export const lookLastAt = (page: Page) => void pages.push(page);

const inTime = <Answer>(answer: Promise<Answer>) =>
  Promise.race([answer, new Promise<string>((done) => setTimeout(done, ANSWER_MS, 'no answer'))]).catch(
    String,
  );

const readPage = () => ({
  state: document.readyState,
  on: [...document.querySelectorAll('[aria-selected="true"], :focus')].map((each) => each.textContent),
  text: document.body.textContent.replace(/\s+/g, ' ').slice(0, 1500),
});

/** Saves a picture of the window when a test fails. For a rare failure it is often the only trace. */
async function lookAt(page: Page, { task }: TestContext): Promise<void> {
  if (page.isClosed()) return;
  mkdirSync(PICTURES, { recursive: true });
  const path = join(
    PICTURES,
    `${task.file.name.replaceAll(/\W+/g, '-')}-${pages.indexOf(page)}.png`,
  ) as `${string}.png`;
  console.error(page.url(), await inTime(page.evaluate(readPage)), path);
  await inTime(page.screenshot({ path }));
}

afterEach(async (context) => {
  if (context.task.result?.state === 'fail') for (const page of pages) await lookAt(page, context);
});
