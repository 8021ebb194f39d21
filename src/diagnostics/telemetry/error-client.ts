// The error-reporting library with our filters. This file is loaded only when reports are switched on.
import { release as osRelease, type as osType } from 'node:os';
import {
  type BaseTransportOptions,
  type Breadcrumb,
  createStackParser,
  createTransport,
  type Envelope,
  type Event,
  eventFiltersIntegration,
  functionToStringIntegration,
  linkedErrorsIntegration,
  makeOfflineTransport,
  type OfflineStore,
  Scope,
  type Transport,
} from '@sentry/core';
import { nodeStackLineParser, ServerRuntimeClient } from '@sentry/core/server';
import { readSmallRecord, writeSmallFile } from '#server/small-files.ts';
import type { Names } from '../scrub/scrub-diag.ts';
import { isKeptBreadcrumb, scrubDeep, scrubEvent, scrubText } from '../scrub/scrub-event.ts';
import { createSendLimiter, fingerprintOf, keepErrorEnvelope, REPORT_OPTIONS } from './report-rules.ts';

const SEND_MS = 10_000;
const QUEUE_MAX = 30;

export interface ErrorClientOptions extends Names {
  dsn: string;
  release: string;
  version: string;
  appRoot: string;
  /** The file for reports that couldn't be sent yet. */
  queueFile: string;
  liveOk(): boolean;
}

function createDiskQueue(file: string): OfflineStore {
  const read = (): Envelope[] => {
    const { envelopes } = readSmallRecord(file);
    return Array.isArray(envelopes) ? envelopes : [];
  };
  const write = (envelopes: Envelope[]) =>
    void writeSmallFile(file, JSON.stringify({ envelopes: envelopes.slice(0, QUEUE_MAX) }));
  return {
    push: async (envelope) => write([...read(), envelope]),
    unshift: async (envelope) => write([envelope, ...read()]),
    async shift() {
      const [first, ...rest] = read();
      if (first) write(rest);
      return first;
    },
  };
}

const networkTransport = (options: BaseTransportOptions) =>
  createTransport(options, async ({ body }) => {
    const signal = AbortSignal.timeout(SEND_MS);
    const response = await fetch(options.url, { method: 'POST', body: body as BodyInit, signal });
    void response.body?.cancel().catch(() => {});
    const { status, headers } = response;
    return {
      statusCode: status,
      headers: {
        'x-sentry-rate-limits': headers.get('x-sentry-rate-limits'),
        'retry-after': headers.get('retry-after'),
      },
    };
  });

/** Filters reports twice: before they are written to the disk, and before they are sent from there. */
function errorOnlyTransportOf({ queueFile, liveOk }: ErrorClientOptions) {
  const errorOnly = (inner: Transport): Transport => ({
    async send(envelope) {
      const errors = liveOk() && keepErrorEnvelope(envelope);
      return errors ? inner.send(errors) : {};
    },
    flush: inner.flush,
  });
  const queued = makeOfflineTransport((options: BaseTransportOptions) =>
    errorOnly(networkTransport(options)),
  );
  return (options: BaseTransportOptions) =>
    errorOnly(queued({ ...options, flushAtStartup: true, createStore: () => createDiskQueue(queueFile) }));
}

export type ErrorClient = ReturnType<typeof initSentry>;

export function initSentry(options: ErrorClientOptions) {
  const { dsn, release, version, liveOk } = options;
  const admit = createSendLimiter();
  const client = new ServerRuntimeClient({
    ...REPORT_OPTIONS,
    dsn,
    release,
    environment: 'production',
    platform: 'node',
    includeServerName: false,
    stackParser: createStackParser(nodeStackLineParser()),
    integrations: [eventFiltersIntegration(), functionToStringIntegration(), linkedErrorsIntegration()],
    transport: errorOnlyTransportOf(options),
    beforeSend(event) {
      if (!liveOk()) return null;
      const cleaned = scrubEvent(event, options);
      return admit(fingerprintOf(cleaned)) ? cleaned : null;
    },
  });
  client.init();
  const scope = new Scope();
  scope.setClient(client);
  scope
    .setContext('os', { name: osType(), version: osRelease() })
    .setContext('app', { app_version: version });

  return {
    /** `type` says how the error was caught. */
    captureError: (error: unknown, type: string) =>
      void scope.captureException(error, { mechanism: { handled: false, type } }),
    captureEvent: (event: Event) => void scope.captureEvent(event),
    addBreadcrumb(crumb: Breadcrumb): void {
      if (!isKeptBreadcrumb(crumb)) return;
      scope.addBreadcrumb(
        scrubDeep(crumb, (text) => scrubText(text, options)),
        REPORT_OPTIONS.maxBreadcrumbs,
      );
    },
    flush: async (timeoutMs: number) => client.flush(timeoutMs),
  };
}
