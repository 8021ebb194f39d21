import type { OkAnswer } from '#shared/answer.ts';
import type { CrashMarker } from './crash-marker.ts';
import type { FeedbackPayload, RatingPayload } from './feedback/formats.ts';
import type { EventName } from './telemetry/event-table.ts';

export type UserDataNote = 'both-have-data' | 'relogin' | null;

export interface ContactFacts {
  ok: true;
  /** The server accepts feedback. */
  send: boolean;
  /** There is a support address. The page doesn't get the address itself. */
  mail: boolean;
  appVersion: string;
  signedIn: boolean;
  /** An earlier message is still being sent. */
  sending: boolean;
}

/** The diagnostic text without personal data, exactly as it would be sent with this ticket. */
export interface DiagPreview {
  ok: true;
  ticket: string;
  text: string;
  lines: number;
}

interface TelemetryStatus {
  /** The user switched reports off. A change takes effect at the next start. */
  off: boolean;
  /** This version can send reports or events. */
  available: boolean;
  sending: boolean;
}

export interface DiagnosticRequests {
  /** Writes an error of the page to the diagnostic log. Returns "dropped" when there are too many. */
  'qx:shorts:diag:report': (payload: {
    message?: string;
    stack?: string;
  }) => { ok: true } | { ok: false; dropped: true };
  'qx:shorts:diag:tail': () => { ok: true; text: string };
  'qx:shorts:diag:copy': () => { ok: true; lines: number };
  /** The last crash. Each one is returned only once. */
  'qx:shorts:diag:last-crash': () => { ok: true; crash: CrashMarker | null };
  'qx:shorts:diag:send-crash': () => OkAnswer;
  'qx:shorts:diag:user-data-note': () => { ok: true; note: UserDataNote };
  'qx:shorts:diag:open-old-user-data': () => { ok: boolean };

  'qx:shorts:feedback:contact': () => ContactFacts;
  'qx:shorts:feedback:preview': () => DiagPreview;
  'qx:shorts:feedback:send': (payload: FeedbackPayload) => OkAnswer;
  'qx:shorts:feedback:mail': (payload: FeedbackPayload) => OkAnswer<{ smoke?: true }>;
  'qx:shorts:feedback:rate': (payload: RatingPayload) => OkAnswer;
  /** The user's inquiries as the server sent them. The page checks them. */
  'qx:shorts:feedback:mine': () => OkAnswer<{ items: unknown[] }>;
  'qx:shorts:feedback:thread': (payload: { id: string }) => OkAnswer<{ thread: unknown }>;
  'qx:shorts:feedback:reply': (payload: { id: string; text: string }) => OkAnswer<{ reopened: boolean }>;

  /** Whether errors are reported in this run. */
  'qx:shorts:telemetry:enabled': () => boolean;
  'qx:shorts:telemetry:get': () => TelemetryStatus;
  'qx:shorts:telemetry:set': (payload: { off: boolean }) => { ok: boolean; off: boolean };
  'qx:shorts:telemetry:event': (payload: { name: EventName; props: object }) => { ok: true };
  /** Reports an error of the page. It passes the same filters as the core's own errors. */
  'qx:shorts:telemetry:error': (payload: { event: unknown }) => { ok: true };
}
