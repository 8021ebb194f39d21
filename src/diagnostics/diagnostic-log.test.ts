import { EventEmitter } from 'node:events';
import { mkdtemp, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createDiagLog, redact } from './diagnostic-log.ts';

let dir: string;
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), 'diag-'));
});
afterEach(() => rm(dir, { recursive: true }));

test.each([
  ['Authorization: Bearer eyJhbGciOiJI.eyJzdWIiOi.c2ln', 'Authorization: Bearer <jwt>'],
  ['bearer 12345678== then', 'Bearer <token> then'],
  ['bearer 1234567', 'bearer 1234567'],
  ['{"refresh_token":"a.b","expires":3}', '{"refresh_token":"<secret>","expires":3}'],
  ['clientSecret = xyz, PASSWORD:geheim next', 'clientSecret = <secret>, PASSWORD:<secret> next'],
  [`key AIza${'S'.repeat(35)} and sk_live_12345678`, 'key <secret> and <secret>'],
  ['a task-1234567890 stays', 'a task-1234567890 stays'],
])('%j is written as %j', (text, written) => {
  expect(redact(text)).toBe(written);
});

test('an event is one line, whatever it holds', async () => {
  const log = createDiagLog({ dir: join(dir, 'logs'), now: () => Date.UTC(2026, 2, 1, 9, 30, 0, 123) });
  const stack = ['Error: 끊김', 'at a', 'at b', 'at c'].join('\n');
  log.write('source-sweep', '첫 줄\r\n둘째 줄', stack);
  log.write('renderer', 'x'.repeat(3000));
  log.write('startup');
  const [event, pageError, bare] = (await log.tail()).split('\n');
  expect(event).toBe('2026-03-01T09:30:00.123Z source-sweep 첫 줄 둘째 줄 | Error: 끊김 / at a / at b');
  expect(pageError).toBe(`2026-03-01T09:30:00.123Z [renderer] ${'x'.repeat(1989)}`);
  expect(bare).toBe('2026-03-01T09:30:00.123Z startup ');
});

test('the log turns over and keeps the newest lines in order', async () => {
  const log = createDiagLog({ dir, maxBytes: 200, maxFiles: 3 });
  for (let n = 0; n < 50; n++) log.write('speed', `line ${n}`);
  expect((await readdir(dir)).sort()).toEqual(['app-0.log', 'app-1.log', 'app-2.log']);
  expect((await stat(join(dir, 'app-2.log'))).size).toBeLessThan(300);
  const numbers = (await log.tail(8)).split('\n').map((line) => Number(line.split(' ').at(-1)));
  expect(numbers).toEqual([42, 43, 44, 45, 46, 47, 48, 49]);
});

test('what nothing caught is recorded, and a log without a place harms nobody', async () => {
  const target = new EventEmitter();
  const log = createDiagLog({ dir, now: () => 5 });
  const crashes: number[] = [];
  log.install(target as never, { onCrash: (at) => crashes.push(at) });
  target.emit('uncaughtException', new Error('boom'));
  target.emit('unhandledRejection', 'plain words');
  expect(await log.tail()).toMatch(/ uncaught boom \| Error: boom .*\n.* rejection plain words$/);
  expect(crashes).toEqual([5]);

  await writeFile(join(dir, 'taken'), '');
  const homeless = createDiagLog({ dir: join(dir, 'taken') });
  homeless.write('startup', '1.0');
  expect(await homeless.tail()).toBe('');
});
