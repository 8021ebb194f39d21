import { expect, test } from 'vitest';
import { axisExpr, framingAt } from '#geometry/face-path.ts';
import { withGraphInFile } from '#kit/process/short-command.ts';
import { ticksExpression } from '#layers/person-blur/person-graph.ts';
import { ffmpeg } from '#render/testing/flash-and-beep.ts';

const [KEY_SECONDS, FRAMES] = [0.75, 400];
const keys = Array.from({ length: 500 }, (_, n) => {
  const [sin, cos] = [Math.sin(n), Math.cos(n)];
  return { t: n * KEY_SECONDS, alignX: 50 + 40 * sin, alignY: 50, vx: (40 * cos) / KEY_SECONDS, vy: 0 };
});
/** Frame times like those of a phone's video, where distances between frames vary. */
const ticks = Array.from({ length: FRAMES }, (_, n) => 3000 * n + ((7 * n * n) % 30));

test.each<[string, string, (second: number) => number]>([
  ['a face that never rests', axisExpr(keys, 'alignX'), (t) => framingAt({ zoom: 1, keys }, t).alignX / 100],
  ['uneven frames', ticksExpression(ticks).replaceAll('N', 't'), (n) => ticks[n]!],
])('ffmpeg works out the long expression of %s', (_, expression, expected) => {
  const graph = `aevalsrc='${expression}':s=1:d=${FRAMES}[a]`;
  const output = ['-map', '[a]', '-f', 'f64le', '-c:a', 'pcm_f64le', '-'];
  // Windows has no room for it in a command line.
  const { args, drop } = withGraphInFile('ffmpeg', ['-filter_complex', graph, ...output]);
  const bytes = ffmpeg(...args);
  drop();
  const values = new Float64Array(new Uint8Array(bytes).buffer);
  expect(values).toHaveLength(FRAMES);
  expect(Math.max(...values.map((value, t) => Math.abs(value - expected(t))))).toBeLessThan(1e-3);
});
