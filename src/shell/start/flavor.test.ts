import { expect, test } from 'vitest';
import { brandFor, tempDirNameOf } from '#shared/brand.ts';
import { readBuiltFlavor, resolveFlavor, uiFlavorMismatchNote } from './flavor.ts';

const church = "module.exports = {\n  flavor: 'church',\n  channel: 'production',\n};\n";

test('a build tells its edition by one line of exactly one form', () => {
  expect(readBuiltFlavor(church)).toBe('church');
  const others = [
    '  flavor: "church",',
    "    flavor: 'church',",
    " flavor: 'church',",
    "  flavor: 'church'",
    null,
  ];
  expect(others.map(readBuiltFlavor)).toEqual([null, null, null, null, null]);
});

test('the environment chooses the edition of a development run only', () => {
  const flavorOf = (value: string | undefined, isPackaged = false, baked = church) =>
    resolveFlavor({ env: { QX_FLAVOR: value }, isPackaged, baked });
  expect(flavorOf('pomka')).toBe('pomka');
  expect(flavorOf('Church')).toBe('pomka');
  expect(flavorOf('')).toBe('church');
  expect(flavorOf('pomka', true)).toBe('church');
  expect(flavorOf('church', true, '')).toBe('pomka');
});

test('a page of another edition is named in a note', () => {
  const page = '<head><meta name="qx-flavor" content="church" /></head>';
  expect(uiFlavorMismatchNote('church', page)).toBeNull();
  expect(uiFlavorMismatchNote('pomka', '<head></head>')).toBeNull();
  expect(uiFlavorMismatchNote('church', '<head></head>')).toMatch(/^\[판 진단\].*QX_FLAVOR=church/);
});

test('a name file needs few names, and the editions never share a temporary folder', () => {
  const names = { productName: 'Name', appId: 'a', userDataName: 'N', legacyUserDataNames: [] };
  const brand = brandFor('pomka', names);
  expect(brand).toMatchObject({
    displayName: 'Name',
    shortName: 'Name',
    poweredBy: null,
    tempDirName: 'tessaline',
  });
  expect(() => brandFor('church ' as 'church', names)).toThrow('Unsupported desktop flavor: church ');
  expect(() => brandFor('pomka', { ...names, appId: '' })).toThrow('lacks a name');

  expect(tempDirNameOf(brand, 'qx-stock')).toBe('qx-stock');
  expect(tempDirNameOf({ flavor: 'church', tempDirName: 'other' }, 'qx-stock')).toBe('other-qx-stock');
  for (const base of ['qx-', 'qx-a--b', 'qx-A', 'qx-a_b']) {
    expect(() => tempDirNameOf(brand, base)).toThrow(`Unsupported temp dir name: ${base}`);
  }
});
