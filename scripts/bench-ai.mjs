// Measures the AI label against a plain `ffmpeg -c copy`, and the core's memory while it receives a video of 100 MiB.
// Linux only.
import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { copyFileSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { forgetPeak, median, megabytesOf, millisecondsOf, pretendServer } from './measures.mjs';
import { runApplication } from './running-app.mjs';

const ROUNDS = 7;
const dir = mkdtempSync(join(tmpdir(), 'bench-ai-'));
const at = (name) => join(dir, name);
const ffmpeg = (args) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args]).toString();

/**
 * Bundles the label's source and calls it directly, without the application. The two sides take
 * turns in each round, so a change in the machine's load affects both.
 */
async function measureLabel() {
  const outfile = at('label.mjs');
  await build({
    entryPoints: ['src/ai/made/label-export.ts'],
    bundle: true,
    platform: 'node',
    format: 'esm',
    outfile,
  });
  const made = { read: async () => ({}) };
  const services = { made, productName: 'Bench', ffmpeg, tmpDir: () => at('temp'), log() {} };
  const label = (await import(outfile)).createLabelAiExport(services);
  const [film, labelled] = [at('film.mp4'), at('labelled.mp4')];
  // `-stream_loop 59` repeats the second 59 times after its first run, which makes a film of 60 s.
  ffmpeg(['-stream_loop', '59', '-i', at('second.mp4'), '-c', 'copy', film]);
  const [plain, ours] = [[], []];
  for (let round = 0; round < ROUNDS; round += 1) {
    // Each round labels a fresh copy, since a film labelled in the round before would be a
    // different input. The copying isn't part of the measured time.
    copyFileSync(film, labelled);
    plain.push(await millisecondsOf(() => ffmpeg(['-i', film, '-c', 'copy', at('copy.mp4')])));
    ours.push(await millisecondsOf(() => label(labelled, { narration: {} }, null)));
  }
  // Hashes the coded packets of each stream without decoding them. Equal results mean that the
  // label left picture and sound alone, even though the files themselves differ.
  const [before, after] = [film, labelled].map((path) =>
    ffmpeg(['-i', path, '-c', 'copy', '-f', 'streamhash', '-']),
  );
  console.log(`label ${median(ours)} ms, plain copy ${median(plain)} ms, same streams: ${before === after}`);
}

async function measureMemory() {
  // Makes the video large with a single box that players skip.
  const small = readFileSync(at('second.mp4'));
  const filling = randomBytes(100 * 2 ** 20 - small.length);
  // A box starts with its length in four big-endian bytes, header included, and then its
  // four-letter type. Both overwrite the first random bytes, so the file stays at exactly 100 MiB.
  filling.writeUInt32BE(filling.length);
  filling.write('free', 4);
  const files = { '/small': small, '/large': Buffer.concat([small, filling]) };
  // The path of a known file gets its bytes. Any other request counts as a question about a job,
  // and its answer names a URL ending in the job's id, so job `large` leads to `/large`.
  const server = await pretendServer(({ url }, response) => {
    const jobId = url.split('job=')[1];
    response.end(
      files[url] ?? JSON.stringify({ jobId, status: 'done', url: `https://a.store.test/${jobId}` }),
    );
  });
  const { page, pid, quit } = await runApplication(at('data'));
  const receive = (id) => page.evaluate((jobId) => qxDesktop.shorts.ai.poll({ jobId }), id);
  try {
    // A small video goes first, so that whatever the core loads for its first download is already
    // in memory and isn't counted for the large one.
    await receive('small');
    forgetPeak(pid);
    const before = megabytesOf(pid, 'VmRSS');
    const { status, reason } = await receive('large');
    console.log(
      `100 MiB ${status ?? reason}: the core's peak rose by ${megabytesOf(pid, 'VmHWM') - before} MiB`,
    );
  } finally {
    await quit();
    server.close();
  }
}

// The sample second comes first, because both measurements read it.
try {
  const sources = ['-f', 'lavfi', '-i', 'testsrc2=s=720x1280:r=30:d=1', '-f', 'lavfi', '-i', 'sine=d=1'];
  ffmpeg([...sources, '-preset', 'ultrafast', '-b:v', '4M', at('second.mp4')]);
  await measureLabel();
  await measureMemory();
  console.log(`load ${loadavg()[0].toFixed(1)}`);
} finally {
  rmSync(dir, { recursive: true, force: true });
}
