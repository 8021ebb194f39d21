// Tests links with the real yt-dlp and a video site on this machine. `QX_PICTURES=folder` keeps a picture of each step.
import { execFileSync, spawnSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, afterEach, test as always, beforeAll, expect } from 'vitest';
import type { QxVideoFile } from '#projects/sources/video-file.ts';
import { WHISPER_MODELS } from '#transcribe/whisper/whisper-models.ts';
import { writeToyModel } from './fixtures/toy-whisper-model.mjs';
import { startVideoSite } from './fixtures/video-site/video-site.ts';
import { handsOn, sizeWindow } from './hands.ts';
import { type App, lacksYtDlp, newFolder, processesOn, startApp } from './harness.ts';
import { streamsOf } from './short.ts';

const test = always.skipIf(lacksYtDlp());
const SECONDS = 62;
/** Seconds. Videos from which no section is taken are short, since transcribing takes time. */
const SHORT = 19;
const RATE = 5;
/** The second at which the picture flashes and the sound beeps. */
const MARK = 20;
const DRIVE_ID = '1a2B3c4D5e6F7g8H9i0J1k2L3m4N5o6P7';
const TITLE = '할 일 목록, 이렇게 적으세요 100%(id)s $HOME';

const [files, temp, models, config] = ['site', 'links', 'model', 'config'].map(newFolder) as [
  string,
  string,
  string,
  string,
];
const ffmpeg = (...args: string[]) => spawnSync('ffmpeg', args, { cwd: files, encoding: 'utf8' });
const packetsOf = (path: string, stream: 'v' | 'a') =>
  execFileSync('ffmpeg', ['-v', 'error', '-i', path, '-map', stream, '-c', 'copy', '-f', 'md5', '-'], {
    cwd: files,
  }).toString();
const workFolders = () =>
  readdirSync(temp, { recursive: true, encoding: 'utf8' }).filter((path) =>
    /^[^/]+\/[0-9a-f-]{36}$/.test(path),
  );
const linkOf = (id: string) => `https://youtu.be/${id}?t=3`;

let site: Awaited<ReturnType<typeof startVideoSite>>;
let app: App;
let hands: ReturnType<typeof handsOn>;

beforeAll(async () => {
  // Writes fragmented files with an index at the front, as the video site does.
  const pieces = ['-movflags', '+dash+global_sidx', '-frag_duration', '5000000'];
  const h264 = ['-c:v', 'libx264', '-preset', 'ultrafast', '-g', '25', ...pieces];
  const flash = `drawbox=c=white:t=fill:enable='between(t,${MARK},${MARK + 0.9})'`;
  ffmpeg('-f', 'lavfi', '-i', `smptehdbars=s=1280x720:r=${RATE}:d=${SECONDS},${flash}`, ...h264, 'wide.mp4');
  ffmpeg('-f', 'lavfi', '-i', `smptehdbars=s=720x1280:r=1:d=${SHORT}`, ...h264, 'tall.mp4');
  const beep = `sine=r=16000:d=${SECONDS},volume=0.1:enable='not(between(t,${MARK},${MARK + 1}))'`;
  ffmpeg('-f', 'lavfi', '-i', beep, ...pieces, 'sound.m4a');
  ffmpeg('-t', `${SHORT}`, '-i', 'wide.mp4', '-c', 'copy', ...pieces, 'talk.mp4');
  ffmpeg('-t', `${SHORT}`, '-i', 'sound.m4a', '-c', 'copy', ...pieces, 'talk.m4a');
  ffmpeg('-i', 'wide.mp4', '-i', 'sound.m4a', '-t', '3', '-c', 'copy', 'camera.mov');

  site = await startVideoSite(files);
  const add = (id: string, formats: object[], duration = SHORT) =>
    site.videos.set(id, { title: TITLE, channel: '정리하는 사람', duration, formats });
  add('wide', site.formats('file/wide.mp4', 'file/sound.m4a'), SECONDS);
  add('talk', site.formats('file/talk.mp4', 'file/talk.m4a'));
  add('tall', site.formats('file/tall.mp4', 'file/talk.m4a', 720, 1280));
  add('refused', site.formats('forbidden/wide.mp4', 'forbidden/sound.m4a'));
  // Streams in pieces, of which the site refuses the second.
  const inPieces = site.formats('file/talk.mp4', 'file/talk.m4a').map((format) => ({
    ...format,
    protocol: 'http_dash_segments',
    fragments: [{ url: format.url }, { url: `${site.origin}/forbidden/rest` }],
  }));
  add('pieces', inPieces);
  site.videos.set('private', { error: "Private video. Sign in if you've been granted access to this video" });
  site.videos.set(DRIVE_ID, { title: '주일 촬영.MOV', url: `${site.origin}/file/camera.mov`, ext: 'mov' });

  const heard = [
    '할 일이 줄지 않는 이유가 있어요.',
    '목록을 잘못 적어서 그래요.',
    '오늘은 하나만 바꿔 보세요.',
  ];
  for (const { fileName, sizeBytes } of Object.values(WHISPER_MODELS)) {
    const sentences = heard.map((text, place) => ({ text, start: 1 + 6 * place, end: 6 + 6 * place }));
    writeToyModel(join(models, fileName), sentences, { sizeBytes });
  }
  // The user's own settings for yt-dlp keep only the sound. The application must ignore them.
  writeFileSync(join(config, 'yt-dlp.conf'), '--extract-audio\n');
  app = await startApp({
    env: { ...site.env, TMPDIR: temp, QX_WHISPER_MODEL_DIR: models, XDG_CONFIG_HOME: config },
  });
  await sizeWindow(app);
  hands = handsOn(app);
});

afterAll(async () => {
  await app.quit();
  site.close();
});

// A download that a failed test held back would hold back the next test's, too.
afterEach(() => site.halfway.clear());

async function paste(link: string) {
  await app.page.locator('form input').fill(link);
  await hands.keyboard.press('Enter');
}

/** Pauses the download of a file halfway until the returned function is called. */
function holdBack(name: string): () => void {
  let goOn = () => {};
  const held = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  site.halfway.set(name, () => held);
  return goOn;
}

async function download(payload: { url: string; section?: { from: number; to: number } }) {
  const answer = await app.page.evaluate((asked) => qxDesktop!.shorts.downloadYouTubeVideo(asked), payload);
  return answer as { file: QxVideoFile };
}

test('a stopped download leaves nothing, and each failure has its own sentence', async () => {
  const { sees, press, picture } = hands;
  const goOn = holdBack('wide.mp4');
  await paste(linkOf('wide'));
  await press('일부만');
  await picture('section');
  await press('전체');
  await press('전체로 시작');
  await sees('벌써 글로 옮기고 있어요');
  await press('그만두기');
  await sees('가져오기를 멈췄어요');
  // The sound may just have been on its way to whisper: the sentence comes with the stop, and ffmpeg ends a moment later.
  await expect.poll(() => processesOn('__qx-').filter((command) => command.includes(temp))).toEqual([]);
  await expect.poll(workFolders).toEqual([]);
  await picture('stopped');
  goOn();

  await paste(linkOf('private'));
  await sees('비공개 영상이라');
  await picture('private');

  await paste(linkOf('refused'));
  await press('전체로 시작');
  await sees('지금은 이 영상을 가져올 수 없어요');
  await picture('refused');

  // The connection breaks halfway. ffmpeg alone would accept the first half as the whole video.
  site.halfway.set('wide.mp4', (response) => response.destroy());
  const broken = await download({ url: linkOf('wide'), section: { from: 5, to: 60 } });
  expect(broken).toEqual({ ok: false, reason: 'failed', code: 'network' });
  site.halfway.clear();
  // yt-dlp alone would leave out the refused piece and report success.
  expect(await download({ url: linkOf('pieces') })).toEqual({ ok: false, reason: 'failed', code: 'blocked' });
  await expect.poll(workFolders).toEqual([]);
});

test('a link becomes a project whose speech was heard while the picture came, and is fetched once', async () => {
  const { sees, press, picture } = hands;
  const goOn = holdBack('talk.mp4');
  site.asked.length = 0;
  await paste(linkOf('talk'));
  await sees('정리하는 사람 · 0:19');
  await picture('card');
  await press('전체로 시작');
  await sees('벌써 글로 옮기고 있어요');
  await picture('coming');
  goOn();
  // whisper-cli reads the whole model, padded to 1.6 GB, which can take minutes while all cores are busy.
  await sees('좋은 장면', { timeout: 300_000 });
  await picture('pick');
  const log = readdirSync(join(app.userDataDir, 'logs'))
    .map((name) => readFileSync(join(app.userDataDir, 'logs', name), 'utf8'))
    .join('');
  expect(log.match(/transcribe \{.*/g)).toEqual([expect.stringContaining('"early":true')]);
  expect(log).not.toMatch(/youtu|목록/);

  const { file } = await download({ url: 'https://m.youtube.com/watch?v=talk&list=a' });
  expect(site.asked.toSorted()).toEqual(['talk', 'talk.m4a', 'talk.mp4']);
  expect(file).toMatchObject({
    name: `${TITLE}.mp4`,
    origin: { channelName: '정리하는 사람', license: 'standard' },
  });
  expect(streamsOf(file.path)[0]).toMatchObject({ codec_name: 'h264', width: 1280, height: 720 });
  expect(packetsOf(file.path, 'v')).toBe(packetsOf('talk.mp4', 'v'));
  expect(packetsOf(file.path, 'a')).toBe(packetsOf('talk.m4a', 'a'));
});

test('a tall video keeps its width, and a section its sound beside its picture', async () => {
  const [tall, part] = await Promise.all([
    download({ url: linkOf('tall') }),
    download({ url: linkOf('wide'), section: { from: 12, to: 52 } }),
  ]);
  expect(tall.file.mediaInfo).toMatchObject({ codec: 'h264', width: 720, height: 1280 });
  expect(part.file.section).toEqual({ from: 12, to: 52 });
  expect(part.file.mediaInfo!.durationSeconds).toBeCloseTo(40, 0);
  const filters = ['-vf', 'negate,blackdetect=d=0.1', '-af', 'silencedetect=n=-30dB:d=1'];
  const { stderr } = ffmpeg('-t', '12', '-i', part.file.path, ...filters, '-f', 'null', '-');
  for (const mark of [/black_start:([\d.]+)/, /silence_end: ([\d.]+)/]) {
    expect(Math.abs(Number(mark.exec(stderr)?.[1]) - (MARK - 12))).toBeLessThan(0.5 / RATE);
  }
});

test('two forms of a Drive link are one download', async () => {
  await hands.press('홈');
  await paste(`https://drive.google.com/open?id=${DRIVE_ID}`);
  await app.page.locator('header ::-p-text(주일 촬영)').wait();
  const url = `https://docs.google.com/file/d/${DRIVE_ID}/edit`;
  const again = await app.page.evaluate((url) => qxDesktop!.shorts.downloadDriveVideo({ url }), url);
  expect(again).toMatchObject({ file: { name: '주일 촬영.mov', sourceType: 'drive-url' } });
  expect(site.asked.filter((name) => name === 'camera.mov')).toHaveLength(1);
});
