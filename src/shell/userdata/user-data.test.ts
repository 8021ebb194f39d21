import * as nodeFs from 'node:fs';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { cp } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { createMediaProtocolUrl } from '#bridge/media-url.ts';
import { posixTest } from '../../../test/posix.ts';
import { createFsProbe, dirHasData, type Fs } from './folder-probe.ts';
import {
  followMoveSync,
  markSignedIn,
  markSignedOut,
  moveUserDataSync,
  readMovedMarker,
  rollbackUserDataSync,
} from './move-user-data.ts';
import {
  fixedUserDataDir,
  legacyCandidates,
  planUserDataMove,
  userDataNoteKind,
  userDataStartup,
} from './user-data-plan.ts';

let base: string;
let old: string;
let current: string;
beforeEach(() => {
  base = mkdtempSync(join(tmpdir(), 'user data '));
  old = join(base, 'earlier');
  current = join(base, 'Name');
});
afterEach(() => rmSync(base, { recursive: true }));

function write(folder: string, files: Record<string, string>): void {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), text);
  }
}
/** Makes a file system in which one operation fails. */
const failing = (fields: Partial<Fs>): Fs => ({ ...nodeFs, ...fields });
const failure = (code?: string) => Object.assign(new Error('no'), { code });
const plan = (options = {}) =>
  planUserDataMove(current, [old], createFsProbe(options), readMovedMarker(current)?.from ?? null);
const move = (options = {}) =>
  moveUserDataSync(old, current, '1.0.0', { now: () => 1_000, platform: 'linux', ...options });

test('only installed and isolated runs look for earlier folders, each once', () => {
  const names = { userDataName: 'Name', legacyUserDataNames: ['old', 'NAME', 'Old', 'a/b', '', 'Older'] };
  const candidates = (folder: string, isolated: string | null, isPackaged: boolean) =>
    legacyCandidates(folder, { isolated, isPackaged }, names);
  expect(candidates('/d/Name', null, true)).toEqual([join('/d', 'old'), join('/d', 'Older')]);
  expect(candidates('/d/Name', '/d/Name', false)).toHaveLength(2);
  expect(candidates('/d/Name', null, false)).toEqual([]);
  expect(candidates('/d/test', '/d/test', true)).toEqual([]);

  expect(fixedUserDataDir({ isolated: null, isPackaged: true }, '/d', 'Name')).toBe(join('/d', 'Name'));
  expect(fixedUserDataDir({ isolated: null, isPackaged: false }, '/d', 'Name')).toBeNull();
});

describe('what counts as data', () => {
  test('what the desktop itself creates is none', () => {
    write(old, { SingletonLock: '', '.DS_Store': '' });
    mkdirSync(join(old, 'logs'));
    expect(dirHasData(old)).toBe(false);
    write(old, { 'logs/app-0.log': 'line' });
    expect(dirHasData(old)).toBe(true);
    expect(dirHasData(old, { relaunched: true })).toBe(false);
  });

  test.each([
    [{ 'channel-watch.json': '{"channels":[]}' }, false],
    [{ 'channel-watch.json': '{"channels":[],"pending":null}' }, true],
    [{ 'channel-watch.json': '{"channels":["one"]}' }, true],
    [{ 'channel-watch.json': '{' }, true],
    [{ 'bin/yt-dlp.download': '' }, false],
    [{ 'bin/mine': '' }, true],
    [{ 'projects/a/project.json': '{}' }, true],
  ])('after a move and another start of the earlier application, %j', (files, hasData) => {
    write(old, { 'Local State': '', 'window-state.json': '{}', ...files });
    expect(dirHasData(old, { relaunched: true })).toBe(hasData);
  });
});

posixTest('a folder is in use when its process lives or somebody answers at its socket', async () => {
  mkdirSync(old);
  const alive = (options: object) =>
    createFsProbe({ host: 'here', platform: 'linux', ...options }).lockAlive(old);
  expect(alive({})).toBe(false);
  symlinkSync(`here-${process.pid}`, join(old, 'SingletonLock'));
  expect(alive({})).toBe(true);
  expect(alive({ isAlive: () => false })).toBe(false);

  // The machine had another name when the lock was taken.
  expect(alive({ host: 'elsewhere' })).toBe(false);
  const socket = join(mkdtempSync(join(base, 's')), 's');
  symlinkSync(socket, join(old, 'SingletonSocket'));
  const server = createServer().listen(socket);
  await new Promise((done) => server.once('listening', done));
  expect(alive({ host: 'elsewhere' })).toBe(true);
  server.close();
  writeFileSync(socket, '');
  expect(alive({ host: 'elsewhere' })).toBe(false);
});

describe('the plan', () => {
  const running = (folder: string) => symlinkSync(`here-${process.pid}`, join(folder, 'SingletonLock'));

  posixTest('moves data into an empty place, and never under a running application', () => {
    expect(plan()).toEqual({ action: 'none' });
    write(old, { 'projects/a': '1' });
    expect(plan()).toEqual({ action: 'move', from: old });
    running(old);
    expect(plan({ host: 'here' })).toEqual({ action: 'blocked', from: old, reason: 'old-running' });
    write(current, { 'keep.json': '[]' });
    expect(plan({ host: 'here' })).toEqual({ action: 'blocked', from: old, reason: 'both-have-data' });
    running(current);
    expect(plan({ host: 'here' })).toEqual({ action: 'none' });
  });

  test('ends in a start, or in a notice with its reason', () => {
    const moving = { action: 'move', from: old } as const;
    expect(userDataStartup(moving, { ok: true, marker: '' })).toEqual({ start: true, moved: true });
    expect(userDataStartup(moving, { ok: false, reason: 'gone' })).toEqual({ start: true });
    expect(userDataStartup(moving, { ok: false, reason: 'EXDEV' })).toEqual({
      start: false,
      reason: 'move-failed',
      from: old,
      code: 'EXDEV',
    });
  });
});

describe('the move', () => {
  beforeEach(() => write(old, { 'projects/a': '한글', 'auth-session.bin': 'sealed' }));

  test('takes everything, sets the old sign-in aside and leaves no trace beside it', () => {
    mkdirSync(join(current, 'logs'), { recursive: true });
    expect(move()).toEqual({ ok: true, marker: join(current, 'userdata-moved.json') });
    expect(readdirSync(base)).toEqual(['Name']);
    expect(readdirSync(current).sort()).toEqual([
      'auth-session.moved.bin',
      'projects',
      'userdata-moved.json',
    ]);
    expect(readFileSync(join(current, 'userdata-moved.json'), 'utf8')).toBe(
      `{"from":${JSON.stringify(old)},"at":"1970-01-01T00:00:01.000Z","appVersion":"1.0.0","sealed":true}\n`,
    );
    // The earlier application was started again. Its folder contains nothing of value, so nothing is moved.
    write(old, { 'Local State': '' });
    expect(plan()).toEqual({ action: 'none' });
  });

  test('keeps the sign-in where the key moves along', () => {
    move({ platform: 'win32' });
    expect(existsSync(join(current, 'auth-session.bin'))).toBe(true);
  });

  test('a rename that fails leaves both folders as they were', () => {
    write(current, { SingletonCookie: '' });
    const renameSync: Fs['renameSync'] = (from, to) => {
      if (from === old) throw failure('EXDEV');
      nodeFs.renameSync(from, to);
    };
    expect(move({ fs: failing({ renameSync }) })).toEqual({ ok: false, reason: 'EXDEV' });
    expect(readdirSync(base).sort()).toEqual(['Name', 'earlier']);
    expect(readdirSync(current)).toEqual(['SingletonCookie']);
    expect(readdirSync(old)).toHaveLength(2);
  });

  test('can be undone once, and what lies in the way is set aside', () => {
    move();
    write(old, { 'Local State': '' });
    const now = () => new Date(2026, 2, 1, 9, 5, 7).getTime();
    mkdirSync(`${old}.leftover-20260301-090507`);
    const undo = (options = {}) =>
      rollbackUserDataSync(current, createFsProbe(), { now, platform: 'linux', ...options });
    expect(undo()).toEqual({ ok: true, restoredAuth: true, leftover: `${old}.leftover-20260301-090507-2` });
    expect(readdirSync(old).sort()).toEqual(['auth-session.bin', 'projects']);
    expect(existsSync(current)).toBe(false);
    expect(undo()).toEqual({ ok: false, restoredAuth: false, reason: 'nothing' });
  });

  test('lets projects find their videos, voices and pictures, also when it is undone or made by the user', async () => {
    const name = 'projects/b/project.json';
    const namesIn = (folder: string) => {
      const [voice, picture] = [join(folder, 'tts', '말.mp3'), join(folder, 'media', 'a b.png')];
      const elsewhere = [
        join(base, 'film.mp4'),
        join(`${old} 2`, 'film.mp4'),
        join('/copy', old, 'film.mp4'),
      ];
      return JSON.stringify({ [voice]: [createMediaProtocolUrl(picture), ...elsewhere] });
    };
    write(old, { [name]: namesIn(old), 'browser/own.json': namesIn(old) });
    utimesSync(join(old, name), 1_000, 1_000);
    move();
    const readFileSyncFailing = (path: string, ...rest: []) => {
      if (path.endsWith('project.json')) throw failure('EIO');
      return nodeFs.readFileSync(path, ...rest);
    };
    followMoveSync(current, failing({ readFileSync: readFileSyncFailing as Fs['readFileSync'] }));
    expect(readFileSync(join(current, name), 'utf8')).toBe(namesIn(old));
    followMoveSync(current);
    expect(readFileSync(join(current, name), 'utf8')).toBe(namesIn(current));
    expect(statSync(join(current, name)).mtimeMs).toBe(1_000_000);
    rollbackUserDataSync(current, createFsProbe());
    expect(readFileSync(join(old, name), 'utf8')).toBe(namesIn(old));
    // The user copies the folder to a new computer.
    const copy = join(base, 'new user', 'Name');
    await cp(old, copy, { recursive: true });
    followMoveSync(copy);
    expect(readFileSync(join(copy, name), 'utf8')).toBe(namesIn(copy));
    // Before all files could be changed there, it is moved once more.
    const [between, last] = [join(base, 'full disk'), join(base, 'new disk')];
    write(copy, { 'keep.json': namesIn(copy) });
    await cp(copy, between, { recursive: true });
    followMoveSync(between, failing({ readFileSync: readFileSyncFailing as Fs['readFileSync'] }));
    await cp(between, last, { recursive: true });
    followMoveSync(last);
    for (const each of [name, 'keep.json'])
      expect(readFileSync(join(last, each), 'utf8')).toBe(namesIn(last));
  });

  test('is not undone over data of the earlier application', () => {
    move();
    write(old, { 'projects/b': '' });
    expect(rollbackUserDataSync(current, createFsProbe())).toMatchObject({ reason: 'old-exists' });
  });
});

test('the page asks for one more sign-in for a week, until the user signs in or out', () => {
  write(old, { 'auth-session.bin': 'sealed' });
  move();
  const week = 7 * 24 * 60 * 60 * 1000;
  const note = (now = 1_000 + week, sessionAside = true) =>
    userDataNoteKind({
      startup: { start: true },
      marker: readMovedMarker(current),
      now,
      signedIn: false,
      sessionAside,
    });
  expect([note(), note(1_001 + week), note(999), note(2_000, false)]).toEqual(['relogin', null, null, null]);

  expect(markSignedIn(current, 2_000)).toBe(true);
  expect(note()).toBeNull();
  expect(markSignedIn(current, 3_000)).toBe(false);
  expect(markSignedOut(current, 4_000, 'linux')).toBe(true);
  expect(existsSync(join(current, 'auth-session.moved.bin'))).toBe(false);
  expect(readMovedMarker(current)).toMatchObject({ sealed: false, signedInAt: '1970-01-01T00:00:02.000Z' });
});
