import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../../../test/fixtures/ai-client.ts';
import { graphArgs } from './graph-args.ts';

test('ffmpeg draws a graph that is too long for a command line', async () => {
  const graph = `color=white:s=2x2,${'null,'.repeat(2000)}format=gray[v]`;
  const handed = await graphArgs('ffmpeg', graph, join(testFolder(), 'graph.txt'));
  expect(handed.join(' ').length).toBeLessThan(200);
  const output = ['-map', '[v]', '-frames:v', '1', '-f', 'rawvideo', '-'];
  expect(execFileSync('ffmpeg', ['-v', 'error', ...handed, ...output])).toHaveLength(4);
});
