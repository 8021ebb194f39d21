/*
 * Checks where the browser and the user's folders are found on Linux, macOS and Windows. Platform,
 * variables, home and file contents are passed in as values, so the expectations don't depend on
 * the folders of the machine that runs them.
 */
import { expect, test } from 'vitest';
import { findBrowser } from './browser/find-browser.ts';
import { systemPath } from './system/paths.ts';
import { parseRegistryExport } from './system/registry.ts';

test('the browser that the user names counts, else the first that is there', () => {
  const windows = { ProgramFiles: 'C:\\Program Files', 'ProgramFiles(x86)': 'C:\\Program Files (x86)' };
  const edge = 'C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe';
  // `there` lists the only paths that exist for this search.
  const find = (platform: NodeJS.Platform, env: Record<string, string>, ...there: string[]) =>
    findBrowser({ platform, env, home: '/Users/a', exists: (path) => there.includes(path) });

  expect(find('win32', windows, edge)).toBe(edge);
  const own = '/Users/a/Applications/Google Chrome.app/Contents/MacOS/Google Chrome';
  expect(find('darwin', {}, own)).toBe(own);
  expect(find('linux', { PATH: '/bin:/usr/bin' }, '/usr/bin/chromium')).toBe('/usr/bin/chromium');
  // A named browser that is missing gives null, even though `/bin/chromium` exists: the user's
  // choice isn't silently replaced.
  expect(find('linux', { PATH: '/bin', QX_DESKTOP_BROWSER: '/gone' }, '/bin/chromium')).toBeNull();
});

test("the user's folders keep the names that their language gives them", () => {
  const sources = { platform: 'linux' as const, env: {}, home: '/home/a', temp: '/tmp' };
  const readText = () => 'XDG_DOWNLOAD_DIR="$HOME/다운로드"\nXDG_VIDEOS_DIR="/data/비디오"\n';
  expect(systemPath('downloads', { ...sources, readText })).toBe('/home/a/다운로드');
  expect(systemPath('videos', { ...sources, readText })).toBe('/data/비디오');
  // The text has no entry for documents, so the English name under the home folder is expected.
  expect(systemPath('documents', { ...sources, readText })).toBe('/home/a/Documents');
  expect(systemPath('videos', { ...sources, platform: 'darwin' })).toBe('/home/a/Movies');
});

test("on Windows the user's folders are where the user moved them", () => {
  // A registry export writes expandable texts as UTF-16LE bytes in hex, with a null character at
  // the end. The pattern splits the digits into pairs, one for each byte.
  const bytes = Buffer.from('%USERPROFILE%\\OneDrive\\문서\0', 'utf16le').toString('hex').match(/../g)!;
  // The byte list is broken after 20 bytes by a backslash and an indented new line, so the parser
  // must join both parts.
  const exported = `Windows Registry Editor Version 5.00\r\n\r\n[HKEY_CURRENT_USER\\...]\r\n"My Video"="D:\\\\내 영상"\r\n\
"Personal"=hex(2):${bytes.slice(0, 20).join(',')},\\\r\n  ${bytes.slice(20).join(',')}\r\n`;
  const sources = {
    platform: 'win32' as const,
    env: {},
    home: 'C:\\Users\\김민수',
    temp: '',
    shellFolders: () => parseRegistryExport(exported),
  };
  expect(systemPath('videos', sources)).toBe('D:\\내 영상');
  // `env` is empty, so `%USERPROFILE%` can only be filled in from `home`.
  expect(systemPath('documents', sources)).toBe('C:\\Users\\김민수\\OneDrive\\문서');
  expect(systemPath('music', sources)).toBe('C:\\Users\\김민수\\Music');
});
