import { get } from 'node:https';
import { vi } from 'vitest';
import { type StandIn, startStandIn } from './fixtures/stand-in/stand-in.ts';
import { type App, type StartOptions, startApp } from './harness.ts';
import { PATIENCE_MS } from './soon.ts';

interface SignInOptions {
  email?: string;
  /** What the user ticks on the consent form, or null to leave the form open. */
  consent?: { terms: boolean; adult?: boolean } | null;
}

/**
 * Starts the application with the stand-in as its server. Links that it opens are written to `rehearsal-opened.txt` in
 * its data folder.
 */
export function startAgainst(standIn: StandIn, options: StartOptions = {}): Promise<App> {
  return startApp({ ...options, env: { ...standIn.env, QX_REHEARSAL_NO_OPEN: '1', ...options.env } });
}

/** Starts the church edition with a stand-in that speaks https, which church marks and signed links require. */
export async function startChurch(options: StartOptions = {}) {
  const standIn = await startStandIn({ https: true });
  return { standIn, app: await startAgainst(standIn, { ...options, church: true }) };
}

/**
 * Returns where a link redirects to. It doesn't use `fetch`, which can't be made to trust the stand-in's certificate.
 */
const redirectOf = (link: string, ca: string) =>
  new Promise<string>((done, fail) => {
    get(link, { ca }, (response) => done(response.resume().headers.location!)).on('error', fail);
  });

/**
 * Signs in with an e-mail link, without using the screens. By default the user is an adult who agrees to the terms.
 * Screens show it once they read the state again, for example after `page.reload()`.
 *
 *     const standIn = await startStandIn();
 *     const app = await startAgainst(standIn);
 *     await signIn(app, standIn);
 */
export async function signIn(
  { page }: App,
  { auth, ca }: StandIn,
  { email = 'user@stand-in.test', consent = { terms: true, adult: true } }: SignInOptions = {},
) {
  const sent = auth.mails.length;
  const request = { provider: 'email', email, consent: consent ?? undefined } as const;
  const answer = page.evaluate((asked) => qxDesktop!.shorts.auth.login(asked), request);
  const { link } = await vi.waitUntil(() => auth.mails[sent], PATIENCE_MS);
  await fetch(ca ? await redirectOf(link, ca) : link);
  return answer;
}
