import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { LicenseEntry } from '#shell/requests.ts';
import { ADULT } from './fixtures/stand-in/accounts.ts';
import { startStandIn } from './fixtures/stand-in/stand-in.ts';
import { type App, newFolder } from './harness.ts';
import { signIn, startAgainst } from './sign-in.ts';
import { soon } from './soon.ts';

/**
 * Closing is registered as soon as the server runs, so a test that fails halfway still releases
 * it.
 */
async function start() {
  const standIn = await startStandIn();
  onTestFinished(standIn.close);
  return standIn;
}

const stateOf = ({ page }: App) => page.evaluate(() => qxDesktop!.shorts.auth.getState());

/** Returns the links that the application has opened. */
function opened({ userDataDir }: App): string[] {
  // An empty file gives `['']`, not an empty list. The first entry is then no valid URL, so a
  // caller that parses it inside `vi.waitFor` throws and tries again, just as it does while the
  // file is missing.
  return readFileSync(join(userDataDir, 'rehearsal-opened.txt'), 'utf8').trim().split('\n');
}

/** Adds two seconds of a tone to the library, and returns a function that transcribes them. */
async function prepareSpeech({ page }: App) {
  const file = join(newFolder('speech'), 'tone.mp4');
  // Each input needs its own `-f lavfi -i`, so the two sources become eight arguments, picture
  // first and sound second.
  const inputs = ['color=s=64x36:r=5:d=2', 'sine=400:d=2'].flatMap((input) => ['-f', 'lavfi', '-i', input]);
  execFileSync('ffmpeg', ['-v', 'error', ...inputs, '-preset', 'ultrafast', file]);
  /** Gives every question the same answer, and returns how many questions there were. */
  return (yes: boolean) =>
    page.evaluate(
      async (videoPath, yes) => {
        const { shorts, transcribe } = qxDesktop!;
        let questions = 0;
        // The listener must be in place before `transcribe.start`, because the transcription waits
        // for the answer that it gives.
        const stopListening = shorts.consent.onAsk(({ id }) => {
          questions += 1;
          void shorts.consent.answer({ id, yes });
        });
        const answer = await transcribe.start({ videoPath, language: 'ko' });
        // Without this, the listener would live on in the page, and the next call would have two
        // of them answering the same question.
        stopListening();
        return { questions, outcome: answer.ok ? answer.transcript.sentences[0]?.text : answer.reason };
      },
      file,
      yes,
    );
}

test('a user signs in, stays so, is asked once before speech leaves, and deletes the account', async () => {
  const standIn = await start();
  const first = await startAgainst(standIn);
  // Not awaited here: the login settles only after the address that it opens has been visited,
  // which the test does itself below.
  const login = first.page.evaluate(() => qxDesktop!.shorts.auth.login({ provider: 'google' }));
  // The file may exist before its first line is written.
  const address = await vi.waitFor(() => new URL(opened(first)[0]!), soon);
  expect(await (await fetch(address)).text()).toContain('로그인됐어요');
  const email = 'google@stand-in.test';
  // The answers are collected because the search for secrets below covers what the page was told,
  // too.
  const answers: unknown[] = [await login];
  expect(answers[0]).toMatchObject({ ok: true, state: { signedIn: true, email, termsAgreedHere: false } });
  await expect.poll(() => standIn.requests('/api/app/hello').at(-1)?.json.signedIn, soon).toBe(true);
  await first.quit();

  const app = await startAgainst(standIn, { userDataDir: first.userDataDir });
  expect(await stateOf(app)).toMatchObject({ signedIn: true, email });
  const transcribe = await prepareSpeech(app);
  // Missing terms end the attempt before the question about the server is put, hence zero
  // questions although the answer would be yes.
  expect(await transcribe(true)).toEqual({ questions: 0, outcome: 'terms' });
  answers.push(await app.page.evaluate(() => qxDesktop!.shorts.consent.set({ terms: true })));
  // If the user refuses the server, this computer transcribes, but it has no speech model here.
  expect(await transcribe(false)).toEqual({ questions: 1, outcome: 'model-not-ready' });
  expect(standIn.speech.asked.chunks).toEqual([]);

  // The refusal above wasn't remembered, so the question comes again. The yes is remembered, so
  // the next run asks nothing.
  expect(await transcribe(true)).toEqual({ questions: 1, outcome: '400 헤르츠' });
  expect(await transcribe(true)).toEqual({ questions: 0, outcome: '400 헤르츠' });
  expect(Object.keys(standIn.accounts.of(email).metadata).sort()).toEqual(Object.keys(ADULT).sort());

  // Read the files before the sign-out deletes the session.
  const files = readdirSync(app.userDataDir, { recursive: true, encoding: 'utf8' })
    .map((name) => join(app.userDataDir, name))
    .filter((path) => statSync(path, { throwIfNoEntry: false })?.isFile())
    .map((path) => readFileSync(path));
  // The search runs over raw bytes, so it also finds a secret inside a binary file. The printed
  // output of both runs is included.
  const everything = Buffer.concat([
    ...files,
    Buffer.from(JSON.stringify([answers, first.output(), app.output()])),
  ]);
  // Filtering keeps the secrets that were found, so a failure shows which ones leaked.
  expect(standIn.accounts.secrets.filter((secret) => everything.includes(secret))).toEqual([]);

  const deleted = await app.page.evaluate(() =>
    qxDesktop!.shorts.account.deleteAccount({ confirm: 'delete' }),
  );
  // The agreement to the terms outlives the account: `termsAgreedHere` was false at the login and
  // stays true after the deletion.
  expect(deleted).toMatchObject({ ok: true, state: { signedIn: false, termsAgreedHere: true } });
  expect(standIn.accounts.has(email)).toBe(false);
  expect(readdirSync(app.userDataDir)).not.toContain('auth-session.bin');
  await app.quit();
});

test("the server's refusals for age and for version reach the user, whichever client met them", async () => {
  const standIn = await start();
  const notice = { id: 'n1', title: '새 소식', body: '', level: 'info', linkLabel: '보기' };
  // Set before the application starts, so that its first greeting can already carry the notice.
  standIn.app.hello.notices = [{ ...notice, linkUrl: 'https://news.invalid/1' }];
  const app = await startAgainst(standIn);
  const { page } = app;
  await signIn(app, standIn);

  // The account has lost its confirmation of age, but the application still remembers it.
  delete standIn.accounts.of('user@stand-in.test').metadata.qx_age18_at;
  expect(await (await prepareSpeech(app))(true)).toEqual({ questions: 1, outcome: '400 헤르츠' });

  // The action travels as an argument, because a function run in the page can't see variables of
  // the test.
  const act = (action: 'notice-link' | 'update') =>
    page.evaluate((name) => qxDesktop!.shorts.appHello.act({ do: name, id: 'n1' }), action);
  expect([await act('notice-link'), await act('update')]).toEqual([{ ok: true }, { ok: false }]);
  expect(opened(app)).toEqual(['https://news.invalid/1']);

  standIn.app.hello.minVersion = '99.0.0';
  const view = await page.evaluate(
    () =>
      new Promise((pushed) => {
        // Subscribing comes before the request, or the push could be missed. The answer of
        // `account.get` is ignored: the raised `minVersion` has to arrive through `appHello`,
        // although another part of the bridge made the call.
        qxDesktop!.shorts.appHello.onChange(pushed);
        void qxDesktop!.shorts.account.get();
      }),
  );
  expect(view).toMatchObject({ fresh: true, busy: false, hello: { mustUpdate: true } });
  // A checkout can't replace itself: the page is to offer the download.
  expect(await act('update')).toEqual({ ok: false, auto: false, phase: 'disabled', blocked: false });
  // A render in progress blocks the update, which `blocked` reports; a moment ago it was false.
  await page.evaluate(() => qxDesktop!.shorts.updates.setActivity({ busy: true, reason: 'final-render' }));
  expect(await act('update')).toMatchObject({ ok: false, blocked: true });
  await app.quit();
});

test('the list of licences names what ships, and nothing that only builds or tests', () => {
  // The path is relative to the working directory, and the list exists only once the page has been
  // built.
  const list: LicenseEntry[] = JSON.parse(readFileSync(join('build', 'ui', 'licenses.json'), 'utf8'));
  const names = list.map(({ name }) => name);
  // One package each from the core, the page, a worker of the page, the dependencies of an unbundled package, and the
  // fonts.
  expect(names).toEqual(expect.arrayContaining(['ws', 'react', 'lfa-ponyfill', 'globby', 'pretendard']));
  // The first three names must match in full, so `vite` is caught and `vite-node` isn't, while
  // `supabase` is caught anywhere in a name.
  expect(names.filter((name) => /^(vite|esbuild|selfsigned)$|supabase/.test(name))).toEqual([]);
  expect(list.filter(({ source }) => source).map(({ name }) => name)).toEqual(
    expect.arrayContaining(['FFmpeg', 'jassub']),
  );
});
