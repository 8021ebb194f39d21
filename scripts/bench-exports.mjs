// Compares a batch with the same renders one by one, and the list of 1,000 finished films with simply reading its file
// and the state of each film.
//   node scripts/bench-exports.mjs     needs a build
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runApplication } from './running-app.mjs';
import { compare } from './take-turns.mjs';

const ROWS = 1000;
const folder = mkdtempSync(join(tmpdir(), 'bench-exports-'));
const [data, films, video] = ['data', 'films', 'source.mp4'].map((name) => join(folder, name));
const list = join(data, 'export-library.json');
for (const dir of [data, films]) mkdirSync(dir);
/**
 * Each film is a real file of four bytes, which agrees with its `size`, so looking up its state
 * succeeds. The films are finished a minute apart, and the repeated sentence gives the list's file
 * some bulk.
 */
const entries = Array.from({ length: ROWS }, (_, place) => {
  const path = join(films, `${place}.mp4`);
  writeFileSync(path, 'film');
  const doneAt = new Date(place * 60_000).toISOString();
  return {
    id: `r${place}`,
    path,
    size: 4,
    doneAt,
    origin: 'export',
    text: '오늘은 바다에 왔어요. '.repeat(20),
  };
});
// Must be in place before the application starts on this data folder.
writeFileSync(list, JSON.stringify({ version: 1, entries }, null, 2));
// Nine seconds leave room for the three cuts below, the last of which ends at 8 s.
execFileSync('ffmpeg', [
  '-v',
  'error',
  '-f',
  'lavfi',
  '-i',
  'testsrc2=s=640x360:d=9',
  '-f',
  'lavfi',
  '-i',
  'sine=d=9',
  video,
]);

const { page, quit } = await runApplication(data, `--qx-smoke-output-dir=${join(folder, 'out')}`);
try {
  await compare(
    'list, as far as the page',
    41,
    async () => Promise.all(JSON.parse(await readFile(list, 'utf8')).entries.map(({ path }) => stat(path))),
    () =>
      page.evaluate(async () => {
        // The clock runs inside the page, so the trip between this script and the page isn't
        // counted.
        const start = performance.now();
        await qxDesktop.shorts.library.list();
        return { ms: performance.now() - start };
      }),
  );
  // The renders below use the path from this answer instead of the script's own.
  const { path: videoPath } = await page.evaluate(
    (path) => qxDesktop.shorts.inspectVideo({ videoPath: path }),
    video,
  );
  // Three separate cuts of 2 s from the same video: 0–2, 3–5 and 6–8. Both sides render these same
  // items.
  const items = [0, 3, 6].map((start) => ({
    videoPath,
    renderQuality: 'hd',
    candidate: {
      id: `c${start}`,
      title: `${start}`,
      segments: [{ id: 's', sourceStartSeconds: start, sourceEndSeconds: start + 2 }],
    },
  }));
  await compare(
    'batch',
    15,
    async () => {
      // Waits for each film before asking for the next, which is the one-by-one side of the
      // comparison.
      for (const item of items) await page.evaluate((payload) => qxDesktop.shorts.renderShort(payload), item);
    },
    async () => {
      // A batch lists its failed films in the answer, so without this check a failed batch would
      // pass as a fast one.
      const { failed } = await page.evaluate((request) => qxDesktop.shorts.renderBatch(request), { items });
      if (failed.length > 0) throw new Error(failed[0].detail);
    },
  );
} finally {
  // The application must end first, as it works in the folder that is deleted next.
  await quit();
  rmSync(folder, { recursive: true, force: true });
}
