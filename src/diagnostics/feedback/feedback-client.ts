import type { OwnServer, ServerAnswer } from '#server/own-server.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import {
  type FeedbackRequest,
  isEmailAddress,
  isInquiryId,
  normalizeInquiryReply,
  pickFeedbackRequest,
} from './formats.ts';
import type { InquiryKey } from './inquiry-key.ts';

const PATH = '/api/feedback';
const INQUIRY_KEY_HEADER = 'x-pomka-inquiry';
const CONTACT_KEEP = { keepMs: 5 * 60_000, failKeepMs: 30_000 };
/** Longer than the server's own limit, so that a message isn't reported as failed after the server has accepted it. */
const SEND_TIMEOUT_MS = 17_000;
const INQUIRY_TIMEOUT_MS = 8000;
const INQUIRY_MAX_BYTES = 256 * 1024;
const MAX_ITEMS = 100;

const SEND_REASONS: Record<number, string> = {
  400: 'invalid',
  404: 'unavailable',
  429: 'limit',
  503: 'unavailable',
};
const INQUIRY_REASONS: Record<number, string> = { ...SEND_REASONS, 404: 'not-found' };

const keyHeader = (key: string | null): Record<string, string> => (key ? { [INQUIRY_KEY_HEADER]: key } : {});

function inquiryReasonOf(answer: ServerAnswer): string {
  if (answer.kind !== 'refused') return answer.kind === 'too-big' ? 'failed' : 'unavailable';
  if (answer.status === 503 && asRecord(answer.body)?.error === 'not-ready') return 'not-ready';
  return INQUIRY_REASONS[answer.status] ?? 'failed';
}

export type FeedbackClient = ReturnType<typeof createFeedbackClient>;

/** Sends messages, crash reports and ratings to the makers, and manages the user's inquiries. Never rejects. */
export function createFeedbackClient(server: OwnServer, inquiryKey: InquiryKey) {
  /** Only one message or reply can be sent at a time. */
  let sending = false;

  async function alone<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    sending = true;
    try {
      return await work();
    } finally {
      sending = false;
    }
  }

  async function deliver(request: FeedbackRequest, anonymous: boolean): Promise<OkAnswer> {
    const signal = AbortSignal.timeout(SEND_TIMEOUT_MS);
    const post = (json: FeedbackRequest) =>
      server.call({
        path: PATH,
        json,
        bearer: anonymous ? 'none' : 'optional',
        headers: keyHeader(anonymous ? null : inquiryKey.ensure()),
        timeoutMs: SEND_TIMEOUT_MS,
        signal,
        // Only the status counts. An incomplete answer must not make the user send the message twice.
        maxBytes: 0,
        raw: true,
      });
    let answer = await post(request);
    // Older servers don't know crash reports, so they are sent as a normal message.
    if (request.kind === 'crash' && answer.kind === 'refused' && answer.status === 400) {
      answer = await post({ ...request, kind: 'problem' });
    }
    if (answer.kind === 'ok' || answer.kind === 'too-big') return { ok: true };
    return failed(answer.kind === 'refused' ? (SEND_REASONS[answer.status] ?? 'failed') : 'unavailable');
  }

  /**
   * Sends a request about the user's inquiries. Null when there can't be any, because the user is signed out and has no
   * key.
   */
  async function inquire(action: string, json?: object): Promise<OkAnswer<{ value: unknown }> | null> {
    if (!server.isConfigured) return failed('unavailable');
    const [token, key] = [await server.accessToken(), inquiryKey.peek()];
    if (!token && !key) return null;
    const answer = await server.call({
      path: `${PATH}?action=${action}`,
      json,
      bearer: token ? { token } : 'none',
      headers: keyHeader(key),
      timeoutMs: INQUIRY_TIMEOUT_MS,
      maxBytes: INQUIRY_MAX_BYTES,
    });
    return answer.kind === 'ok' ? { ok: true, value: answer.body } : failed(inquiryReasonOf(answer));
  }

  return {
    /** Whether the server accepts feedback, and its address for support. */
    async contact(): Promise<{ send: boolean; mail: string | null }> {
      const health = await server.health(CONTACT_KEEP);
      const mail = asRecord(health?.contact)?.mail;
      return {
        send: health?.features.includes('feedback') ?? false,
        mail: isEmailAddress(mail) ? mail : null,
      };
    },

    async send(input: unknown, { anonymous = false } = {}): Promise<OkAnswer> {
      if (sending) return failed('busy');
      const request = pickFeedbackRequest(input);
      // Crash reports and ratings must be anonymous.
      if (!request || (!anonymous && ['crash', 'rating'].includes(request.kind))) return failed('invalid');
      return server.isConfigured ? alone(() => deliver(request, anonymous)) : failed('unavailable');
    },

    async mine(): Promise<OkAnswer<{ items: unknown[] }>> {
      const answer = await inquire('mine');
      if (answer && !answer.ok) return answer;
      const items = asRecord(answer?.value)?.items;
      return { ok: true, items: Array.isArray(items) ? items.slice(0, MAX_ITEMS) : [] };
    },

    /** One inquiry with its messages. After this request the server counts its answers as read. */
    async thread(id: unknown): Promise<OkAnswer<{ thread: unknown }>> {
      if (!isInquiryId(id)) return failed('invalid');
      const answer = (await inquire(`thread&id=${id}`)) ?? failed('not-found');
      if (!answer.ok) return answer;
      return asRecord(answer.value) ? { ok: true, thread: answer.value } : failed('failed');
    },

    async reply(id: unknown, typed: unknown): Promise<OkAnswer<{ reopened: boolean }>> {
      const text = normalizeInquiryReply(typed);
      if (text === null || !isInquiryId(id)) return failed('invalid');
      if (sending) return failed('busy');
      const answer = (await alone(() => inquire('reply', { id, text }))) ?? failed('not-found');
      return answer.ok ? { ok: true, reopened: asRecord(answer.value)?.reopened === true } : answer;
    },
  };
}
