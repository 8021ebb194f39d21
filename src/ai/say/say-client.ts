// Asks the server about typed requests that the page's own rules don't understand.
import type { ServerAnswer } from '#server/own-server.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { asRecord } from '#shared/record.ts';
import {
  cleanSayReply,
  pickSayRequest,
  SAY_TIMEOUT_MS,
  type SayReply,
  type SayRequest,
} from '#shared/say-types.ts';
import type { AiServer } from '../ai-server.ts';

const MAX_REPLY_BYTES = 65_536;
const STATUS_REASONS: Record<number, string> = { 401: 'signed-out', 404: 'off', 409: 'repeat' };

function reasonOf(answer: ServerAnswer): string {
  if (answer.kind === 'stopped') return 'cancelled';
  if (answer.kind === 'no-token') return 'signed-out';
  if (answer.kind === 'no-space') return 'space';
  if (answer.kind !== 'refused') return 'failed';
  if (answer.status === 503 && asRecord(answer.body)?.error === 'off') return 'off';
  return STATUS_REASONS[answer.status] ?? 'failed';
}

export type SayClient = ReturnType<typeof createSayClient>;

interface SayServices {
  /** Whether this feature is switched on at the server. */
  supported(): Promise<boolean>;
  /** Called once for each request that the server has answered, even if several presses waited for it. */
  onAnswered(): void;
}

export function createSayClient(server: AiServer, { supported, onAnswered }: SayServices) {
  const sayJoins = new Map<string, Promise<OkAnswer<SayReply>>>();
  let running = new AbortController();

  async function call(request: SayRequest, signal: AbortSignal): Promise<OkAnswer<SayReply>> {
    const answer = await server.call({
      path: '/api/say',
      json: request,
      bearer: 'required',
      timeoutMs: SAY_TIMEOUT_MS,
      maxBytes: MAX_REPLY_BYTES,
      signal,
    });
    if (answer.kind !== 'ok' || !Array.isArray(asRecord(answer.body)?.steps)) return failed(reasonOf(answer));
    onAnswered();
    return { ok: true, ...cleanSayReply(answer.body) };
  }

  return {
    supported,

    async ask(body: unknown): Promise<OkAnswer<SayReply>> {
      // The signal is read before anything waits, so that the request can be cancelled at any time.
      const { signal } = running;
      if (!server.isConfigured) return failed('no-server');
      if (!(await supported())) return failed('off');
      const request = pickSayRequest(body);
      if (!request) return failed('failed');
      const key = JSON.stringify({ text: request.text, language: request.language, facts: request.facts });
      const joined = sayJoins.get(key) ?? call(request, signal).finally(() => sayJoins.delete(key));
      sayJoins.set(key, joined);
      return joined;
    },

    /** Stops all running requests. */
    cancel(): void {
      running.abort();
      running = new AbortController();
    },
  };
}
