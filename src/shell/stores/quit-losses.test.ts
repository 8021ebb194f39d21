import { expect, test } from 'vitest';
import { type BusyTests, quitLosses } from './quit-losses.ts';

test('running work is named, each kind once, unless the next start has all of it', () => {
  const busyTests: BusyTests = new Map();
  for (const loss of ['upload', 'film', null] as const) busyTests.set(() => true, loss);
  busyTests.set(() => false, 'ai');
  const jobs = [
    { kind: 'render', state: 'running' },
    { kind: 'longform', state: 'waiting' },
    { kind: 'transcribe', state: 'done' },
    { kind: 'model', state: 'running' },
    { kind: 'scratch', state: 'running' },
  ] as const;
  expect(quitLosses({ jobs, downloads: 2, busyTests })).toEqual([
    'film',
    'picks',
    'late',
    'download',
    'upload',
  ]);
  expect(quitLosses({ jobs: jobs.slice(2, 4), downloads: 0, busyTests: new Map() })).toEqual([]);
});
