import type { OkAnswer } from '#shared/answer.ts';
import type { CrashMarker } from './crash-marker.ts';
import type { FeedbackPayload, RatingPayload } from './feedback/formats.ts';
import type { EventName } from './telemetry/event-table.ts';

export type UserDataNote = 'both-have-data' | 'relogin' | null;

export interface ContactFacts {
  ok: true;
  /** The server takes feedback. */
  send: boolean;
  /** It names a support address, which stays in the core. */
  mail: boolean;
  appVersion: string;
  signedIn: boolean;
  /** An earlier message is still on its way. */
  sending: boolean;
}

/** The scrubbed diagnostic, exactly as a message with its ticket would carry it. */
export interface DiagPreview {
  ok: true;
  ticket: string;
  text: string;
  lines: number;
}

interface TelemetryStatus {
  /** The user's switch. It counts from the next start. */
  off: boolean;
  /** The build has a key for reports or events. */
  available: boolean;
  sending: boolean;
}

export interface DiagnosticRequests {
  /** Puts an error of the page into the diagnostic log. "dropped" when there are too many of them. */
  'qx:shorts:diag:report': (payload: {
    message?: string;
    stack?: string;
  }) => { ok: true } | { ok: false; dropped: true };
  'qx:shorts:diag:tail': () => { ok: true; text: string };
  'qx:shorts:diag:copy': () => { ok: true; lines: number };
  /** Tells of a crash once. */
  'qx:shorts:diag:last-crash': () => { ok: true; crash: CrashMarker | null };
  'qx:shorts:diag:send-crash': () => OkAnswer;
  'qx:shorts:diag:user-data-note': () => { ok: true; note: UserDataNote };
  'qx:shorts:diag:open-old-user-data': () => { ok: boolean };

  'qx:shorts:feedback:contact': () => ContactFacts;
  'qx:shorts:feedback:preview': () => DiagPreview;
  'qx:shorts:feedback:send': (payload: FeedbackPayload) => OkAnswer;
  'qx:shorts:feedback:mail': (payload: FeedbackPayload) => OkAnswer<{ smoke?: true }>;
  'qx:shorts:feedback:rate': (payload: RatingPayload) => OkAnswer;
  /** Items and threads come as the server sent them: the page checks them. */
  'qx:shorts:feedback:mine': () => OkAnswer<{ items: unknown[] }>;
  'qx:shorts:feedback:thread': (payload: { id: string }) => OkAnswer<{ thread: unknown }>;
  'qx:shorts:feedback:reply': (payload: { id: string; text: string }) => OkAnswer<{ reopened: boolean }>;

  /** Whether this run reports errors. */
  'qx:shorts:telemetry:enabled': () => boolean;
  'qx:shorts:telemetry:get': () => TelemetryStatus;
  'qx:shorts:telemetry:set': (payload: { off: boolean }) => { ok: boolean; off: boolean };
  'qx:shorts:telemetry:event': (payload: { name: EventName; props: object }) => { ok: true };
  /** An event of the page's error-reporting client. It passes the core's filters like the core's own. */
  'qx:shorts:telemetry:error': (payload: { event: unknown }) => { ok: true };
}
