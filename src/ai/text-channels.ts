// The channels that send the user's text to the server: translation, written texts and typed requests.
import type { RequestFrame } from '#bridge/request-frame.ts';
import type { UsageKind, UsageUnit } from '#server/requests.ts';
import { asRecord } from '#shared/record.ts';
import { isTranslateRequest } from '#shared/translation.ts';
import type { CopyClient } from './copy/copy-client.ts';
import type { SayClient } from './say/say-client.ts';
import type { TranslateClient } from './translate/translate-client.ts';

/** Whether a request counts towards the user's limit. Text that is written ahead doesn't, nor do comments and help. */
function copyUsesQuota(request: unknown): boolean {
  const { kind, prefill } = asRecord(request) ?? {};
  return !prefill && kind !== 'comments' && kind !== 'help';
}

interface TextChannelServices {
  translateClient: TranslateClient;
  copyClient: CopyClient;
  sayClient: SayClient;
  noteUsage(kind: UsageKind, amount: number, unit: UsageUnit): unknown;
  aiUsed(kind: 'translate'): void;
}

export function registerTextChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  { translateClient, copyClient, sayClient, noteUsage, aiUsed }: TextChannelServices,
): void {
  handle('qx:shorts:translate:languages', translateClient.languages);
  handle('qx:shorts:translate', async (_event, request) => {
    const answer = await translateClient.translate(request);
    if (answer.ok && isTranslateRequest(request)) {
      noteUsage(
        'translate',
        request.lines.reduce((sum, { text }) => sum + text.length, 0),
        'chars',
      );
      aiUsed('translate');
    }
    return answer;
  });

  handle('qx:shorts:copy:supported', copyClient.supported);
  handle('qx:shorts:copy:prefill-supported', copyClient.prefillSupported);
  handle('qx:shorts:copy:generate', async (_event, request) => {
    const answer = await copyClient.generate(request);
    if (answer.ok && copyUsesQuota(request)) {
      void copyClient.metered().then((isMetered) => isMetered && noteUsage('copy', 1, 'count'));
    }
    return answer;
  });

  handle('qx:shorts:say:supported', sayClient.supported);
  handle('qx:shorts:say:ask', (_event, body) => sayClient.ask(body));
  handle('qx:shorts:say:cancel', sayClient.cancel);
}
