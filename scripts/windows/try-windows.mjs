// Builds the application on a Korean Windows (see on-windows.mjs), makes a film from a folder of 김민수, makes it again while
// a player has the first one open, and runs the unit tests of what touches files, programs and paths:
//
//     node scripts/windows/try-windows.mjs DIR MINUTES [--only TEST…]      with --only, just these test files, or none
//
// Each result is a line that begins with "Windows: ". The status is 70 when the build, a film or a test failed through a
// fault of ours. Whatever else goes wrong is only named.
import { execFileSync, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { constants, setPriority } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { CARRIED_PACKAGES } from '../build.mjs';
import { USER, windowsIn } from './on-windows.mjs';

const [dir, minutes, only, ...chosenTests] = process.argv.slice(2);
const deadline = Date.now() + Number(minutes) * 60_000;

/** How the tests of files, programs and paths are known. */
const TESTED = /node:(child_process|fs|os|path)|testFolder/;
/** These tests start ffmpeg, which this Windows has with few codecs, or programs of Linux. */
const WITH_PROGRAMS = /ffmpeg|ffprobe|hearing-rig|\/testing\//;
/** These only need a tone. */
const PROGRAM_TESTS = [
  'src/kit/process/spawn-program.test.ts',
  'src/transcribe/whisper/whisper-runner.test.ts',
];
const VITEST = 'node_modules/vitest/vitest.mjs';

/** Tests that kill a core again and again, or that try each order with each mishap, take many minutes in Wine. */
const PATTERN = '^(?!.* is killed |.*: paid once, )';
/** Wine now and then ends a program by mistake or hangs, so what fails is tried again. */
const TRIES = 3;
/** More would take the processors from the tests that run beside this. */
const WORKERS = 3;

const SECONDS = 4;
const cutFrom = (sourceStartSeconds, more) => ({
  sourceStartSeconds,
  sourceEndSeconds: sourceStartSeconds + SECONDS / 2,
  captions: [{ startSeconds: 0, endSeconds: SECONDS / 2, text: '자막이 보여요' }],
  ...more,
});
const FILM = {
  title: { mode: 'fixed', line1: '첫 쇼츠' },
  bgm: { id: 'qx-lofi-window-seat.ogg' },
  renderQuality: 'hd',
  candidate: { title: '첫 쇼츠', segments: [cutFrom(0.5), cutFrom(3.5, { transitionIn: 'dissolve' })] },
};

/** Video and narration are tones that the music lacks, so each sound of the film can be measured by itself. */
const TONES = { video: 5000, narration: 7000 };
const toneFilter = (tone) => `bandpass=f=${tone}:width_type=h:w=100`;
const SOUNDS = {
  music: 'lowpass=f=1000',
  video: toneFilter(TONES.video),
  narration: toneFilter(TONES.narration),
};
/** Decibels. A sound that is there is louder, and what the filters leave of the others is fainter. */
const HEARD = -50;

const OWN_FAULT = 70;
class OwnFault extends Error {}
/** .ci/run reads the names behind this. */
const FAILED_TESTS = 'failed tests: ';

const windows = await windowsIn(dir, { deadline }).catch(skip);
const source = join(windows.home, 'Videos/검은 영상 (1).mp4');
const narration = join(windows.home, 'AppData/Roaming/tessaline-dev/tts/말.m4a');
const film = join(windows.home, 'Videos/첫 쇼츠.mp4');
/** The film's name while a player has the first one open. */
const secondFilm = join(windows.home, 'Videos/첫 쇼츠 (2).mp4');
const controlFilm = join(windows.home, 'Videos/control.mp4');
const pathThere = (path) => `C:\\users\\${USER}\\${relative(windows.home, path).replaceAll('/', '\\')}`;

/** What couldn't be tried is no failure. */
function skip({ message }) {
  console.log(`Windows: skipped, since ${message}`);
  process.exit(0);
}

/** Runs a script for at most a quarter of the time that there is for all, since it may hang. */
const node = (...args) => windows.run(['node', ...args], { limitMs: (Number(minutes) / 4) * 60_000 });

/** Our programs give up after half a minute and more, so a machine on which the control takes longer proves nothing. */
const CONTROL_MS = 60_000;

/** Whether this Windows can do what the build and the film need. */
async function isSound() {
  rmSync(controlFilm, { force: true });
  const paths = [source, controlFilm].map(pathThere);
  const command = ['node', 'scripts/windows/control.mjs', ...paths, ...CARRIED_PACKAGES];
  const { code } = await windows.run(command, { limitMs: CONTROL_MS });
  return code === 0 && existsSync(controlFilm) && faultOfTexts(controlFilm) === '';
}

/** The core says so when ffmpeg was killed or has crashed. */
const CRASH = /끝 번호 (없음|\d+ \(0x)/;

/** Leaves out names of temporary files, addresses and times, since they are others in each run. */
const plainWords = (text) => text.match(/(?<=^|\s)[\p{L}'.,:]+(?=\s|$)/gu)?.join(' ') ?? '';

/** Returns why a script says that it failed, or an empty text when it was ended from outside. */
function reasonOf({ isLate, code, errors }) {
  if (isLate || code !== 1 || CRASH.test(errors)) return '';
  // A line of source code that is shown with an error may name another one.
  return plainWords(/^\w*Error\b.*$/m.exec(errors)?.[0] ?? errors);
}

/** A fault of ours gives the same reason each time. */
const isSteady = (reasons) => Boolean(reasons[0]) && new Set(reasons).size === 1;

/**
 * Runs a script until it has made its file. Only when it gave the same reason each time, while what it is built on works,
 * is the fault ours. `check` returns what is wrong with the file.
 */
async function must(task, args, file, check = () => '') {
  const reasons = [];
  while (reasons.length < TRIES) {
    rmSync(file, { force: true });
    const answer = await node(...args);
    // Wine reports success for a program that was killed from outside, for example for lack of memory.
    const fault = answer.code === 0 && existsSync(file) && check();
    if (fault === '') return;
    reasons.push(fault || reasonOf(answer));
    console.error(`${task} failed${answer.isLate ? ' to end in time' : ''}: ${reasons.at(-1)}`);
  }
  throw new (isSteady(reasons) && (await isSound()) ? OwnFault : Error)(`${task} failed ${TRIES} times`);
}

function testFiles() {
  const files = execFileSync('git', ['ls-files', 'src/*.test.ts'], { encoding: 'utf8' }).trim().split('\n');
  const isTested = (text) => TESTED.test(text) && !WITH_PROGRAMS.test(text);
  return [...PROGRAM_TESTS, ...files.filter((file) => isTested(readFileSync(file, 'utf8')))];
}

/** When the process of a file ends in the middle, the report calls the file passed and its other tests pending. */
const unfinishedTest = ({ assertionResults }) => assertionResults.find(({ status }) => status === 'pending');

/** Returns which tests of a file failed and why, or an empty text when one may only have been late. */
function reasonOfTests({ message, assertionResults }) {
  const faults = assertionResults.flatMap(({ fullName, failureMessages: [fault] = [] }) =>
    fault ? `${fullName}: ${fault.split('\n')[0]}` : [],
  );
  const unfinished = unfinishedTest({ assertionResults });
  const told = faults.join('\n') || message || (unfinished ? `${unfinished.fullName} never ended` : '');
  return /timed? ?out|CRASH/i.test(told) ? '' : plainWords(told);
}

/** Runs test files. Returns the reason of each that failed, and how many tests passed in the others. */
async function runTests(files) {
  const report = join(windows.checkout, 'report.json');
  rmSync(report, { force: true });
  const reporters = '--reporter=dot --reporter=json --outputFile=report.json'.split(' ');
  const options = [`--maxWorkers=${WORKERS}`, '--testTimeout=120000', `--testNamePattern=${PATTERN}`];
  const { isLate } = await windows.run(['node', VITEST, 'run', ...options, ...reporters, ...files]);
  if (isLate) throw new Error('the tests took too long');
  if (!existsSync(report)) return { failed: new Map(files.map((file) => [file, ''])), passed: 0 };
  const { testResults } = JSON.parse(readFileSync(report, 'utf8'));
  const isSound = (file) => file.status !== 'failed' && !unfinishedTest(file);
  const tests = testResults.filter(isSound).flatMap(({ assertionResults }) => assertionResults);
  return {
    failed: new Map(
      testResults
        .filter((file) => !isSound(file))
        .map((file) => [file.name.replace(/^.*checkout./, ''), reasonOfTests(file)]),
    ),
    passed: tests.filter(({ status }) => status === 'passed').length,
  };
}

/** Returns the brightest value in the upper or lower half of a film's picture. */
function brightest(film, top) {
  const half = `crop=iw:ih/2:0:${top ? 0 : 'ih/2'},signalstats,metadata=print:key=lavfi.signalstats.YMAX:file=-`;
  const args = ['-v', 'error', '-ss', '1', '-i', film, '-frames:v', '1', '-vf', half, '-f', 'null', '-'];
  return Number(/YMAX=(\d+)/.exec(execFileSync('ffmpeg', args, { encoding: 'utf8' }))[1]);
}

function faultOfTexts(film) {
  if (brightest(film, true) < 200) return 'the title is missing';
  return brightest(film, false) < 200 ? 'the caption is missing' : '';
}

function levelOf(film, sound) {
  const filter = `${SOUNDS[sound]},${SOUNDS[sound]},volumedetect`;
  const { stderr } = spawnSync('ffmpeg', ['-i', film, '-af', filter, '-f', 'null', '-'], {
    encoding: 'utf8',
  });
  return Number(/mean_volume: (\S+)/.exec(stderr)?.[1] ?? Number.NEGATIVE_INFINITY);
}

/** Returns what is wrong with the film, or an empty text. */
function faultOfFilm(film) {
  const shown = 'stream=codec_name,width,height:format=duration';
  const probe = ['-v', 'error', '-show_entries', shown, '-of', 'json', film];
  const { streams, format } = JSON.parse(execFileSync('ffprobe', probe, { encoding: 'utf8' }));
  const [picture] = streams;
  if (picture?.width !== 720 || picture.height !== 1280) return 'the picture has another size';
  if (Math.abs(format.duration - SECONDS) > 0.2) return 'the film has another length';
  const missing = Object.keys(SOUNDS).find((sound) => !(levelOf(film, sound) > HEARD));
  return missing ? `the sound of the ${missing} is missing` : faultOfTexts(film);
}

async function makeFilms() {
  const payload = join(windows.checkout, 'film.json');
  const paths = {
    videoPath: pathThere(source),
    narration: { path: pathThere(narration), from: 0, volume: 1 },
  };
  writeFileSync(payload, JSON.stringify({ ...FILM, ...paths }));
  const options = ['--qx-render-payload=film.json', `--qx-render-out=${pathThere(film)}`];
  const command = ['build/core/main.mjs', ...options];
  await must('the film', command, film, () => faultOfFilm(film));

  const first = readFileSync(film);
  const player = `import { openSync } from 'node:fs'; openSync(${JSON.stringify(pathThere(film))});`;
  const withPlayer = ['--import', `data:text/javascript,${encodeURIComponent(player)}`, ...command];
  await must('the film over an open one', withPlayer, secondFilm, () =>
    readFileSync(film).equals(first) ? faultOfFilm(secondFilm) : 'the open film was changed',
  );
}

function makeSources() {
  const tone = (name, seconds) => ['-f', 'lavfi', '-i', `sine=${TONES[name]}:d=${seconds}`];
  const picture = ['-f', 'lavfi', '-i', 'color=black:s=640x360:r=30:d=6', '-c:v', 'libx264'];
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...tone('video', 6), ...picture, source]);
  mkdirSync(dirname(narration), { recursive: true });
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...tone('narration', SECONDS), narration]);
}

async function runAllTests(files) {
  // The tests that run beside these decide whether anything lands.
  setPriority(constants.priority.PRIORITY_LOW);
  const whisper = join(windows.checkout, '.qx-bin/whisper/whisper-cli.exe');
  await must('the set-up of whisper-cli', ['scripts/build-whisper.mjs'], whisper);
  let reasons = new Map(files.map((file) => [file, []]));
  let count = 0;
  for (let tries = 0; tries < TRIES && reasons.size > 0; tries++) {
    const { failed, passed } = await runTests([...reasons.keys()]);
    reasons = new Map([...failed].map(([file, reason]) => [file, [...reasons.get(file), reason]]));
    count += passed;
  }
  console.log(`Windows: ${count} tests passed`);
  const ours = [...reasons].filter(([, given]) => isSteady(given)).map(([file]) => file);
  const others = [...reasons.keys()].filter((file) => !ours.includes(file));
  if (others.length > 0)
    console.log(`Windows: these failed ${TRIES} times, but not in the same way: ${others.join(' ')}`);
  if (ours.length === 0) return;
  if (await isSound()) throw new OwnFault(`${FAILED_TESTS}${ours.join(' ')}`);
  throw new Error(`this Windows is damaged, and these tests failed: ${ours.join(' ')}`);
}

try {
  makeSources();
  await must('the build', ['scripts/build.mjs'], join(windows.checkout, 'build/stamp.json'));
  await makeFilms();
  console.log('Windows: the application was built there and made a film, also over an open one');
  const tests = only ? chosenTests : testFiles();
  if (tests.length > 0) await runAllTests(tests);
} catch (error) {
  if (!(error instanceof OwnFault)) skip(error);
  console.log(`Windows: ${error.message}`);
  process.exitCode = OWN_FAULT;
}
