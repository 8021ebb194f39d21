// Measures a YouTube download in the built application against plain yt-dlp on the same throttled server, and the
// core's memory while 2 GB come. Linux only; needs some 7 GB in the temporary folder.
import { execFile, execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { env } from 'node:process';
import { promisify } from 'node:util';
import { loadAppModules } from './app-modules.mjs';
import { megabytesOf, millisecondsOf } from './measures.mjs';
import { runApplication } from './running-app.mjs';

const ROUNDS = 3;
const BYTES_PER_SECOND = 5e6;
const { startVideoSite, YOUTUBE_FORMAT } = await loadAppModules(`
  export { startVideoSite } from './test/fixtures/video-site/video-site.ts';
  export { YOUTUBE_FORMAT } from './src/projects/downloads/formats.ts';`);

const dir = mkdtempSync(join(tmpdir(), 'bench-links-'));
const ffmpeg = (line) => execFileSync('ffmpeg', ['-v', 'error', ...line.split(' ')], { cwd: dir });
ffmpeg('-f lavfi -i testsrc2=s=1280x720:d=2 -c:v libx264 -preset ultrafast -b:v 2500k piece.mp4');
ffmpeg('-f lavfi -i sine=d=2 -b:a 128k piece.m4a');
/**
 * Repeats the piece without encoding it again. `-stream_loop` counts the repeats after the first
 * run, so the result has one more than needed: for a piece of 600,000 bytes, 95 MB gives 159
 * repeats, or 160 runs and some 96 MB.
 */
const repeat = (extension, name, bytes) => {
  const times = Math.ceil(bytes / statSync(join(dir, `piece.${extension}`)).size);
  ffmpeg(`-stream_loop ${times} -i piece.${extension} -c copy ${name}.${extension}`);
};
repeat('mp4', 'talk', 95e6);
repeat('m4a', 'talk', 4e6);
repeat('mp4', 'large', 2 ** 31);

const slow = await startVideoSite(dir, BYTES_PER_SECOND);
const fast = await startVideoSite(dir);
slow.videos.set('talk', { title: 'talk', formats: slow.formats('file/talk.mp4', 'file/talk.m4a') });
// The slow site lists this video, but its files come from the fast one, so that 2 GB don't take
// minutes at the throttled rate.
slow.videos.set('large', { title: 'large', formats: fast.formats('file/large.mp4', 'file/talk.m4a') });
// Has to happen before the application starts, since child processes inherit these variables. The
// separate configuration folder keeps the user's own yt-dlp settings there from changing the
// results.
Object.assign(env, slow.env, { XDG_CONFIG_HOME: join(dir, 'config') });

const { page, pid, quit } = await runApplication(join(dir, 'data'));
const linkOf = (id) => `https://www.youtube.com/watch?v=${id}`;
/**
 * The inner function runs in the page, which can't see this script's variables, so the method's
 * name and the link are passed as arguments.
 */
const ask = (method, id) =>
  millisecondsOf(() =>
    page.evaluate(
      async (name, url) => {
        // Some failures come back as an answer with `ok: false`. They are thrown here, as they
        // would otherwise count as quick downloads.
        const answer = await qxDesktop.shorts[name]({ url });
        if (answer.ok === false) throw new Error(JSON.stringify(answer));
      },
      method,
      linkOf(id),
    ),
  );
try {
  for (let round = 0; round < ROUNDS; round += 1) {
    // Asks for the same format as the application. Each round has its own output file, because
    // yt-dlp skips a download whose file already exists.
    const args = ['-q', '-f', YOUTUBE_FORMAT, '-o', `plain-${round}.mp4`, linkOf('talk')];
    // Mustn't block, since the sites are served from this process and couldn't answer during a
    // synchronous call.
    const plain = await millisecondsOf(() =>
      promisify(execFile)(resolve('.qx-bin/yt-dlp'), args, { cwd: dir }),
    );
    const peek = await ask('peekYouTube', 'talk');
    const ours = await ask('downloadYouTubeVideo', 'talk');
    console.log(
      `100 MB: ${ours} ms, plain ${plain} ms, ratio ${(ours / plain).toFixed(2)}; the card took ${peek} ms`,
    );
    // Without this, the next round could find the video already downloaded.
    rmSync(join(dir, 'data', 'shorts-source-media'), { recursive: true });
  }
  // Samples the current memory every 50 ms, so the maximum belongs to this download and not to the
  // earlier rounds. A shorter peak can be missed. `unref` lets the script end even if the download
  // throws before the timer is cleared.
  const before = megabytesOf(pid, 'VmRSS');
  let most = before;
  const watch = setInterval(() => {
    most = Math.max(most, megabytesOf(pid, 'VmRSS'));
  }, 50).unref();
  const large = await ask('downloadYouTubeVideo', 'large');
  clearInterval(watch);
  console.log(
    `2 GB: ${large} ms; the core's memory: ${before} MB before, ${most} MB at most; load ${loadavg()[0]}`,
  );
} finally {
  await quit();
  for (const site of [slow, fast]) site.close();
  rmSync(dir, { recursive: true });
}
