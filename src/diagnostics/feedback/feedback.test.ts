import { existsSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { createOwnServer } from '#server/own-server.ts';
import { DEV_TOKEN } from '../../../test/fixtures/stand-in/accounts.ts';
import { startStandIn } from '../../../test/fixtures/stand-in/stand-in.ts';
import { isPosix } from '../../../test/posix.ts';
import { writeCrashMarker } from '../crash-marker.ts';
import { registerDiagnosticChannels } from '../diagnostic-channels.ts';
import { createDiagLog } from '../diagnostic-log.ts';
import { registerFeedbackChannels } from './feedback-channels.ts';
import { createFeedbackClient } from './feedback-client.ts';
import { pickFeedbackRequest } from './formats.ts';
import { createInquiryKey } from './inquiry-key.ts';

const MESSAGE = { kind: 'problem', text: '소리가 안 나요' };

/**
 * Without a token the user is a guest. With one, `isSignedIn` is true and the server object can
 * hand out the token.
 */
async function start(token: string | null = null) {
  const standIn = await startStandIn();
  const userDataDir = mkdtempSync(join(tmpdir(), 'feedback-'));
  // Registered before the services are built, so that the server and folder are also removed when
  // a later step of the setup throws.
  onTestFinished(() => {
    standIn.close();
    rmSync(userDataDir, { recursive: true });
  });
  const keyFile = join(userDataDir, 'inquiry-key');
  const server = createOwnServer({ baseUrl: standIn.baseUrl, getAccessToken: async () => token });
  // An object, so that a test can move the time and `now` still reads the current value.
  const clock = { now: 0 };
  const opened: string[] = [];
  const services = {
    feedbackClient: createFeedbackClient(server, createInquiryKey({ filePath: keyFile })),
    diagLog: createDiagLog({ dir: join(userDataDir, 'logs') }),
    appVersion: '1.2.3',
    home: '/home/kim',
    host: 'studio',
    now: () => clock.now,
    userDataDir,
    writeClipboard() {},
    userDataNote: () => null,
    openOldUserData: async () => false,
    isSignedIn: () => token !== null,
    isSmokeTest: false,
    maxUrlLength: 8192,
    // `push` returns the new length, which is at least 1, so this records the link and reports
    // success.
    openExternal: async (url: string) => opened.push(url) > 0,
  };
  type Handler = (event: unknown, payload: unknown) => Promise<Record<string, unknown>>;
  const handlers = new Map<string, unknown>();
  const frame = {
    registerTrustedShortsHandle: (name: string, handler: unknown) => void handlers.set(name, handler),
  };
  registerFeedbackChannels(frame, services);
  registerDiagnosticChannels(frame, services);
  const ask = async (name: string, payload?: unknown) =>
    (handlers.get(`qx:shorts:${name}`) as Handler)({}, payload);
  const posts = () => standIn.requests('POST /api/feedback');
  return { standIn, ask, posts, clock, opened, keyFile, userDataDir, log: services.diagLog };
}

const BASE = { ...MESSAGE, appVersion: '1.0.0', platform: 'linux' };
const VOTE = { article: 'a-1', helpful: false, at: '2026-12-01T00:00:00Z' };
const RATING = { score: 5, chips: ['easy'], edition: 'pomka', made: '2-5' };

// Each change is laid over BASE, so a row differs from a valid request just in what it names. The
// 2000 emoji are 4000 UTF-16 units but 2000 code points, exactly the maximum. The second text has
// 6 code points, but 4 after trimming, one below the minimum. The rating with `text: undefined`
// passes because a missing note counts as empty.
test.each([
  [{ text: '😀'.repeat(2000) }, true],
  [{ text: ' 네 글자 ' }, false],
  [{ text: '다섯\f글자예요' }, false],
  [{ userId: 'me' }, false],
  [{ diag: 'x'.repeat(32_769) }, false],
  [{ votes: [VOTE] }, true],
  [{ votes: [{ ...VOTE, helpful: true, reason: 'hard' }] }, false],
  [{ kind: 'crash' }, false],
  [{ kind: 'crash', text: '[앱 오류 알림] x', diag: 'x' }, false],
  [{ kind: 'rating', text: undefined, rating: RATING }, true],
  [{ kind: 'rating', rating: { ...RATING, chips: ['easy', 'easy'] } }, false],
  [{ kind: 'rating', rating: { ...RATING, score: 4.5 } }, false],
])('request %# is taken or refused whole', (change, isTaken) => {
  expect(pickFeedbackRequest({ ...BASE, ...change }) !== null).toBe(isTaken);
});

test('the diagnostic that is sent is the previewed one, and its ticket outlives a failure but not a success', async () => {
  const { standIn, ask, posts, clock, log } = await start();
  log.write('render', "open '/home/kim/설교.mp4' failed on studio");
  const old = await ask('feedback:preview');
  clock.now += 600_001;
  expect(await ask('feedback:send', { ...MESSAGE, diagTicket: old.ticket })).toMatchObject({
    reason: 'diag-expired',
  });

  const { ticket: diagTicket, text } = await ask('feedback:preview');
  expect(text).toContain("open '<path>' failed on <host>");
  // `diag` and `appVersion` are values the page must not be able to set. The check of the last
  // post below shows that the previewed text and the app's own version were sent instead.
  const send = () => ask('feedback:send', { ...MESSAGE, diagTicket, diag: 'own', appVersion: '9' });
  // All four failures use the same ticket, so the success after the loop proves that none of them
  // used it up. 413 has no entry in the client's table of reasons and falls back to "failed".
  for (const [reply, reason] of [
    [413, 'failed'],
    [429, 'limit'],
    [503, 'unavailable'],
    ['drop', 'unavailable'],
  ] as const) {
    standIn.fail('POST /api/feedback', reply, 1);
    expect(await send()).toEqual({ ok: false, reason });
  }
  // Both calls start before either is awaited, so the second meets the first one still in
  // progress.
  expect(await Promise.all([send(), send()])).toEqual([{ ok: true }, { ok: false, reason: 'busy' }]);
  expect(posts().at(-1)!.json).toMatchObject({ diag: text, appVersion: '1.2.3' });
  expect(await send()).toMatchObject({ reason: 'diag-expired' });
  expect(await log.tail()).not.toMatch(new RegExp(`${MESSAGE.text}|${diagTicket}`));
});

test('a guest finds their inquiries by a key that only the first message makes', async () => {
  const { standIn, ask, keyFile } = await start();
  expect(await ask('feedback:mine')).toEqual({ ok: true, items: [] });
  // Ratings go out anonymously, and `deliver` then doesn't call `ensure`, so no key file appears.
  // Without key and token `inquire` returns null before any request, which is why the server saw
  // no GET.
  await ask('feedback:rate', { score: 4, made: '1' });
  expect([existsSync(keyFile), standIn.requests('GET /api/feedback')]).toEqual([false, []]);

  await ask('feedback:send', MESSAGE);
  if (isPosix) expect(statSync(keyFile).mode & 0o777).toBe(0o600);
  const inquiry = standIn.feedback.inquiries[0]!;
  inquiry.status = 'closed';
  // One syllable is enough here: a reply needs 1 code point, while a new message needs 5.
  expect(await ask('feedback:reply', { id: inquiry.id, text: '네' })).toEqual({ ok: true, reopened: true });
  expect(await ask('feedback:thread', { id: inquiry.id })).toMatchObject({
    thread: { messages: [{ body: '네' }] },
  });
  // The id becomes part of the query string, so an id with an extra parameter must be refused
  // before it is sent.
  expect(await ask('feedback:thread', { id: `${inquiry.id}&action=mine` })).toMatchObject({
    reason: 'invalid',
  });

  const notReady = { status: 503, json: { error: 'not-ready' } };
  // A plain 503 would give "unavailable"; the `error` field in the body makes the difference.
  for (const [reply, reason] of [
    ['too-much', 'failed'],
    ['cut', 'unavailable'],
    [notReady, 'not-ready'],
  ] as const) {
    standIn.fail('GET /api/feedback', reply, 1);
    expect(await ask('feedback:mine')).toEqual({ ok: false, reason });
  }
});

test('a crash is told once, held until it is reported, and never tied to the account', async () => {
  const { standIn, ask, posts, userDataDir } = await start(DEV_TOKEN);
  expect(await ask('diag:send-crash')).toMatchObject({ reason: 'invalid' });
  // Time 0 is what appears as 1970-01-01T00:00:00.000Z in the report's text below.
  writeCrashMarker(userDataDir, 'render-gone', 0);
  expect(await ask('diag:last-crash')).toMatchObject({ crash: { kind: 'render-gone' } });
  expect(await ask('diag:last-crash')).toMatchObject({ crash: null });
  standIn.fail('POST /api/feedback', 503, 1);
  expect(await ask('diag:send-crash')).toMatchObject({ reason: 'unavailable' });
  // The client answers a 400 to a crash report by sending it again as a "problem" within the same
  // call. The forced reply applies once, so the second post succeeds.
  standIn.fail('POST /api/feedback', 400, 1);
  expect(await ask('diag:send-crash')).toEqual({ ok: true });
  expect(await ask('diag:send-crash')).toMatchObject({ reason: 'invalid' });

  // Three posts came from two calls: the 503, the 400 and its repetition. None may carry a token
  // or an inquiry key, although the user is signed in.
  expect(posts().map(({ json, bearer, headers }) => [json.kind, bearer, headers['x-pomka-inquiry']])).toEqual(
    ['crash', 'crash', 'problem'].map((kind) => [kind, '', undefined]),
  );
  expect(posts()[0]!.json.text).toBe(
    `[앱이 갑자기 닫힘 알림] 화면이 갑자기 닫힘(render-gone) · 1970-01-01T00:00:00.000Z · 앱 판 1.2.3 · ${process.platform}`,
  );
});

test('a long mail is shortened to what the opener takes, and the page never learns the address', async () => {
  const { ask, opened } = await start();
  expect(JSON.stringify(await ask('feedback:contact'))).not.toContain('@');
  // 1500 syllables take 9 characters each when encoded, 13,500 in all, so the text must be cut to
  // fit 8192.
  expect(await ask('feedback:mail', { kind: 'idea', text: '가'.repeat(1500) })).toEqual({ ok: true });
  expect(opened[0]!.length).toBeLessThanOrEqual(8192);
  // The lower bound of 850 syllables, about 7650 encoded characters, catches a cut that removes
  // far more than needed.
  expect(decodeURIComponent(opened[0]!)).toMatch(
    /^mailto:help@stand-in\.test\?subject=.+이랬으면 해요&body=가{850,}…\n\n— 앱 판 1/,
  );
});
