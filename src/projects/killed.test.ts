import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { nodeProgram } from '../../test/node-program.ts';
import { isCopyName } from './sources/source-names.ts';

/** For a longer test run `QX_KILLS=200 npx vitest run src/projects/killed`. */
const KILLS = Number(process.env.QX_KILLS) || 16;
const LANES = 4;
const WORDS = 20_000;

/** A program that saves projects and imports videos as fast as it can, until it is killed. */
const WORK = `
  import { join } from 'node:path';
  import { createKeepStore } from './keep-store.ts';
  import { createProjectStore } from './project-store.ts';
  import { createSourceLibrary } from './sources/source-library.ts';
  const [userDataDir, ...videos] = process.argv.slice(2);
  const projectsDir = join(userDataDir, 'projects');
  const projects = createProjectStore({ rootDir: projectsDir });
  const keep = createKeepStore(join(userDataDir, 'keep.json'));
  const library = createSourceLibrary({
    sourceMediaDir: join(userDataDir, 'shorts-source-media'),
    userDataDir, projectsDir, refFiles: [],
    shortsTempRoot: () => userDataDir,
    resolveMediaBinary: (name) => name,
    sourceMediaInfo: async () => null,
    onTaken() {},
  });
  const save = async (id) => {
    for (let turn = 0; ; turn++) {
      const words = Array(${WORDS}).fill(turn);
      await projects.create({ id, name: '작업', project: { version: 1, words } });
      await projects.save({ id, project: { id, version: 1, words } });
      await keep.setSpot(id, { clipId: 'clip', playhead: turn, tab: 'captions' });
    }
  };
  console.log('ready');
  for (const id of ['one', 'two']) void save(id);
  for (const video of videos) void library.persistShortsSourceVideo(video, { sourceUrl: video });
`;

/** The smallest file that is accepted as a video, with its index at the beginning or the end. */
function video(length: number, isIndexFirst: boolean): Buffer {
  const box = (type: string, bytes: Buffer) => {
    const head = Buffer.alloc(8);
    head.writeUInt32BE(8 + bytes.length);
    head.write(type, 4);
    return Buffer.concat([head, bytes]);
  };
  const pictures = box('mdat', Buffer.alloc(length, length));
  const index = box('moov', Buffer.alloc(1000));
  return Buffer.concat([
    box('ftyp', Buffer.alloc(8)),
    ...(isIndexFirst ? [index, pictures] : [pictures, index]),
  ]);
}

test(`a core that is killed ${KILLS} times leaves every project readable and no copy half made`, async () => {
  const base = await mkdtemp(join(tmpdir(), 'killed-'));
  const program = join(base, 'work.mjs');
  await writeFile(program, await nodeProgram(WORK, import.meta.dirname));
  const wholeCopies: Buffer[] = [];
  const videos: string[] = [];
  for (const length of [3_000_001, 9_000_002, 20_000_003]) {
    const path = join(base, `${length}.mp4`);
    await writeFile(path, video(length, false));
    // An old modification time, so that the file doesn't look as if it were still being written.
    await utimes(path, 1e9, 1e9);
    videos.push(path);
    wholeCopies.push(video(length, true));
  }

  /** Runs the program for a while and kills it. Returns how many complete copies exist. */
  const killOnce = async (userDataDir: string, whileItWorks: () => Promise<unknown>) => {
    const child = spawn(process.execPath, [program, userDataDir, ...videos], { stdio: 'pipe' });
    const ended = once(child, 'close');
    await once(child.stdout, 'data');
    await whileItWorks();
    child.kill('SIGKILL');
    await ended;

    const projectsDir = join(userDataDir, 'projects');
    for (const folder of await readdir(projectsDir)) {
      const text = await readFile(join(projectsDir, folder, 'project.json'), 'utf8').catch(() => null);
      // Null means that the program was killed before its first save.
      if (text !== null) expect(JSON.parse(text).words).toHaveLength(WORDS);
    }
    const copies = await copiesIn(userDataDir);
    for (const path of copies) {
      const copy = await readFile(path);
      expect(wholeCopies.some((whole) => whole.equals(copy))).toBe(true);
      // Deleted, so that the next run has to make the copy again.
      await rm(path);
    }
    return copies.length;
  };

  await Promise.all(
    Array.from({ length: LANES }, async (_, lane) => {
      const userDataDir = join(base, `user data ${lane}`);
      await mkdir(join(userDataDir, 'projects'), { recursive: true });
      for (let kill = lane; kill < KILLS; kill += LANES) {
        await killOnce(userDataDir, () => wait(Math.random() * 250));
      }
      // Files that earlier runs left behind must not keep the last run from finishing.
      const isDone = async () => expect(await copiesIn(userDataDir)).toHaveLength(videos.length);
      expect(await killOnce(userDataDir, () => vi.waitFor(isDone))).toBe(videos.length);
    }),
  );
  await rm(base, { recursive: true });
});

async function copiesIn(userDataDir: string): Promise<string[]> {
  const dir = join(userDataDir, 'shorts-source-media');
  const names = await readdir(dir).catch(() => []);
  return names.filter(isCopyName).map((name) => join(dir, name));
}
