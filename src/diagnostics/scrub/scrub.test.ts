import type { Event } from '@sentry/core';
import { expect, test } from 'vitest';
import { clipDiag, scrubDiag } from './scrub-diag.ts';
import { scrubEvent, scrubText } from './scrub-event.ts';

const { raw } = String;
const NAMES = { home: '/Users/kim', host: 'studio-mac.local' };
const encoded = (text: string, times: number): string =>
  times ? encoded(encodeURIComponent(text), times - 1) : text;

test.each([
  ["open '/Users/kim/It's Mine.mp4' failed", "open '<path>' failed"],
  [raw`Error: "C:\Users\김\설교.mp4" not found`, 'Error: "<path>" not found'],
  [raw`copy \\nas\share\설교.mp4`, 'copy <path>'],
  ["Impossible to open 'D:/가족/설교.mp4'", "Impossible to open '<path>'"],
  [raw`ass=D\:/가족/설교.ass: No such file`, 'ass=<path>'],
  ["from '/tmp/a' to '/tmp/b' failed", "from '<path>' failed"],
  ['{"file":"/Volumes/A/b.mp4","n":1}', '{"file":"<path>","n":1}'],
  ['{"file":"/Volumes/A/the "best" day.mp4","n":1}', '{"file":"<path>'],
  ['~5 s in ~/Movies/a b.mp4', '~5 s in <path>'],
  ['at app:///core/chunk-with-a-name-of-more-than-forty-letters.mjs:3:14', null],
  ['at app:///x/Users/lee/a.js', 'at app:///x<path>'],
  ['GET http://127.0.0.1:21001/media/abc/설교.mp4', 'GET http://127.0.0.1:21001<path>'],
  ['play qx-media://a/%22b%22.mp4', 'play <media>'],
  [`a ${encoded('/Users/lee/a.mp4', 4)}`, 'a <path>'],
  [`a ${encoded('/Users/lee/a', 7)} ${encoded('설', 7)}`, 'a <path> <encoded>'],
  ['30%be', null],
  ['to a.b@mail.example.com, bearer abc', 'to <mail>, Bearer <token>'],
  ['{"password":"one, two","n":1}', '{"password":"<secret>","n":1}'],
  [raw`{\"full_name\":\"이 영희\",\"n\":1}`, raw`{\"full_name\":\"<secret>\",\"n\":1}`],
  [
    raw`{\\\"owner_name\\\":\\\"이 영희\\\",\\\"n\\\":1}`,
    raw`{\\\"owner_name\\\":\\\"<secret>\\\",\\\"n\\\":1}`,
  ],
  ['session_id: "never closed, at all', 'session_id: <secret>'],
  ['Set-Cookie: a=1; b=2', 'Set-Cookie: <secret>'],
  ['?user_name=이영희&page=2&key=abc#top', '?user_name=<secret>&page=2&key=<secret>#top'],
  [
    'iphone: 15, smartphone: 010, adobe: x, user_dob: 1990',
    'iphone: 15, smartphone: <secret>, adobe: x, user_dob: <secret>',
  ],
  ['Authorization: Bearer <token>', null],
  [`id ${'a1'.repeat(20)}`, 'id <secret>'],
  ['KIMs video on Studio-Mac and studio-mac.local', '<user>s video on <host> and <host>'],
])('a diagnostic: %s', (line, scrubbed) => {
  expect(scrubDiag(line, NAMES)).toBe(scrubbed ?? line);
});

test('a name of one syllable is wiped only where it stands as a name', () => {
  expect(scrubDiag('솔 솔님 솔방울 칫솔', { home: raw`C:\Users\솔` })).toBe('<user> <user>님 솔방울 칫솔');
});

test('a long line loses its half word, and a long diagnostic its oldest lines', () => {
  const front = '가 '.repeat(2040);
  expect(scrubDiag(`${front}someone@a-long-domain.example.com\n다음`)).toBe(`${front}…(잘림)\n다음`);
  const lines = Array.from({ length: 200 }, (_, index) => `${index} ${'가'.repeat(200)}`);
  const clipped = clipDiag(lines.join('\n'));
  expect(Buffer.byteLength(clipped)).toBeLessThanOrEqual(40_960);
  expect(clipped.split('\n')).toEqual(lines.slice(-67));
});

test.each([
  ["open '/Users/kim/a.mp4' failed", "open '<path>"],
  ['{"file":"/Volumes/A/the "best", day.mp4","n":1}', '{"file":"<path>","n":1}'],
  ['{"file":"/Volumes/A/[the "best"], 2nd.mp4","n":1}', '{"file":"<path>'],
  ['blob:http://x/1 is gone\nnext', '<media>\nnext'],
])('the text of an error: %s', (text, scrubbed) => {
  expect(scrubText(text, NAMES)).toBe(scrubbed);
});

test.each([
  ['/opt/app/', '/opt/app/core/main.mjs', 'app:///core/main.mjs'],
  ['/opt/app', '/opt/app.unpacked/n.node', 'app:///n.node'],
  ['/opt/app', '/opt/apples/설교.js', '<path>'],
  [raw`C:\Program Files\App`, 'file:///c:/program%20files/app/Core/main.mjs', 'app:///Core/main.mjs'],
  ['/opt/app', 'node:internal/timers', 'node:internal/timers'],
  ['/opt/app', 'http://127.0.0.1:21001/ui/assets/home.js?x=1', 'app:///ui/assets/home.js'],
  ['/opt/app', 'http://127.0.0.1:21001/media/설교.mp4', '<path>'],
])('a frame under %s: %s', (appRoot, filename, kept) => {
  const frames = [{ filename, module: 'name', vars: { title: '설교' } }];
  const { exception } = scrubEvent({ exception: { values: [{ stacktrace: { frames } }] } }, { appRoot });
  const module = kept === '<path>' ? undefined : 'name';
  expect(exception.values[0]!.stacktrace.frames).toEqual([{ filename: kept, module }]);
});

test('a report keeps nothing that the application or the machine has attached', () => {
  const event: Event = {
    level: 'error',
    user: { id: '1' },
    request: { url: 'x' },
    extra: { title: '설교' },
    server_name: 'studio-mac',
    tags: { 'event.origin': 'page', title: '설교' },
    contexts: { os: { name: 'Linux', build: '9' }, device: { name: 'studio' } },
    breadcrumbs: [{ category: 'console' }, { category: 'navigation', data: { to: '/Users/kim/a' } }],
  };
  expect(scrubEvent(event, NAMES)).toEqual({
    level: 'error',
    tags: { 'event.origin': 'page' },
    contexts: { os: { name: 'Linux' } },
    breadcrumbs: [{ category: 'navigation', data: { to: '<path>' } }],
  });
});
