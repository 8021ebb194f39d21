import { execFileSync } from 'node:child_process';
import {
  linkSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createSaveDialog } from '#exports/save-dialog.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { parseProgress } from '#media/ffmpeg/encode-progress.ts';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { placeOfFaces } from './crop-window.ts';
import { createFreeTools } from './free-tools.ts';
import { defaultOutputName, normalizeToolOptions } from './tool-args.ts';

const dir = mkdtempSync(join(tmpdir(), 'free-tools-'));
const at = (name: string) => join(dir, name);
const probe = createMediaProbe((name) => name);
afterAll(() => rmSync(dir, { recursive: true }));

beforeAll(() => {
  const make = (line: string, name: string) =>
    execFileSync('ffmpeg', [...`-v error ${line}`.split(' '), at(name)]);
  make('-f lavfi -i testsrc=s=161x121:r=10:d=1 -f lavfi -i sine=d=1 -pix_fmt yuv444p', 'odd.mp4');
  make('-f lavfi -i testsrc=s=1600x200:r=5:d=1 -preset ultrafast', 'silent.mp4');
  make('-f lavfi -i testsrc=s=160x120:r=5:d=1 -vf setsar=2', 'wide-pixels.mp4');
  make('-f lavfi -i testsrc=s=320x180:r=5:d=1', 'wide.mp4');
  make('-f lavfi -i color=black:s=320x180:r=5:d=1,drawbox=x=200:w=120:c=white:t=fill', 'right.mp4');
  make('-f lavfi -i sine=d=1', 'sound.mp4');
  writeFileSync(at('empty.mp4'), '');
  writeFileSync(at('text.mp4'), 'no video');
  symlinkSync(at('odd.mp4'), at('link.mp4'));
});

function setUp() {
  const out = mkdtempSync(join(dir, 'out-'));
  const saveDialog = vi.fn(async () => ({ canceled: false, filePath: join(out, 'made') }));
  const showItem = vi.fn();
  const send = vi.fn();
  const findFaces = vi.fn(async (): Promise<Box[]> => []);
  const tools = createFreeTools({
    os: { showItem, openDialog: vi.fn() },
    askSavePath: createSaveDialog({ saveDialog, smokeOutputDir: null }),
    probe,
    resolveMediaBinary: (name) => name,
    createShortsTempDir: async () => mkdtempSync(join(dir, 'work-')),
    dropRenderTempDir: async (path) => rmSync(path, { recursive: true }),
    findFaces,
  });
  // biome-ignore lint/suspicious/noExplicitAny: each channel has its own answer
  const handlers = new Map<string, (...args: any[]) => any>();
  tools.register((channel, handler) => handlers.set(channel, handler));
  const call = (name: string, payload?: object) =>
    handlers.get(`qx:shorts:tools:${name}`)!({ sender: { isDestroyed: () => false, send } }, payload);
  const run = async (file: string, tool: string, options?: object) =>
    call('run', { token: (await call('drop', { path: at(file) })).token, tool, options });
  const saveAs = (name: string) =>
    saveDialog.mockResolvedValue({ canceled: false, filePath: join(out, name) });
  return { out, call, run, saveAs, saveDialog, showItem, send, findFaces, tools };
}

test.each([
  ['odd.mp4', 'convert', { format: 'mov' }, { codec: 'h264', width: 160, height: 120, hasAudio: true }],
  ['odd.mp4', 'convert', { format: 'gif' }, { codec: 'gif', height: 360 }],
  ['odd.mp4', 'trim', { start: 0.5, end: 9 }, { width: 160, durationSeconds: expect.closeTo(0.5, 1) }],
  ['odd.mp4', 'crop', { aspect: '9:16' }, { width: 68, height: 120 }],
  ['wide.mp4', 'crop', { aspect: '16:9' }, { width: 320, height: 180 }],
  ['wide-pixels.mp4', 'convert', { format: 'gif' }, { codec: 'gif', width: 480, height: 180 }],
  ['wide-pixels.mp4', 'crop', { aspect: '1:1' }, { width: 120, height: 120 }],
  ['silent.mp4', 'compress', { level: 'small' }, { width: 1280, height: 160, hasAudio: false }],
  ['silent.mp4', 'compress', { level: 'huge' }, { width: 1600, height: 200 }],
  ['sound.mp4', 'audio', { format: 'ogg' }, { codec: null, hasAudio: true }],
])('%s: %s %j', async (file, tool, options, facts) => {
  const { run, call, send, showItem } = setUp();
  const { outputPath } = await run(file, tool, options);
  expect(await probe.probeMediaPath(outputPath)).toMatchObject(facts);
  expect(send).toHaveBeenCalled();
  for (const path of [at(file), outputPath]) call('reveal', { path });
  expect(showItem.mock.calls).toEqual([[outputPath]]);
});

test('a copy has the mark of AI use and the timecode, and not where and by whom it was filmed', async () => {
  const tags = [
    'comment=AI 생성 콘텐츠 포함',
    'timecode=01:00:00:00',
    'artist=민수',
    'location=+37.5+126.9/',
  ];
  const film = '-v error -f lavfi -i testsrc=s=160x120:r=25:d=1'.split(' ');
  execFileSync('ffmpeg', [...film, ...tags.flatMap((tag) => ['-metadata', tag]), at('marked.mov')]);
  const { run } = setUp();
  const toldBy = async (tool: string, options: object) => {
    const { outputPath } = await run('marked.mov', tool, options);
    const told = JSON.stringify(await probe.probeStreams(outputPath));
    return tags.filter((tag) => told.includes(tag.slice(tag.indexOf('=') + 1)));
  };
  expect(await toldBy('convert', { format: 'mp4' })).toEqual(tags.slice(0, 2));
  expect(await toldBy('trim', { start: 0.5, end: 1 })).toEqual(tags.slice(0, 1));
});

test('copies of an HDR video keep its strong colours', async () => {
  const hdr = 'setparams=colorspace=bt2020nc:color_primaries=bt2020:color_trc=arib-std-b67';
  const red = `-v error -f lavfi -i color=0xc02020:s=64x64:r=5:d=1 -vf format=yuv444p10le,${hdr} -c:v ffv1`;
  execFileSync('ffmpeg', [...red.split(' '), at('hdr.mkv')]);
  const pixel = '-vf scale=1:1 -frames:v 1 -pix_fmt rgb24 -f rawvideo -'.split(' ');
  for (const format of ['gif', 'mp4']) {
    const { outputPath } = await setUp().run('hdr.mkv', 'convert', { format });
    const [, green, blue] = execFileSync('ffmpeg', ['-v', 'error', '-i', outputPath, ...pixel]);
    expect(Math.max(green!, blue!), format).toBeLessThan(10);
  }
});

const face = (x: number, y: number, size: number) => ({ x, y, w: size, h: size });

test('a crop keeps the faces, unless the user has moved it', async () => {
  const { run, findFaces } = setUp();
  findFaces.mockResolvedValue([face(0.7, 0.2, 0.15)]);
  const brightness = async (options: object) => {
    const { outputPath } = await run('right.mp4', 'crop', { aspect: '9:16', ...options });
    const onePixel = ['-vf', 'scale=1:1', '-frames:v', '1', '-pix_fmt', 'gray', '-f', 'rawvideo', '-'];
    return execFileSync('ffmpeg', ['-v', 'error', '-i', outputPath, ...onePixel])[0];
  };
  expect(await brightness({})).toBeGreaterThan(220);
  expect(await brightness({ place: 0 })).toBeLessThan(30);
});

test.each([
  ['9:16', [], 0.5],
  ['9:16', [face(0.1, 0.2, 0.1), face(0.8, 0.2, 0.2)], 1],
  ['1:1', [face(0.1, 0.2, 0.1), face(0.4, 0.2, 0.1)], 0],
  ['9:16', [face(0, 0, 1)], 0.5],
  ['16:9', [face(0.1, 0.2, 0.1)], 0.5],
] as const)('a wide picture as %s with faces at %j is kept at %s', (aspect, faces, place) =>
  expect(placeOfFaces(faces, 16 / 9, aspect)).toBeCloseTo(place, 1),
);

test('what can not be done is refused before a dialog opens', async () => {
  const { call, run, saveDialog } = setUp();
  const bad = ['odd.mp4', `${dir}/x/../odd.mp4`, at('link.mp4'), at('empty.mp4'), at('text.mp4')];
  for (const path of bad) expect(await call('drop', { path }), path).toMatchObject({ reason: 'unreadable' });
  const { token } = await call('drop', { path: at('odd.mp4') });
  const answers = [
    await run('sound.mp4', 'compress'),
    await run('silent.mp4', 'audio'),
    await run('odd.mp4', 'crop', { aspect: '3:4' }),
    await run('odd.mp4', 'toString'),
    await call('run', { token, tool: 'compress' }),
  ];
  expect(answers.map(({ reason }) => reason)).toEqual([
    'no-video',
    'no-audio',
    'invalid',
    'invalid',
    'no-input',
  ]);
  expect(saveDialog).not.toHaveBeenCalled();
});

test('no file is lost: not the input under another name, nor one that a stopped or failed run should replace', async () => {
  const { out, call, run, saveAs, send, tools } = setUp();
  linkSync(at('odd.mp4'), join(out, 'hard.mp4'));
  saveAs('hard.mp4');
  expect(await run('odd.mp4', 'compress')).toMatchObject({ reason: 'same-file' });

  writeFileSync(join(out, 'old.mp4'), 'old');
  saveAs('old.mp4');
  const { token } = await call('drop', { path: at('odd.mp4') });
  send.mockImplementationOnce(() => call('cancel'));
  const both = await Promise.all([1, 2].map(() => call('run', { token, tool: 'compress' })));
  expect(both.map(({ reason }) => reason)).toEqual(['cancelled', 'busy']);
  tools.toolInputs.get(token)!.path = at('text.mp4');
  expect(await call('run', { token, tool: 'compress' })).toMatchObject({
    reason: 'failed',
    detail: expect.stringContaining('Invalid data'),
  });
  expect(call('cancel')).toEqual({ ok: false });

  expect(await run('odd.mp4', 'compress')).toEqual({ ok: false, reason: 'not-smaller' });

  saveAs('old');
  expect(await run('odd.mp4', 'crop', { aspect: '1:1' })).toMatchObject({ name: 'old (2).mp4' });
  expect(readFileSync(join(out, 'old.mp4'), 'utf8')).toBe('old');
  expect(readdirSync(out).sort()).toEqual(['hard.mp4', 'old (2).mp4', 'old.mp4']);
});

test.each([
  [0, 0.05, 5, null],
  [5, 6, 5, null],
  [-1, 2, 5, null],
  ['x', 2, 5, null],
  [0.2, 0.3, 5, { start: 0.2, end: 0.3 }],
  [1.23456, 9, 0, { start: 1.235, end: 9 }],
])('a trim from %s to %s of %s seconds', (start, end, durationSeconds, cleaned) =>
  expect(normalizeToolOptions('trim', { start, end }, { durationSeconds })).toEqual(cleaned),
);

test('names and progress', () => {
  expect(defaultOutputName('audio', '/a/talk.final.mov', { format: 'wav' })).toBe('talk.final-소리.wav');
  expect(defaultOutputName('compress', '/a/.mp4', { level: 'small' })).toBe('영상-압축.mp4');
  expect(parseProgress('out_time_us=1500000\r\nout_time_ms=2500000\r\nout_time=00:00:02.5\n')).toBe(2.5);
  expect(parseProgress('out_time_us=N/A\nout_time_ms=-23220\n')).toBeNull();
});
