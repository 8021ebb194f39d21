import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { AskerEvent } from '#bridge/contract.ts';
import { createHeavyLock } from '#kit/heavy-lock.ts';
import { ffmpeg } from '#render/testing/flash-and-beep.ts';
import { createJobBoard } from '#shell/stores/job-board.ts';
import type { StageMedia } from '../photo-stage/plan/stage-plan.ts';
import { photo, planOf, scene } from '../photo-stage/testing/plans.ts';
import type { StageBakeInput, StageBakeResult } from './host/stage-host.ts';
import { createPhotoFiles, type PhotoDeps } from './photo-files.ts';
import type { PhotoProgress } from './requests.ts';
import { testFolder, tools } from './testing/folder.ts';
import { numberedClip } from './testing/media.ts';

const never = () => new Promise<never>(() => {});

/** Uses real programs and files, but the bake only copies a film. */
function setUp() {
  const dir = testFolder();
  const [picture, clip, stored] = [
    join(dir, 'a.jpg'),
    numberedClip(join(dir, 'b.mp4'), 2),
    join(dir, 'stored.mp4'),
  ];
  writeFileSync(picture, ffmpeg('-i', clip, '-frames:v', '1', '-f', 'mjpeg', '-'));
  const film = join(dir, 'film.mp4');
  copyFileSync(clip, film);
  const made = {
    read: async () => ({ [film]: { kind: 'music', at: '' } }),
    put: vi.fn(async () => true),
  };
  const deps = {
    aiParts: () => ({ made }),
    userDataDir: dir,
    log: vi.fn(),
    jobBoard: createJobBoard({ emit() {} }),
    makeTempDir: async () => mkdtempSync(join(dir, 'run-')),
    removeTempFor: async (path: string) => rmSync(dirname(path), { recursive: true }),
    mediaUrl: (path: string) => `media:${basename(path)}`,
    findFaces: vi.fn(async () => null),
    findPerson: async () => null,
    projectIds: vi.fn(async (): Promise<string[]> => []),
    keepAwake: { during: (_: string, work: () => unknown) => work() },
    heavyLock: vi.fn(createHeavyLock().withHeavyLock),
    bgmReady: async (id: string) => ({ track: existsSync(join(dir, id)) ? { path: join(dir, id) } : null }),
    persistMoved: vi.fn(async (path: string) => {
      const reused = existsSync(stored);
      copyFileSync(path, stored);
      return { filePath: stored, reused };
    }),
    videoPayload: async ({ filePath }: { filePath: string }) => ({ path: filePath }),
  };
  const bake = vi.fn(async ({ out }: StageBakeInput): Promise<StageBakeResult> => {
    copyFileSync(film, out);
    return { ok: true, frames: 60 };
  });
  const files = createPhotoFiles(deps as unknown as PhotoDeps, tools, { bake });
  const told: string[] = [];
  const send = (_: string, { stage, done, total }: PhotoProgress) => told.push(`${stage} ${done}/${total}`);
  const event = { sender: { isDestroyed: () => false, send } } as AskerEvent;
  const runFolders = () => readdirSync(dir).filter((name) => name.startsWith('run-'));

  async function open() {
    const look = await files.look({ files: [picture, clip], clips: true }, event);
    if (!look.ok) throw new Error(look.reason);
    const workDir = join(dir, runFolders()[0]!);
    const lookedAt = readdirSync(workDir);
    const cellOf = (start: number): StageMedia =>
      photo({ id: clip, kind: 'video', clip: { start, seconds: 0.2 } });
    const media = [photo({ id: picture }), cellOf(0), cellOf(1), cellOf(0)];
    const plan = planOf([scene('trio', 0, { media })], {}, { width: 90, height: 160 });
    const { runId } = look;
    const save = (more = {}, music?: string) =>
      files.render({ runId, plan: { ...plan, ...more }, music }, event);
    const added = () => readdirSync(workDir).filter((name) => !lookedAt.includes(name));
    return { look, runId, workDir, save, added, sound: [{ id: clip, at: 0, start: 0, seconds: 1 }] };
  }
  return { dir, picture, clip, stored, made, deps, bake, files, event, told, runFolders, open };
}

test('a run grows by looks, shows the page no path of its own, and gives way to a fresh one', async () => {
  const { dir, picture, clip, files, event, told, runFolders, open } = setUp();
  const { look, runId } = await open();
  expect(JSON.stringify(look)).not.toContain(runFolders()[0]);
  expect(look.photos[1]).toMatchObject({
    thumbUrl: 'media:thumb-02.jpg',
    video: { proxyUrl: 'media:clip-02.mp4' },
  });

  expect(await files.look({ runId, files: [picture, 'a.jpg', clip] }, event)).toMatchObject({
    runId,
    photos: [{ id: 'p01' }],
    refused: [{ reason: 'unreadable' }, { reason: 'kind' }],
  });
  expect(told).toEqual(['look 1/2', 'look 2/2']);
  const before = runFolders();
  for (const request of [
    { files: [] },
    { files: Array(101).fill(picture) },
    { files: [1] },
    { files: [picture], runId: 'x' },
  ]) {
    expect(await files.look(request, event)).toEqual({ ok: false, reason: 'failed' });
  }
  expect(await files.close({ runId: 'x' })).toEqual({ ok: true, closed: false });
  expect(runFolders()).toEqual(before);

  expect(await files.look({ files: [dir] }, event)).not.toMatchObject({ runId });
  expect(runFolders()).toHaveLength(1);
  expect(runFolders()).not.toEqual(before);
  files.quit();
  expect(runFolders()).toEqual([]);
});

test('the next memory card may have other files with the same paths', async () => {
  const { picture, clip, files, event, open } = setUp();
  const { runId, save } = await open();
  const jpeg = ['-frames:v', '1', '-f', 'mjpeg', '-'];
  writeFileSync(picture, ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=64x48', ...jpeg));
  rmSync(clip);
  numberedClip(clip, 1);
  const look = await files.look({ runId, files: [picture, clip], clips: true }, event);
  expect(look).toMatchObject({ photos: [picture, clip].map((path) => ({ file: `${path} (2)`, path })) });
  // The first photo was copied, but the first clip is on the card that was taken out.
  expect(await save()).toEqual({ ok: false, reason: 'missing', missing: [clip] });
  expect(await files.look({ runId, files: [picture] }, event)).toMatchObject({
    photos: [{ file: `${picture} (2)` }],
  });
});

test('a stopped look waits for no finder, and ends only a run that it opened or that was closed', async () => {
  const { dir, picture, deps, files, event, runFolders, open } = setUp();
  const { runId } = await open();
  const next = join(dir, 'next.jpg');
  copyFileSync(picture, next);
  async function stopped(request: object, stop: () => unknown) {
    deps.findFaces.mockClear().mockImplementation(never);
    const look = files.look({ files: [next], ...request }, event);
    await vi.waitUntil(() => deps.findFaces.mock.calls.length, 90_000);
    expect(await files.render({}, event)).toEqual({ ok: false, reason: 'busy' });
    await stop();
    expect(await look).toEqual({ ok: false, reason: 'canceled' });
    return runFolders().length;
  }
  expect(await stopped({ runId }, files.cancel)).toBe(1);
  expect(await stopped({ runId }, () => files.close({ runId }))).toBe(0);
  expect(await stopped({}, files.cancel)).toBe(0);
});

test('a save bakes each span once, and only a token of its own takes a video back', async () => {
  const { picture, clip, stored, made, bake, files, told, open } = setUp();
  const { runId, save, added, sound } = await open();
  const first = await save({}, 'film.mp4');
  expect(first).toMatchObject({ video: { path: stored }, musicBaked: false, dropToken: expect.any(String) });
  const { plan, assets } = bake.mock.calls[0]![0];
  expect(plan.scenes[0]!.media.map(({ id }) => id)).toEqual([picture, clip, `${clip}#2`, clip]);
  expect(assets[picture]).toEqual({ photo: `qx-media://run/${runId}/norm-01.jpg` });
  expect(assets[`${clip}#2`]!.frames).toEqual({
    count: 6,
    pattern: expect.stringMatching(/frames-\w{16}\/f-%04d.jpg$/),
  });
  expect(added()).toHaveLength(2);

  const again = await save({ sound }, 'film.mp4');
  expect(again).toEqual({ ok: true, video: { path: stored }, musicBaked: true });
  // An AI made the music that is now part of the video.
  expect(made.put.mock.calls).toEqual([[stored, expect.objectContaining({ kind: 'music' })]]);
  expect(told.slice(-3)).toEqual(['scene 0/100', 'join 0/1', 'join 1/1']);
  const drop = async (saved: object) =>
    (await files.dropVideo({ token: 'dropToken' in saved && saved.dropToken })).dropped;
  expect([await drop(first), existsSync(stored)]).toEqual([false, true]);

  rmSync(stored);
  const anew = await save({ sound }, 'no-such-track');
  expect(anew).toMatchObject({ ok: true, musicBaked: false });
  expect([await drop(anew), existsSync(stored), added().length]).toEqual([true, false, 2]);
});

test('a save that fails tells why, keeps the run and the prepared frames, and leaves nothing else', async () => {
  const { picture, clip, deps, bake, files, event, open } = setUp();
  const { runId, workDir, save, added, sound } = await open();
  const span = { runId, id: clip, start: 1, seconds: 0.2, width: 72, height: 80 };
  expect(await files.clipFrames({ ...span, width: 71 }, event)).toEqual({ ok: false, reason: 'failed' });
  expect(await files.clipFrames(span, event)).toEqual({ ok: true, count: 6 });
  const prepared = added();

  bake.mockResolvedValueOnce({ ok: false, reason: 'failed', why: 'timeout' });
  expect(await save()).toEqual({ ok: false, reason: 'failed' });
  deps.persistMoved.mockRejectedValueOnce(new Error(`ENOSPC: no space left on device, link '${clip}'`));
  expect(await save({ sound })).toEqual({ ok: false, reason: 'failed', cause: 'disk-full' });
  expect(deps.log.mock.calls.map(([, line]) => line)).toEqual([
    '[사진 영상] 장면 굽기 — 무대를 굽지 못했어요 (timeout)',
    '[사진 영상] 보관함 옮기기 — 디스크 자리가 모자라요',
  ]);

  bake.mockImplementationOnce(async ({ out }) => {
    renameSync(clip, out);
    return { ok: true, frames: 60 };
  });
  expect(await save({ sound })).toEqual({ ok: false, reason: 'missing', missing: [clip] });
  expect(added()).toEqual(prepared);
  rmSync(join(workDir, 'norm-01.jpg'));
  expect(await save()).toEqual({ ok: false, reason: 'missing', missing: [picture, clip] });
});

test('a save that is stopped while other work has the turn never begins', async () => {
  const { deps, bake, files, open } = setUp();
  const { save, added } = await open();
  let release = () => {};
  void deps.heavyLock(() => new Promise<void>((done) => (release = done)));
  const waiting = save();
  await vi.waitUntil(() => deps.heavyLock.mock.calls.length === 2, 90_000);
  await files.cancel();
  expect(await waiting).toEqual({ ok: false, reason: 'canceled' });
  release();
  await deps.heavyLock(() => {});
  expect([bake.mock.calls, deps.log.mock.calls, added()]).toEqual([[], [], []]);
});

test('the first beat is where a silent head ends', async () => {
  const { dir, files } = setUp();
  for (const [name, sounds] of Object.entries({
    'late.wav': 'gte(t,1.2)',
    'pause.wav': 'not(between(t,1,2))',
  })) {
    ffmpeg('-f', 'lavfi', '-i', `aevalsrc='0.5*cos(2*PI*440*t)*${sounds}':d=3`, join(dir, name));
  }
  const beats = await Promise.all(
    ['late.wav', 'pause.wav', 'none.wav', 7].map((bgmId) => files.beat({ bgmId })),
  );
  expect(beats.map(({ first }) => first)).toEqual([1.2, 0, null, null]);
});

test('no recipe is swept while the projects may be unreadable', async () => {
  const { dir, deps, files } = setUp();
  const orphan = join(dir, 'church', 'photo-recipes', 'gone.json');
  mkdirSync(dirname(orphan), { recursive: true });
  writeFileSync(orphan, '{}');
  utimesSync(orphan, 1, 1);
  await files.recipes();
  expect(existsSync(orphan)).toBe(true);
  deps.projectIds.mockResolvedValue(['other']);
  await files.recipes();
  expect(existsSync(orphan)).toBe(false);
});
