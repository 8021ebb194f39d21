import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { PathName } from '../types.ts';
import { createDialogFolders } from './dialog-folders.ts';
import type { DialogRequest } from './dialog-programs.ts';
import { NoDialogProgram, showDialog, showLastMessage } from './dialogs.ts';

let dir: string;
beforeAll(async () => {
  dir = await mkdtemp(join(tmpdir(), '창 '));
});
afterAll(() => rm(dir, { recursive: true }));

const filters = [
  { name: '영상 (긴 것)', extensions: ['mp4'] },
  { name: '모든 파일', extensions: ['*'] },
];
const VIDEO: DialogRequest = { title: '영상 고르기', filters, save: false };

test.runIf(process.platform === 'linux')(
  'the dialog program that is there is asked, and a system without one is told from a closed dialog',
  async () => {
    vi.stubEnv('PATH', dir);
    const show = (request: DialogRequest) => showDialog(request, new AbortController().signal);
    await expect(show(VIDEO)).rejects.toThrow(NoDialogProgram);

    const stand = (script: string) =>
      writeFile(join(dir, 'kdialog'), `#!/bin/sh\nprintf '%s\\n' "$@" > '${dir}/asked'\n${script}`, {
        mode: 0o755,
      });
    const asked = async () => (await readFile(join(dir, 'asked'), 'utf8')).trimEnd().split('\n');
    await stand("printf '/가 나.mp4\\n/b.MP4\\n'");
    expect(await show({ ...VIDEO, several: true, defaultPath: '/영상' })).toEqual(['/가 나.mp4', '/b.MP4']);
    const names = '영상  긴 것  (*.mp4 *.MP4)|모든 파일 (*)';
    const [title, several] = [
      ['--title', '영상 고르기'],
      ['--multiple', '--separate-output'],
    ];
    expect(await asked()).toEqual([...title!, ...several!, '--getopenfilename', '/영상', names]);
    await show({ ...VIDEO, save: true, defaultPath: '/영상/새.mp4' });
    expect(await asked()).toEqual([...title!, '--getsavefilename', '/영상/새.mp4', names]);

    await stand('exit 1');
    expect(await show({ title: '폴더', folder: true, save: false, defaultPath: '/영상' })).toEqual([]);
    expect(await asked()).toEqual(['--title', '폴더', '--getexistingdirectory', '/영상']);
    await stand('exit 134');
    await expect(show(VIDEO)).rejects.toThrow('Command failed');
    vi.unstubAllEnvs();
  },
);

test.runIf(process.platform === 'linux')(
  'without a dialog program the last words come as a notice',
  async () => {
    const bin = join(dir, 'bare');
    await mkdir(bin);
    await writeFile(join(bin, 'gdbus'), `#!/bin/sh\nprintf '%s\\n' "$@" > '${bin}/asked'`, { mode: 0o755 });
    vi.stubEnv('PATH', bin);
    showLastMessage('앱', 'Chrome이 필요해요');
    vi.unstubAllEnvs();
    expect(await readFile(join(bin, 'asked'), 'utf8')).toContain('"앱"\n"Chrome이 필요해요"\n');
  },
);

test('a dialog opens where such files lie, later where the last one was chosen, and never at a place that is gone', async () => {
  const at = (...names: string[]) => join(dir, ...names);
  for (const folder of ['videos', 'documents', 'downloads/여행', 'disk'])
    await mkdir(at(folder), { recursive: true });
  await writeFile(at('downloads/여행/바다.MP4'), '');
  const folders = createDialogFolders(at('folders.json'), (name: PathName) => at(name));
  const startOf = async (request: DialogRequest) => (await folders.placed(request)).defaultPath;

  expect(await startOf(VIDEO)).toBe(at('downloads'));
  await writeFile(at('videos/a.mp4'), '');
  expect(await startOf(VIDEO)).toBe(at('videos'));
  expect(await startOf({ ...VIDEO, filters: [{ name: '자막', extensions: ['srt'] }] })).toBe(at('documents'));

  await folders.remember(VIDEO, at('disk/b.mp4'));
  expect(await startOf(VIDEO)).toBe(at('disk'));
  await rm(at('disk'), { recursive: true });
  expect(await startOf(VIDEO)).toBe(at('videos'));
  expect(await startOf({ ...VIDEO, save: true, defaultPath: at('disk/새 영상.mp4') })).toBe(
    at('새 영상.mp4'),
  );
});
