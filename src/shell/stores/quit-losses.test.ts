import { expect, test } from 'vitest';
import { type BusyTests, quitLosses } from './quit-losses.ts';

test('running work is named, each kind once, unless the next start has all of it', () => {
  const busyTests: BusyTests = new Map();
  for (const loss of ['upload', 'film', null] as const) busyTests.set(() => true, loss);
  busyTests.set(() => false, 'analysis');
  const jobs = [
    { kind: 'render', state: 'running', provider: null },
    { kind: 'longform', state: 'waiting', provider: null },
    { kind: 'transcribe', state: 'done', provider: 'local' },
    { kind: 'model', state: 'running', provider: null },
    { kind: 'transcribe', state: 'running', provider: 'gemini' },
  ] as const;
  expect(quitLosses({ jobs, downloads: 2, busyTests })).toEqual(['film', 'late', 'download', 'upload']);
  expect(quitLosses({ jobs: jobs.slice(2, 4), downloads: 0, busyTests: new Map() })).toEqual([]);
});
