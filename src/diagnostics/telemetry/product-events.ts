import { httpCall } from '#server/http-call.ts';
import type { Flavor } from '#shared/edition.ts';
import type { Variables } from '#shared/variables.ts';
import { cleanEvent } from './event-table.ts';
import { createLiveLatch } from './gate.ts';

const QUEUE_MAX = 200;
const FLUSH_MS = 60_000;
const SEND_MS = 10_000;
const APP_VERSION = /^\d{1,4}\.\d{1,4}\.\d{1,6}(?:-[A-Za-z0-9.]{1,24})?$/;
const OS_NAMES: Record<string, string> = { darwin: 'mac', win32: 'windows', linux: 'linux' };

/** The address for usage events. Only an isolated test run can use another one, which must be on this computer. */
export function posthogHost(env: Variables, isolated: boolean): string | null {
  const host = env.QX_POSTHOG_HOST ?? '';
  return isolated && /^http:\/\/127\.0\.0\.1:\d{2,5}$/.test(host) ? host : null;
}

interface ProductEventsOptions {
  key: string;
  host: string;
  /** The id of the installation. Events are never linked to an account. */
  installId: string;
  version: string;
  platform: string;
  flavor: Flavor;
  /** Whether events may be sent. After the first false, nothing more is sent in this run. */
  isOn(): boolean;
}

export type ProductEvents = ReturnType<typeof createProductEvents>;

/** Collects usage events. It sends at most one batch a minute, and never repeats one. */
export function createProductEvents({
  key,
  host,
  installId,
  version,
  platform,
  flavor,
  isOn,
}: ProductEventsOptions) {
  const url = `${host.replace(/\/+$/, '')}/batch/`;
  const base = {
    app_version: APP_VERSION.test(version) ? version : 'unknown',
    os: OS_NAMES[platform] ?? 'other',
    $process_person_profile: false,
    $geoip_disable: true,
    ...(flavor !== 'pomka' && { flavor }),
  };
  const isOpen = createLiveLatch(isOn);
  const inFlight = new Set<Promise<unknown>>();
  let queue: object[] = [];
  let timer: NodeJS.Timeout | undefined;
  let isShutDown = false;

  function allowed(): boolean {
    if (isOpen()) return true;
    queue = [];
    clearInterval(timer);
    return false;
  }

  async function flush(): Promise<void> {
    if (queue.length === 0 || !allowed()) return;
    const body = JSON.stringify({ api_key: key, batch: queue });
    queue = [];
    const request = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body };
    const sent = httpCall(fetch, url, request, { timeoutMs: SEND_MS, maxBytes: 0, raw: true });
    inFlight.add(sent);
    await sent;
    inFlight.delete(sent);
  }

  return {
    flush,

    capture(event: unknown, props?: unknown): void {
      const own = isShutDown || !allowed() ? null : cleanEvent(event, props);
      if (!own || queue.length >= QUEUE_MAX) return;
      const timestamp = new Date().toISOString();
      queue.push({ event, distinct_id: installId, timestamp, properties: { ...base, ...own } });
      timer ??= setInterval(flush, FLUSH_MS).unref();
    },

    /** Sends the remaining events. When the application quits, it waits for this only for a limited time. */
    async shutdown(): Promise<void> {
      isShutDown = true;
      clearInterval(timer);
      await Promise.all([...inFlight, flush()]);
    },
  };
}
