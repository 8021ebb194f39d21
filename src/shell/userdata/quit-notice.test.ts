import { mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  oldAppNameOf,
  sweepClosingDirs,
  userDataQuitAction,
  userDataQuitLogLine,
  userDataQuitLogPath,
  userDataQuitMessage,
  userDataQuitPage,
} from './quit-notice.ts';

const failedWith = (code: string) =>
  ({ start: false, reason: 'move-failed', from: '/d/예전', code }) as const;

test.each([
  ['EXDEV', 'linux', ['folder', 'help']],
  ['EPERM', 'darwin', ['folder', 'help']],
  ['EPERM', 'win32', []],
  ['EBUSY', 'linux', []],
  ['', 'linux', []],
] as const)('the notice for "%s" on %s offers %j', (code, platform, actions) => {
  const notice = userDataQuitMessage(failedWith(code), platform, '');
  expect(notice.actions).toEqual(actions);
  expect(notice.message).toBe(
    actions.length > 0 ? '예전 자료 폴더를 옮기지 못했어요' : '예전 앱(예전)을 닫고 다시 켜 주세요',
  );
  if (actions.length > 0) expect(notice.detail).toContain(`(까닭: ${code})`);
});

test('the earlier application is called what the user called it', () => {
  const packageName = 'name-desktop';
  expect(oldAppNameOf({ packageName, legacyUserDataNames: ['Name-Desktop', 'Earlier'] })).toBe('Earlier');
  expect(oldAppNameOf({ packageName, legacyUserDataNames: ['name-desktop'] })).toBe('');
});

test('the page shows texts as texts, and its buttons lead nowhere but to their wishes', () => {
  const page = userDataQuitPage({ message: '<b>&"', detail: '', actions: ['folder', 'help'] }, 'Name');
  expect(page).toContain('<h1>&lt;b&gt;&amp;&quot;</h1>');
  const wishes = [...page.matchAll(/location\.href='([^']*)'/g)].map((match) => match[1]!);
  expect(wishes.map(userDataQuitAction)).toEqual(['help', 'folder']);
  const others = [wishes[0]!.replace('help', 'other'), 'https://elsewhere.invalid/help', 'help', ''];
  expect(others.map(userDataQuitAction)).toEqual([null, null, null, null]);
});

test('the log line names the reason and never lies in the user-data folder', () => {
  expect(userDataQuitLogLine(failedWith('EXDEV'), 'T')).toBe(
    'T [user-data] 켜지 않음(move-failed EXDEV): /d/예전\n',
  );
  expect(userDataQuitLogPath('linux', '/logs', '/tmp', 'N')).toBe(join('/logs', 'user-data-move.log'));
  expect(userDataQuitLogPath('win32', '/logs', '/tmp', 'N')).toBe(join('/tmp', 'N-user-data-move.log'));
  expect(userDataQuitLogPath('linux', '', '/tmp', 'N')).toBe(join('/tmp', 'N-user-data-move.log'));
});

test('folders of runs that have ended are removed, and no others', () => {
  const dir = mkdtempSync(join(tmpdir(), 'closing-'));
  for (const name of ['N-closing-11', 'N-closing-12', 'N-closing-x', 'N-closing-', 'M-closing-11']) {
    mkdirSync(join(dir, name, 'inside'), { recursive: true });
  }
  expect(sweepClosingDirs(dir, 'N', undefined, (pid) => pid === 12)).toEqual(['N-closing-11']);
  expect(readdirSync(dir)).toHaveLength(4);
  rmSync(dir, { recursive: true });
});
