// Measures in the built application: the page with 200 templates, and a stock video of 300 MiB against curl. Linux only.
import { execFile, execFileSync } from 'node:child_process';
import { once } from 'node:events';
import {
  appendFileSync,
  createReadStream,
  mkdirSync,
  mkdtempSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { env } from 'node:process';
import { promisify } from 'node:util';
import { megabytesOf } from './measures.mjs';
import { runApplication } from './running-app.mjs';

/**
 * 314,572,800 bytes.
 */
const BYTES = 300 * 2 ** 20;
const dir = mkdtempSync(join(tmpdir(), 'bench-templates-'));
const [video, data] = [join(dir, 'video.mp4'), join(dir, 'data')];
execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=640x360:d=1', video]);
// Makes the video large with a single box that players skip.
const box = Buffer.from('....free');
// An MP4 box starts with its size in four big-endian bytes, then its type, so the size replaces
// the four dots. It counts its own header of 8 bytes and must reach exactly to the end of the
// file, which is why the file is measured before the box is appended.
box.writeUInt32BE(BYTES - statSync(video).size);
appendFileSync(video, box);
// Growing a file this way fills it with zeros, which needs no real writing of 300 MiB on file
// systems that support holes.
truncateSync(video, BYTES);

const FONTS = ['jua', 'black-han', 'do-hyeon', 'gothic-a1', 'nanum-pen'];
/**
 * The fonts repeat every five templates, so t0 and t5 share one, and each font is used by 40
 * cards.
 */
const templates = Array.from({ length: 200 }, (_, at) => ({
  id: `t${at}`,
  name: `템플릿 ${at}`,
  builtIn: false,
  design: { captionFontPreset: FONTS[at % FONTS.length], title: { mode: 'fixed' } },
}));
// The templates must be on disk before the application starts with this folder.
mkdirSync(data);
writeFileSync(join(data, 'templates.json'), JSON.stringify({ version: 1, templates }));

/**
 * The item names a public address, but the test server below plays the part of the stock service
 * and delivers the local video.
 */
const [file, url] = ['https://videos.pexels.com/a.mp4', 'https://pexels.com/a'];
const target = { kind: 'video', source: 'pexels', id: 'a' };
const item = {
  ...target,
  thumb: file,
  file,
  width: 640,
  height: 360,
  credit: { name: 'a', url, sourceUrl: url },
};
/**
 * Streams the video for media paths and answers anything else with the same single search result,
 * whatever was asked.
 */
const server = createServer((request, response) => {
  if (request.url.startsWith('/fake-media/')) createReadStream(video).pipe(response);
  else response.end(JSON.stringify({ stock: ['pexels'], items: [item] }));
});
// Port 0 lets the system choose a free port, which is known only once the server listens. So the
// address is read after this wait.
await once(server.listen(0, '127.0.0.1'), 'listening');
const base = `http://127.0.0.1:${server.address().port}`;
// Set before the application is started, so that the new process can receive it. TMPDIR keeps
// temporary files within the folder that is removed at the end.
Object.assign(env, { QX_SERVER_URL: base, QX_DEV_STOCK_FILES: '1', QX_DEV_ACCESS_TOKEN: 'dev', TMPDIR: dir });

const { page, pid, quit } = await runApplication(data);
try {
  // Takes the memory in use now, while the later reading takes the peak since the process began.
  // The peak may stem from the start and not from the download, so the difference is an upper
  // limit.
  const before = megabytesOf(pid, 'VmRSS');
  const plainFrom = performance.now();
  // The plain side downloads, hashes and copies the file, so that it is more than a bare transfer.
  // The proxy is bypassed because the server is on this machine.
  const plainTools = `curl -s --noproxy '*' -o a.mp4 ${base}/fake-media/a && sha1sum a.mp4 && cp a.mp4 b.mp4`;
  await promisify(execFile)('sh', ['-c', plainTools], { cwd: dir });
  const ownFrom = performance.now();
  // Searches before it fetches, with the same target both times. Its id and source match the one
  // item that the server returns.
  const { ok } = await page.evaluate(async (wanted) => {
    await qxDesktop.shorts.stock.search(wanted);
    return qxDesktop.shorts.stock.fetch(wanted);
  }, target);
  const times = `${Math.round(performance.now() - ownFrom)} ms, plain ${Math.round(ownFrom - plainFrom)} ms`;
  console.log(
    `300 MiB (${ok ? 'stored' : 'failed'}): ${times}; the core grew by ${megabytesOf(pid, 'VmHWM') - before} MB at most`,
  );

  // Measures the processor time of the page's thread, which depends little on other work on the machine.
  const session = await page.createCDPSession();
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  // TaskDuration is in seconds, so the differences are multiplied by 1000 further down.
  const pageCpu = async () =>
    (await session.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration').value;
  const press = (name) =>
    page.$$eval('nav button', (rows, text) => rows.find((row) => row.textContent === text).click(), name);
  const shows = (count) =>
    page.evaluate(async (wanted) => {
      // Checks the list once a frame until it has enough cards. Frame callbacks run before
      // painting, so the additional frame lets the browser paint the last cards before the clock
      // is read.
      const frame = () => new Promise(requestAnimationFrame);
      while (document.querySelectorAll('[aria-label="내 템플릿"] > li').length < wanted) await frame();
      await frame();
    }, count);
  for (const round of ['first', 'second', 'third']) {
    await press('홈');
    // The old list must be gone first, or its cards would satisfy the count at once.
    await page.waitForSelector('[aria-label="내 템플릿"]', { hidden: true });
    // Waiting for a quiet network only steadies the result, so a timeout is ignored and the round
    // goes on.
    await page.waitForNetworkIdle({ idleTime: 500, timeout: 5000 }).catch(() => {});
    // Taken once for each opening, so both figures count from the click: the one for 200 cards
    // includes the one for the first card.
    const [used, from] = [await pageCpu(), performance.now()];
    await press('템플릿');
    for (const [count, what] of [
      [1, 'the cards in sight'],
      [200, 'all 200'],
    ]) {
      await shows(count);
      const [taken, cpu] = [performance.now() - from, 1000 * ((await pageCpu()) - used)].map(Math.round);
      console.log(`${round} opening, ${what}: ${taken} ms, the page's CPU ${cpu} ms`);
    }
    await page.waitForNetworkIdle({ idleTime: 1500, timeout: 5000 }).catch(() => {});
  }
  // Listens only from here on, so requests made while the page was opened are not in the list.
  const asked = [];
  page.on('request', (request) => asked.push(new URL(request.url()).pathname));
  await page.evaluate(async () => {
    const main = document.querySelector('main');
    // Reads scrollHeight again at each step, so a page that grows while scrolling is followed to
    // its end. One frame for each 200 pixels gives cards that come into sight a chance to load.
    for (let top = 0; top < main.scrollHeight; top += 200) {
      main.scrollTop = top;
      await new Promise(requestAnimationFrame);
    }
  });
  console.log(`requests while scrolling: ${asked.length} ${asked.join(' ')}`);
  console.log(`load ${loadavg()[0].toFixed(1)}`);
} finally {
  // The application stops first, because it uses both the server and the folder.
  await quit();
  server.close();
  rmSync(dir, { recursive: true, force: true, maxRetries: 5 });
}
