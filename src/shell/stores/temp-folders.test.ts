import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, rm, symlink, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { posixTest } from '../../../test/posix.ts';
import { createTempFolders, type TempFolders } from './temp-folders.ts';

const HOUR_MS = 3_600_000;
const ID = '0f8fad5b-d9cb-469f-a165-70867728950';

let root: string;
let folders: TempFolders;
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'temp-root-'));
  folders = createTempFolders(() => root);
});
afterEach(() => rm(root, { recursive: true, force: true }));

posixTest(
  'the sweep takes only old work folders and old stills, and none while another application runs',
  async () => {
    const age = async (path: string, hours: number) => {
      const time = (Date.now() - hours * HOUR_MS) / 1000;
      await utimes(join(root, path), time, time);
    };
    for (const name of [`${ID}a`, `${ID}B`.toUpperCase(), `${ID}c`, 'fonts-1', 'frame-cache/inner']) {
      await mkdir(join(root, name), { recursive: true });
      await writeFile(join(root, name, 'plan.json'), '{}');
    }
    for (const name of [`${ID}d`, 'frame-cache/old.png', 'frame-cache/new.png']) {
      await writeFile(join(root, name), '');
    }
    await symlink(join(root, 'fonts-1'), join(root, `${ID}e`));
    await age(`${ID}a`, 25);
    await age(`${ID}B`.toUpperCase(), 25);
    await age(`${ID}c`, 23);
    await age(`${ID}d`, 999);
    await age('fonts-1', 999);
    await age('frame-cache/inner', 999);
    await age('frame-cache/old.png', 8 * 24);
    await age('frame-cache/new.png', 6 * 24);

    const other = spawn('sleep', ['1000']);
    await writeFile(join(root, `run-${other.pid}`), '');
    expect(await folders.sweepTempRoot()).toBe(0);
    other.kill();
    await once(other, 'exit');
    expect(await folders.sweepTempRoot()).toBe(3);
    folders.dropFoldersInUse();
    expect((await readdir(root)).sort()).toEqual([`${ID}c`, `${ID}d`, `${ID}e`, 'fonts-1', 'frame-cache']);
    expect((await readdir(join(root, 'frame-cache'))).sort()).toEqual(['inner', 'new.png']);
    expect(await createTempFolders(() => join(root, 'missing')).sweepTempRoot()).toBe(0);
  },
);

test('a job can drop its own folder and nothing else', async () => {
  const dir = await folders.createShortsTempDir();
  await mkdir(join(dir, `${ID}a`));
  await mkdir(join(root, 'fonts-1'));
  const strangers = [
    root,
    join(dir, `${ID}a`),
    join(root, 'fonts-1'),
    `${root}/../${ID}a`,
    `${dir}/..`,
    `./${ID}a`,
    '',
  ];
  for (const path of strangers) expect(await folders.dropRenderTempDir(path), path).toBe(false);
  expect(existsSync(join(dir, `${ID}a`))).toBe(true);
  expect(await folders.dropRenderTempDir(dir)).toBe(true);
  expect(await readdir(root)).toEqual(['fonts-1']);
});

test('what is made for the page goes when it fails, else with the application, as do folders of cut-off jobs', async () => {
  await expect(folders.inWorkFolder(() => Promise.reject(new Error('no film')))).rejects.toThrow('no film');
  const kept = await folders.inWorkFolder(async (dir) => dir);
  expect((await readdir(root)).map((name) => join(root, name))).toEqual([kept]);
  await folders.createShortsTempDir();
  const others = await createTempFolders(() => root).createShortsTempDir();
  folders.dropFoldersInUse();
  expect((await readdir(root)).map((name) => join(root, name))).toEqual([others]);
});
