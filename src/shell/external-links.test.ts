import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createExternalOpener, withRealHosts } from './external-opener.ts';
import { externalUrlVerdict, isResultUrl } from './external-url.ts';
import { applyIsolatedSwitches, withRehearsalOpen } from './start/isolated-run.ts';

const long = (length: number) => 'https://a.invalid/'.padEnd(length, 'a');

test.each([
  [' HTTPS:\\\\Site.Invalid\\Path', 'https://site.invalid/Path'],
  ['mailto:help@site.invalid?subject=%ED', 'mailto:help@site.invalid?subject=%ED'],
  ['http://localhost:54321/authorize', 'http://localhost:54321/authorize'],
  ['http://[::1]/', 'http://[::1]/'],
  [long(8192), long(8192)],
  [long(8193), 'too-long'],
  ['', 'not-string'],
  [7, 'not-string'],
  ['site.invalid', 'parse'],
  ['ftp://user:word@site.invalid', 'credentials'],
  ['https://localhost@site.invalid/', 'credentials'],
  ['http://localhost.site.invalid/', 'http'],
  ['file:///etc/passwd', 'scheme'],
  ['JavaScript:alert(1)', 'scheme'],
])('%j gives %s', (value, result) => {
  const verdict = externalUrlVerdict(value);
  expect(verdict.ok ? verdict.url : verdict.code).toBe(result);
});

test('a refused address is neither opened nor logged', async () => {
  const openExternal = vi.fn(async () => {});
  const log = vi.fn();
  const open = createExternalOpener({ openExternal, log });
  expect(await open('https://A.invalid')).toBe(true);
  expect(await open('file:///secret', 'window-open')).toBe(false);
  await expect(open('file:///secret', 'login', { throwOnBlock: true })).rejects.toThrow(
    'external-url-blocked:scheme',
  );
  expect(openExternal.mock.calls).toEqual([['https://a.invalid/']]);
  expect(log.mock.calls).toEqual([
    ['window-open', 'scheme'],
    ['login', 'scheme'],
  ]);
});

test('the browser is not sent to a page of the maker that does not exist yet', async () => {
  const openExternal = vi.fn(async () => {});
  const open = withRealHosts(openExternal);
  await expect(open('https://site.invalid/terms')).rejects.toThrow();
  await open('https://site.example/invalid');
  expect(openExternal.mock.calls).toEqual([['https://site.example/invalid']]);
});

test('only pages of published posts are result links', () => {
  expect(isResultUrl('https://www.youtube.com/shorts/abc')).toBe(true);
  const others = [
    'http://www.youtube.com/',
    'https://evil.youtube.com/',
    'https://youtube.com.evil.invalid/',
    '',
    1,
  ];
  expect(others.filter(isResultUrl)).toEqual([]);
});

test('a rehearsal writes links down, and only an isolated run can be one', async () => {
  const userDataDir = mkdtempSync(join(tmpdir(), 'rehearsal-'));
  const openExternal = async () => {};
  const env = { QX_REHEARSAL_NO_OPEN: '1' };
  expect(withRehearsalOpen(openExternal, { env, userDataDir: null })).toBe(openExternal);
  expect(withRehearsalOpen(openExternal, { env: { QX_REHEARSAL_NO_OPEN: 'true' }, userDataDir })).toBe(
    openExternal,
  );
  const open = withRehearsalOpen(openExternal, { env, userDataDir });
  await open('https://a.invalid/');
  await open('https://b.invalid/');
  expect(readFileSync(join(userDataDir, 'rehearsal-opened.txt'), 'utf8')).toBe(
    'https://a.invalid/\nhttps://b.invalid/\n',
  );
  rmSync(userDataDir, { recursive: true });
});

test('an isolated run leaves the keychain alone, without saying so twice', () => {
  const switches = new Set<string>();
  const shell = {
    hasSwitch: (name: string) => switches.has(name),
    appendSwitch: (name: string) => void switches.add(name),
  };
  expect(applyIsolatedSwitches(shell, null)).toEqual([]);
  expect(applyIsolatedSwitches(shell, '/tmp/x')).toEqual(['use-mock-keychain']);
  expect(applyIsolatedSwitches(shell, '/tmp/x')).toEqual([]);
});
