/*
 * Runs the timeline handler and the handlers for stills, waveforms and sound with real ffmpeg on
 * short videos made in a temporary folder. The folder and its main video are created once and
 * shared, so a timeline written for project "one" in one test is still on disk in the next. Every
 * page gets its own lock, spies and set of running projects, while `createLooks` collects the
 * registered handlers in a map and calls them directly. The checks compare answers, pushed
 * progress, files on disk and the colours of pictures.
 */
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { TypedPushes } from '#bridge/contract.ts';
import { createMediaProtocolUrl, pathOfMediaUrl } from '#bridge/media-url.ts';
import { createHeavyLock } from '#kit/heavy-lock.ts';
import { captureProcessOutput, runProcess } from '#kit/process/run-process.ts';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { heldUpright } from '#media/testing/held-upright.ts';
import { createKeptStills } from './kept-stills.ts';
import { createProjectStore } from './project-store.ts';
import { registerSourceLooks } from './source-looks.ts';
import { createVideoFiles } from './sources/video-file.ts';
import { createTimelineMedia } from './timeline-media.ts';

/**
 * Lies inside the three-second video, and the waveform's answer must repeat it.
 */
const RANGES = [{ startSeconds: 1, endSeconds: 2 }];

let dir = '';
let videoPath = '';
beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), 'timeline-media-'));
  // The name has Korean letters and a space, so paths and media addresses must survive encoding on
  // the way to ffmpeg and back.
  videoPath = join(dir, 'sources', '민수의 영상.mp4');
  await mkdir(join(dir, 'sources'));
  // Phones store upright videos as wide pictures with a rotation.
  const input = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=10:d=3', '-f', 'lavfi', '-i', 'sine=d=3'];
  await runProcess('ffmpeg', [...input, '-preset', 'ultrafast', videoPath]);
  heldUpright(videoPath);
});
afterAll(() => rm(dir, { recursive: true, force: true }));

/**
 * Wires the handler to a real probe, store and lock. The binary resolver is a spy, so a test can
 * tell whether the handler started ffmpeg; the probe has a resolver of its own, whose calls aren't
 * counted.
 */
function createPage() {
  const projectsDir = join(dir, 'projects');
  const probe = createMediaProbe((program) => program);
  const { withHeavyLock } = createHeavyLock();
  const projects = createProjectStore({ rootDir: projectsDir });
  const resolveMediaBinary = vi.fn((program: string) => program);
  const pushes: TypedPushes['qx:shorts:media:state'][] = [];
  const prepare = createTimelineMedia({
    projectsDir,
    projects,
    probe,
    resolveMediaBinary,
    ...createVideoFiles({ ...probe, projectsDir, sourceMediaDir: join(dir, 'sources') }),
    withHeavyMediaLock: withHeavyLock,
    push: (_channel, value) => pushes.push(value as (typeof pushes)[number]),
  });
  return {
    projects,
    projectsDir,
    withHeavyLock,
    resolveMediaBinary,
    pushes,
    // The payload is spread last, so a test overrides just the fields it names. The handler
    // ignores its event, hence the empty object.
    ask: (payload: object) =>
      prepare({} as never, { projectId: 'one', videoPath, fingerprint: 'f', ...payload }),
  };
}

it('prepares a source once, and tells each percent once', async () => {
  const page = createPage();
  await page.projects.create({ id: 'one', project: {} });
  // Both requests pass the same checks in turn, so the first one enters the project's id and the
  // second finds it there.
  const [first, second] = await Promise.all([page.ask({}), page.ask({})]);
  expect(second).toEqual({ ok: false, reason: 'busy' });
  expect(first).toMatchObject({
    ok: true,
    timeline: { thumbWidth: 52, sprites: [{ count: 3 }] },
    urls: { sprites: [expect.stringMatching(/^qx-media:.*sprite-001\.jpg$/)] },
    waveform: { binSeconds: 0.05 },
  });
  // Rounds as the handler does: 41.2 and 41.4 of one phase would both become "41" here, and the
  // set below would then be smaller than the list.
  const steps = page.pushes.map(({ phase, progress }) => `${phase} ${Math.round(progress)}`);
  expect(steps.at(-1)).toBe('done 100');
  expect(new Set(steps).size).toBe(steps.length);

  // Forgets the calls of the first run. The same fingerprint must now give an equal answer without
  // ffmpeg being looked up again.
  page.resolveMediaBinary.mockClear();
  expect(await page.ask({})).toEqual(first);
  expect(page.resolveMediaBinary).not.toHaveBeenCalled();
});

// The cases follow the order of the handler's checks. "never-made" passes them all, because its
// video is in the library, and is refused only once the lock is held and no project document is
// found.
it.each([
  ['invalid-id', { projectId: '../one' }],
  ['invalid-path', { videoPath: '' }],
  ['invalid-path', { videoPath: '/etc/passwd' }],
  ['invalid-range', { ranges: [{ startSeconds: 5, endSeconds: 5 }] }],
  ['not-found', { projectId: 'never-made' }],
])('answers %s for %j', async (reason, payload) => {
  expect(await createPage().ask(payload)).toEqual({ ok: false, reason });
});

it('leaves no folder of a project that was removed while it waited', async () => {
  const page = createPage();
  await page.projects.create({ id: 'gone', project: {} });
  // Takes the lock before the request does, so the request passes its checks, waits, and finds the
  // project gone when its turn comes.
  const waits = page.withHeavyLock(() => page.projects.remove({ id: 'gone' }));
  expect(await page.ask({ projectId: 'gone' })).toEqual({ ok: false, reason: 'not-found' });
  await waits;
  expect(existsSync(join(page.projectsDir, 'gone.tessaline'))).toBe(false);
});

it('passes on what ffmpeg says of a file that it can’t read', async () => {
  const page = createPage();
  await page.projects.create({ id: 'one', project: {} });
  const broken = join(dir, 'sources', 'broken.mp4');
  await writeFile(broken, 'no film');
  // Uses another fingerprint than the default "f", under which this project may already have a
  // timeline.
  expect(await page.ask({ videoPath: broken, fingerprint: 'other' })).toEqual({
    ok: false,
    reason: 'failed',
    detail: expect.stringContaining('Invalid data'),
  });
});

/** Makes functions that return a still picture, a waveform, and whether there is sound. */
function createLooks() {
  const probe = createMediaProbe((program) => program);
  const files = createVideoFiles({ ...probe, projectsDir: dir, sourceMediaDir: join(dir, 'sources') });
  const handlers = new Map<string, unknown>();
  // Keeps each handler under its channel name instead of connecting it to a window.
  registerSourceLooks((channel, handler) => void handlers.set(channel, handler), {
    probe,
    resolveSource: files.resolveLibrarySource,
    resolveMediaBinary: (program) => program,
    createShortsTempDir: async () => dir,
    dropRenderTempDir: async () => {},
    keptStills: createKeptStills(join(dir, 'stills')),
  });
  return (url: string) =>
    Promise.all(
      ['still', 'waveform', 'has-sound'].map((name) => {
        const handler = handlers.get(`qx:shorts:media:${name}`) as (...args: unknown[]) => unknown;
        // One payload serves all three handlers. Second 99 is far past the end of these videos,
        // and a still is expected nevertheless.
        return handler({}, { url, at: 99, mostPixels: 160, ranges: RANGES });
      }),
    );
}

it('shows the first of several pictures of a file, as the film does', async () => {
  const phone = join(dir, 'sources', 'motion photo.mp4');
  // The second picture is the larger one on purpose: left to itself, ffmpeg picks the video stream
  // with the highest resolution, which would be the blue one.
  const pictures = ['red:s=320x180:d=2', 'blue:s=640x360:d=2'].flatMap((colour) => [
    ...['-f', 'lavfi', '-i', `color=${colour}`],
  ]);
  // Without the two `-map` options, ffmpeg would keep a single video stream and the file would
  // hold one colour.
  await runProcess('ffmpeg', [...pictures, '-map', '0', '-map', '1', '-preset', 'ultrafast', phone]);
  const colourOf = async (picture: string) => {
    // Shrinks the top left corner to one pixel of three bytes. Red comes out near 255, 0, 0 and
    // gives true, false, false; the threshold of 100 leaves room for losses from JPEG.
    const corner = ['-vf', 'crop=80:80:0:0,scale=1:1,format=rgb24', '-f', 'rawvideo', '-'];
    return [...(await captureProcessOutput('ffmpeg', ['-v', 'error', '-i', picture, ...corner]))].map(
      (value) => value > 100,
    );
  };
  const [still] = await createLooks()(createMediaProtocolUrl(phone));
  await writeFile(join(dir, 'red.jpg'), (still as { jpeg: Buffer }).jpeg);
  expect(await colourOf(join(dir, 'red.jpg'))).toEqual([true, false, false]);

  const page = createPage();
  await page.projects.create({ id: 'phone', project: {} });
  const answer = await page.ask({ projectId: 'phone', videoPath: phone, fingerprint: 'phone' });
  const [sheet] = (answer as { urls: { sprites: string[] } }).urls.sprites;
  expect(await colourOf(pathOfMediaUrl(sheet)!)).toEqual([true, false, false]);
});

it('looks into sources of the library and into no other file', async () => {
  const probe = createMediaProbe((program) => program);
  const looks = createLooks();
  const [still, waveform, hasSound] = await looks(createMediaProtocolUrl(videoPath));
  await writeFile(join(dir, 'still.jpg'), (still as { jpeg: Buffer }).jpeg);
  // The video is stored as 320x180 with a rotation, so upright it is 180x320. Limited to 160 on
  // the longer side, that makes 90x160; a still that ignored the rotation would be wide.
  expect(await probe.probeMediaPath(join(dir, 'still.jpg'))).toMatchObject({ width: 90, height: 160 });
  expect([waveform, hasSound]).toMatchObject([
    { parts: [{ ...RANGES[0], peaks: expect.arrayContaining([1]) }] },
    true,
  ]);

  const [outside, link] = [join(dir, 'flat.mp4'), join(dir, 'sources', 'link.mp4')];
  await symlink(outside, link);
  const refused = { ok: false, reason: 'invalid-path' };
  // The last two are a bare path instead of a media address, and an address with an incomplete
  // percent escape. The sound handler answers false where the others give a reason.
  for (const url of [...[outside, link].map(createMediaProtocolUrl), videoPath, 'qx-media://local/%'])
    expect(await looks(url)).toEqual([refused, refused, false]);
});
