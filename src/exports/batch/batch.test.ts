import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import * as files from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RegisterHandle } from '#bridge/contract.ts';
import type { RenderResult } from '#shared/render/render-types.ts';
import { createFinishFilm } from '../finish-film.ts';
import { createExportLibraryStore } from '../library/export-library-store.ts';
import { createRecordExport } from '../library/record-export.ts';
import { createMadeFiles } from '../made-files.ts';
import { type BatchServices, registerBatchChannels } from './batch-channels.ts';
import { createBatchStop } from './batch-render.ts';
import { createExportFolderStore } from './export-folder-store.ts';
import { registerFolderChannels } from './folder-channels.ts';
import { moveMadeFiles } from './move-files.ts';

let root = '';
const at = (...path: string[]) => join(root, ...path);
beforeEach(() => {
  root = realpathSync(mkdtempSync(join(tmpdir(), 'batch-')));
  for (const name of ['a', 'b']) mkdirSync(at(name));
});
afterEach(() => rmSync(root, { recursive: true }));

/** `during` runs instead of each render. */
function core(during: (clipId: unknown) => unknown = () => {}) {
  const handlers = new Map<string, (...args: unknown[]) => unknown>();
  const frame = { registerTrustedShortsHandle: handlers.set.bind(handlers) as unknown as RegisterHandle };
  const openDialog = vi.fn(async () => ({ canceled: false, filePaths: [at('a')] }));
  const place = { os: { openDialog }, videosDir: () => root, smokeOutputDir: null };
  const quickSave = { remember: vi.fn(), folder: vi.fn(async (): Promise<string | null> => null) };
  const exportFolder = createExportFolderStore({ filePath: at('folder.json'), ...place, quickSave });
  const library = createExportLibraryStore({ filePath: at('library.json') });
  const [madeFiles, batchStop] = [createMadeFiles(), createBatchStop()];
  const rowEnds: unknown[] = [];
  const probeMediaPath = () => Promise.reject(new Error('no film'));
  registerBatchChannels(frame, {
    batchStop,
    exportFolder,
    jobBoard: {
      progress: () => true,
      async track(_start, run, settle) {
        const answer = await run('row');
        rowEnds.push(settle!(answer));
        return answer;
      },
    },
    async renderShortPayloadToFile({ candidate }, outputPath) {
      await during(candidate?.id);
      writeFileSync(outputPath, 'film');
      return { outputPath, durationSeconds: 3 } as RenderResult;
    },
    finishFilm: createFinishFilm({
      labelAiExport: async () => null,
      madeFiles,
      recordExport: createRecordExport({ library, probeMediaPath, onExported() {}, log() {} }),
    }),
    showShortsRenderNotification() {},
    notifyIfAway() {},
    logFailure() {},
  } satisfies BatchServices);
  registerFolderChannels(frame, {
    exportFolder,
    batchStop,
    madeFiles,
    library,
    quickSave,
    ...place,
  });
  const pushes: unknown[] = [];
  const sender = { isDestroyed: () => false, send: (_: string, value: unknown) => pushes.push(value) };
  const ask = async (channel: string, payload?: unknown) =>
    handlers.get(`qx:shorts:${channel}`)!({ sender }, payload);
  const make = (ids: string, more?: object) =>
    ask('render-batch', {
      items: [...ids].map((id) => ({ candidate: { id, title: id } })),
      folder: 'remembered',
      ...more,
    });
  const choose = (folder: string) =>
    openDialog.mockResolvedValue({ canceled: false, filePaths: [at(folder)] });
  return { ask, make, choose, pushes, rowEnds, library, madeFiles, openDialog, quickSave };
}

test('a clip that fails fails alone; names keep their clip’s number and never overwrite', async () => {
  const { make, pushes, rowEnds, library, openDialog } = core((id) => {
    if (id === 'y') throw new Error('broken');
  });
  const meta = { projectId: 'p', clipId: 'z', aiKinds: ['image'] };
  expect(await make('xyz', { numbers: [7, 8, 2.5], runKey: 5, library: [null, meta] })).toMatchObject({
    outputPaths: [at('a', '07-x.mp4'), at('a', '03-z.mp4')],
    failed: [{ index: 1, candidateId: 'y', reason: 'failed', detail: 'broken' }],
    stopped: false,
  });
  expect(pushes).toMatchObject([true, false, true].map((ok) => ({ ok, runKey: 5, count: 3 })));
  const { entries } = await library.snapshot();
  expect(entries).toMatchObject([
    { clipId: null, title: '07-x' },
    { clipId: 'z', size: 4, durationSeconds: 3 },
  ]);
  expect(entries[1]).not.toHaveProperty('aiKinds');

  expect(await make('x', { numbers: [7] })).toMatchObject({ outputPaths: [at('a', '07-x-2.mp4')] });
  expect(openDialog).toHaveBeenCalledOnce();
  expect(rowEnds).toEqual([{ ok: false, reason: 'failed' }, { ok: true }]);
});

test('a stop lets the running clip finish; meanwhile no other batch begins and the folder stays', async () => {
  const meanwhile: unknown[] = [];
  const { ask, make, rowEnds } = core(async (id) => {
    if (id === 'y')
      meanwhile.push(await make('q'), await ask('export-folder:change'), await ask('render-batch:stop'));
  });
  expect(await make('xyz')).toMatchObject({
    stopped: true,
    failed: [{ candidateId: 'z', reason: 'stopped' }],
  });
  expect(meanwhile).toMatchObject([{ busy: true }, { busy: true }, { ok: true }]);
  expect(readdirSync(at('a'))).toEqual(['01-x.mp4', '02-y.mp4']);
  expect(rowEnds).toEqual([{ ok: false, reason: 'stopped' }]);
  expect(await ask('render-batch:stop')).toEqual({ ok: false });
});

test('a batch goes where single films go, until it has a folder of its own', async () => {
  const { ask, make, choose, openDialog, quickSave } = core();
  quickSave.folder.mockResolvedValue(at('b'));
  expect(await make('x')).toMatchObject({ outputPaths: [at('b', '01-x.mp4')] });
  expect(openDialog).not.toHaveBeenCalled();
  choose('a');
  await ask('export-folder:change', { move: [] });
  expect(quickSave.remember).toHaveBeenCalledWith(at('a'), { adopt: true });
  expect(await make('x')).toMatchObject({ outputPaths: [at('a', '01-x.mp4')] });
});

test('a folder that vanishes fails the later clips with a sentence, and is asked for again', async () => {
  const { make, openDialog } = core(() => rmSync(at('a'), { recursive: true }));
  const detail = expect.stringContaining('폴더가 없어졌');
  expect(await make('xy')).toMatchObject({ results: [], failed: [{ detail }, { detail }] });
  openDialog.mockResolvedValue({ canceled: true, filePaths: [] });
  expect(await make('x')).toEqual({ canceled: true });
});

test('only files of this run move, with their picture and their row, and over nothing', async () => {
  const { ask, make, choose, library, madeFiles, quickSave } = core();
  await make('xy');
  for (const path of [at('a', '01-x.png'), at('a', 'old.mp4'), at('b', '01-x.mp4')])
    writeFileSync(path, 'other');
  await madeFiles.remember(at('a', '01-x.png'));
  madeFiles.grant(at('a', 'old.mp4'));

  expect(await ask('move-output', { filePath: at('a', '01-x.mp4') })).toMatchObject({ same: true });
  choose('b');
  expect(await ask('move-output', { filePath: at('a', '01-x.mp4') })).toMatchObject({
    filePath: at('b', '01-x-2.mp4'),
    thumbnailPath: at('b', '01-x-2.png'),
  });
  expect(quickSave.remember).toHaveBeenLastCalledWith(at('b'), { adopt: true });
  expect(await ask('export-folder:ensure')).toMatchObject({ name: 'b' });
  expect(
    await ask('export-folder:change', { move: [at('a', '02-y.mp4'), at('a', 'old.mp4')] }),
  ).toMatchObject({
    moved: [{ to: at('b', '02-y.mp4') }],
    failed: [{ from: at('a', 'old.mp4'), reason: 'unknown' }],
  });
  expect(readdirSync(at('a'))).toEqual(['old.mp4']);
  expect(readFileSync(at('b', '01-x.mp4'), 'utf8')).toBe('other');
  expect((await library.snapshot()).entries.map(({ path }) => path)).toEqual([
    at('b', '01-x-2.mp4'),
    at('b', '02-y.mp4'),
  ]);
  expect(await madeFiles.resolveMovable(at('b', '02-y.mp4'))).not.toBeNull();
  expect(await ask('export-folder:ensure')).toMatchObject({ name: 'b' });
});

test('a batch of any size moves as a whole', async () => {
  const films = Array.from({ length: 60 }, (_, index) => at('a', `${index}.mp4`));
  for (const film of films) writeFileSync(film, 'film');
  await moveMadeFiles(films, at('b'), { isOurs: async (path) => path });
  expect([readdirSync(at('a')).length, readdirSync(at('b')).length]).toEqual([0, 60]);
});

const refuse = (code: string) => Promise.reject(Object.assign(new Error(code), { code }));

test.each<[string, Partial<typeof files>, string | null]>([
  ['goes well', {}, 'film'],
  ['fills the disk', { copyFile: (_, to) => files.writeFile(to, 'fi').then(() => refuse('ENOSPC')) }, null],
  ['is cut short', { copyFile: (_, to) => files.writeFile(to, 'fi') }, null],
  [
    'meets a new file',
    { copyFile: (_, to) => files.writeFile(to, 'other').then(() => refuse('EEXIST')) },
    'other',
  ],
  [
    'can’t remove its source',
    { rm: (path) => (path === at('a', 'x.mp4') ? refuse('EPERM') : files.rm(path)) },
    null,
  ],
])('a move to another disk that %s leaves one whole film', async (_name, faults, target) => {
  const from = at('a', 'x.mp4');
  writeFileSync(from, 'film');
  const fs = { ...files, rename: () => refuse('EXDEV'), ...faults };
  const { moved } = await moveMadeFiles([from], at('b'), { isOurs: async (path) => path, fs });
  const read = (path: string) => (existsSync(path) ? readFileSync(path, 'utf8') : null);
  const isMoved = target === 'film';
  expect([moved.length, read(from), read(at('b', basename(from)))]).toEqual([
    Number(isMoved),
    isMoved ? null : 'film',
    target,
  ]);
});

test('the library follows each film before the next one moves', async () => {
  const films = ['x.mp4', 'y.mp4'].map((name) => at('a', name));
  for (const film of films) writeFileSync(film, 'film');
  const left: boolean[] = [];
  const follow = async () => left.push(existsSync(films[1]!));
  await moveMadeFiles(films, at('b'), { isOurs: async (path) => path }, follow);
  expect(left).toEqual([true, false]);
});
