import { basename } from 'node:path';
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
const mine = { projectId: 'p', clipId: 'a' };

test('a film takes its own earlier place, and never that of another file', async () => {
  const taken = new Set(['/v/말.mp4']);
  const choose = (entries: ExportRecord[], clip: typeof mine | null = mine) =>
    chooseExportPath({
      dir: '/v',
      fileName: '말.mp4',
      mine: clip,
      now: () => 77,
      exists: async (path) => taken.has(path),
      ownerOf: async (path) => ownerOfPath(entries, path),
    });
  expect(await choose([entry('/v/말.mp4', 'a')])).toBe('/v/말.mp4');
  const later = entry('/v/말.mp4', 'b', { doneAt: '2026-01-03T00:00:00Z' });
  expect(await choose([entry('/v/말.mp4', 'a'), later])).toBe('/v/말 (2).mp4');
  expect(await choose([entry('/v/말.mp4', 'a'), { ...later, overwritten: true }])).toBe('/v/말.mp4');
  expect(await choose([])).toBe('/v/말 (2).mp4');
  expect(await choose([entry('/v/말.mp4', 'a')], null)).toBe('/v/말 (2).mp4');
  expect(clipOf({ projectId: 'p', clipId: 'a'.repeat(81) })).toBeNull();

  for (let n = 2; n <= 999; n += 1) taken.add(`/v/말 (${n}).mp4`);
  expect(await choose([])).toBe('/v/말 (77).mp4');
});

test('files of a batch are numbered with a dash', async () => {
  const exists = async (path: string) => path === '/v/01-말.mp4';
  expect(await getUniqueOutputPath('/v', '01-말.mp4', { exists })).toBe('/v/01-말-2.mp4');
  expect(await getUniqueOutputPath('/v', '가'.repeat(90), { exists })).toBe(`/v/${'가'.repeat(80)}.mp4`);
});

test("only the clip's own export may be overwritten", () => {
  const request = { path: '/v/a.mp4', ...mine };
  expect(replaceTarget([entry('/v/a.mp4', 'a')], request)).toBe('/v/a.mp4');
  const others = [
    entry('/v/a.mp4', 'a', { overwritten: true }),
    entry('/v/a.mp4', 'a', { origin: 'import' }),
    entry('/v/a.mp4', 'b'),
  ];
  expect(replaceTarget(others, request)).toBeNull();
  expect(replaceTarget([entry('/v/a.mp4', '')], { ...request, clipId: '' })).toBeNull();
});

test('the hidden file beside a film is one that the file system takes', () => {
  expect(replaceTempPath('/v/말.mp4', 'a/1..b-2')).toBe('/v/.말.qx-replace-a1b-2.mp4');
  const long = replaceTempPath(`/v/${'가'.repeat(80)}.mp4`, crypto.randomUUID());
  expect(Buffer.byteLength(basename(long))).toBeLessThanOrEqual(255);
  expect(long).toMatch(/가\.qx-replace-[\da-f-]{36}\.mp4$/);
});
