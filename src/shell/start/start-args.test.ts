import { resolve } from 'node:path';
import { expect, test } from 'vitest';
import { headlessModeOf, readStartArgs } from './start-args.ts';

test('switches win over variables, and empty ones give way', () => {
  const env = { QX_DESKTOP_USER_DATA_DIR: 'from-env', QX_DESKTOP_VIDEOS_DIR: '' };
  const read = (...argv: string[]) => readStartArgs({ argv, env });
  expect(read('--qx-user-data-dir=/tmp/한글 폴더=1').userDataDir).toBe(resolve('/tmp/한글 폴더=1'));
  expect(read('--qx-user-data-dir=').userDataDir).toBe(resolve('from-env'));
  expect(read('--qx-videos-dir', '/tmp/next').videosDir).toBeNull();
});

test.each([
  [['--qx-render-out=o'], null],
  [['--qx-render-payload=p'], null],
  [['--qx-render-payload=p', '--qx-render-out=o'], 'render'],
  [['--qx-render-payload=p', '--qx-export-thumbnail=t', '--qx-render-out=o'], 'thumbnail'],
  [
    ['--qx-render-payload=p', '--qx-export-thumbnail=t', '--qx-stage-captions=s', '--qx-render-out=o'],
    'stage-captions',
  ],
])('%j run as %s', (argv, mode) => {
  expect(headlessModeOf(readStartArgs({ argv, env: {} }))).toBe(mode);
});
