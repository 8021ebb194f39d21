import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { mediaSrc } from '#shared/media-src.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import { handsOn } from './hands.ts';
import { type App, newFolder, startApp } from './harness.ts';

/** Returns the only project once its video has loaded. */
/** The only project there is, once it has its video. */
const onlyProject = ({ page }: App) =>
  vi.waitFor(async () => {
    const loaded = await page.evaluate(async () => {
      const [row, ...others] = await qxDesktop!.project.list();
      return row && others.length === 0 ? qxDesktop!.project.load({ id: row.id }) : null;
    });
    const project = loaded && 'project' in loaded ? normalizeProject(loaded.project) : null;
    if (!project?.source) throw new Error('no project yet');
    return { ...loaded, project, source: project.source };
  });

/** Returns the length of a video after the page has shown a frame from its middle. */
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
  const options = { userDataDir: join(folder, 'data'), env: { XDG_DATA_HOME: folder, LC_ALL: 'C' } };

  const first = await startApp(options);
  await handsOn(first).drop(video);
  const { project, source } = await onlyProject(first);
  expect(project.name).toBe("민수's 강의 100% #1");
  expect(source).toMatchObject({ name: "민수's 강의 100% #1.MOV", width: 320, durationSeconds: 4 });
  expect(await play(first, source.playbackUrl)).toBeCloseTo(4, 1);
  // The loudness of the sound is measured in the background.
  await vi.waitFor(() => expect(existsSync(`${source.path}.levels.json`)).toBe(true));
  first.child.kill('SIGKILL');
  await first.ended;

  const second = await startApp(options);
  const { page } = second;
  expect(await onlyProject(second)).toMatchObject({ sourceStatus: 'ok', source: { path: source.path } });
  expect(await play(second, source.playbackUrl)).toBeCloseTo(4, 1);

  const cleaned = await page.evaluate(async (id) => {
    const { clean, list } = qxDesktop!.shorts.sources;
    const all = await list({});
    const files = all.ok ? all.items.map((item) => item.file) : [];
    const whileUsed = await clean({ files });
    const removed = await qxDesktop!.project.remove({ id });
    return { files, whileUsed, removed, afterwards: await clean({ files }) };
  }, project.id);
  const { files } = cleaned;
  expect(cleaned).toMatchObject({
    whileUsed: { removed: [], kept: files },
    removed: { ok: true, sources: files },
    afterwards: { removed: files, freedBytes: statSync(video).size },
  });
  const trash = readdirSync(join(folder, 'Trash', 'files'), { recursive: true }).map(String);
  expect(trash.some((name) => name.endsWith(files[0]!))).toBe(true);
  expect(trash.some((name) => name.endsWith('project.json'))).toBe(true);

  // Projects with the same name can be told apart.
  await page.evaluate((again) => qxDesktop!.project.create({ ...again, project: again }), project);
  await handsOn(second).drop(video);
  await vi.waitFor(async () => {
    const rows = await page.evaluate(() => qxDesktop!.project.list());
    expect(rows.map(({ name }) => name).sort()).toEqual([project.name, `${project.name} 2`]);
  }, 60_000);
  await second.quit();
});
