import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { RegisterHandle } from '#bridge/contract.ts';
import { createObjectStore } from '#server/object-store.ts';
import { createOwnServer } from '#server/own-server.ts';
import type { PublishAnswer, PublishRequest, SocialJob } from '#shared/social.ts';
import { DEV_TOKEN } from '../../../test/fixtures/stand-in/accounts.ts';
import type { Reply } from '../../../test/fixtures/stand-in/family.ts';
import { startStandIn } from '../../../test/fixtures/stand-in/stand-in.ts';
import { createPublishLedger, LEDGER_MAX } from './publish-ledger.ts';
import { createRecordedPublish } from './recorded-publish.ts';
import type { LedgerView } from './requests.ts';
import { createRetryRunner } from './retry-runner.ts';
import { jobRetryState } from './rules/job-reasons.ts';
import { mayRepeat, withLedger } from './rules/publish-results.ts';
import { countedMarks, isMarkOf } from './rules/publish-seen.ts';
import { registerSocialChannels } from './social-channels.ts';
import { createSocialClient } from './social-client.ts';

async function world(fileCount = 1) {
  const dir = mkdtempSync(join(tmpdir(), 'publish-'));
  const standIn = await startStandIn();
  onTestFinished(async () => {
    standIn.close();
    // A write may still be under way.
    await rm(dir, { recursive: true, force: true, maxRetries: 5 });
  });
  const files = Array.from({ length: fileCount }, (_, at) => join(dir, `${at}.mp4`));
  for (const file of files) writeFileSync(file, file);

  const ledgerFile = join(dir, 'publish-ledger.json');
  const { id: accountId } = standIn.social.connect('youtube');
  const post = { filePath: files[0]!, platform: 'youtube', accountId, title: '바다', privacy: 'public' };

  /** Starts the core once. */
  function start(fetchImpl = fetch) {
    const server = createOwnServer({
      baseUrl: standIn.baseUrl,
      getAccessToken: async () => DEV_TOKEN,
      fetchImpl,
    });
    const { put } = createObjectStore({
      hostSuffix: standIn.env.QX_RESULT_STORE_SUFFIX,
      devUrl: standIn.baseUrl,
      fetchImpl,
    });
    const client = createSocialClient({ server, putImpl: put, fetchImpl });
    const ledger = createPublishLedger({ filePath: ledgerFile });
    const { publishRecorded } = createRecordedPublish({ client, ledger, onEnded() {} });
    const handlers = new Map<string, (event: null, payload?: object) => unknown>();
    registerSocialChannels(
      { registerTrustedShortsHandle: handlers.set.bind(handlers) as unknown as RegisterHandle },
      {
        client,
        ledger,
        publishRecorded,
        runner: createRetryRunner({ ledger, client, publish: publishRecorded }),
        madeFiles: { resolve: async (path) => files.find((file) => file === path) ?? null },
        readFilms: async () => [],
        dataDeletionUrl: '',
        openExternal: async () => true,
        showItem() {},
        onPublished() {},
      },
    );
    const ask = async <Answer = PublishAnswer>(name: string, payload?: object) =>
      (await handlers.get(`qx:shorts:social:${name}`)!(null, payload)) as Answer;
    return { ask, ledger };
  }
  return { standIn, dir, files, ledgerFile, post, start };
}

const PUBLISH = '/api/social/publish';
const networkError = (cause: object) => Object.assign(new TypeError('fetch failed'), { cause });
const REFUSED = { code: 'ECONNREFUSED', syscall: 'connect' };

test.for<[string, Reply | Error, Partial<PublishAnswer>, boolean]>([
  ['a refusal', 400, { status: 400 }, false],
  ['a store that failed first', { status: 502, json: { error: 'store' } }, { notStored: true }, false],
  ['a time-out of the server', 504, { status: 504 }, true],
  ['an answer without a job', 200, { status: 200 }, true],
  ['a broken connection', 'drop', { aborted: true }, true],
  [
    'a redirect to a dead port',
    { status: 307, headers: { location: 'http://127.0.0.1:2/' } },
    { status: 307 },
    true,
  ],
  ['every address refusing', networkError({ errors: [REFUSED, REFUSED] }), { unreached: true }, false],
  [
    'one address timing out',
    networkError({ ...REFUSED, errors: [REFUSED, { code: 'ETIMEDOUT' }] }),
    {},
    true,
  ],
  ['a host lost while reading', networkError({ code: 'EHOSTUNREACH', syscall: 'read' }), {}, true],
])(
  'after %s the ledger keeps the row only if the video may be posted',
  async ([, fault, fields, uncertain]) => {
    const { standIn, post, start } = await world();
    if (!(fault instanceof Error)) standIn.fail(PUBLISH, fault);
    const { ask, ledger } = start((url, init) =>
      fault instanceof Error && String(url).endsWith(PUBLISH) ? Promise.reject(fault) : fetch(url, init),
    );
    const answer = await ask('publish', post);
    expect(answer).toMatchObject({ ok: false, step: 'publish', ...fields });
    expect('uncertain' in answer).toBe(uncertain);
    expect((await ledger.list()).map(({ state }) => state)).toEqual(uncertain ? ['sent'] : []);
  },
);

test('a post whose time came while its film went up is made at once', async () => {
  const { standIn, post, start } = await world();
  expect(await start().ask('publish', { ...post, scheduledAt: new Date().toISOString() })).toMatchObject({
    ok: true,
  });
  expect(standIn.social.jobs).toHaveLength(1);
});

test('a stop ends the upload; nothing is posted, and the next post goes out', async () => {
  const { standIn, post, start } = await world();
  let uploads = 0;
  const { ask, ledger } = start((url, init) => {
    if (init?.method !== 'PUT' || uploads++ > 0) return fetch(url, init);
    setImmediate(() => void ask('stop'));
    return new Promise((_, reject) => init.signal!.addEventListener('abort', () => reject(new Error())));
  });
  expect(await ask('publish', post)).toEqual({ ok: false, reason: 'stopped' });
  expect(standIn.requests(PUBLISH)).toEqual([]);
  expect(await ledger.list()).toEqual([]);
  expect(await ask('publish', post)).toMatchObject({ ok: true });
});

test.each<[string, (id: string) => object, object]>([
  ['withdrawn', (cancelId) => ({ cancelId }), { status: 'canceled' }],
  [
    'moved',
    (rescheduleId) => ({ rescheduleId, scheduledAt: '2099-05-02T09:00:00+09:00' }),
    { scheduledAt: '2099-05-02T00:00:00.000Z' },
  ],
  ['rewritten', (editId) => ({ editId, title: '파도', description: '', tags: ['바다'] }), { title: '파도' }],
])('a post that was %s is told so although the answer was lost', async (_, changeOf, changed) => {
  const { standIn, post, start } = await world();
  const { ask } = start();
  await ask('publish', { ...post, scheduledAt: '2099-05-01T00:00:00Z' });
  const change = changeOf(standIn.social.jobs[0]!.id);
  const [path, unheard] = ['POST /api/social/jobs', { ok: false }];
  standIn.fail(path, 'drop', 1);
  expect(await ask('jobs', change)).toEqual(unheard);
  const lose = async (_asked: unknown, answer: () => unknown) => {
    await answer();
    return 'drop' as const;
  };
  standIn.fail(path, lose, 1);
  expect(await ask('jobs', change)).toEqual({ ok: true });
  expect(standIn.social.jobs).toMatchObject([changed]);
});

test('a foreign file, and an edit that is wrong, reach no server', async () => {
  const { standIn, ledgerFile, post, start } = await world();
  const { ask } = start();
  const texts = { title: '제목', description: '', tags: [] };
  expect([
    await ask('publish', { ...post, filePath: ledgerFile }),
    await ask('jobs', { ...texts, editId: null, cancelId: 'job' }),
    await ask('jobs', { ...texts, editId: 'job', tags: undefined }),
    await ask('jobs', { rescheduleId: 'job', scheduledAt: 'soon' }),
  ]).toEqual(Array(4).fill({ ok: false }));
  expect(standIn.requests()).toEqual([]);
});

test('a ledger that is broken or unreadable blocks no post, is not overwritten, and invites no repeat', async () => {
  const { standIn, dir, ledgerFile, post, start } = await world();
  const { ask, ledger } = start();
  standIn.health.features = [];
  mkdirSync(ledgerFile);
  expect(await ask('seen', { filePaths: [post.filePath] })).toEqual({ ok: false });
  expect(await ask('publish', post)).toMatchObject({ ok: true });
  expect(await ask('retry', { jobId: standIn.social.jobs[0]!.id })).toMatchObject({ uncertain: true });

  rmSync(ledgerFile, { recursive: true });
  // An entry that couldn't be written is still known, and is written together with the next one.
  expect(await ask('ledger')).toMatchObject({
    entries: [{ jobId: standIn.social.jobs[0]!.id }],
    isUnsaved: true,
  });
  writeFileSync(ledgerFile, '[]');
  await ask('publish', post);
  expect(await start().ledger.list()).toMatchObject(standIn.social.jobs.map(({ id }) => ({ jobId: id })));
  const backup = readdirSync(dir).find((name) => name.endsWith('.bak'))!;
  expect(readFileSync(join(dir, backup), 'utf8')).toBe('[]');

  const [row] = await ledger.list();
  const entries = Array.from({ length: LEDGER_MAX }, (_, at) => ({ ...row, id: `${at}` }));
  entries[7]!.at = '2020-01-01T00:00:00Z';
  writeFileSync(ledgerFile, JSON.stringify({ entries: [...entries, { ...row, jobId: null }] }));
  await ask('publish', post);
  const ids = (await ledger.list()).map(({ id }) => id);
  expect([ids.length, ids.includes('0'), ids.includes('7')]).toEqual([LEDGER_MAX, true, false]);
});

test('a failed job that the user took over is not repeated and keeps its mark, also after a restart', async () => {
  const { standIn, ledgerFile, post, start } = await world();
  const { social } = standIn;
  const first = start();
  social.failures = ['yt_media', 'yt_media'];
  await first.ask('publish', post);
  await first.ask('reveal', { jobId: social.jobs[0]!.id });
  social.runDue();

  const { ask } = start();
  const job = social.jobs[0]!;
  const view = await ask<LedgerView>('ledger');
  const seen = await ask<{ marks: Record<string, []> }>('seen', { filePaths: [post.filePath] });
  expect(jobRetryState(job, view, 0)).toMatchObject({ retry: false, direct: true });
  expect(mayRepeat(withLedger({ item: 0, payload: post as PublishRequest, job }, view, 0))).toBe(false);
  expect(countedMarks(seen.marks[post.filePath]!, social.jobs)).toHaveLength(1);
  expect(await ask('retry', { jobId: job.id })).toMatchObject({ uncertain: true });

  // If this can't be recorded on the disk, the running application remembers it.
  rmSync(ledgerFile);
  mkdirSync(ledgerFile);
  await ask('publish', post);
  const jobId = social.jobs[1]!.id;
  await ask('reveal', { jobId });
  expect(await ask('retry', { jobId, filePath: post.filePath })).toMatchObject({ uncertain: true });
  expect(standIn.requests(PUBLISH)).toHaveLength(2);
});

test('a post whose answer was lost can be repeated once its job has failed for certain', async () => {
  const { standIn, files, post, start } = await world(3);
  const { social } = standIn;
  const { ask } = start();
  social.lostAnswers = ['drop', 'drop', 'drop'];
  social.failures = ['yt_partial'];
  await ask('publish', post);
  // Nobody can tell these two apart.
  for (const filePath of files.slice(1)) await ask('publish', { ...post, filePath, title: '파도' });
  expect(await ask('jobs')).toMatchObject({ jobs: [{ status: 'failed' }, {}, {}] });
  const view = await ask<LedgerView>('ledger');
  expect(social.jobs.map((job) => jobRetryState(job, view, 0).retry)).toEqual([true, false, false]);
  expect(view.entries).toHaveLength(1);
  expect(await ask('retry', { jobId: social.jobs[0]!.id })).toMatchObject({ ok: true });
});

test('a failed post can be repeated again once its repeat was cancelled', async () => {
  const { standIn, post, start } = await world();
  const { social } = standIn;
  // Older servers create a new job when an upload is repeated.
  standIn.health.features = [];
  const { ask } = start();
  social.failures = ['yt_media'];
  await ask('publish', { ...post, scheduledAt: '2099-05-01T00:00:00Z' });
  const { id: jobId } = social.jobs[0]!;
  const retry = async () => jobRetryState(social.jobs[0]!, await ask<LedgerView>('ledger'), 0).retry;
  social.runDue(Date.parse('2099-05-01T00:00:00Z'));
  expect([await retry(), (await ask('retry', { jobId })).ok, await retry()]).toEqual([true, true, false]);
  await ask('jobs', { cancelId: social.jobs[1]!.id });
  await ask('jobs');
  expect([await retry(), (await ask('retry', { jobId })).ok, await retry()]).toEqual([true, true, false]);
});

test('a planned post that fails can be repeated although its film waits for another day, too', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { standIn, post, start } = await world();
  const { social } = standIn;
  const { ask } = start();
  for (const day of ['01', '08']) await ask('publish', { ...post, scheduledAt: `2099-05-${day}T00:00:00Z` });
  vi.setSystemTime('2099-05-02T00:00:00Z');
  social.failures = ['yt_media'];
  await ask('jobs');
  const job = social.jobs[0]!;
  expect(jobRetryState(job, await ask<LedgerView>('ledger'), 0).retry).toBe(true);
  expect(await ask('retry', { jobId: job.id })).toMatchObject({ ok: true });
});

test('a repeat has the texts and time that its post was given since, and goes to no other account', async () => {
  const { standIn, post, start } = await world();
  const { social } = standIn;
  standIn.health.features = [];
  const { ask } = start();
  await ask('publish', { ...post, scheduledAt: '2099-05-02T00:00:00Z' });
  const { id } = social.jobs[0]!;
  const texts = { title: '파도', description: '3,800원', tags: ['바다'] };
  await ask('jobs', { editId: id, ...texts });
  await ask('jobs', { rescheduleId: id, scheduledAt: '2099-05-01T00:00:00Z' });
  social.failures = ['token'];
  social.runDue(Date.parse('2099-05-01T00:00:00Z'));
  const connected = social.accounts;
  social.accounts = [{ id: 'anew', platform: 'youtube' }];
  expect(await ask('retry', { jobId: id })).toEqual({ ok: false, reason: 'account' });
  social.accounts = connected;
  expect(await ask('retry', { jobId: id })).toMatchObject({ ok: true });
  expect(social.jobs[1]).toMatchObject({
    ...texts,
    accountId: post.accountId,
    scheduledAt: '2099-05-01T00:00:00.000Z',
  });
});

test('Facebook pictures come only from its own hosts, and only as plain pictures', async () => {
  const { standIn, start } = await world();
  const pictures = ['https://a.fbcdn.net/png', 'https://a.fbcdn.net/svg+xml', 'https://notfbcdn.net/png'];
  const pages = [...pictures.map((picture, at) => ({ id: `${at}`, picture })), { id: 'x' }];
  standIn.fail('/api/social/facebook-pages', { json: { pages } });
  const { ask } = start(async (url, init) =>
    pictures.includes(String(url))
      ? new Response('abc', { headers: { 'content-type': `image/${String(url).split('/').pop()}; q=1` } })
      : fetch(url, init),
  );
  expect(await ask('facebook-pages', { accountId: 'a', action: 'list' })).toMatchObject({
    pages: [{ picture: 'data:image/png;base64,YWJj' }, { picture: null }, { picture: null }],
  });
});

test.for([1, 2])(
  'whatever is lost, killed or pressed twice, nothing is posted twice (seed %i)',
  async (seed) => {
    const { standIn, files, post, start } = await world(100);
    const { social } = standIn;
    // Older servers create a new job when an upload is repeated.
    if (seed % 2) standIn.health.features = [];
    let state = seed * 7919;
    const below = (count: number) => {
      state = (state * 48_271) % 2_147_483_647;
      return state % count;
    };
    /** Starts a core that can end just before or after a request, so that it never gets the answer. */
    function boot() {
      let isDead = false;
      let die = () => {};
      const died = new Promise<null>((done) => {
        die = () => done(null);
      });
      const flying: Promise<unknown>[] = [];
      const { ask, ledger } = start(async (url, init) => {
        const fate = below(40);
        if (!isDead && fate > 0) {
          const sent = fetch(url, init);
          flying.push(sent.catch(() => {}));
          const response = await sent;
          if (!isDead && fate > 1) return response;
        }
        isDead = true;
        // A core that ends closes its files. Here that happens once they are read.
        const body = Object(init?.body) as Partial<AsyncIterable<Uint8Array>>;
        if (body[Symbol.asyncIterator]) for await (const _piece of body as AsyncIterable<Uint8Array>);
        await Promise.all([...flying, ledger.idle()]);
        die();
        return new Promise(() => {});
      });
      return {
        ask: <Answer>(name: string, payload?: object) => Promise.race([ask<Answer>(name, payload), died]),
        isDead: () => isDead,
      };
    }

    let core = boot();
    let repeats = 0;
    for (let round = 0; round < 50 || repeats < 3; round += 1) {
      if (core.isDead() || below(10) === 0) core = boot();
      social.lostAnswers = below(4) === 0 ? [(['drop', 'cut', 504] as const)[below(3)]!] : [];
      if (below(8) === 0) standIn.fail((['/posts/*', PUBLISH, '/api/health'] as const)[below(3)]!, 503, 1);
      social.failures = [['yt_media'], ['yt_media'], ['yt_media'], ['yt_id'], []][below(5)]!;
      const { jobs = [] } = (await core.ask<{ jobs?: SocialJob[] }>('jobs')) ?? {};
      if (below(2) === 0) {
        // Like the publish page, this uses only an account to which the file wasn't sent yet.
        const filePath = files[Math.floor(round / 6) + below(3)]!;
        const seen = await core.ask<{ marks: Record<string, []> }>('seen', { filePaths: [filePath] });
        if (seen && countedMarks(seen.marks[filePath] ?? [], jobs).length === 0)
          await core.ask('publish', { ...post, filePath });
        continue;
      }
      const view = await core.ask<LedgerView>('ledger');
      // The core must prevent double posts even when the page asks for them.
      for (const job of jobs.filter(
        (each) => view && (jobRetryState(each, view, 0).retry || below(4) === 0),
      )) {
        const answers = await Promise.all(
          [1, 2].map(() => core.ask<PublishAnswer>('retry', { jobId: job.id })),
        );
        repeats += answers.filter((answer) => answer?.ok).length;
      }
    }
    social.runDue();
    const hashes = social.posts.map(({ sha256 }) => sha256);
    expect(hashes).toEqual([...new Set(hashes)]);
  },
);

test('an account that was connected anew keeps the posts of the one that is gone', () => {
  const [anew, second] = [
    { id: 'anew', platform: 'youtube' },
    { id: 'second', platform: 'youtube' },
  ] as const;
  const marks = [
    { accountId: 'anew', platform: 'youtube' },
    { accountId: 'gone', platform: 'youtube' },
    { accountId: 'second', platform: 'youtube' },
    { accountId: 'gone', platform: 'tiktok' },
  ] as const;
  expect(marks.map((mark) => isMarkOf(mark, anew, [anew, second]))).toEqual([true, true, false, false]);
});
