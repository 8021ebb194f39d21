import { LONGFORM_TARGETS, MAX_LONGFORM_MUST_INCLUDE } from '#editing/longform/plan.ts';
import type { TimedLine } from '#editing/script/caption-lines.ts';
import { failed } from '#shared/answer.ts';
import { between, type Clean, oneOf, recordOf, text } from '#shared/project/checks/fields.ts';
import { asRecord } from '#shared/record.ts';
import { type AiServer, offers } from '../ai-server.ts';
import { createRunningCalls } from '../running-calls.ts';
import type { LongformAnswer, LongformRequest } from './requests.ts';

export const PLAN_PATH = '/api/longform-plan';
const TIMEOUT_MS = 70_000;
const MAX_RESPONSE_BYTES = 524_288;
const HEALTH_KEEP = { keepMs: 300_000, failKeepMs: 30_000 };
const MAX_LONGFORM_SENTENCES = 6000;
const MAX_LONGFORM_SENTENCE_CHARS = 2000;

/** Reasons for a failure, by the kind of the answer or by its HTTP status. */
const REASONS: Partial<Record<string | number, string>> = {
  'no-token': 'auth',
  'no-space': 'space',
  401: 'auth',
  404: 'unavailable',
  stopped: 'cancelled',
  'too-big': 'failed',
};

const time = between(0, Number.MAX_VALUE);
const sentence = recordOf<TimedLine>(
  { text: text(1, MAX_LONGFORM_SENTENCE_CHARS), start: time, end: time },
  { required: ['text', 'start', 'end'] },
);
const sentences: Clean<TimedLine[]> = (value) => {
  if (!Array.isArray(value) || value.length === 0 || value.length > MAX_LONGFORM_SENTENCES) return null;
  const lines = value.map(sentence);
  return lines.every((line): line is TimedLine => line !== null && line.end > line.start) ? lines : null;
};
const request = recordOf<LongformRequest>(
  {
    sentences,
    target: oneOf(LONGFORM_TARGETS),
    language: text(1, 16),
    mustInclude: text(0, MAX_LONGFORM_MUST_INCLUDE),
    writeLanguage: text(2, 16),
  },
  { required: ['sentences', 'target', 'language'], strict: 'all' },
);

/** The known fields of the page's request; null when any is invalid. */
function pickLongformRequest(body: unknown): LongformRequest | null {
  const picked = request(body);
  if (picked?.mustInclude === '') delete picked.mustInclude;
  return picked;
}

export const planIn = (answer: unknown) => asRecord(asRecord(answer)?.plan);

export type LongformClient = ReturnType<typeof createLongformClient>;

/** Asks the server which parts of a long video to keep. Never rejects. */
export function createLongformClient(server: AiServer, { timeoutMs = TIMEOUT_MS } = {}) {
  const calls = createRunningCalls();

  async function ask(json: LongformRequest, signal: AbortSignal, place?: unknown): Promise<LongformAnswer> {
    const limits = { timeoutMs, maxBytes: MAX_RESPONSE_BYTES, signal };
    const answer = await server.call({ path: PLAN_PATH, json, place, bearer: 'required', ...limits });
    if (place && answer.isComing) return failed('late');
    if (answer.kind === 'refused') return failed(REASONS[answer.status] ?? 'failed');
    if (answer.kind !== 'ok') return failed(REASONS[answer.kind] ?? 'unavailable');
    const plan = planIn(answer.body);
    return plan ? { ok: true, plan } : failed('failed');
  }

  return {
    supported: async () => offers(await server.health(HEALTH_KEEP), 'longform-plan'),
    /** `place` tells where a plan belongs that comes without another press. */
    async plan(
      body: unknown,
      { tag, place }: { tag?: string; place?: unknown } = {},
    ): Promise<LongformAnswer> {
      const json = pickLongformRequest(body);
      return json ? calls.run(tag, (signal) => ask(json, signal, place)) : failed('invalid');
    },
    cancel: calls.cancel,
  };
}
