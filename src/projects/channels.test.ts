/*
 * Drives the channels for projects and sources as the page would, but without a window. Before
 * each test the real stores and the source library are built in a fresh folder, and a small frame
 * collects the registered handlers in a map, from which `ask` calls them by channel. Dialogs,
 * media probing, the trash and the opening of folders are replaced, while projects and videos are
 * real files, so the tests can check effects on the disk. The registrations share one `writes`
 * object, through which a clean and a save notice each other.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, unlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createLibraryWrites } from '#media/library-writes.ts';
import { createKeepStore } from './keep-store.ts';
import { registerKeepChannels, registerProjectChannels } from './project-channels.ts';
import { createProjectRemoval, type RemovedProject } from './project-removal.ts';
import { createProjectStore } from './project-store.ts';
import { registerSourceChannels } from './sources/source-channels.ts';
import { createSourceLibrary } from './sources/source-library.ts';
import { VIDEO_FAULTS } from './sources/video-check.ts';

let userDataDir: string;
let ask: (channel: string, payload?: unknown) => Promise<unknown>;
let library: ReturnType<typeof createSourceLibrary>;
const sender = { isDestroyed: () => true, send() {} };
const openDialog = vi.fn();
const onCreated = vi.fn();
const follow = vi.fn<(removed: RemovedProject) => void>();

beforeEach(() => {
  // Also drops what an earlier test made `openDialog` return. It has to come before the spy on
  // `console.warn`, which it would otherwise reset.
  vi.resetAllMocks();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // On macOS the temporary folder is reached through a symbolic link. With the real path, paths
  // that the code resolves equal those that the tests build.
  userDataDir = realpathSync(mkdtempSync(join(tmpdir(), 'channels-')));
  const projectsDir = join(userDataDir, 'projects');
  const sourceMediaDir = join(userDataDir, 'shorts-source-media');
  mkdirSync(sourceMediaDir);
  const handlers = new Map<string, (...args: unknown[]) => unknown>();
  const frame = {
    registerTrustedShortsHandle: (channel: string, handler: unknown) =>
      void handlers.set(channel, handler as (...args: unknown[]) => unknown),
  } as Parameters<typeof registerKeepChannels>[0];
  // Being async, it turns an exception thrown by a handler into a rejection, so the tests can
  // treat synchronous and asynchronous handlers alike.
  ask = async (channel, payload) => handlers.get(`qx:shorts:${channel}`)!({ sender }, payload);

  library = createSourceLibrary({
    sourceMediaDir,
    userDataDir,
    projectsDir,
    refFiles: [],
    shortsTempRoot: () => '',
    resolveMediaBinary: (name) => name,
    sourceMediaInfo: async () => null,
    onTaken() {},
  });
  const writes = createLibraryWrites();
  const projects = createProjectStore({ rootDir: projectsDir });
  const broken = () => {
    throw new Error('no neighbour');
  };
  // One neighbour throws at once, one rejects, and `follow` comes last, so its call proves that
  // neither failure stops the rest.
  const followers = [broken, async () => broken(), follow];
  const removeProject = createProjectRemoval({
    projectsDir,
    store: projects,
    sources: library.sources,
    followers,
  });
  registerProjectChannels(frame, { projectsDir, projects, removeProject, writes, onCreated });
  registerKeepChannels(frame, { keep: createKeepStore(join(userDataDir, 'keep.json')), writes });
  registerSourceChannels(frame, {
    ...library,
    writes,
    intake: () => null,
    platform: 'darwin',
    downloadStops: {
      beginDownloadStop: () => ({ signal: new AbortController().signal, end() {} }),
      stopDownloads: () => 0,
    },
    probe: {
      // These answers describe any file as a playable video, so a few letters of text can serve as
      // one.
      probeMediaPath: async () => ({ durationSeconds: 1, width: 1, height: 1, codec: '', hasAudio: false }),
      decodesPicture: async () => true,
      decodesSound: async () => true,
      isDamagedInside: async () => false,
    },
    os: {
      openDialog,
      openPath: async () => 'refused',
      trash: async (path) => rmSync(path, { recursive: true }),
    },
  });
});
afterEach(() => rmSync(userDataDir, { recursive: true }));

test('a project is created, listed with its cover, and removed even when its neighbours fail', async () => {
  const copy = `${'a'.repeat(64)}-1.mp4`;
  writeFileSync(join(library.sourceMediaDir, copy), 'x');
  const project = { version: 1, clips: [], source: { path: join(library.sourceMediaDir, copy) } };
  expect(await ask('project:create', { id: 'one', name: '작업', project })).toEqual({ ok: true });
  expect(await ask('project:create', { id: '../x', name: '', project })).toMatchObject({ ok: false });
  expect(onCreated).toHaveBeenCalledOnce();
  const timeline = join(userDataDir, 'projects', 'one.tessaline', 'timeline');
  mkdirSync(timeline);
  writeFileSync(join(timeline, 'timeline.json'), JSON.stringify({ sprites: [{ file: 'sprite-001.jpg' }] }));
  expect(await ask('project:list')).toMatchObject([
    { id: 'one', coverUrl: expect.stringContaining('sprite-001') },
  ]);

  expect(await ask('project:fingerprint', { path: 3 })).toEqual({ ok: false, reason: 'invalid-path' });
  await expect(ask('project:fingerprint', { path: join(timeline, 'none') })).rejects.toThrow();

  // The project's document is damaged, but its text still shows which videos it used.
  writeFileSync(join(timeline, '..', 'project.json'), `{"source":"${copy}`);
  // The document breaks off inside a string and can't be parsed, so the followers get `project:
  // null`, while the copy's name is still found in the text. A second removal finds nothing and
  // succeeds with no sources.
  expect(await ask('project:remove', { id: 'one' })).toEqual({ ok: true, sources: [copy] });
  expect(follow).toHaveBeenCalledWith({ id: 'one', project: null });
  expect(await ask('project:remove', { id: 'one' })).toEqual({ ok: true, sources: [] });
  follow.mockClear();
  expect(await ask('project:remove', { id: 'x'.repeat(65) })).toEqual({ ok: false, reason: 'invalid-id' });
  expect(follow).not.toHaveBeenCalled();
});

test('the page may clean what it lists, but not while a project is being saved', async () => {
  const file = 'scratch-one.mp4';
  writeFileSync(join(library.sourceMediaDir, file), 'x');
  await ask('project:create', { id: 'one', name: '', project: {} });
  // 501 names are refused and 500 are accepted: `tooMany.slice(1)` below gets as far as `busy`.
  // For cleaning, an empty or missing list is invalid too, as is an entry that isn't text, whereas
  // `held` in `sources:list` tolerates the 3.
  const tooMany = Array(501).fill(file);
  expect(await ask('sources:list', { files: tooMany })).toEqual({ ok: false, reason: 'invalid' });
  for (const files of [tooMany, [], [3], undefined]) {
    expect(await ask('sources:clean', { files })).toEqual({ ok: false, reason: 'invalid' });
  }
  expect(await ask('sources:list')).toMatchObject({ items: [{ file, keep: null }] });
  expect(await ask('sources:list', { held: [file, 3] })).toMatchObject({ items: [{ keep: 'held' }] });

  // The clean isn't awaited before the save starts, so the save arrives while the clean is under
  // way. The clean then gives way and removes nothing, since a project being saved may be about to
  // use one of the files.
  const cleaning = ask('sources:clean', { files: tooMany.slice(1) });
  const saving = ask('project:save', { id: 'one', project: { note: 'x' } });
  expect(await cleaning).toMatchObject({ removed: [], unsure: true, reason: 'busy' });
  await saving;
  expect(await ask('sources:clean', { files: [file] })).toMatchObject({ removed: [file], freedBytes: 1 });
  expect(await ask('sources:summary')).toEqual({ ok: true, count: 0, totalBytes: 0 });
  expect(await ask('sources:location')).toMatchObject({ folderLabel: 'Finder에서 보기' });
  expect(await ask('sources:open-folder')).toEqual({ ok: false });
});

test('a picked video comes back ready to play, and the page may name no other file of the disk', async () => {
  openDialog.mockResolvedValueOnce({ canceled: true, filePaths: [] });
  expect(await ask('select-video')).toEqual({ canceled: true });

  const video = join(userDataDir, '영상.mkv');
  writeFileSync(video, 'pictures');
  openDialog.mockResolvedValue({ canceled: false, filePaths: [video] });
  const picked = await ask('select-video');
  expect(picked).toMatchObject({
    canceled: false,
    file: {
      name: '영상.mkv',
      sizeBytes: 8,
      sourceType: 'local-file',
      preparationTimings: { cacheHit: false },
    },
  });
  // The same video is recognised: the answer names the same path as the first time and reports a
  // cache hit. Once the original is deleted, the request fails in spite of that earlier
  // preparation.
  expect(await ask('inspect-video', { videoPath: video })).toMatchObject({
    path: (picked as { file: { path: string } }).file.path,
    preparationTimings: { cacheHit: true },
  });
  await expect(ask('inspect-video', {})).rejects.toThrow('Video path is required');
  unlinkSync(video);
  await expect(ask('inspect-video', { videoPath: video })).rejects.toThrow(VIDEO_FAULTS.missing);

  // Paths in the source media folder are allowed even for the unknown project `none`. Outside that
  // folder the project's own document decides: `video` is allowed for `one`, which names it, and
  // refused for `none`, while `keep.json` is refused even for `one`.
  const { isTimelineSourceAllowed, sourceMediaDir } = library;
  await ask('project:create', { id: 'one', name: '', project: { source: { path: video } } });
  expect(await isTimelineSourceAllowed('none', join(sourceMediaDir, 'a.mp4'))).toBe(true);
  expect(await isTimelineSourceAllowed('one', join(userDataDir, 'x', '..', '영상.mkv'))).toBe(true);
  expect(await isTimelineSourceAllowed('one', join(sourceMediaDir, '..', 'keep.json'))).toBe(false);
  expect(await isTimelineSourceAllowed('none', video)).toBe(false);
});
