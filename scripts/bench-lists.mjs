// Measures how soon the home screen shows 200 projects and their pictures: at the first visit, at the next one, and
// after a restart.
//   node scripts/bench-lists.mjs [FOLDER]     keeps the projects in the folder for the next run
import { spawnSync } from 'node:child_process';
import { existsSync, linkSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { loadavg, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { argv } from 'node:process';
import { loadAppModules } from './app-modules.mjs';
import { buildApplication } from './build.mjs';
import { runApplication } from './running-app.mjs';

const PROJECTS = 200;
const SECONDS = 1200;
const WORDS = 3600;

await buildApplication();
const { createMediaProtocolUrl, edited, emptyProject, transcriptOf } = await loadAppModules(`
  export { createMediaProtocolUrl } from './src/bridge/media-url.ts';
  export { emptyProject } from './src/shared/project/project-types.ts';
  export { edited, transcriptOf } from './src/shared/testing/sample-project.ts';
`);

/**
 * Writes the projects. They share two long videos, one of them upright with a person in it, but each project has its
 * own file name.
 */
function writeProjects(folder) {
  const videos = join(folder, 'shorts-source-media');
  mkdirSync(videos, { recursive: true });
  for (const [name, picture] of [
    ['lying', 'scale=1920:1080'],
    ['upright', 'crop=ih*9/16:ih:0.83*(iw-ow),scale=1080:1920'],
  ]) {
    const [once, long] = [`${name}-once.mp4`, `${name}.mp4`].map((file) => join(folder, file));
    const encode = ['-vf', picture, '-preset', 'veryfast', '-c:a', 'copy'];
    spawnSync('ffmpeg', ['-v', 'error', '-i', 'assets/sample/ko-talk.mp4', ...encode, once]);
    spawnSync('ffmpeg', [
      ...['-v', 'error', '-stream_loop', '-1', '-i', once, '-t', String(SECONDS), '-c', 'copy', long],
    ]);
  }
  const transcript = transcriptOf(...Array(WORDS / 4).fill('오늘은 바다에 다시 왔어요'));
  for (let index = 0; index < PROJECTS; index += 1) {
    const id = `bench-${index}`;
    const isUpright = index % 3 === 1;
    const path = join(videos, `${id}.mp4`);
    linkSync(join(folder, isUpright ? 'upright.mp4' : 'lying.mp4'), path);
    const [width, height] = isUpright ? [1080, 1920] : [1920, 1080];
    const source = { path, name: `${id}.mp4`, durationSeconds: SECONDS - 3 * index, width, height };
    const project = edited(
      emptyProject(id, `영상 ${index + 1}`, new Date(Date.now() - index * 3_600_000).toISOString()),
      {
        type: 'set-source',
        source: { ...source, fingerprint: '', playbackUrl: createMediaProtocolUrl(path) },
      },
      { type: 'set-transcript', transcript },
    );
    const dir = join(folder, 'projects', `${id}.tessaline`);
    mkdirSync(dir, { recursive: true });
    writeFileSync(join(dir, 'project.json'), JSON.stringify(project, null, 2));
  }
}

/** Runs in the page. Returns how long it took until the list appeared, and until every visible card had its picture. */
async function timeCards(from) {
  const wait = () => new Promise((done) => setTimeout(done, 20));
  const stills = () => [...document.querySelectorAll('main li canvas')];
  const isInView = (still) => {
    const { top, bottom } = still.getBoundingClientRect();
    return bottom > 0 && top < innerHeight;
  };
  while (stills().length === 0) await wait();
  const listed = performance.now() - from;
  const seen = () => stills().filter(isInView);
  while (!seen().every((still) => still.style.opacity === '1')) await wait();
  return { listed: Math.round(listed), pictured: Math.round(performance.now() - from), cards: seen().length };
}

const folder = resolve(argv[2] ?? mkdtempSync(join(tmpdir(), 'bench-lists-')));
if (!existsSync(join(folder, 'projects'))) writeProjects(folder);
rmSync(join(folder, 'stills'), { recursive: true, force: true });
rmSync(join(folder, 'projects', 'summaries.json'), { force: true });
try {
  for (const start of ['first', 'next']) {
    const { page, quit } = await runApplication(folder);
    const now = () => page.evaluate(() => performance.now());
    const tell = async (what, from) =>
      console.log(`${start} start, ${what}, in ms:`, await page.evaluate(timeCards, from));
    // The page's clock starts when the page is requested, so the first list is timed from 0.
    await tell('home', 0);
    const pressed = await now();
    await page.locator('::-p-text(모두 보기)').click();
    await tell('all', pressed);
    const scrolled = await now();
    await page.evaluate(() => document.querySelector('main li:last-child').scrollIntoView());
    await tell('the oldest', scrolled);
    await quit();
  }
  console.log(`load: ${loadavg()[0].toFixed(1)}`);
} finally {
  if (!argv[2]) rmSync(folder, { recursive: true, force: true });
}
