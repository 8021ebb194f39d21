import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { env, execPath } from 'node:process';
import puppeteer from 'puppeteer-core';

/** Starts the built application with the given data folder, for scripts that measure it. */
export async function runApplication(dataFolder, ...args) {
  const core = spawn(execPath, ['build/core/main.mjs', `--qx-user-data-dir=${dataFolder}`, ...args], {
    // With a yt-dlp that is named here, the application doesn't update its own during the measurement.
    env: {
      QX_YTDLP_BIN: resolve('.qx-bin/yt-dlp'),
      ...env,
      QX_DESKTOP_HEADLESS: '1',
      QX_DESKTOP_DEBUG_PORT: '1',
    },
    stdio: ['ignore', 'inherit', 'pipe'],
  });
  await new Promise((ready) => core.stderr.on('data', (text) => /^ready /m.test(text) && ready()));
  const [port] = readFileSync(join(dataFolder, 'browser', 'DevToolsActivePort'), 'utf8').split('\n');
  const browser = await puppeteer.connect({
    browserURL: `http://127.0.0.1:${port}`,
    defaultViewport: null,
    // By default every call that takes more than three minutes fails.
    protocolTimeout: 0,
  });
  const page = (await browser.pages()).find((each) => each.url().startsWith('http'));
  await page.setViewport({ width: 1440, height: 900 });
  await page.evaluate(() => qxDesktop.shorts.onboarding.coach({ off: true }));
  return {
    page,
    pid: core.pid,
    async quit(signal) {
      core.kill(signal);
      await once(core, 'exit');
    },
  };
}
