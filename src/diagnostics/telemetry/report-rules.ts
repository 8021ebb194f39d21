// The rules for what error reports of core and page may contain. This file doesn't load the reporting library.
import type { Envelope, Event } from '@sentry/core';

const SEND_MAX = 20;
const VALUE_HEAD = 200;

export const REPORT_OPTIONS = {
  dataCollection: {
    userInfo: false,
    cookies: false,
    httpHeaders: false,
    httpBodies: [],
    urlQueryParams: false,
    stackFrameVariables: false,
    databaseQueryData: false,
    queues: false,
    genAI: { inputs: false, outputs: false },
    graphQL: { document: false, variables: false },
  },
  sendClientReports: false,
  tracesSampleRate: 0,
  traceLifecycle: 'static' as const,
  maxBreadcrumbs: 30,
  maxValueLength: 4096,
  beforeSendTransaction: () => null,
};

/**
 * Keeps only the errors of a report; null when it has none. Traces, logs, recordings and attachments are never sent.
 */
export function keepErrorEnvelope([header, items]: Envelope): Envelope | null {
  const errors = items.filter(([{ type }]) => type === 'event');
  return errors.length > 0 ? ([header, errors] as Envelope) : null;
}

/** Identifies an error by its text and the place where it occurred. The error itself is listed after its causes. */
export function fingerprintOf({ exception, logentry, message }: Event): string {
  const error = exception?.values?.at(-1);
  const frame = error?.stacktrace?.frames?.at(-1);
  const place = frame ? [frame.filename, frame.function, frame.lineno, frame.colno].join(':') : '';
  const value = error?.value ?? logentry?.message ?? message ?? '';
  return [error?.type, value.slice(0, VALUE_HEAD), place].join('\0');
}

/** Returns a function that accepts each error once, and only a limited number in a run. */
export function createSendLimiter(): (fingerprint: string) => boolean {
  const admitted = new Set<string>();
  return (fingerprint) => {
    if (admitted.has(fingerprint) || admitted.size >= SEND_MAX) return false;
    admitted.add(fingerprint);
    return true;
  };
}
