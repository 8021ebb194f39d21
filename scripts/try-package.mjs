// Packs the application for Linux, starts it on a machine without Node as a user would, and checks the film that it
// makes. With a face model the test then also moves the installation, updates it to a second version and kills it
// during updates, which takes some minutes. Without one, root starts the application as an ordinary user, who can't
// write into its resources. A full disk and a failed exchange of the versions are only tested as root.
//
//     node scripts/try-package.mjs [FACE_MODEL_FILE]      (QX_PICTURES=FOLDER keeps a picture of each step)
import assert from 'node:assert/strict';
import { execFile, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import * as fs from 'node:fs';
import { createServer } from 'node:https';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { env } from 'node:process';
import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';
import puppeteer from 'puppeteer-core';
import { writeToyModel } from '../test/fixtures/toy-whisper-model.mjs';
import { loadAppModules } from './app-modules.mjs';

const { handsOn, lacksRealFaces, makeWalk, sampleProject, startDisplay, streamsOf, WHISPER_MODELS } =
  await loadAppModules(`
  export { sampleProject } from './src/shared/testing/sample-project.ts';
  export { lacksRealFaces, makeWalk } from './src/vision/testing/real-faces.ts';
  export { startDisplay } from './test/display.ts';
  export { handsOn } from './test/hands.ts';
  export { streamsOf } from './test/short.ts';
  export { WHISPER_MODELS } from './src/transcribe/whisper/whisper-models.ts';`);
const [faceModel] = process.argv.slice(2).map((path) => resolve(path));
const [A, B] = ['1.0.0', '1.1.0'];
const FEED = 'latest-linux-x64.json';
const work = fs.mkdtempSync(join(tmpdir(), 'try-package-'));
const at = (...path) => join(work, ...path);
const run = (command, ...args) => promisify(execFile)(command, args, { cwd: work });
const readJson = (path) => JSON.parse(fs.readFileSync(path, 'utf8'));

async function until(test) {
  for (const deadline = Date.now() + 300_000; Date.now() < deadline; await pause(20)) {
    const found = await (async () => test())().catch(() => null);
    if (found) return found;
  }
  throw new Error(`never came true: ${test}`);
}

// ── The feed and the two versions ───────────────────────────────────────────────────────────────────────

const openssl = (line) => run('openssl', ...line.split(' '));
await openssl('genpkey -algorithm ed25519 -out sign.pem');
await openssl('pkey -in sign.pem -pubout -out public.pem');
await openssl(
  'req -x509 -newkey ed25519 -nodes -subj /CN=feed -addext subjectAltName=IP:127.0.0.1 -keyout tls.key -out tls.pem',
);

/** What is wrong with the update server: "silent", "forged", "cut", or nothing if empty. */
let fault = 'silent';
const tls = { key: fs.readFileSync(at('tls.key')), cert: fs.readFileSync(at('tls.pem')) };
const server = createServer(tls, ({ url }, response) => {
  const file = at(B, url.replace('/updates/', ''));
  if (fault === 'silent' || !fs.existsSync(file)) response.writeHead(404).end();
  else if (fault === 'forged') response.end(JSON.stringify({ ...readJson(file), version: '9.0.0' }));
  else fs.createReadStream(file, fault === 'cut' ? { end: 50_000_000 } : {}).pipe(response);
});
await once(server.listen(0, '127.0.0.1'), 'listening');

fs.writeFileSync(at('notes.txt'), '- 내보내기가 더 빨라졌어요\n- 스티커가 늘었어요\n');
// A package can be made with an empty face model. It is then marked as unfit for release, and no faces are detected
// here.
if (!faceModel) fs.writeFileSync(at('no-model.onnx'), '');
for (const version of faceModel ? [A, B] : [A]) {
  const options = {
    version,
    out: at(version),
    notes: at('notes.txt'),
    'sign-key': at('sign.pem'),
    'face-model': faceModel ?? at('no-model.onnx'),
  };
  await promisify(execFile)(
    process.execPath,
    ['scripts/pack.mjs', ...Object.entries(options).map(([name, value]) => `--${name}=${value}`)],
    {
      env: {
        ...env,
        QX_BUILD_UPDATE_FEED_URL: `https://127.0.0.1:${server.address().port}/updates`,
        QX_BUILD_UPDATE_PUBLIC_KEY: fs.readFileSync(at('public.pem'), 'utf8'),
      },
    },
  );
}
const { signature, ...signed } = readJson(at(A, FEED));
fs.writeFileSync(at('signed'), JSON.stringify(signed));
fs.writeFileSync(at('signature'), Buffer.from(signature, 'base64'));
console.log(
  (
    await openssl('pkeyutl -verify -pubin -inkey public.pem -rawin -in signed -sigfile signature')
  ).stdout.trim(),
);

// ── A machine without Node ──────────────────────────────────────────────────────────────────────────────

for (const name of ['path', 'models', 'home']) fs.mkdirSync(at(name));
for (const name of fs.readdirSync('/usr/bin')) {
  if (!/^(node|nodejs|npm|npx)$/.test(name)) fs.symlinkSync(join('/usr/bin', name), at('path', name));
}
// A package doesn't open a debugging port, so it gets a browser that does.
fs.writeFileSync(at('browser'), '#!/bin/sh\nexec chromium --remote-debugging-port=0 "$@"\n', { mode: 0o755 });
const heard = readJson('assets/sample/ko-info-transcript.json').sentences.filter(({ end }) => end < 27.5);
for (const { fileName, sizeBytes } of Object.values(WHISPER_MODELS))
  writeToyModel(at('models', fileName), heard, { sizeBytes });
await run('ffmpeg', '-i', resolve('assets/sample/ko-info.mp4'), '-t', '27.5', '-c', 'copy', '강의.mp4');

const userData = at('home', '.config', 'Tessaline');
const portFile = join(userData, 'browser', 'DevToolsActivePort');
const display = await startDisplay();
const userEnv = {
  DISPLAY: display.name,
  HOME: at('home'),
  LANG: 'C.UTF-8',
  // With several threads, whisper-cli is much slower on a busy machine.
  OMP_THREAD_LIMIT: '1',
  PATH: at('path'),
  NODE_EXTRA_CA_CERTS: at('tls.pem'),
  QX_DESKTOP_BROWSER: at('browser'),
  QX_WHISPER_MODEL_DIR: at('models'),
};
const isOrdinary = process.getuid() === 0 && !faceModel;
const ORDINARY = 65534;
const corePid = () => Number(fs.readlinkSync(join(userData, 'SingletonLock')).split('-').at(-1));
const isRunning = (pid) => fs.existsSync(`/proc/${pid}/exe`);

async function install(folder) {
  fs.mkdirSync(at(folder), { recursive: true });
  await run('tar', 'xzf', at(A, readJson(at(A, FEED)).file), '-C', folder);
  return at(folder, 'Tessaline');
}

/** Returns the command in the system's menu. A shell reads its quotes in the same way as the desktop. */
function menuCommand() {
  const entry = at('home', '.local/share/applications/com.tessaline.desktop.desktop');
  return /^Exec=(.*) %u$/m.exec(fs.readFileSync(entry, 'utf8'))[1];
}

let shown;
async function attach() {
  const page = await until(async () => {
    const [port] = fs.readFileSync(portFile, 'utf8').split('\n');
    const browser = await puppeteer.connect({
      browserURL: `http://127.0.0.1:${port}`,
      defaultViewport: null,
      // By default a call fails after three minutes, but a busy machine may take longer to transcribe.
      protocolTimeout: 0,
    });
    return until(async () => (await browser.pages()).find((each) => each.url().startsWith('http')));
  });
  await until(() => page.evaluate(() => qxDesktop.shorts.onboarding.coach({ off: true })));
  await page.setViewport({ width: 1280, height: 680 });
  page.setDefaultTimeout(600_000);
  shown = page;
  const pid = corePid();
  const sees = (text) =>
    page.waitForFunction((wanted) => document.body.textContent.includes(wanted), {}, text);
  const update = (method) => page.evaluate((name) => qxDesktop.shorts.updates[name](), method);
  const end = async (signal) => {
    process.kill(pid, signal);
    await until(() => !isRunning(pid));
  };
  return {
    page,
    pid,
    update,
    end,
    version: (await update('getState')).currentVersion,
    ...handsOn({ page }),
    sees,
  };
}

function start(root, command = [join(root, 'Tessaline'), `--qx-smoke-output-dir=${at('saved films')}`]) {
  fs.rmSync(portFile, { force: true });
  spawn(command[0], command.slice(1), {
    env: userEnv,
    cwd: work,
    stdio: ['ignore', 'ignore', 'inherit'],
    ...(isOrdinary && { uid: ORDINARY, gid: ORDINARY }),
  }).unref();
  return attach();
}

// ── The trials ──────────────────────────────────────────────────────────────────────────────────────────

async function makeFilmWithSticker(root) {
  // File managers start only programs with a fixed address in memory. This field of the file's header shows it.
  assert.equal(fs.readFileSync(join(root, 'Tessaline')).readUInt16LE(16), 2);
  if (isOrdinary) {
    fs.mkdirSync(at('saved films'));
    // The user owns the two folders that an update needs, but nothing in the resources folder.
    for (const path of [work, at('home'), at('models'), at('saved films'), join(root, '..'), root])
      fs.chownSync(path, ORDINARY, ORDINARY);
  }
  const app = await start(root);
  await app.page.locator('::-p-aria(영상 고르기)').hover();
  await app.drop(at('강의.mp4'));
  await app.sees('좋은 장면');
  await app.page.locator('[data-candidate] [aria-pressed]').click();
  await app.press('고른 1개 편집하기');
  await app.press('화면', 'tab');
  await app.press('노을');
  await app.press('요소', 'tab');
  await app.press('스티커');
  await app.page.locator('[data-sticker-grid] [aria-label="구독"]').click();
  await app.page.waitForSelector('[data-sticker-grid]', { hidden: true });
  await app.chord('KeyE');
  await app.sees('영상을 다 만들었어요');
  await app.picture('first film');
  await app.end('SIGTERM');

  const [film, ...others] = fs.readdirSync(at('saved films'));
  assert.deepEqual(others, []);
  const [picture, sound] = streamsOf(at('saved films', film));
  assert.deepEqual([picture.codec_name, picture.width, picture.height], ['h264', 1080, 1920]);
  assert(picture.duration > 5 && Math.abs(picture.duration - sound.duration) < 0.2);
  assert.equal(Number(picture.nb_read_packets), Math.round(30 * picture.duration));
  console.log(`opened, transcribed and exported ${picture.duration} s`);

  const again = await start(root, ['sh', '-c', menuCommand()]);
  await again.sees('강의');
  await again.picture('from the menu');
  await again.end('SIGTERM');
}

/** Starts every worker, since one may need a file or a package that exists only in the checkout. */
async function runWorkers(root) {
  const core = join(root, 'resources/app/core');
  const node = join(root, 'resources/node');
  for (const name of fs.readdirSync(core).filter((file) => file.endsWith('-worker.mjs'))) {
    // Workers end at once without a core, but only after all their imports have been loaded.
    const { stderr } = spawnSync(node, [join(core, name)], { encoding: 'utf8', timeout: 60_000 });
    assert.doesNotMatch(stderr, /Cannot find|ENOENT|Could not load/);
  }
  if (lacksRealFaces) return;
  const line = "drawtext=text='Here is a subtitle %{n}':fontsize=28:fontcolor=white:borderw=2:x=150:y=315";
  const walk = makeWalk(at('walk.mp4'), { seconds: 3, finish: line });
  const app = await start(root);
  const { faces, mask, text } = await app.page.evaluate(
    async (sample, path) => {
      const { shorts, project } = qxDesktop;
      const source = { ...sample.source, ...(await shorts.inspectVideo({ videoPath: path })) };
      await project.create({ id: 'walk', name: 'walk', project: { ...sample, id: 'walk', source } });
      const asked = {
        projectId: 'walk',
        videoPath: source.path,
        segments: [{ id: 'cut', start: 0, end: 2 }],
      };
      return {
        faces: await shorts.faces.track(asked),
        mask:
          (await shorts.personMask.make(asked)).ok &&
          (await shorts.personMask.read({ ...asked, start: 0, end: 2 })),
        text: await shorts.text.findSubtitles(asked),
      };
    },
    sampleProject,
    walk,
  );
  await app.end('SIGTERM');
  assert(faces.faces?.cut && mask.meta?.frames > 0 && text.band, JSON.stringify({ faces, mask, text }));
  console.log(`found the face, ${mask.meta.frames} frames of its mask, and the subtitle`);
}

async function failToUpdate(root, kind, errorCode) {
  fault = kind;
  const app = await start(root);
  // Waits for the check at the start, which would otherwise clear the error of the next one.
  await until(async () => (await app.update('getState')).checkedAt);
  await app.update('check');
  const state = await app.update('download');
  assert.equal(state.errorCode, errorCode);
  await app.sees(state.errorMessage);
  await app.page.locator('dialog[open]').wait();
  await app.picture(kind || 'full disk');
  await app.end('SIGTERM');
  assert.deepEqual(fs.readdirSync(join(root, '..')), ['Tessaline']);
  console.log(`${kind || 'full disk'}: ${app.version} goes on and says "${state.errorMessage}"`);
}

async function failOnFullDisk(megabytes) {
  fs.mkdirSync(at('small'), { recursive: true });
  await run('mount', '-t', 'tmpfs', '-o', 'size=2g', 'tmpfs', 'small');
  try {
    const root = await install('small');
    const { blocks, bfree, bsize } = fs.statfsSync(root);
    await run('mount', '-o', `remount,size=${(blocks - bfree) * bsize + megabytes * 2 ** 20}`, 'small');
    await failToUpdate(root, '', 'ENOSPC');
  } finally {
    await run('umount', '-l', 'small');
  }
}

async function failToSwap(root) {
  const resources = join(root, 'resources');
  // The system can't move a folder on which something is mounted, so the update fails.
  await run('mount', '--bind', resources, resources);
  try {
    fault = '';
    const app = await start(root);
    await app.update('check');
    await app.update('download');
    fs.rmSync(portFile);
    await until(async () => (await app.update('install')).installStarted);
    const next = await attach();
    await next.sees('새 버전으로 바꾸지 못했어요');
    await next.picture('refused swap');
    await next.end('SIGTERM');
    console.log(`a refused swap: ${next.version} comes back and says so`);
  } finally {
    await run('umount', '-l', resources);
  }
}

/** Returns the digest of the film's first two seconds, and deletes the film. */
async function takeFilm() {
  const film = at('saved films', fs.readdirSync(at('saved films'))[0]);
  const { stdout } = await run('ffmpeg', '-i', film, '-an', '-t', '2', '-f', 'md5', '-');
  fs.rmSync(film);
  return stdout;
}

async function updateDuringExport(root) {
  const firstFilm = await takeFilm();
  fault = '';
  const app = await start(root);
  await app.sees('내보내기가 더 빨라졌어요');
  await app.picture('offer');
  await app.page.locator('dialog[open] button::-p-text(업데이트)').click();
  await app.sees('새 버전을 다 받았어요');
  await app.picture('ready');
  await app.press('나중에');
  await app.page.locator('::-p-text(강의)').click();
  await app.page.waitForSelector('::-p-aria(재생)');
  await app.chord('KeyE');
  await until(async () => (await app.update('getState')).installBlocked);
  assert.equal((await app.update('install')).installStarted, false);
  await app.sees('영상을 다 만들었어요');
  await app.picture('film after the move');
  const command = fs.readFileSync(`/proc/${app.pid}/cmdline`, 'utf8');
  fs.rmSync(portFile);
  await until(async () => (await app.update('install')).installStarted);

  const next = await attach();
  assert.equal(next.version, B);
  assert.equal(fs.readFileSync(`/proc/${next.pid}/cmdline`, 'utf8'), command);
  await next.sees('강의');
  await next.picture('new version');
  await until(() => fs.readdirSync(join(root, '..')).length === 1 && fs.readdirSync(root).length === 3);
  await next.end('SIGTERM');

  assert.equal(await takeFilm(), firstFilm, 'the moved installation made another film');
  console.log(`${A} waited for the export and came back as ${B}, with its project and its sticker`);
}

/** Runs the program that replaces the old version, and kills it before one of its moves. */
function swapUntil(move, root, newRoot) {
  const resourcesDir = join(root, 'resources');
  const killer = `import fs from 'node:fs'; import { syncBuiltinESMExports } from 'node:module';
    const { renameSync } = fs; let left = ${move};
    fs.renameSync = (...paths) => (left-- > 0 ? renameSync(...paths) : process.kill(process.pid, 'SIGKILL'));
    syncBuiltinESMExports();`;
  const order = JSON.stringify({ installRoot: root, resourcesDir, newRoot, command: ['false'], cwd: work });
  const args = [
    `--import=data:text/javascript,${encodeURIComponent(killer)}`,
    join(resourcesDir, 'app/core/update-swap.mjs'),
    order,
  ];
  assert.equal(spawnSync(join(resourcesDir, 'node'), args).signal, 'SIGKILL');
}

async function killAt(sign, move) {
  fs.rmSync(at('killed'), { recursive: true, force: true });
  const root = await install('killed');
  const staged = at('killed', '.Tessaline.update', sign);
  const app = await start(root);
  await app.update('check');
  app.update('download').catch(() => {});
  await until(() => fs.existsSync(staged));
  await app.end('SIGKILL');
  if (move !== undefined) swapUntil(move, root, staged);
  const next = await start(root);
  await next.sees('강의');
  await until(() => fs.readdirSync(at('killed')).length === 1);
  await next.end('SIGTERM');
  console.log(
    `killed at "${sign}"${move === undefined ? '' : `, before move ${move + 1}`}: ${next.version} starts`,
  );
}

async function tryUpdates() {
  fs.renameSync(at('first place'), at('내 앱 폴더'));
  await updateDuringExport(at('내 앱 폴더', 'Tessaline'));
  await runWorkers(at('내 앱 폴더', 'Tessaline'));
  const root = await install('failing');
  await failToUpdate(root, 'forged', 'INTEGRITY_ERROR');
  await failToUpdate(root, 'cut', 'INTEGRITY_ERROR');
  if (process.getuid() === 0) {
    await failToSwap(root);
    // The first size has no room for the archive, and the second none for its content.
    for (const megabytes of [50, 250]) await failOnFullDisk(megabytes);
  }
  for (const sign of ['release.tar.gz', 'unpacked/resources/app']) await killAt(sign);
  for (const move of [0, 1, 2]) await killAt('new', move);
}

try {
  await makeFilmWithSticker(await install('first place'));
  if (faceModel) await tryUpdates();
} catch (error) {
  await shown?.screenshot({ path: at('failure.png') }).catch(() => {});
  console.error(`what is left lies in ${work}`);
  throw error;
} finally {
  if (fs.lstatSync(join(userData, 'SingletonLock'), { throwIfNoEntry: false }) && isRunning(corePid()))
    process.kill(corePid());
  server.close().closeAllConnections();
  display.close();
}
fs.rmSync(work, { recursive: true, maxRetries: 5 });
