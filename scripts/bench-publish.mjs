// Measures a post of 500 MiB against `sha256sum` and `curl -T`, and the core's memory meanwhile. Linux only.
import { execFile } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { forgetPeak, median, megabytesOf, millisecondsOf, pretendServer } from './measures.mjs';
import { runApplication } from './running-app.mjs';

const ROUNDS = 3;
const run = promisify(execFile);
const dir = mkdtempSync(join(tmpdir(), 'bench-publish-'));
const [data, film] = [join(dir, 'data'), join(dir, 'film.mp4')];

// This answer fits all three requests of a post. The usual stand-in would keep every upload in memory.
const answer = JSON.stringify({
  token: 't',
  pathname: 'film.mp4',
  url: 'https://a.store.test/film',
  job: { id: 'j' },
});
/**
 * The body is read and dropped, and the answer goes out only once the whole upload has arrived.
 */
const { address, close } = await pretendServer((request, response) =>
  request.resume().on('end', () => response.end(answer)),
);

/**
 * One random MiB is repeated 500 times, which is much quicker than 500 MiB of random bytes.
 */
const bytes = Buffer.alloc(500 * 2 ** 20, randomBytes(2 ** 20));
writeFileSync(film, bytes);
mkdirSync(data);
/**
 * The row names the film by its path and real size. It must be on disk before the application
 * starts with this folder.
 */
const row = { id: 'a'.repeat(24), path: film, size: bytes.length, doneAt: new Date(), origin: 'import' };
writeFileSync(join(data, 'export-library.json'), JSON.stringify({ version: 1, entries: [row] }));

const { page, pid, quit } = await runApplication(data);

async function post() {
  const request = { filePath: film, platform: 'youtube', accountId: 'a', title: 'a', privacy: 'public' };
  const posted = await page.evaluate((asked) => qxDesktop.shorts.social.publish(asked), request);
  // A refused post comes back as a value, so it is turned into an error here. Otherwise a quick
  // refusal would count as a fast post.
  if (!posted.ok) throw new Error(`not posted: ${JSON.stringify(posted)}`);
}

async function postPlainly() {
  await run('sha256sum', [film]);
  // `--noproxy` sends the upload straight to the local server, whatever proxy the environment
  // sets.
  await run('curl', ['-s', '--noproxy', '*', '-T', film, address]);
}

try {
  // Reading the library allows the application to post its files.
  await page.evaluate(() => qxDesktop.shorts.library.list());
  // This clears the peak of the start, so that the later VmHWM belongs to the posts alone.
  forgetPeak(pid);
  const before = megabytesOf(pid, 'VmRSS');
  const [plain, ours] = [[], []];
  for (let round = 0; round < ROUNDS; round += 1) {
    // Both sides take turns, so a slow spell of the machine affects both.
    plain.push(await millisecondsOf(postPlainly));
    ours.push(await millisecondsOf(post));
  }
  console.log(`post ${median(ours)} ms, sha256sum and curl ${median(plain)} ms`);
  // The rise counts from the resident memory before the first post: 180 before and a peak of 230
  // would give 50.
  console.log(
    `the core's peak rose by ${megabytesOf(pid, 'VmHWM') - before} MiB; load ${loadavg()[0].toFixed(1)}`,
  );
} finally {
  // The application is closed before the server and the folder that it uses.
  await quit();
  close();
  rmSync(dir, { recursive: true, force: true });
}
