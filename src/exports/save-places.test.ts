import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { quickFingerprint } from '#kit/quick-fingerprint.ts';
import type { ExportRecord } from '#media/export-name.ts';
import { createQuickSave, type QuickSave } from './quick-save.ts';
import { createSaveDialog } from './save-dialog.ts';
import { createSavePlaces } from './save-places.ts';

let root = '';
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'save-places-'));
  for (const name of ['a', 'b', 'videos']) mkdirSync(join(root, name));
});
afterEach(async () => {
  await Promise.all(saves.splice(0).map((quickSave) => quickSave.idle()));
  rmSync(root, { recursive: true });
});

const saves: QuickSave[] = [];
function quickSaveIn(file = join(root, 'last.json')): QuickSave {
  const quickSave = createQuickSave({ file, defaultDir: () => join(root, 'videos', 'Product') });
  saves.push(quickSave);
  return quickSave;
}

/** `typed` is the path that the user enters in the dialog. */
function places({ smoke = false, entries = [] as ExportRecord[] } = {}) {
  const asked: (string | undefined)[] = [];
  const dialog = { typed: null as string | null };
  const quickSave = quickSaveIn();
  const smokeOutputDir = smoke ? join(root, 'smoke') : null;
  const saveDialog = async ({ defaultPath }: { defaultPath?: string }) => {
    asked.push(defaultPath);
    return dialog.typed ? { canceled: false, filePath: dialog.typed } : { canceled: true };
  };
  const savePlaces = createSavePlaces({
    askSavePath: createSaveDialog({ saveDialog, smokeOutputDir }),
    quickSave,
    smokeOutputDir,
    videosDir: () => join(root, 'videos'),
    readExports: async () => entries,
  });
  return { ...savePlaces, quickSave, asked, dialog };
}

test('two saves into one folder in a row make the third one go there by itself', async () => {
  const { pickSavePath, quickSave, dialog } = places();
  const save = async (dir: string) => {
    dialog.typed = join(root, dir, 'x.mp4');
    await pickSavePath({ title: '말' });
  };
  expect(await quickSave.place()).toEqual({ ready: false, folder: 'Product', first: true });
  await save('a');
  expect(await quickSave.place()).toEqual({ ready: false, folder: '' });
  await save('a');
  expect(await quickSave.place()).toMatchObject({ ready: true, folder: 'a' });

  quickSave.holdNext();
  await save('b');
  expect(await quickSave.place()).toMatchObject({ ready: true, folder: 'a' });
  await quickSave.idle();
  expect(await quickSaveIn().place()).toMatchObject({ ready: true, folder: 'a' });

  // The second name is chosen before the first file exists.
  const picked = await Promise.all([1, 2].map(() => pickSavePath({ title: '말', quick: true })));
  expect(picked).toMatchObject([{ name: '말.mp4' }, { name: '말 (2).mp4' }]);

  rmSync(join(root, 'a'), { recursive: true });
  expect(await quickSave.place()).toEqual({ ready: false, folder: '' });
  expect(await pickSavePath({ quick: true, first: true })).toEqual({
    canceled: true,
    quick: false,
  });
});

test('the first quick save of all makes a folder and stays with it', async () => {
  const { pickSavePath, takeTicket, quickSave } = places();
  const picked = await pickSavePath({ title: '말/끝', quick: true, first: true });
  expect(picked).toMatchObject({ canceled: false, name: '말-끝.mp4', quick: true });
  expect(takeTicket((picked as { ticket: string }).ticket)).toEqual({
    path: join(root, 'videos', 'Product', '말-끝.mp4'),
    isNew: true,
  });
  expect(existsSync(join(root, 'videos', 'Product'))).toBe(true);
  rmSync(join(root, 'videos', 'Product'), { recursive: true });
  expect(await quickSave.place()).toMatchObject({ ready: false, first: true });
});

test.each(['{"dir":"rel","streak":9}', '{broken', '[]'])(
  'the stored text %s counts as nothing',
  async (text) => {
    const file = join(root, 'last.json');
    writeFileSync(file, text);
    expect(await quickSaveIn(file).place()).toMatchObject({ first: true });
    writeFileSync(file, JSON.stringify({ dir: join(root, 'a'), streak: 1.5 }));
    expect(await quickSaveIn(file).place()).toEqual({ ready: false, folder: '' });
  },
);

test('a file that the dialog did not ask about is not overwritten', async () => {
  const { pickSavePath, takeTicket, dialog } = places();
  const saved = async (typed: string) => {
    dialog.typed = join(root, 'a', typed);
    const picked = await pickSavePath({ title: '말' });
    return takeTicket((picked as { ticket: string }).ticket)?.path.slice(root.length + 3);
  };
  writeFileSync(join(root, 'a', '강의.mp4'), '');
  expect(await saved('강의.mp4')).toBe('강의.mp4');
  expect(await saved('강의')).toBe('강의 (2).mp4');
  expect(await saved('새 강의')).toBe('새 강의.mp4');
  expect(await saved('X.MP4')).toBe('X.MP4');
  expect(await saved(`${'가'.repeat(84)}.mp4`)).toBe(`${'가'.repeat(83)}.mp4`);
});

test('a ticket serves once, and the twenty latest wait', async () => {
  const { pickSavePath, takeTicket, dialog, asked } = places();
  writeFileSync(join(root, 'videos', '말.mp4'), '');
  expect(await pickSavePath({ title: '말', projectId: 'p', clipId: 'c' })).toEqual({
    canceled: true,
  });
  expect(asked).toEqual([join(root, 'videos', '말 (2).mp4')]);

  dialog.typed = join(root, 'a', 'x.mp4');
  const tickets: string[] = [];
  for (let n = 0; n < 21; n += 1) {
    const picked = await pickSavePath({});
    tickets.push((picked as { ticket: string }).ticket);
  }
  expect(tickets.map(takeTicket).filter(Boolean)).toHaveLength(20);
  expect(takeTicket(tickets[20]!)).toBeNull();
});

test('an earlier film is replaced only when it is there as it was made, and never asked about', async () => {
  const path = join(root, 'a', 'film.mp4');
  const clip = { projectId: 'p', clipId: 'c' };
  const made: ExportRecord = { path, ...clip, origin: 'export', doneAt: '2026-01-01T00:00:00Z' };
  const { pickSavePath, asked } = places({ entries: [made] });
  const refused = { canceled: true, replace: false };
  expect(await pickSavePath({ replace: path, ...clip })).toEqual(refused);
  writeFileSync(path, 'film');
  expect(await pickSavePath({ replace: path, ...clip })).toMatchObject({
    canceled: false,
    name: 'film.mp4',
    replace: true,
  });
  expect(await pickSavePath({ replace: path, ...clip, clipId: 'd' })).toEqual(refused);
  made.fingerprint = await quickFingerprint(path);
  expect(await pickSavePath({ replace: path, ...clip })).toMatchObject({ replace: true });
  writeFileSync(path, 'the film, edited with another program');
  expect(await pickSavePath({ replace: path, ...clip })).toEqual(refused);
  expect(await pickSavePath({ replace: '', quick: true, first: true })).toEqual(refused);
  expect(asked).toEqual([]);
});

test("a check's run saves to its own folder and remembers nothing", async () => {
  const { pickSavePath, takeTicket, asked, quickSave } = places({ smoke: true });
  const picked = await pickSavePath({ title: '말' });
  expect(takeTicket((picked as { ticket: string }).ticket)?.path).toBe(join(root, 'smoke', '말.mp4'));
  await quickSave.idle();
  expect(asked).toEqual([]);
  expect(() => readFileSync(join(root, 'last.json'))).toThrow();
});
