import { type FailedAnswer, failed } from '#shared/answer.ts';
import type { LoginProvider } from '../requests.ts';
import { type AuthClient, createPkcePair } from './auth-client.ts';
import { type Loopback, type LoopbackOptions, startLoopbackCallback } from './loopback-callback.ts';
import type { AuthSession } from './server-token.ts';

export interface LoginRunnerOptions extends LoopbackOptions {
  authClient: Pick<AuthClient, 'isConfigured' | 'authorizeUrl' | 'sendMagicLink' | 'exchangeCode'>;
  /** Opens an address in the browser. Rejects when the address isn't allowed. */
  openInBrowser(url: string): Promise<unknown>;
  /** Stores the session. Returns whether the user is now signed in with it. */
  saveSession(session: AuthSession): boolean;
  focusApp(): unknown;
}

interface Run {
  loopback?: Loopback;
  isCancelled: boolean;
}

export type LoginRunner = ReturnType<typeof createLoginRunner>;

/** Handles sign-ins, one at a time, through the system's browser or a link in an e-mail. */
export function createLoginRunner(options: LoginRunnerOptions) {
  const { authClient, openInBrowser, saveSession, focusApp, log } = options;
  let running: Run | null = null;

  const orFalse = (step: () => unknown) => {
    try {
      return step();
    } catch {
      return false;
    }
  };
  const failAt = (code: string) => {
    log(code);
    return false;
  };

  async function signIn(
    run: Run,
    loopback: Loopback,
    provider: LoginProvider,
    email: string,
  ): Promise<boolean> {
    const { verifier, challenge } = createPkcePair();
    const returnTo = `${loopback.redirectTo}?state=${loopback.state}`;
    if (provider !== 'email') await openInBrowser(authClient.authorizeUrl(provider, challenge, returnTo));
    else if (!(await authClient.sendMagicLink(email, challenge, returnTo))) return false;

    const code = await loopback.waitForCode;
    if (!code || run.isCancelled) return false;
    const session = await authClient.exchangeCode(code, verifier);
    if (!session) return failAt('exchange');
    if (run.isCancelled) return false;
    if (!orFalse(() => saveSession(session))) return failAt('save');
    // The browser gets its answer only now, so that it never reports a sign-in that the application doesn't have.
    loopback.respond('ok');
    orFalse(focusApp);
    return true;
  }

  function end({ loopback }: Run): void {
    loopback?.respond('fail');
    loopback?.close();
  }

  return {
    /** Signs in. Never rejects. */
    async runLogin(provider: LoginProvider, email = ''): Promise<{ ok: true } | FailedAnswer> {
      if (!authClient.isConfigured()) return failed('not-configured');
      if (running) return { ok: false };
      const run: Run = { isCancelled: false };
      running = run;
      try {
        run.loopback = await startLoopbackCallback(options).catch(() => undefined);
        if (!run.loopback || run.isCancelled) return { ok: false };
        return { ok: await signIn(run, run.loopback, provider, email).catch(() => failAt('error')) };
      } finally {
        end(run);
        running = null;
      }
    },

    cancel(): void {
      if (!running) return;
      running.isCancelled = true;
      end(running);
    },
  };
}
