import { expect, test } from 'vitest';
import type { DownloadProgress } from '../requests.ts';
import { createProgressTracker, followRun, formatSizes } from './progress.ts';

test('two streams make one percent that never falls, told four times a second', () => {
  let clock = 0;
  const { take } = createProgressTracker({ keys: ['audio', 'video'], now: () => clock });
  const steps: [at: number, key: string, line: string, told: Partial<DownloadProgress> | null][] = [
    [0, 'audio', 'QXP 100 100 NA NA 140', { percent: null, totalBytes: null, receivedBytes: 100 }],
    [300, 'video', 'QXP NA 2000 NA NA NA', null],
    [300, 'video', '[download] Destination: a.mp4', null],
    [300, 'video', 'QXP 100 NA 300 12 136', { percent: 50, totalBytes: 400, etaSeconds: 12 }],
    [400, 'video', 'QXP 110 NA 300 12 136', null],
    [600, 'video', 'QXP 200 900 300 30 136', { percent: 52.5, totalBytes: 1000, receivedBytes: 300 }],
    [601, 'video', 'QXP 900 900 NA 0 136', { percent: 100 }],
    [602, 'video', 'QXP 900 900 NA 0 136', null],
    [603, 'video', '[VideoRemuxer] Not remuxing media file', null],
    [604, 'video', '[Merger] Merging formats', { phase: 'merge', etaSeconds: null }],
    [900, 'video', '[Merger] Merging formats', null],
  ];
  const told = steps.map(([at, key, line]) => {
    clock = at;
    return take(line, key);
  });
  expect(told).toMatchObject(steps.map((step) => step[3]));
});

test('formats that come one after the other share one way to 100, when their sizes are known', () => {
  const sizes = formatSizes({
    formats: [
      { format_id: '136', filesize: 300 },
      { format_id: '140', filesize: 0, filesize_approx: 100 },
      { format_id: '251' },
    ],
  });
  const percentsOf = (sound: string) => {
    const told: (number | null)[] = [];
    const tracker = createProgressTracker({ sizes, minGapMs: 0 });
    const { onStdout, onStderr } = followRun(tracker, ({ percent }) => told.push(percent));
    onStdout!(`[info] abc: Downloading 1 format(s): 136+${sound}\r\nQXP 30`);
    onStderr!('a warning\n');
    onStdout!(`0 300 NA 0 136\rQXP 100 100 NA 0 ${sound}\n`);
    return told;
  };
  expect([percentsOf('140'), percentsOf('251')]).toEqual([
    [75, 100],
    [100, 100],
  ]);
});
