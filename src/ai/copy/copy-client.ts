import type { Health, ServerAnswer } from '#server/own-server.ts';
import { failed } from '#shared/answer.ts';
import { pickCopyRequest } from '#shared/copy-types.ts';
import { asRecord } from '#shared/record.ts';
import { type AiServer, offers } from '../ai-server.ts';
import { isOneOf } from '../create/field-rules.ts';
import { LIMIT_WORDS } from '../create/pick-job.ts';
import type { CopyAnswer } from './requests.ts';

const TIMEOUT_MS = 30_000;
const MAX_RESPONSE_BYTES = 65_536;
const SUPPORT_KEEP = { keepMs: 300_000, failKeepMs: 300_000 };

function reasonOf(answer: ServerAnswer, isPrefill: boolean): string {
  if (answer.kind === 'no-token') return 'auth';
  if (answer.kind === 'no-space') return 'space';
  if (answer.kind === 'ok' || answer.kind === 'too-big') return 'failed';
  if (answer.kind !== 'refused' || answer.status === 404) return 'unavailable';
  if (answer.status === 401) return 'auth';
  const error = asRecord(answer.body)?.error;
  if (!isPrefill) return isOneOf(LIMIT_WORDS, error) ? error : 'failed';
  if (answer.status !== 503) return 'failed';
  return error === 'off' ? 'unsupported' : error === 'unavailable' ? error : 'failed';
}

export type CopyClient = ReturnType<typeof createCopyClient>;

export function createCopyClient(server: AiServer) {
  /**
   * The last status report that wrongly offered text written ahead. Requests for such text stop until the next report.
   */
  let withdrawn: Health | null = null;
  const readHealth = () => server.health(SUPPORT_KEEP);

  async function prefillSupported(): Promise<boolean> {
    const health = await readHealth();
    return health !== withdrawn && offers(health, 'copy') && offers(health, 'copy-prefill');
  }

  return {
    supported: async () => offers(await readHealth(), 'copy'),
    prefillSupported,

    async generate(payload: unknown): Promise<CopyAnswer> {
      const request = pickCopyRequest(payload);
      if (!request) return failed('invalid');
      if (!server.isConfigured) return failed('unavailable');
      if (request.prefill && !(await prefillSupported())) return failed('unsupported');
      const answer = await server.call({
        path: '/api/copy',
        json: request,
        bearer: 'required',
        timeoutMs: TIMEOUT_MS,
        maxBytes: MAX_RESPONSE_BYTES,
      });
      if (answer.kind === 'ok' && answer.body && typeof answer.body === 'object')
        return { ok: true, result: answer.body };
      const reason = reasonOf(answer, request.prefill === true);
      if (reason === 'unsupported') withdrawn = await readHealth();
      return failed(reason);
    },
  };
}
