/*
 * Checks the step that finishes a packed macOS bundle, without packing anything. `finishBundle`
 * lays out a minimal bundle in a new folder, runs `afterPack` on it and hands back the parsed
 * property list and a reader for the resources. The fake Node distributions differ in version and
 * licence, which decides whether packing succeeds.
 */
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build, parse } from 'plist';
import { expect, test } from 'vitest';
import { afterPack } from '../scripts/pack/after-pack.mjs';
import { layoutOf } from '../scripts/pack/layout.mjs';
import { newFolder } from './harness.ts';

const INFO = { CFBundleIdentifier: 'com.example.app' };

function distribution(version: string, hasLicense = true): string {
  const folder = newFolder('node');
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ version }));
  // The text names its version, so the test can tell which distribution the licence was copied
  // from.
  if (hasLicense) writeFileSync(join(folder, 'LICENSE'), `licence of ${version}`);
  return folder;
}

function finishBundle(displayName: string, distributions: string[]) {
  const layout = layoutOf('darwin', newFolder('pack'), 'My App');
  mkdirSync(layout.bin, { recursive: true });
  // Written without the right to execute, which `afterPack` has to add.
  writeFileSync(join(layout.bin, 'ffprobe'), '', { mode: 0o644 });
  writeFileSync(layout.infoPlist, build(INFO));
  const brand = { productName: 'My App', displayName };
  afterPack({ layout, brand, shell: { version: '22.1.0', distributions }, log() {} });
  const read = (...path: string[]) => readFileSync(join(layout.resources, ...path), 'utf8');
  return { ...layout, read, info: parse(readFileSync(layout.infoPlist, 'utf8')) };
}

test('a bundle gets programs that run and the licence of its very Node, or packing stops', () => {
  // Neither will do: one has a licence but the wrong version, the other the right version but no
  // licence.
  const others = [distribution('22.0.0'), distribution('22.1.0', false)];
  expect(() => finishBundle('My App', others)).toThrow('22.1.0');
  const { bin, resources, read, info } = finishBundle('My App', [...others, distribution('22.1.0')]);
  expect(read('LICENSE.node.txt')).toBe('licence of 22.1.0');
  // Windows keeps no such permission bits, so the mode means nothing there.
  if (process.platform !== 'win32') expect(statSync(join(bin, 'ffprobe')).mode & 0o777).toBe(0o755);
  // When both names are equal, the property list stays as it was and no language folders appear.
  expect([info, readdirSync(resources).sort()]).toEqual([INFO, ['LICENSE.node.txt', 'bin']]);
});

test('an edition with a name of its own shows it, and keeps its file name', () => {
  const { read, info } = finishBundle('내 앱', [distribution('22.1.0')]);
  // macOS shows a localised name only if the plain `CFBundleDisplayName` matches the bundle's file
  // name, so the edition's own name goes into the language folders alone.
  expect(info).toEqual({ ...INFO, CFBundleDisplayName: 'My App', LSHasLocalizedDisplayName: true });
  for (const folder of ['ko.lproj', 'en.lproj']) {
    expect(read(folder, 'InfoPlist.strings')).toBe('"CFBundleDisplayName" = "내 앱";\n');
  }
});
