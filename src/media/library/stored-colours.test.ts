import { mkdirSync, mkdtempSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { createLibraryWrites } from '../library-writes.ts';
import { mendStoredColours } from './stored-colours.ts';
import { createUserAssets } from './user-assets.ts';

test('stored pictures get the colours of films once, under their names', async () => {
  const rootDir = mkdtempSync(join(tmpdir(), 'stored-colours-'));
  onTestFinished(() => rm(rootDir, { recursive: true, force: true, maxRetries: 9 }));
  const assets = createUserAssets({
    rootDir,
    extraDirs: { music: join(rootDir, 'bgm'), fonts: join(rootDir, 'fonts') },
    userDataDir: rootDir,
    projectsDir: join(rootDir, 'projects'),
    eachUsageFile: async () => {},
    trash: async () => {},
  });
  const picture = sharp({ create: { width: 8, height: 8, channels: 3, background: '#c83c28' } });
  const [plain, phone] = [
    await picture.png().toBuffer(),
    await picture.withIccProfile('p3').png().toBuffer(),
  ];
  const pathOf = (name: string) => join(assets.dirOf('layers'), name);
  mkdirSync(assets.dirOf('layers'));
  writeFileSync(pathOf('plain.png'), plain);
  writeFileSync(pathOf('phone.png'), phone);
  utimesSync(pathOf('phone.png'), 100, 100);

  const writes = createLibraryWrites();
  expect(await mendStoredColours(rootDir, assets, writes)).toBe(1);
  expect(readFileSync(pathOf('plain.png'))).toEqual(plain);
  const { hasProfile } = await sharp(pathOf('phone.png')).metadata();
  const [{ modifiedMs } = {}] = await assets.list('layers');
  expect([hasProfile, modifiedMs]).toEqual([false, 100_000]);
  writeFileSync(pathOf('phone.png'), phone);
  expect(await mendStoredColours(rootDir, assets, writes)).toBe(0);
});
