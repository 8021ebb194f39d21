import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { mediaSrc } from '../src/shared/media-src.ts';
import { emptyProject, type ProjectSource } from '../src/shared/project-types.ts';
import { type App, newFolder, startApp } from './harness.ts';

/** Drops a file on the window, as the user does, and answers the path that the page gets for it. */
async function drop({ page }: App, path: string): Promise<string> {
  const dropped = await page.evaluateHandle(() => {
    // A drop area; the window itself refuses what falls beside one.
    document.body.addEventListener('dragover', (event) => event.preventDefault());
    const file = new Promise<File>((heard) =>
      document.body.addEventListener('drop', (event) => {
        event.preventDefault();
        // Its files can only be read while the event lasts.
        heard(event.dataTransfer!.files[0]!);
      }),
    );
    return { file };
  });
  const session = await page.createCDPSession();
  const data = { items: [], files: [path], dragOperationsMask: 1 };
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    await session.send('Input.dispatchDragEvent', { type, x: 300, y: 300, data });
  }
  return dropped.evaluate(async ({ file }) => qxDesktop!.shorts.getPathForFile(await file));
}

/** The length of the video, once the page has shown a picture from its middle. */
function play({ page }: App, playbackUrl: string): Promise<number> {
  return page.evaluate(async (src) => {
    const video = document.createElement('video');
    video.src = src;
    const heard = (name: string) => new Promise((done) => video.addEventListener(name, done, { once: true }));
    await heard('loadeddata');
    video.currentTime = 2;
    await heard('seeked');
    return video.duration;
  }, mediaSrc(playbackUrl));
}

test('a video that is dropped on the window is a project for good, until the user cleans up', async () => {
  const folder = newFolder('dropped');
  const video = join(folder, "민수's 강의 100% #1.MOV");
  const sources = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180:d=4', '-f', 'lavfi', '-i', 'sine=d=4'];
  execFileSync('ffmpeg', ['-v', 'error', ...sources, '-pix_fmt', 'yuv420p', video]);
  const options = { userDataDir: join(folder, 'data'), env: { XDG_DATA_HOME: folder } };

  const first = await startApp(options);
  const path = await drop(first, video);
  expect(path).toBe(video);
  const file = await first.page.evaluate((videoPath) => qxDesktop!.shorts.inspectVideo({ videoPath }), path);
  expect(file).toMatchObject({ name: "민수's 강의 100% #1.MOV", mediaInfo: { width: 320, hasAudio: true } });
  expect(await play(first, file.playbackUrl)).toBeCloseTo(4, 1);

  const source = { ...file, durationSeconds: 4, width: 320, height: 180, fingerprint: '' } as ProjectSource;
  const project = { ...emptyProject('one', '강의', '2026-01-01T00:00:00.000Z'), source };
  const created = await first.page.evaluate(async (record) => {
    const { fingerprint, create } = qxDesktop!.project;
    const known = await fingerprint({ path: record.source.path });
    if ('fingerprint' in known) record.source.fingerprint = known.fingerprint;
    return create({ id: record.id, name: record.name, project: record });
  }, project);
  expect(created).toEqual({ ok: true });
  // What others will ask about the sound is worked out meanwhile.
  await vi.waitFor(() => expect(existsSync(`${file.path}.levels.json`)).toBe(true), 10_000);
  first.child.kill('SIGKILL');
  await first.ended;

  const second = await startApp(options);
  const { page } = second;
  expect(await page.evaluate(() => qxDesktop!.project.list())).toMatchObject([{ id: 'one', name: '강의' }]);
  expect(await page.evaluate(() => qxDesktop!.project.load({ id: 'one' }))).toMatchObject({
    sourceStatus: 'ok',
    project: { source: { path: file.path } },
  });
  expect(await play(second, file.playbackUrl)).toBeCloseTo(4, 1);

  const cleaned = await page.evaluate(async () => {
    const { clean, list } = qxDesktop!.shorts.sources;
    const all = await list({});
    const files = all.ok ? all.items.map((item) => item.file) : [];
    const whileUsed = await clean({ files });
    const removed = await qxDesktop!.project.remove({ id: 'one' });
    return { files, whileUsed, removed, afterwards: await clean({ files }) };
  });
  const { files } = cleaned;
  expect(cleaned).toMatchObject({
    whileUsed: { removed: [], kept: files },
    removed: { ok: true, sources: files },
    afterwards: { removed: files, freedBytes: statSync(video).size },
  });
  const trash = readdirSync(join(folder, 'Trash', 'files'), { recursive: true }).map(String);
  expect(trash.some((name) => name.endsWith(files[0]!))).toBe(true);
  expect(trash.some((name) => name.endsWith('project.json'))).toBe(true);
  await second.quit();
});
