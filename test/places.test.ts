// Checks that a single new file adds a feature to the application. `QX_PICTURES=folder` keeps pictures of it.
import { execFileSync } from 'node:child_process';
import { cpSync, mkdirSync, readdirSync, symlinkSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { env } from 'node:process';
import { expect, test } from 'vitest';
import { newFolder, startApp } from './harness.ts';
import { PATIENCE_MS, soon } from './soon.ts';

/** Builds the application from its sources and that new file. */
function buildWithProbe(): string {
  const root = newFolder('places');
  const build = join(root, 'build');
  for (const name of ['src', 'package.json', 'vite.config.ts'])
    cpSync(name, join(root, name), { recursive: true });
  symlinkSync(resolve('node_modules'), join(root, 'node_modules'), 'junction');
  for (const name of readdirSync('build').filter((each) => each !== 'ui'))
    cpSync(join('build', name), join(build, name), { recursive: true });
  cpSync('test/fixtures/probe.feature.ts', join(root, 'src/ui/features/probe/probe.feature.ts'));
  const vite = resolve('node_modules/vite/bin/vite.js');
  execFileSync(process.execPath, [vite, 'build', '--logLevel=error'], {
    cwd: root,
    env: { ...env, NODE_ENV: 'production' },
  });
  return build;
}

test('a feature in one file has its screen, tabs, lane, control, painter and sound; its failure stays its own', async () => {
  const app = await startApp({ buildDir: buildWithProbe() });
  const { page } = app;
  const { keyboard } = page;
  await page.setViewport({ width: 1280, height: 680 });
  const sees = (text: string) =>
    page.waitForFunction((wanted) => document.body.textContent.includes(wanted), soon, text);
  const press = (name: string, role = 'button') => page.locator(`::-p-aria(${name}[role="${role}"])`).click();
  const picture = async (name: string) => {
    if (!env.QX_PICTURES) return;
    mkdirSync(env.QX_PICTURES, { recursive: true });
    await page.screenshot({ path: `${env.QX_PICTURES}/${name}.png` });
  };

  await press('시험 화면');
  await sees('[unknown]');
  expect(await page.evaluate(() => document.documentElement.className)).toBe('page-probe');
  await press('홈');
  await page.locator('button:has(img[src*="samples/"])').click();
  await page.locator('[data-candidate] [aria-pressed]').setTimeout(PATIENCE_MS).click();
  await press('고른 1개 편집하기');

  await sees('시험 줄이에요');
  await page.waitForFunction(() => {
    const corner = document
      .querySelector<HTMLCanvasElement>('main canvas')
      ?.getContext('2d')
      ?.getImageData(2, 2, 1, 1);
    return corner?.data.join() === '0,255,0,255';
  });
  await keyboard.down('Shift');
  await keyboard.press('ArrowRight');
  await page.waitForSelector('body[data-heard-at="1"]');
  const command = process.platform === 'darwin' ? 'Meta' : 'Control';
  await keyboard.down(command);
  await keyboard.press('KeyJ');
  await keyboard.up(command);
  await keyboard.up('Shift');
  await sees('시험을 했어요');

  const tabs = await page.$$eval('[aria-orientation="vertical"] > [role="tab"]', (all) =>
    all.map((tab) => tab.getBoundingClientRect().bottom),
  );
  expect(tabs.length).toBeGreaterThanOrEqual(15);
  expect(tabs[14]).toBeLessThanOrEqual(680);

  await press('고장', 'tab');
  await sees('이 부분을 보여 주지 못했어요');
  await press('다르게 내보내기');
  await sees('시험하기');
  await picture('broken tab');
  await keyboard.press('Escape');
  await press('시험', 'tab');
  await sees('시험 칸이에요');
  await press('속도', 'tab');
  await sees('남의 칸에 왔어요');
  await picture('section');

  await press('홈으로');
  await page.waitForSelector('body:not([data-heard-at])');
  await app.quit();
});
