import { basename, join } from 'node:path';
import { expect, test } from 'vitest';
import {
  chooseExportPath,
  clipOf,
  type ExportRecord,
  getUniqueOutputPath,
  ownerOfPath,
} from './export-name.ts';
import { replaceTarget, replaceTempPath } from './replace-export.ts';

const entry = (path: string, clipId: string, more: Partial<ExportRecord> = {}): ExportRecord => ({
  path,
  projectId: 'p',
  clipId,
  origin: 'export',
  doneAt: '2026-01-02T00:00:00Z',
  ...more,
});
const at = (name: string) => join('/v', name);
const mine = { projectId: 'p', clipId: 'a' };

test('a film takes its own earlier place, and never that of another file', async () => {
  const taken = new Set([at('말.mp4')]);
  const choose = (entries: ExportRecord[], clip: typeof mine | null = mine) =>
    chooseExportPath({
      dir: '/v',
      fileName: '말.mp4',
      mine: clip,
      now: () => 77,
      exists: async (path) => taken.has(path),
      ownerOf: async (path) => ownerOfPath(entries, path),
    });
  expect(await choose([entry(at('말.mp4'), 'a')])).toBe(at('말.mp4'));
  const later = entry(at('말.mp4'), 'b', { doneAt: '2026-01-03T00:00:00Z' });
  expect(await choose([entry(at('말.mp4'), 'a'), later])).toBe(at('말 (2).mp4'));
  expect(await choose([entry(at('말.mp4'), 'a'), { ...later, overwritten: true }])).toBe(at('말.mp4'));
  expect(await choose([])).toBe(at('말 (2).mp4'));
  expect(await choose([entry(at('말.mp4'), 'a')], null)).toBe(at('말 (2).mp4'));
  expect(clipOf({ projectId: 'p', clipId: 'a'.repeat(81) })).toBeNull();

  for (let n = 2; n <= 999; n += 1) taken.add(at(`말 (${n}).mp4`));
  expect(await choose([])).toBe(at('말 (77).mp4'));
});

test('files of a batch are numbered with a dash', async () => {
  const exists = async (path: string) => path === at('01-말.mp4');
  expect(await getUniqueOutputPath('/v', '01-말.mp4', { exists })).toBe(at('01-말-2.mp4'));
  expect(await getUniqueOutputPath('/v', '가'.repeat(90), { exists })).toBe(at(`${'가'.repeat(80)}.mp4`));
  const last = await getUniqueOutputPath('/v', '😀'.repeat(90), { exists: async () => true });
  expect(Buffer.byteLength(basename(last))).toBeLessThanOrEqual(255);
});

test("only the clip's own export may be overwritten", () => {
  const request = { path: at('a.mp4'), ...mine };
  expect(replaceTarget([entry(at('a.mp4'), 'a')], request)).toMatchObject({ path: at('a.mp4') });
  const others = [
    entry(at('a.mp4'), 'a', { overwritten: true }),
    entry(at('a.mp4'), 'a', { origin: 'import' }),
    entry(at('a.mp4'), 'b'),
  ];
  expect(replaceTarget(others, request)).toBeNull();
  expect(replaceTarget([entry(at('a.mp4'), '')], { ...request, clipId: '' })).toBeNull();
});

test('the hidden file beside a film is one that the file system takes', () => {
  expect(replaceTempPath(at('말.mp4'), 'a/1..b-2')).toBe(at('.말.qx-replace-a1b-2.mp4'));
  const long = replaceTempPath(at(`${'가'.repeat(80)}.mp4`), crypto.randomUUID());
  expect(Buffer.byteLength(basename(long))).toBeLessThanOrEqual(255);
  expect(long).toMatch(/가\.qx-replace-[\da-f-]{36}\.mp4$/);
});
