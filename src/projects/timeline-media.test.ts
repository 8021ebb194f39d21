import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import type { TypedPushes } from '#bridge/contract.ts';
import { createHeavyLock } from '#kit/heavy-lock.ts';
import { runProcess } from '#kit/process/run-process.ts';
import { createMediaProbe } from '#media/ffmpeg/media-probe.ts';
import { createProjectStore } from './project-store.ts';
import { createVideoFiles } from './sources/video-file.ts';
import { createTimelineMedia } from './timeline-media.ts';

let dir = '';
let videoPath = '';
beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), 'timeline-media-'));
  videoPath = join(dir, 'sources', '민수의 영상.mp4');
  await mkdir(join(dir, 'sources'));
  // A phone films upright with the picture lying.
  const flat = join(dir, 'flat.mp4');
  const input = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=10:d=3', '-f', 'lavfi', '-i', 'sine=d=3'];
  await runProcess('ffmpeg', [...input, '-preset', 'ultrafast', flat]);
  await runProcess('ffmpeg', ['-i', flat, '-c', 'copy', '-metadata:s:v:0', 'rotate=90', videoPath]);
});
afterAll(() => rm(dir, { recursive: true, force: true }));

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
    ask: (payload: object) =>
      prepare({} as never, { projectId: 'one', videoPath, fingerprint: 'f', ...payload }),
  };
}

it('prepares a source once, and tells each percent once', async () => {
  const page = createPage();
  await page.projects.create({ id: 'one', project: {} });
  const [first, second] = await Promise.all([page.ask({}), page.ask({})]);
  expect(second).toEqual({ ok: false, reason: 'busy' });
  expect(first).toMatchObject({
    ok: true,
    timeline: { thumbWidth: 52, sprites: [{ count: 3 }] },
    urls: { sprites: [expect.stringMatching(/^qx-media:.*sprite-001\.jpg$/)] },
    waveform: { binSeconds: 0.05 },
  });
  const steps = page.pushes.map(({ phase, progress }) => `${phase} ${Math.round(progress)}`);
  expect(steps.at(-1)).toBe('done 100');
  expect(new Set(steps).size).toBe(steps.length);

  page.resolveMediaBinary.mockClear();
  expect(await page.ask({})).toEqual(first);
  expect(page.resolveMediaBinary).not.toHaveBeenCalled();
});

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
  expect(await page.ask({ videoPath: broken, fingerprint: 'other' })).toEqual({
    ok: false,
    reason: 'failed',
    detail: expect.stringContaining('Invalid data'),
  });
});
