import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { createCoalescer } from '#kit/coalescer.ts';
import type { OwnServer } from '../own-server.ts';
import type { HelloResult } from '../requests.ts';
import { readSmallFile, writeSmallFile } from '../small-files.ts';
import { isVersion } from '../version-text.ts';
import { effectiveOf, HELLO_FILE, readStored, resultOf } from './stored-hello.ts';

const HELLO_INTERVAL_MS = 6 * 60 * 60 * 1000;
const HELLO_TIMEOUT_MS = 8000;
/** How long, in milliseconds, only one request for status is sent after refusals because of an outdated version. */
const REQUIRED_RETRY_MS = 60_000;
const INSTALL_ID = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

function readOrMakeInstallId(file: string): string {
  const stored = readSmallFile(file)?.toString().trim() ?? '';
  if (INSTALL_ID.test(stored)) return stored;
  const made = randomUUID();
  writeSmallFile(file, `${made}\n`);
  return made;
}

interface AppHelloOptions {
  server: Pick<OwnServer, 'isConfigured' | 'call'>;
  userDataDir: string;
  version: string;
  platform: 'mac' | 'win';
  isSignedIn(): boolean;
  /** Called after every answer, and when the first request of this run ends without one. */
  onChange(): void;
  now?: () => number;
}

export type AppHello = ReturnType<typeof createAppHello>;

/**
 * Regularly asks the server for its status and notices. The answer is stored, and is valid for a week if no new one
 * comes.
 */
export function createAppHello(options: AppHelloOptions) {
  const { server, userDataDir, version, platform, isSignedIn, onChange, now = Date.now } = options;
  const file = join(userDataDir, HELLO_FILE);
  let stored = readStored(file);
  let settled = false;
  let install: string | undefined;
  let timer: NodeJS.Timeout | undefined;
  let requiredAt = Number.NEGATIVE_INFINITY;

  const last = () => effectiveOf(stored, version, now());

  function installId(): string {
    install ??= readOrMakeInstallId(join(userDataDir, 'install-id'));
    return install;
  }

  async function ask(): Promise<HelloResult | null> {
    if (!server.isConfigured || !isVersion(version)) return null;
    const json = { install: installId(), version, platform, signedIn: isSignedIn() };
    const answer = await server.call({
      path: '/api/app/hello',
      json,
      bearer: 'none',
      timeoutMs: HELLO_TIMEOUT_MS,
    });
    return answer.kind === 'ok' ? resultOf(answer.body) : null;
  }

  const run = createCoalescer(async () => {
    const result = await ask();
    const isNews = result !== null || !settled;
    settled = true;
    if (result) {
      stored = { at: now(), result };
      writeSmallFile(file, JSON.stringify(stored));
    }
    try {
      if (isNews) onChange();
    } catch {
      // The error is ignored, because the page can read the result later.
    }
    return last();
  });

  return {
    run,
    last,
    installId,
    settled: () => settled,
    signedIn: run,

    start(): void {
      if (timer) return;
      timer = setInterval(run, HELLO_INTERVAL_MS).unref();
      void run();
    },
    stop(): void {
      clearInterval(timer);
      timer = undefined;
    },

    updateRequired(): void {
      if (now() - requiredAt < REQUIRED_RETRY_MS) return;
      requiredAt = now();
      void run();
    },
  };
}
