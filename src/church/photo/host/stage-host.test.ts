/*
 * Bakes a film of 30 frames with the real stage host, but with fake windows and a fake ffmpeg. A
 * window's picture is one byte, the number of the frame it sought last, and the encoder collects
 * these bytes in `seen.written`, so the order of the film can be read from the numbers. The tests
 * of the bake steer each seek through `onSeek`: a truthy answer means that the frame equals the
 * previous one, and a rejected or endless promise is a fault. The last test requests real files
 * from the media routes instead.
 */
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Writable } from 'node:stream';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import type { MediaRequest, Win } from '#platform/types.ts';
import { planOf, scene } from '../../photo-stage/testing/plans.ts';
import { testFolder } from '../testing/folder.ts';
import type { PhotoTools } from '../tools.ts';
import { stageHostFor } from './stage-host.ts';
import { serveStage } from './stage-routes.ts';
import { FRAME_LIMIT_MS } from './stage-windows.ts';

afterEach(() => vi.useRealTimers());

const FOLDERS = { stage: '/stage', fonts: '/fonts', decor: '/decor' };

/**
 * Creates three fake windows whose picture is the number of their frame, and an encoder that records what it receives.
 */
function setUp(onSeek: (frame: number, die: () => void) => unknown) {
  const workDir = testFolder();
  const seen = { open: 0, captures: 0, written: [] as number[], mostAhead: 0, releases: 0 };
  function createWindow() {
    // `die` becomes the listener that the host registered last on the page, so calling it reports
    // the end of the window.
    let [frame, die] = [0, () => {}];
    seen.open += 1;
    const page = {
      on: (_: string, listener: () => void) => (die = listener),
      loadURL: async () => {},
      async run(script: string) {
        // 1.01 seconds at 30 frames a second are 30.3, which the host rounds to 30 frames.
        if (script.startsWith('__build')) return { total: 1.01 };
        frame = Math.round(30 * Number.parseFloat(script.slice('__seek('.length)));
        // Frames count from 0, so this is also the number of earlier frames that the encoder has
        // not yet received.
        seen.mostAhead = Math.max(seen.mostAhead, frame - seen.written.length);
        return onSeek(frame, die);
      },
      releaseMemory: async () => (seen.releases += 1),
      async capture() {
        seen.captures += 1;
        return Uint8Array.of(frame);
      },
    };
    return { page, on() {}, destroy: () => (seen.open -= 1) } as unknown as Win;
  }
  const ffmpeg: PhotoTools['ffmpeg'] = (args, { feed, signal } = {}) =>
    new Promise((done, fail) => {
      // The last argument is the output path. The file exists from the start, so a failed bake has
      // something to remove.
      writeFileSync(args.at(-1)!, 'film');
      signal!.addEventListener('abort', fail);
      const input = new Writable({ write: (bytes, _, taken) => taken(void seen.written.push(bytes[0])) });
      feed!(input.on('finish', () => done({ stdout: '', stderr: '' })));
    });
  const host = stageHostFor({ createWindow, folders: FOLDERS }, { ffmpeg }, 3);
  const input = {
    run: { id: 'run-1', workDir },
    plan: planOf(Array.from({ length: 10 }, (_, index) => scene('single', index / 10))),
    assets: {},
    out: join(workDir, 'stage.mp4'),
  };
  return { seen, workDir, bake: () => host.bake(input) };
}

test('frames are written in order however the windows lag, and an equal one is not captured', async () => {
  const { seen, workDir, bake } = setUp(async (frame) => {
    // Frames divisible by 3 all belong to the first of the three windows, so that window lags
    // behind the others.
    for (let turns = frame % 3 === 0 ? 20 : 0; turns > 0; turns -= 1) await nextTurn();
    return frame > 10 && frame <= 20;
  });
  expect(await bake()).toEqual({ ok: true, frames: 30 });
  const written = Array.from({ length: 30 }, (_, frame) => (frame > 10 && frame <= 20 ? 10 : frame));
  // Frames 11 to 20 repeat picture 10, which leaves 20 captures. Three windows with two frames
  // each allow six orders at once, so frame 5 is sought while nothing is written. A scene lasts
  // three frames, so each window meets all ten scenes and frees its photos at scenes 4 and 8,
  // which makes six releases.
  expect(seen).toEqual({ open: 0, captures: 20, written, mostAhead: 5, releases: 6 });
  expect(readdirSync(workDir)).toEqual(['stage.mp4']);
});

test('a machine that needs a minute for a frame still finishes', async () => {
  // Only these two timers are faked. `setImmediate` stays real, so `nextTurn` still resolves while
  // the clock stands still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { bake } = setUp(
    (frame) => frame === 7 && nextTurn().then(() => void vi.advanceTimersByTime(60_000)),
  );
  expect(await bake()).toEqual({ ok: true, frames: 30 });
});

const never = () => new Promise(() => {});
/**
 * Imitates an error text with a stack. Its further colons and paths must not affect the reason, so
 * `asset:/home/fonts/a.jpg` has to give `asset` and not `fonts`.
 */
const throwing = (message: string) => () =>
  Promise.reject(new Error(`Error: ${message}\n    at seek (http://127.0.0.1/media/stage/stage.js:1:2)`));

// In the last two cases `void …` is evaluated at once as the argument of `then`, so the fault is
// triggered while the seek itself stays pending.
test.each([
  ['a missing font', throwing('fonts:Jua'), { reason: 'fonts' }],
  ['a path with a folder of fonts', throwing('asset:/home/fonts/a.jpg'), { reason: 'failed', why: 'asset' }],
  ['a window that dies', (die: () => void) => never().then(void die()), { why: 'render-gone' }],
  [
    'a seek that never ends',
    () => never().then(void setImmediate(() => vi.advanceTimersByTime(FRAME_LIMIT_MS))),
    { why: 'timeout', step: 'seek' },
  ],
])('%s ends the bake and leaves nothing', async (_, fault, answer) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { seen, workDir, bake } = setUp((frame, die) => frame === 7 && fault(die));
  expect(await bake()).toMatchObject({ ok: false, ...answer });
  // Both the windows and the partial film must be gone after a failure.
  expect([seen.open, readdirSync(workDir)]).toEqual([0, []]);
});

test("a bake's window reads its four folders and nothing else", async () => {
  const root = testFolder();
  const [workDir, fonts, secret] = [join(root, 'run'), join(root, 'fonts'), join(root, 'secret.jpg')];
  for (const dir of [workDir, fonts]) mkdirSync(dir);
  for (const path of [secret, join(workDir, '사진 1.jpg'), join(fonts, 'a.otf')]) writeFileSync(path, path);
  // The link's own path lies inside the run's folder, so only resolving it reveals that it leads
  // out.
  symlinkSync(secret, join(workDir, 'link.jpg'));
  const serve = serveStage({ ...FOLDERS, fonts, run: { id: 'run-1', workDir } });
  const get = (rest: string) => serve({ url: `qx-media://${rest}` } as MediaRequest);

  expect(await get(`run/run-1/${encodeURIComponent('사진 1.jpg')}?v=1`)).toEqual({
    status: 200,
    headers: { 'Content-Type': 'image/jpeg' },
    body: readFileSync(join(workDir, '사진 1.jpg')),
  });
  expect((await get('fonts/a.otf')).status).toBe(200);
  // These cover encoded dots and slashes, an empty name, a malformed escape, an inherited property
  // name as route, a link, a folder instead of a file, another run's id and an unknown route.
  const refused = [
    ...['fonts/%2E%2E/secret.jpg', 'fonts/..%2Fsecret.jpg', 'fonts/', 'fonts/%E0', 'constructor/a.otf'],
    ...['run/run-1/link.jpg', 'run/run-1', 'run/run-2/사진 1.jpg', `local/${encodeURIComponent(secret)}`],
  ];
  for (const rest of refused) expect((await get(rest)).status, rest).toBe(404);
});
