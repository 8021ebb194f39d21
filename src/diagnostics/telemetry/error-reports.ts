import { rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Flavor } from '#shared/edition.ts';
import type { Variables } from '#shared/variables.ts';
import type { Names } from '../scrub/scrub-diag.ts';
import type { ErrorClient, ErrorClientOptions } from './error-client.ts';

const SENTRY_CACHE_DIR = 'sentry';
const SELF_TEST_DELAY_MS = 3000;

const sentryRelease = (flavor: Flavor, version: string) =>
  `${flavor === 'pomka' ? 'pomka' : `pomka-${flavor}`}@${version}`;

interface ErrorReportOptions extends Omit<ErrorClientOptions, 'dsn' | 'release' | 'queueFile'> {
  /** Null when this run doesn't report. */
  dsn: string | null;
  flavor: Flavor;
  userDataDir: string;
  target: Pick<NodeJS.Process, 'on'>;
}

/** Null when reports are off, or could not be started. Never fails, and nothing waits for it. */
export async function startMainSentry(options: ErrorReportOptions): Promise<ErrorClient | null> {
  const { dsn, flavor, version, target } = options;
  const cacheDir = join(options.userDataDir, SENTRY_CACHE_DIR);
  try {
    if (!dsn) {
      // What was queued before the user or the server said no is never sent.
      rmSync(cacheDir, { recursive: true, force: true });
      return null;
    }
    const release = sentryRelease(flavor, version);
    const client = import('./error-client.ts').then(({ initSentry }) =>
      initSentry({ ...options, dsn, release, queueFile: join(cacheDir, 'queue.json') }),
    );
    // Now, so that the errors of the start are reported once the client is there.
    for (const type of ['uncaughtException', 'unhandledRejection']) {
      target.on(type, (error) =>
        client.then(({ captureError }) => captureError(error, type)).catch(() => {}),
      );
    }
    return await client;
  } catch (error) {
    console.error(`[telemetry] 오류 수집을 켜지 못했어요: ${error instanceof Error ? error.name : ''}`);
    return null;
  }
}

interface SelfTestFacts {
  dsn: string | null;
  isolated: boolean;
  env: Variables;
}

/** A test error never reaches the real service. */
export function selfTestAllowed({ dsn, isolated, env }: SelfTestFacts): boolean {
  const isLocal =
    dsn !== null && URL.canParse(dsn) && ['127.0.0.1', 'localhost'].includes(new URL(dsn).hostname);
  return isLocal && isolated && env.QX_TELEMETRY_SELFTEST === '1';
}

/** Raises an error full of what must not arrive. A rejection, since an exception would leave a crash marker. */
export function runSelfTest({ home, host }: Names): void {
  const message = `오류 수집 시험(본체) — ${home}/Movies/설교 1.mp4 · ${host} · someone@example.com · Bearer pln905`;
  setTimeout(() => Promise.reject(new Error(message)), SELF_TEST_DELAY_MS);
}
