// Compares the whole bake of a 45 s reel with its ffmpeg pass alone. Linux only.
//   node scripts/bench-bake.mjs [FOLDER]     uses the folder's JPEG photos, or else frames of a sample
import { execFileSync } from 'node:child_process';
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { argv } from 'node:process';
import sharp from 'sharp';
import { runApplication } from './running-app.mjs';

const ROLES = ['hook', 'problem', 'use', 'use', 'benefit', 'benefit', 'proof', 'proof', 'offer', 'cta'];
const dir = mkdtempSync(join(tmpdir(), 'bench-bake-'));
const flowDir = join(dir, 'data', 'scratch', 'bench');
const ffmpeg = (...args) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...args]);
const talk = (second) => ['-ss', `${second}`, '-i', 'assets/sample/ko-talk.mp4'];
const photos = argv[2] ? readdirSync(argv[2]).map((name) => join(argv[2], name)) : [];

async function sceneOf(role, index) {
  const [file, voice] = [`photo-${index}.jpg`, `voice-${index}.mp3`];
  const photo = photos[index] ?? ffmpeg(...talk(index), '-frames:v', '1', '-f', 'mjpeg', '-');
  // Makes photos of 12 megapixels. Every second one is stored sideways, as phones do.
  const large = sharp(photo).resize(4000, 3000);
  await (index % 2 ? large.withMetadata({ orientation: 6 }) : large).jpeg().toFile(join(flowDir, file));
  ffmpeg('-f', 'lavfi', '-i', 'sine=d=4.2', join(flowDir, voice));
  return { pick: 'photo', file, voice, role, photoKind: index % 3 ? 'lifestyle' : 'product' };
}

/** Records the arguments and the peak memory of the ffmpeg pass while it runs, and keeps its work folder. */
function watchPass(corePid, pass) {
  const read = (path) => readFileSync(`/proc/${path}`, 'utf8');
  try {
    for (const child of read(`${corePid}/task/${corePid}/children`).trim().split(' ')) {
      const args = read(`${child}/cmdline`).split('\0').slice(1, -1);
      const graphPath = args.find((arg) => arg.endsWith('/graph.txt'));
      if (!graphPath) continue;
      pass.peakKb = Math.max(pass.peakKb, Number(/VmHWM:\s*(\d+)/.exec(read(`${child}/status`))[1]));
      pass.lastSeen = performance.now();
      if (pass.args) continue;
      pass.firstSeen = pass.lastSeen;
      const workDir = dirname(graphPath);
      cpSync(workDir, join(dir, 'work'), { recursive: true });
      pass.args = args.map((arg) => arg.replace(workDir, join(dir, 'work'))).with(-1, join(dir, 'alone.mp4'));
    }
  } catch {
    // A child process has ended in the meantime.
  }
}

const { page, pid, quit } = await runApplication(join(dir, 'data'));
const pass = { peakKb: 0 };
const watch = setInterval(watchPass, 250, pid, pass);
try {
  mkdirSync(flowDir, { recursive: true });
  const input = { flow: 'bench', fit: 45, scenes: await Promise.all(ROLES.map(sceneOf)) };
  const baked = await page.evaluate((asked) => qxDesktop.shorts.scratch.build(asked), input);
  if (!baked.ok) throw new Error(baked.reason);
  const told = (ms) => `${(ms / 1000).toFixed(1)} s, ${((baked.seconds * 1000) / ms).toFixed(2)} times`;
  console.log(`${baked.reel.duration} s in ${baked.cuts.cuts} cuts, baked in ${baked.seconds} s`);
  // Compares with the pass inside this bake, since both slow down alike on a busy machine.
  console.log(`its pass: ${told(pass.lastSeen - pass.firstSeen)}, ${pass.peakKb >> 10} MB`);
  const from = performance.now();
  ffmpeg(...pass.args);
  console.log(`the pass alone: ${told(performance.now() - from)} (load ${loadavg()[0].toFixed(0)})`);
} finally {
  clearInterval(watch);
  await quit();
  rmSync(dir, { recursive: true, force: true });
}
