// Kills the built core again and again while it makes a video without footage and replaces a scene in all three ways.
// Each time it continues from the screen. In the end the server's jobs, the files, the film and the project must match.
//   node scripts/try-scratch-kills.mjs [KILLS]
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { loadAppModules } from './app-modules.mjs';
import { runApplication } from './running-app.mjs';

const KILLS = Number(process.argv[2] ?? 50);
/** The largest accepted difference in degrees. The hues of the stand-in's pictures are at least 15 apart. */
const HUE_SLACK = 6;
/** Enough time for a whole bake on a busy machine. */
const PATIENCE_MS = 1_200_000;
const TITLE = '제목';

const { startStandIn, hueOfScene, bodyOf } = await loadAppModules(`
  export * from './test/fixtures/stand-in/stand-in.ts';
  export * from './test/fixtures/stand-in/scratch-media.ts';
  export * from './src/scratch/run/testing/flows.ts';`);
const standIn = await startStandIn();
standIn.health.aiCreate.video.models.push({ id: 'still-1', look: 'quick', options: ['5s'], from: 'image' });
Object.assign(process.env, standIn.env, { QX_DEV_ACCESS_TOKEN: 'dev', QX_FACE_MODEL: 'off' });
const root = mkdtempSync(join(tmpdir(), 'scratch-kills-'));
const random = (below) => Math.floor(Math.random() * below);

const BODY = bodyOf(['image', 'image', 'video'], {
  look: 'cartoon',
  voiceOne: true,
  check: true,
  video: { model: 'quick-1' },
});

const ffmpeg = (input, output) =>
  execFileSync('ffmpeg', ['-v', 'error', '-xerror', '-i', input, ...output.split(' ')]);

/** Returns the hue of the film's average colour, three times for each second. */
function huesOf(reel) {
  const pixels = ffmpeg(reel, '-vf fps=3,scale=1:1:flags=area -f rawvideo -pix_fmt rgb24 -');
  return Array.from({ length: pixels.length / 3 }, (_, at) => {
    const [red, green, blue] = pixels.subarray(at * 3);
    return (Math.atan2(Math.sqrt(3) * (green - blue), 2 * red - green - blue) * 180) / Math.PI;
  });
}

const recordIn = (dir) =>
  existsSync(join(dir, 'run.json')) ? JSON.parse(readFileSync(join(dir, 'run.json'), 'utf8')) : null;

/** Waits for a random moment: shortly after a request to the server, during the bake, or while its result is saved. */
async function randomMoment(dir, isOver) {
  if (random(5) === 0) {
    while (!isOver() && !recordIn(dir)?.landing && recordIn(dir)?.status !== 'built') await sleep(10);
    return sleep(random(2) * random(1500));
  }
  const awaited = standIn.requests().length + 1 + random(12);
  const latest = Date.now() + 2000 + random(4000);
  while (standIn.requests().length < awaited && Date.now() < latest) await sleep(1);
  await sleep(random(2) * random(60));
}

const button = (page, words) =>
  page.waitForFunction(
    (source) =>
      [...document.querySelectorAll('button:not([aria-disabled], :disabled)')].find((each) =>
        new RegExp(source).test(each.ariaLabel ?? each.textContent),
      ),
    {},
    words.source,
  );
const press = async (page, words) => (await button(page, words)).click();

async function savedSource(page) {
  const rows = await page.evaluate(() => qxDesktop.project.list());
  assert.equal(rows.length, 1, 'there is not exactly one project');
  return (await page.evaluate((id) => qxDesktop.project.load({ id }), rows[0].id)).project.source;
}

/**
 * A stage of the test. `begin` does what a user would do after a start, and returns false when nothing is left to do.
 * `jobs` matches the server's jobs when the stage isn't interrupted.
 */
const RUN = {
  name: 'run',
  kills: 5,
  jobs: /^check check image image video voice-all$/,
  async begin(page, dir) {
    if (recordIn(dir)?.status === 'done') return false;
    if (!recordIn(dir)) page.evaluate((asked) => qxDesktop.shorts.scratch.run(asked), BODY).catch(() => {});
    await press(page, /^(만드는 중|이어서 만들기|작업 열기)/);
    return true;
  },
  async end(page) {
    await page.waitForSelector('[data-stage-frame]');
  },
};

/** Returns a stage that replaces the first scene. `isDone` checks the name of the file that the scene shows. */
function swapStage(name, kills, words, jobs, isDone) {
  const isIn = async (page, dir) => isDone((await savedSource(page)).scratch.scenes[0].image, recordIn(dir));
  const rests = (page) => button(page, /새로 그리기|그리던 그림 받기|영상 다시 만들기/);
  return {
    name,
    kills,
    jobs,
    async begin(page, dir) {
      await page.locator(`main ::-p-text(${TITLE})`).click();
      await page.locator('::-p-aria(장면[role="tab"])').click();
      await rests(page);
      if (await isIn(page, dir)) return false;
      await press(page, words);
      return true;
    },
    async end(page, dir) {
      await page.waitForSelector('[role="progressbar"]');
      await rests(page);
      assert.ok(await isIn(page, dir), `${name} did not reach the project`);
    },
  };
}

const STAGES = [
  RUN,
  swapStage('new', 3, /새로 그리기|그리던 그림 받기/, /^check image$/, Boolean),
  swapStage('other', 2, /그림 1 넣기/, /^$/, (file, { redraws }) => file !== redraws[0].file),
  // The picture at the start of the video is checked again after every kill, until the video has been requested.
  swapStage('video', 3, /영상으로 만들기/, /^(check )+video$/, (file) => file.endsWith('.mp4')),
];

async function start(data) {
  const app = await runApplication(data);
  app.page.setDefaultTimeout(PATIENCE_MS);
  return app;
}

/** Repeats a stage until it is done. Returns how many times the application was killed. */
async function carry(stage, data, killsLeft) {
  const dir = join(data, 'scratch', BODY.flow);
  const before = standIn.scratch.ledger.length;
  const earlyAcks = [];
  standIn.scratch.onAck = ({ option, jobId }) => {
    const begins = option === 'voice-all' ? 'voice-all.json' : `${option}-${jobId}.`;
    if (!readdirSync(dir).some((name) => name.startsWith(begins))) earlyAcks.push(option);
  };

  for (let kills = 0; ; kills += 1) {
    const { page, quit } = await start(data);
    let signal;
    try {
      const ended = (await stage.begin(page, dir)) && stage.end(page, dir);
      if (ended && kills < Math.min(stage.kills, killsLeft)) {
        let isOver = false;
        ended.catch(() => {}).then(() => (isOver = true));
        await randomMoment(dir, () => isOver);
        signal = 'SIGKILL';
        continue;
      }
      await ended;

      const jobs = standIn.scratch.ledger.slice(before);
      const bought = jobs
        .map(({ option }) => option)
        .sort()
        .join(' ');
      assert.match(bought, stage.jobs);
      assert.deepEqual(earlyAcks, []);
      const { status, steps, landing, redraws = [], revideos = [] } = recordIn(dir);
      assert.deepEqual([status, landing], ['done', undefined]);
      assert.ok(
        steps.every((step) => step.status === 'done') && [...redraws, ...revideos].every(({ used }) => used),
      );

      const hues = huesOf((await savedSource(page)).path);
      for (const { number } of jobs.filter((job) => job.number)) {
        const isShown = hues.some(
          (hue) => Math.abs(((hue - hueOfScene(number) + 900) % 360) - 180) <= HUE_SLACK,
        );
        assert.ok(isShown, `picture ${number} is not in the reel`);
      }
      console.log(
        `${stage.name}: ${kills} kills, ${jobs.reduce((all, { sends }) => all + sends, 0)} sends for "${bought}"`,
      );
      return kills;
    } finally {
      await quit(signal);
    }
  }
}

function requireWholeFiles(dir) {
  for (const name of readdirSync(dir)) {
    assert.ok(!name.endsWith('.part'), `${name} was left`);
    if (name.endsWith('.json')) JSON.parse(readFileSync(join(dir, name), 'utf8'));
    else if (/\.(png|jpg|mp3|wav|mp4)$/.test(name)) ffmpeg(join(dir, name), '-f null -');
  }
}

try {
  for (let [left, count] = [KILLS, 0]; left > 0; count += 1) {
    const data = join(root, `user-${count}`);
    for (const stage of STAGES) left -= await carry(stage, data, left);
    for (const folder of [join('scratch', BODY.flow), 'shorts-source-media'])
      requireWholeFiles(join(data, folder));
  }
  console.log(`${KILLS} kills: nothing was bought twice or lost`);
} finally {
  standIn.close();
  rmSync(root, { recursive: true, force: true, maxRetries: 5 });
}
