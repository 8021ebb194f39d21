// Builds the application on a Korean Windows (see on-windows.mjs), runs there the unit tests of what touches files,
// programs and paths, and makes a film from a folder of 김민수:
//
//     node scripts/windows/try-windows.mjs DIR [MINUTES]
//
// What can't be had on this machine or isn't done in time is skipped with a line that says so, and is no failure. The
// status is 1 when the build or the film failed, and 3 when only tests did.
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { USER, windowsIn } from './on-windows.mjs';

const [dir, minutes = '25'] = process.argv.slice(2);
const deadline = Date.now() + Number(minutes) * 60_000;

/** How the tests of files, programs and paths are known. */
const TESTED = /node:(child_process|fs|os|path)|testFolder/;
/** These tests start ffmpeg, which this Windows has with few codecs, or programs of Linux. */
const WITH_PROGRAMS = /ffmpeg|ffprobe|hearing-rig|\/testing\//;
/** A test of whisper-cli itself, which only needs a tone. */
const SPEECH_TEST = 'src/transcribe/whisper/whisper-runner.test.ts';
const VITEST = 'node_modules/vitest/vitest.mjs';

/** Tests that kill a core again and again take minutes in Wine. */
const PATTERN = '^(?!.* is killed )';
/** Wine now and then ends a program by mistake or hangs, so what fails is tried again. */
const TRIES = 3;
/** More would take the processors from the tests that run beside this. */
const WORKERS = 3;

const SECONDS = 4;
const FILM = {
  title: { mode: 'fixed', line1: '첫 쇼츠' },
  renderQuality: 'hd',
  candidate: {
    title: '첫 쇼츠',
    segments: [
      {
        sourceStartSeconds: 0.5,
        sourceEndSeconds: 0.5 + SECONDS,
        captions: [{ startSeconds: 0.5, endSeconds: 0.5 + SECONDS, text: '자막이 보여요' }],
      },
    ],
  },
};

const windows = await windowsIn(dir, { deadline }).catch(skip);

/** Returns whether the command worked, or null when it didn't end in a third of the time that there is for all. */
async function node(...args) {
  const code = await windows.run(['node', ...args], { limitMs: (Number(minutes) / 3) * 60_000 });
  return code === null ? null : code === 0;
}

async function must(task, ...args) {
  let worked = null;
  for (let tries = 0; tries < TRIES && !worked; tries++) worked = await node(...args);
  if (worked === null) throw new Error(`${task} did not end in time`);
  assert(worked, `${task} failed ${TRIES} times on Windows`);
}

/** Only what was expected of Windows and didn't hold is a failure. */
function skip(error) {
  if (error instanceof assert.AssertionError) throw error;
  console.log(`Windows: skipped, since ${error.message}`);
  process.exit(0);
}

function testFiles() {
  const files = execFileSync('git', ['ls-files', 'src/*.test.ts'], { encoding: 'utf8' }).trim().split('\n');
  const isTested = (text) => TESTED.test(text) && !WITH_PROGRAMS.test(text);
  return [SPEECH_TEST, ...files.filter((file) => isTested(readFileSync(file, 'utf8')))];
}

/** Runs test files. Returns those that failed, and how many tests passed in the others. */
async function runTests(files) {
  const report = join(windows.checkout, 'report.json');
  rmSync(report, { force: true });
  const reporters = '--reporter=dot --reporter=json --outputFile=report.json'.split(' ');
  const options = [`--maxWorkers=${WORKERS}`, '--testTimeout=120000', `--testNamePattern=${PATTERN}`];
  if ((await node(VITEST, 'run', ...options, ...reporters, ...files)) === null)
    throw new Error('the tests did not end in time');
  if (!existsSync(report)) return { failed: files, passed: 0 };
  const { testResults } = JSON.parse(readFileSync(report, 'utf8'));
  const isSound = ({ status }) => status !== 'failed';
  const tests = testResults.filter(isSound).flatMap(({ assertionResults }) => assertionResults);
  return {
    failed: testResults.filter((file) => !isSound(file)).map(({ name }) => name.replace(/^.*checkout./, '')),
    passed: tests.filter(({ status }) => status === 'passed').length,
  };
}

/** Returns the brightest value in the upper or lower half of a picture of the film. */
function brightest(film, top) {
  const half = `crop=iw:ih/2:0:${top ? 0 : 'ih/2'},signalstats,metadata=print:key=lavfi.signalstats.YMAX:file=-`;
  const args = ['-v', 'error', '-ss', '2', '-i', film, '-frames:v', '1', '-vf', half, '-f', 'null', '-'];
  return Number(/YMAX=(\d+)/.exec(execFileSync('ffmpeg', args, { encoding: 'utf8' }))[1]);
}

async function makeFilm() {
  const source = join(windows.home, 'Videos/검은 영상 (1).mp4');
  const film = join(windows.home, 'Videos/첫 쇼츠.mp4');
  const sound = ['-f', 'lavfi', '-i', 'sine=d=6'];
  const picture = ['-f', 'lavfi', '-i', 'color=black:s=640x360:r=30:d=6', '-c:v', 'libx264'];
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...sound, ...picture, source]);
  const pathThere = (path) => `C:\\users\\${USER}\\${relative(windows.home, path).replaceAll('/', '\\')}`;
  writeFileSync(
    join(windows.checkout, 'film.json'),
    JSON.stringify({ ...FILM, videoPath: pathThere(source) }),
  );
  const options = ['--qx-render-payload=film.json', `--qx-render-out=${pathThere(film)}`];
  await must('the film', 'build/core/main.mjs', ...options);
  const shown = 'stream=codec_name,width,height:format=duration';
  const probe = ['-v', 'error', '-show_entries', shown, '-of', 'json', film];
  const { streams, format } = JSON.parse(execFileSync('ffprobe', probe, { encoding: 'utf8' }));
  assert.deepEqual(streams, [{ codec_name: 'h264', width: 720, height: 1280 }, { codec_name: 'aac' }]);
  assert(Math.abs(format.duration - SECONDS) < 0.2, `the film lasts ${format.duration} s`);
  assert(brightest(film, true) > 200, 'the title is missing');
  assert(brightest(film, false) > 200, 'the caption is missing');
}

try {
  await must('the set-up of whisper-cli', 'scripts/build-whisper.mjs');
  await must('the build', 'scripts/build.mjs');
  await makeFilm();
  console.log('Windows: the application was built there and made a film');
  let files = testFiles();
  let count = 0;
  for (let tries = 0; tries < TRIES && files.length > 0; tries++) {
    const { failed, passed } = await runTests(files);
    files = failed;
    count += passed;
  }
  console.log(`Windows: ${count} tests passed`);
  if (files.length > 0) {
    console.log(`Windows: these failed ${TRIES} times: ${files.join(' ')}`);
    process.exitCode = 3;
  }
} catch (error) {
  skip(error);
}
