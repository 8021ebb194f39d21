/*
 * Runs the project store on real files in a temporary folder that each test gets for itself. Tests
 * either go through the store or put files into a project's folder directly, to imitate damage,
 * interrupted writes and links. They then check both the answer and what is left on the disk.
 * Listing starts clean-up work without waiting for it, so a test must await `idle` before it looks
 * at the results of that work.
 */
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import {
  cp,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  realpath,
  rm,
  stat,
  symlink,
  utimes,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createRevisionSender } from '#shared/changes.ts';
import { posixTest } from '../../test/posix.ts';
import { fingerprintFile } from './fingerprint.ts';
import { createProjectStore, type ProjectStore } from './project-store.ts';

let base: string;
let root: string;
let store: ProjectStore;
beforeEach(async () => {
  // The real path matters: `dropTimelineOrphans` deletes nothing when its root contains a link,
  // and the system's temporary folder can be one.
  base = await realpath(await mkdtemp(join(tmpdir(), 'projects-')));
  // Not created here, so that a test can tell whether a call made it.
  root = join(base, 'projects');
  store = createProjectStore({ rootDir: root });
});
afterEach(async () => {
  // Clean-up that `list` has queued could otherwise still touch the folder while it is being
  // deleted.
  await store.idle();
  await rm(base, { recursive: true });
});

const dirOf = (id: string) => join(root, `${id}.tessaline`);
/** Writes files of a project directly. A name that ends with a slash creates a folder. */
async function lay(id: string, files: Record<string, string>): Promise<void> {
  // Runs also without any files, so `lay(id, {})` makes an empty project folder.
  await mkdir(dirOf(id), { recursive: true });
  for (const [name, text] of Object.entries(files)) {
    const path = join(dirOf(id), name);
    // `writeFile` makes no folders, so a folder must stand before its files: 'timeline/' before
    // 'timeline/a.jpg'.
    if (name.endsWith('/')) await mkdir(path, { recursive: true });
    else await writeFile(path, text);
  }
}
const documentOf = (id: string) => readFile(join(dirOf(id), 'project.json'), 'utf8').then(JSON.parse);

test('ids that could lead elsewhere are refused everywhere, and nothing is touched', async () => {
  // The number and the missing id count too, since payloads from the page are unchecked.
  for (const id of ['', '../x', 'a b', 'a.b', 'x'.repeat(65), 7, undefined]) {
    const answers = [
      await store.create({ id, name: '', project: {} }),
      await store.save({ id, project: {} }),
      await store.load({ id }),
      await store.remove({ id }),
      await store.copyFiles({ from: id, to: 'ok', files: [] }),
      await store.dropIfGone(id),
    ];
    for (const answer of answers) expect(answer).toEqual({ ok: false, reason: 'invalid-id' });
  }
  // `create` makes missing parent folders, so a single accepted id would have left the root
  // behind.
  expect(existsSync(root)).toBe(false);
  expect(await store.list()).toEqual([]);
});

test('a revision follows on the loaded project or on the one before, also when the disk refused that', async () => {
  await store.create({ id: 'one', project: { version: 1, words: ['가', '나'] } });
  const loaded = await store.load({ id: 'one' });
  // The version that sender and store both know at the start: the hash of the stored text as its
  // name, and the project itself.
  const shared = loaded.ok ? { name: loaded.versionName, value: loaded.project } : null;
  const bases: unknown[] = [];
  // Records the base of each revision, to show at the end that none was sent without one.
  const send = createRevisionSender((revision) => {
    bases.push(revision.base);
    return store.saveRevision({ id: 'one', revision });
  }, shared);
  const project = (...words: string[]) => ({ version: 1, id: 'one', words });

  await send(project('가', '다'));
  expect(await documentOf('one')).toEqual(project('가', '다'));
  await rm(join(dirOf('one'), 'project.json'));
  // A folder in the document's place makes the next write fail.
  await lay('one', { 'project.json/': '' });
  await expect(send(project('라', '다'))).rejects.toThrow();
  await rm(join(dirOf('one'), 'project.json'), { recursive: true });
  // No document is on the disk now, so the base can't be read from there. The store finds it in
  // `edited`, which it sets before it tries to write.
  await send(project('라', '다', '마'));
  expect(await documentOf('one')).toEqual(project('라', '다', '마'));
  expect(bases).not.toContain(null);
});

test('writes of one project keep their order, and a removed one stays gone', async () => {
  await store.create({ id: 'one', name: '첫 작업', project: { version: 1, clips: [], id: 'other' } });
  // The id of the call wins over the 'other' inside the project.
  expect(await documentOf('one')).toEqual({ version: 1, clips: [], id: 'one', name: '첫 작업' });

  // The saves start without waiting for each other. The queue runs them in the order of the calls,
  // so turn 19 is written last.
  const saves = Array.from({ length: 20 }, (_, turn) =>
    store.save({ id: 'one', project: { version: 1, turn } }),
  );
  await store.idle();
  // A save replaces the whole document, so the name and id that `create` added are gone.
  expect(await documentOf('one')).toEqual({ version: 1, turn: 19 });
  expect(await Promise.all(saves)).toContainEqual({ ok: true });
  // The copy is the version before, which is set aside at each replacement. No temporary file
  // remains.
  expect(await readdir(dirOf('one'))).toEqual(['project.json', 'project.json.copy']);

  // An invalid value must not overwrite a project.
  for (const project of [undefined, [], {}, new Map(), new Date(), new Uint8Array(2), { version: 2 }]) {
    // None of these has a `version` that is the number 1, which is checked before anything is
    // written.
    expect(await store.save({ id: 'one', project })).toEqual({ ok: false, reason: 'invalid-project' });
  }
  expect(await documentOf('one')).toEqual({ version: 1, turn: 19 });

  // All three are queued at once. The last save runs after the removal, finds no folder and must
  // not create it again.
  const answers = [
    store.save({ id: 'one', project: { version: 1, turn: 20 } }),
    store.remove({ id: 'one' }),
    store.save({ id: 'one', project: { version: 1, turn: 21 } }),
  ];
  expect(await Promise.all(answers)).toEqual([
    { ok: true },
    { ok: true },
    { ok: false, reason: 'not-found' },
  ]);
  expect(existsSync(dirOf('one'))).toBe(false);
  expect(await store.remove({ id: 'never-there' })).toEqual({ ok: true });

  // A failed write rejects, leaves no temporary file and doesn't block others.
  await lay('full', { 'project.json/': '' });
  await expect(store.save({ id: 'full', project: { version: 1 } })).rejects.toThrow();
  expect(await readdir(dirOf('full'))).toEqual(['project.json']);
});

test('a document that the disk has damaged gives way to the one before, in the list and when it is opened', async () => {
  for (const id of ['listed', 'opened']) {
    // Each `create` sets the former document aside, so after the third one the spare holds '둘째'.
    for (const name of ['첫', '둘째', '셋째']) await store.create({ id, name, project: { version: 1 } });
    await lay(id, { 'project.json': '\0'.repeat(60) });
  }
  // Null characters aren't JSON, so the load puts the spare in place and reads again. The list
  // below does the same for 'listed'.
  expect(await store.load({ id: 'opened' })).toMatchObject({ project: { name: '둘째' } });
  expect((await store.list()).map(({ name }) => name)).toEqual(['둘째', '둘째']);
});

test('a removed project goes to the trash, and is gone for good only where there is none', async () => {
  // Like a real trash, it takes the folder away, so the store's own deletion afterwards finds
  // nothing and must accept that.
  const trash = vi.fn(async (path: string) => rm(path, { recursive: true }));
  await lay('one', { 'project.json': '{}' });
  await createProjectStore({ rootDir: root, trash }).remove({ id: 'one' });
  expect(trash).toHaveBeenCalledWith(dirOf('one'));

  // The failure is swallowed, and the folder is then deleted directly.
  trash.mockRejectedValue(new Error('no trash'));
  await lay('two', { 'project.json': '{}' });
  await createProjectStore({ rootDir: root, trash }).remove({ id: 'two' });
  expect(await readdir(root)).toEqual([]);
});

test('the list shows every project that can be read, the newest first', async () => {
  // Three clips, but only the first has a text as its export date, so the row below has
  // `clipCount` 3 and `exportedCount` 1.
  const clips = [{ exportedAt: '2026-01-01' }, { exportedAt: 3 }, {}];
  const source = { name: 'a.mp4', originalTitle: '제목', playbackUrl: 'qx-media://a', durationSeconds: 9 };
  await lay('old', { 'project.json': JSON.stringify({ name: '옛 작업', updatedAt: '2025', clips, source }) });
  // Listed although its version is 9, which `load` would refuse.
  await lay('new', { 'project.json': JSON.stringify({ version: 9, updatedAt: '2026', createdAt: '2024' }) });
  // A number is readable JSON and still gets a row, with nothing filled in. 'null', the cut-off
  // text and the empty folder get none.
  await lay('number', { 'project.json': '5' });
  await lay('null', { 'project.json': 'null' });
  await lay('broken', { 'project.json': '{"name":' });
  await lay('empty', {});
  // The space makes the id invalid. The next two have valid names, but are a file and a link
  // instead of a folder.
  await lay('bad name', { 'project.json': '{}' });
  await writeFile(dirOf('file'), '{}');
  await symlink(dirOf('old'), dirOf('link'));

  const noSource = { sourceName: null, sourceTitle: null, sourceUrl: null, durationSeconds: null };
  const none = { ...noSource, createdAt: null, clipCount: 0, exportedCount: 0 };
  // Sorted by `updatedAt` as text: '2026', '2025', then the empty one.
  expect(await store.list()).toEqual([
    { ...none, id: 'new', name: '', updatedAt: '2026', createdAt: '2024' },
    {
      id: 'old',
      name: '옛 작업',
      updatedAt: '2025',
      createdAt: null,
      sourceName: 'a.mp4',
      sourceTitle: '제목',
      sourceUrl: 'qx-media://a',
      durationSeconds: 9,
      clipCount: 3,
      exportedCount: 1,
    },
    { ...none, id: 'number', name: '', updatedAt: '' },
  ]);
});

test('the next start reads only documents that changed, whoever changed them', async () => {
  const names = async () => {
    // A new store stands for a restart: it knows only what the one before wrote to the disk.
    const next = createProjectStore({ rootDir: root });
    const rows = await next.list();
    // `list` doesn't wait until the summaries are written, and the next store needs them.
    await next.idle();
    return rows.map(({ name }) => name);
  };
  /**
   * Changes a document without changing its time, which only this test does. The new name then shows whether the file
   * was read again.
   */
  const nameUnseen = async (id: string, name: string) => {
    const path = join(dirOf(id), 'project.json');
    const { atime, mtime } = await stat(path);
    await writeFile(path, JSON.stringify({ name }));
    await utimes(path, atime, mtime);
  };
  // A time in whole milliseconds, because `nameUnseen` restores it through a `Date`, which holds
  // nothing finer.
  const time = new Date(2026, 0, 1);
  for (const id of ['one', 'two']) {
    await lay(id, { 'project.json': JSON.stringify({ name: 'a' }) });
    await utimes(join(dirOf(id), 'project.json'), time, time);
  }
  expect(await names()).toEqual(['a', 'a']);
  await nameUnseen('one', 'b');
  // The document already says 'b', so the 'a' comes from the kept summary.
  expect(await names()).toEqual(['a', 'a']);

  // An older version saves one project, and the user copies another one into the folder.
  await store.create({ id: 'two', name: 'c', project: {} });
  await cp(dirOf('one'), dirOf('copy'), { recursive: true, preserveTimestamps: true });
  // 'one' still shows its kept 'a'. The copy has the same file time, but no summary under its own
  // id, so it is read and shows 'b'.
  expect((await names()).sort()).toEqual(['a', 'b', 'c']);

  const kept = join(root, 'summaries.json');
  const text = await readFile(kept, 'utf8');
  // Cut off, with a field renamed, of the wrong shape, and empty. Each time the summaries are
  // discarded and all documents read, so 'one' shows its real name 'b' at last.
  for (const wrong of [text.slice(0, -9), text.replaceAll('clipCount', 'clips'), '[]', '']) {
    await writeFile(kept, wrong);
    expect((await names()).sort()).toEqual(['b', 'b', 'c']);
  }
  await store.remove({ id: 'two' });
  await names();
  // Only the ids that were just listed are kept, so the removed project's summary goes too.
  expect(await readFile(kept, 'utf8')).not.toContain('"c"');
});

test('what an interrupted write left is cleared only beside a whole document', async () => {
  const leftovers = {
    'project.json.tmp': '',
    'project.json.12.0af3.tmp': '',
    'project.json.bak': '',
    'project.json.13.0AF3.tmp': '',
  };
  await lay('whole', { 'project.json': '{}', ...leftovers });
  await lay('damaged', { 'project.json': '[]', ...leftovers });
  await lay('lost', leftovers);
  await store.list();
  await store.idle();
  // The '.bak' file and the name with capital letters don't count as temporary files of the store.
  const kept = ['project.json', 'project.json.13.0AF3.tmp', 'project.json.bak'];
  expect((await readdir(dirOf('whole'))).sort()).toEqual(kept);
  // All five files stay, as '[]' is no whole document. In 'lost', the '.bak' file also keeps the
  // folder from being deleted as an interrupted creation.
  expect(await readdir(dirOf('damaged'))).toHaveLength(5);
  expect(await readdir(dirOf('lost'))).toHaveLength(4);
});

test('the folder of a creation that was killed goes, unless its document is whole', async () => {
  await lay('empty', {});
  await lay('half', { 'project.json.1.ab.tmp': '{"version":1,' });
  // This temporary file can be parsed, so it may hold the project's only document and must stay.
  await lay('whole', { 'project.json.1.ab.tmp': '{"version":1}' });
  await lay('other', { 'notes.txt': '' });
  await store.list();
  await store.idle();
  expect((await readdir(root)).sort()).toEqual(['other.tessaline', 'whole.tessaline']);
});

test('loading tells whether the source is still the same file', async () => {
  const path = join(base, 'video.mp4');
  await writeFile(path, Buffer.alloc(3_000_000, 7));
  const fingerprint = await fingerprintFile(path);
  const { mtimeMs } = await stat(path);
  // Builds the expected value by hand: size, modification time, then the first 1,048,576 of the
  // 3,000,000 bytes.
  const head = createHash('sha1').update(`3000000:${mtimeMs}:`).update(Buffer.alloc(1_048_576, 7));
  expect(fingerprint).toBe(head.digest('hex'));
  await expect(fingerprintFile(base)).rejects.toThrow();

  const load = async (project: unknown) => {
    // Text is written as it is, so that damaged JSON can be tested too.
    await lay('one', { 'project.json': typeof project === 'string' ? project : JSON.stringify(project) });
    const answer = await store.load({ id: 'one' });
    return answer.ok ? answer.sourceStatus : answer.reason;
  };
  const project = { version: 1, source: { path, fingerprint } };
  expect(await load(project)).toBe('ok');
  // Only the date changes, but it is part of the fingerprint.
  await utimes(path, 1, 1);
  expect(await load(project)).toBe('changed');
  // A name in the source library always stands for the same video, whatever date a backup has given the file.
  const library = createProjectStore({ rootDir: root, sourceMediaDir: base });
  // The stored fingerprint is still the old one. For a path inside the library, the store replaces
  // it with the current one before it compares.
  expect(await library.load({ id: 'one' })).toMatchObject({
    sourceStatus: 'ok',
    project: { source: { path, fingerprint: await fingerprintFile(path) } },
  });
  await rm(path);
  expect(await load(project)).toBe('missing');
  // Without a path there is no source that could be missing.
  expect(await load({ version: 1, source: { path: '' } })).toBe('ok');
  expect(await load({ version: '1' })).toBe('unsupported-version');
  // Valid JSON without a project is unsupported. Only text that can't be parsed, as in the next
  // line, is corrupt.
  expect(await load('[1]')).toBe('unsupported-version');
  expect(await load('{"version":1')).toBe('corrupt');
  expect(await store.load({ id: 'none' })).toEqual({ ok: false, reason: 'not-found' });
});

test('a project gets the shown size of its source when it is opened, and keeps it', async () => {
  const source = { path: '/phone.mp4', width: 1920, height: 1080 };
  await lay('one', { 'project.json': JSON.stringify({ version: 1, name: 'a', source }) });
  // Width and height swapped, as for a video that a phone recorded upright.
  const shownSizeOf = async () => ({ width: 1080, height: 1920 });
  const { load, saveRevision } = createProjectStore({ rootDir: root, shownSizeOf });
  const opened = await load({ id: 'one' });
  if (!opened.ok) throw new Error(opened.reason);
  expect(opened.project).toMatchObject({ source: { path: '/phone.mp4', width: 1080, height: 1920 } });
  // The change touches only the name. The size still reaches the disk, because the store corrects
  // the base that it reads before it applies the change.
  const change = { fields: [['name', { value: 'b' }]] };
  await saveRevision({ id: 'one', revision: { base: opened.versionName, name: 'next', change } });
  const stored = JSON.parse(await readFile(join(dirOf('one'), 'project.json'), 'utf8'));
  expect(stored).toMatchObject({ name: 'b', source: { width: 1080, height: 1920 } });
});

posixTest('a copy takes its thumbnails along, and no name or link leads out of the two folders', async () => {
  await lay('from', { 'timeline/sub/': '', 'timeline/a.jpg': 'a', 'timeline/sub/b.jpg': 'b', secret: 's' });
  await lay('to', { 'project.json': '{}' });
  const copy = (files: unknown, to = 'to') => store.copyFiles({ from: 'from', to, files });

  const bad = [
    'timeline',
    'secret',
    '/timeline/a.jpg',
    'timeline/../secret',
    'timeline//a.jpg',
    'timeline\\a.jpg',
  ];
  for (const name of bad) expect(await copy([name]), name).toEqual({ ok: false, reason: 'invalid-path' });
  // One more than the 500 files that a call may name.
  expect(await copy(Array(501).fill('timeline/a.jpg'))).toEqual({ ok: false, reason: 'invalid-path' });
  expect(await copy(['timeline/a.jpg'], 'none')).toEqual({ ok: false, reason: 'not-found' });
  await symlink(join(dirOf('from'), 'secret'), join(dirOf('from'), 'timeline', 'link.jpg'));
  // The link leads out of "timeline", and it stops the valid 'a.jpg' as well.
  expect(await copy(['timeline/a.jpg', 'timeline/link.jpg'])).toEqual({ ok: false, reason: 'invalid-path' });
  // Now the target's own "timeline" is a link, through which files would land outside the project.
  await symlink(base, join(dirOf('to'), 'timeline'));
  expect(await copy(['timeline/a.jpg'])).toEqual({ ok: false, reason: 'invalid-path' });
  await rm(join(dirOf('to'), 'timeline'));
  expect(await readdir(dirOf('to'))).toEqual(['project.json']);

  const wanted = ['timeline/a.jpg', 'timeline/sub/b.jpg', 'timeline/a.jpg', 'timeline/gone.jpg'];
  // Four names, two copies: 'a.jpg' counts once, and the missing file is skipped.
  expect(await copy(wanted)).toEqual({ ok: true, copied: 2 });
  expect(await readFile(join(dirOf('to'), 'timeline', 'sub', 'b.jpg'), 'utf8')).toBe('b');
});

posixTest('only folders that hold nothing but a timeline are dropped', async () => {
  await lay('gone', { 'timeline/': '', 'timeline/a.jpg': 'a' });
  await lay('bare', {});
  await lay('project', { 'project.json': '{}', 'timeline/': '' });
  // The temporary file may belong to a creation, so this folder is more than a timeline.
  await lay('unfinished', { 'project.json.1.ab.tmp': '{}', 'timeline/': '' });
  await lay('linked', {});
  await symlink(base, join(dirOf('linked'), 'timeline'));

  await symlink(root, join(base, 'shortcut'));
  // The same folder reached through a link: the real path differs from the given root, so nothing
  // is deleted.
  expect(await createProjectStore({ rootDir: join(base, 'shortcut') }).dropTimelineOrphans()).toEqual([]);
  expect(await store.dropTimelineOrphans()).toEqual(['bare', 'gone']);
  expect((await readdir(root)).sort()).toEqual([
    'linked.tessaline',
    'project.tessaline',
    'unfinished.tessaline',
  ]);
});
