// node scripts/try-scratch-kills.mjs [kills]: kills the built core again and again while it makes videos without
// footage, goes on each time, and holds the stand-in's ledger against the disk and the reel.
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { loadAppModules } from './app-modules.mjs';
import { runApplication } from './running-app.mjs';

const KILLS = Number(process.argv[2] ?? 50);
const UNBROKEN_JOBS = 'check check image image video voice-all';
/** Degrees; the stand-in's pictures lie at least 15 apart. */
const HUE_SLACK = 6;

const { startStandIn, hueOfScene, bodyOf } = await loadAppModules(`
  export * from './test/fixtures/stand-in/stand-in.ts';
  export * from './test/fixtures/stand-in/scratch-media.ts';
  export * from './src/scratch/run/testing/flows.ts';`);
const standIn = await startStandIn();
Object.assign(process.env, standIn.env, { QX_DEV_ACCESS_TOKEN: 'dev', QX_FACE_MODEL: 'none' });
const data = mkdtempSync(join(tmpdir(), 'scratch-kills-'));
const random = (below) => Math.floor(Math.random() * below);

/** The hue of the mean colour, three times a second. */
function huesOf(reel) {
  const pixels = execFileSync('ffmpeg', [
    '-v',
    'error',
    '-i',
    reel,
    '-vf',
    'fps=3,scale=1:1:flags=area',
    '-f',
    'rawvideo',
    '-pix_fmt',
    'rgb24',
    '-',
  ]);
  return Array.from({ length: pixels.length / 3 }, (_, at) => {
    const [red, green, blue] = pixels.subarray(at * 3);
    return (Math.atan2(Math.sqrt(3) * (green - blue), 2 * red - green - blue) * 180) / Math.PI;
  });
}

/** Shortly after one of the next requests to the server, or somewhere in the bake when none comes any more. */
async function randomMoment() {
  const awaited = standIn.requests().length + 1 + random(14);
  const latest = Date.now() + 2000 + random(4000);
  while (standIn.requests().length < awaited && Date.now() < latest) await sleep(1);
  await sleep(random(2) * random(60));
}

/** Answers how often it has killed. */
async function makeOne(flow, killsLeft) {
  const dir = join(data, 'scratch', flow);
  const body = bodyOf(['image', 'image', 'video'], {
    flow,
    look: 'cartoon',
    voiceOne: true,
    check: true,
    video: { model: 'quick-1' },
  });
  const before = standIn.scratch.ledger.length;
  const earlyAcks = [];
  standIn.scratch.onAck = ({ option, jobId }) => {
    const begins = option === 'voice-all' ? 'voice-all.json' : `${option}-${jobId}.`;
    if (!readdirSync(dir).some((name) => name.startsWith(begins))) earlyAcks.push(option);
  };

  let [kills, killsInBake] = [0, 0];
  for (; kills < killsLeft && killsInBake < 2; kills += 1) {
    const { page, quit } = await runApplication(data);
    page.evaluate((asked) => qxDesktop.shorts.scratch.run(asked), body).catch(() => {});
    await randomMoment();
    await quit('SIGKILL');
    if (standIn.scratch.ledger.slice(before).some(({ option, acked }) => option === 'video' && acked))
      killsInBake += 1;
  }

  const { page, quit } = await runApplication(data);
  try {
    const answer = await page.evaluate((asked) => qxDesktop.shorts.scratch.run(asked), body);
    assert.deepEqual([answer.reason, answer.fellBack, answer.silent], [undefined, 0, undefined]);
    const jobs = standIn.scratch.ledger.slice(before);
    assert.equal(
      jobs
        .map(({ option }) => option)
        .sort()
        .join(' '),
      UNBROKEN_JOBS,
    );
    assert.deepEqual(earlyAcks, []);

    const hues = huesOf(answer.build.file.path);
    for (const { number } of jobs.filter((job) => job.number)) {
      const isShown = hues.some(
        (hue) => Math.abs(((hue - hueOfScene(number) + 900) % 360) - 180) <= HUE_SLACK,
      );
      assert.ok(isShown, `picture ${number} is not in the reel`);
    }
    for (const name of readdirSync(dir)) {
      assert.ok(!name.endsWith('.part'), `${name} was left`);
      if (name.endsWith('.json')) JSON.parse(readFileSync(join(dir, name), 'utf8'));
      else execFileSync('ffmpeg', ['-v', 'error', '-xerror', '-i', join(dir, name), '-f', 'null', '-']);
    }
    console.log(
      `${flow}: ${kills} kills, ${jobs.length} jobs for ${jobs.reduce((all, { sends }) => all + sends, 0)} sends`,
    );
  } finally {
    await quit();
  }
  return kills;
}

try {
  for (let [left, count] = [KILLS, 0]; left > 0; count += 1) left -= await makeOne(`flow-${count}`, left);
  console.log(`${KILLS} kills: nothing was bought twice or lost`);
} finally {
  standIn.close();
  rmSync(data, { recursive: true, force: true, maxRetries: 5 });
}
