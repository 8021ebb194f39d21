import { expect, test } from 'vitest';
import {
  createRenderProgress,
  parseFfmpegTime,
  type RenderProgress,
  stderrTimeReader,
} from './render-progress.ts';

test('the percentage only rises, and a closed page does not stop the render', () => {
  const seen: string[] = [];
  const progress = createRenderProgress(({ percent, phase }: RenderProgress) => {
    seen.push(`${phase} ${percent}`);
    throw new Error('closed');
  });
  for (const fraction of [0, 0.5, 0.501, 0.2, 1]) progress.body(fraction);
  progress.finish();
  progress.finish();
  expect(seen).toEqual(['body 0', 'body 47', 'body 95', 'done 100']);
});

test('times are read from the error output, also when a report comes in two parts', () => {
  const fractions: number[] = [];
  const read = stderrTimeReader(16.66, (fraction) => fractions.push(fraction));
  read('frame=1 time=00:0');
  read('0:08.33 bitrate=1 time=N/A');
  expect(fractions).toEqual([0.5]);
  expect(parseFfmpegTime('time=00:00:01.00 time=01:02:03.5')).toBe(3723.5);
});
