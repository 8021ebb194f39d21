// Measures the library in the built application: a video of 1 GB against sha1sum and cp, and a list of 1,000 pictures.
// Linux only; needs some 3 GB in the temporary folder.
import { execFileSync, execSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { appendFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { megabytesOf, millisecondsOf } from './measures.mjs';
import { runApplication } from './running-app.mjs';

const ROUNDS = 3;
const dir = mkdtempSync(join(tmpdir(), 'bench-library-'));
const [video, picture, assets] = ['video.mp4', 'picture.png', 'data/assets'].map((name) => join(dir, name));
const source = ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=s=640x360:d=1'];
execFileSync('ffmpeg', [...source, video, '-frames:v', '1', picture]);
// Makes the video large with a single box that players skip.
appendFileSync(video, Buffer.from('\x40\0\0\x08free', 'latin1'));
/**
 * 64 parts of 16 MiB make 1 GiB. The header's length, 0x40000008, is that plus the eight bytes of
 * the header itself, so the box ends exactly at the end of the file.
 */
const filling = randomBytes(2 ** 24);
for (let part = 0; part < 64; part += 1) appendFileSync(video, filling);
mkdirSync(join(assets, 'layers'), { recursive: true });
for (let index = 0; index < 1000; index += 1)
  writeFileSync(join(assets, 'layers', `${index}.png`), readFileSync(picture));

const { page, pid, quit } = await runApplication(join(dir, 'data'));
try {
  // Both lists come from the same running application, so the second shows what remains of the
  // cost once the first has been made.
  for (const round of ['first', 'second']) {
    const listing = () => page.evaluate(async () => (await qxDesktop.shorts.assets.listAll()).length);
    console.log(`${round} list of 1,000 pictures: ${await millisecondsOf(listing)} ms`);
  }
  // Taken after the lists but before the first video, as the starting point for the peak told at
  // the end.
  const memoryBefore = megabytesOf(pid, 'VmRSS');
  for (let round = 0; round < ROUNDS; round += 1) {
    // Removes the video taken in by the round before, so that each round has to store it anew.
    // `sync` then writes out what is still waiting, which would otherwise slow down the plain
    // side.
    execSync(`rm -rf copy.mp4 data/assets/videos; sync -f .`, { cwd: dir });
    const plain = await millisecondsOf(() =>
      execSync('sha1sum video.mp4 && cp video.mp4 copy.mp4', { cwd: dir }),
    );
    // `cp` may return while its data is still only in memory. The time to reach the disk is told
    // separately and isn't part of the ratio.
    const flushed = await millisecondsOf(() => execSync('sync copy.mp4', { cwd: dir }));
    const { taken, slowest } = await page.evaluate(async (path) => {
      const from = performance.now();
      let [taken, slowest] = [0, 0];
      // Isn't awaited, so that the loop below can send other requests meanwhile. `taken` stays 0
      // until the answer comes, and −1 stands for a video that wasn't added.
      void qxDesktop.shorts.assets.addPaths({ paths: [path] }).then(({ added }) => {
        taken = added.length > 0 ? performance.now() - from : -1;
      });
      while (!taken) {
        const asked = performance.now();
        await qxDesktop.shorts.assets.list({ kind: 'thumbnails' });
        slowest = Math.max(slowest, performance.now() - asked);
        // A short pause keeps these requests from becoming a load of their own.
        await new Promise((later) => setTimeout(later, 20));
      }
      return { taken: Math.round(taken), slowest: Math.round(slowest) };
    }, video);
    const ratio = (taken / plain).toFixed(2);
    console.log(
      `1 GB: ${taken} ms, plain ${plain} ms (+${flushed} to the disk), ratio ${ratio}; slowest answer ${slowest} ms`,
    );
  }
  // `VmHWM` is the highest use since the process started, so it covers the lists as well as all
  // the rounds.
  console.log(
    `the core's memory: ${memoryBefore} MB before, ${megabytesOf(pid, 'VmHWM')} MB at most; load ${loadavg()[0]}`,
  );
} finally {
  await quit();
  rmSync(dir, { recursive: true });
}
