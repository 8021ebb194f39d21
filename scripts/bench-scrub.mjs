// How long the scrubber takes for 200 hostile lines of 4,096 characters. The goal is under 200 ms for each kind.
// node scripts/bench-scrub.mjs
import { loadavg } from 'node:os';
import { loadAppModules } from './app-modules.mjs';

const { scrubDiag } = await loadAppModules(`export * from './src/diagnostics/scrub/scrub-diag.ts';`);

const PIECES = [
  'a',
  'a@',
  'a.b-',
  'a@b.',
  '%25',
  '%e0%80',
  '\\',
  ' ',
  '"/tmp/',
  `'/home/a' `,
  '{"a":"/var/"x',
  'app:///a/',
  'token:"',
  'token:\\"\\\\',
  'token\\\\\\":\\\\\\"\\',
  'token: &a',
  'bearer ',
  'cookie ',
  'phone',
  '가',
];

for (const piece of PIECES) {
  const text = Array(200).fill(piece.repeat(4096).slice(0, 4096)).join('\n');
  const before = process.cpuUsage();
  scrubDiag(text, { home: '/home/kim', host: 'studio.local' });
  const { user, system } = process.cpuUsage(before);
  console.log(`${((user + system) / 1000).toFixed(0).padStart(5)} ms of the processor  ${piece}`);
}
console.log(`load ${loadavg()[0].toFixed(1)}`);
