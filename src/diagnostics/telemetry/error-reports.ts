import { join } from 'node:path';
import { rmSync } from '#kit/patient-files.ts';
import type { Flavor } from '#shared/edition.ts';
import type { Variables } from '#shared/variables.ts';
import type { Names } from '../scrub/scrub-diag.ts';
import type { ErrorClient, ErrorClientOptions } from './error-client.ts';

const SENTRY_CACHE_DIR = 'sentry';
const SELF_TEST_DELAY_MS = 3000;

const sentryRelease = (flavor: Flavor, version: string) =>
  `${flavor === 'pomka' ? 'pomka' : `pomka-${flavor}`}@${version}`;

interface ErrorReportOptions extends Omit<ErrorClientOptions, 'dsn' | 'release' | 'queueFile'> {
  /** The address for error reports; null when this run sends none. */
  dsn: string | null;
  flavor: Flavor;
  userDataDir: string;
  target: Pick<NodeJS.Process, 'on'>;
}

/**
 * Starts error reports. Null when they are switched off or can't be started. Never rejects, and nothing waits for it.
 */
export async function startMainSentry(options: ErrorReportOptions): Promise<ErrorClient | null> {
  const { dsn, flavor, version, target } = options;
  const cacheDir = join(options.userDataDir, SENTRY_CACHE_DIR);
  try {
    if (!dsn) {
      // Deletes waiting reports, because the user or the server no longer allows them.
      rmSync(cacheDir, { recursive: true, force: true });
      return null;
    }
    const release = sentryRelease(flavor, version);
    const client = import('./error-client.ts').then(({ initSentry }) =>
      initSentry({ ...options, dsn, release, queueFile: join(cacheDir, 'queue.json') }),
    );
    // The listeners are added immediately, so that errors during the start are reported as soon as the client is ready.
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

/** Whether a test error may be sent. It must never reach the real service. */
export function selfTestAllowed({ dsn, isolated, env }: SelfTestFacts): boolean {
  const isLocal =
    dsn !== null && URL.canParse(dsn) && ['127.0.0.1', 'localhost'].includes(new URL(dsn).hostname);
  return isLocal && isolated && env.QX_TELEMETRY_SELFTEST === '1';
}

/**
 * Causes an error that contains examples of personal data, to test the filters. It rejects a promise, because an
 * exception would be recorded as a crash.
 */
export function runSelfTest({ home, host }: Names): void {
  const message = `오류 수집 시험(본체) — ${home}/Movies/설교 1.mp4 · ${host} · someone@example.com · Bearer pln905`;
  setTimeout(() => Promise.reject(new Error(message)), SELF_TEST_DELAY_MS);
}
