// The channels that send the user's text to the server: translation, written texts and typed requests.
import type { RequestFrame } from '#bridge/request-frame.ts';
import type { CopyClient } from './copy/copy-client.ts';
import type { SayClient } from './say/say-client.ts';
import type { TranslateClient } from './translate/translate-client.ts';

interface TextChannelServices {
  translateClient: TranslateClient;
  copyClient: CopyClient;
  sayClient: SayClient;
  aiUsed(kind: 'translate'): void;
}

export function registerTextChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  { translateClient, copyClient, sayClient, aiUsed }: TextChannelServices,
): void {
  handle('qx:shorts:translate:languages', translateClient.languages);
  handle('qx:shorts:translate', async (_event, request) => {
    const answer = await translateClient.translate(request);
    if (answer.ok) aiUsed('translate');
    return answer;
  });

  handle('qx:shorts:copy:supported', copyClient.supported);
  handle('qx:shorts:copy:prefill-supported', copyClient.prefillSupported);
  handle('qx:shorts:copy:generate', (_event, request) => copyClient.generate(request));

  handle('qx:shorts:say:supported', sayClient.supported);
  handle('qx:shorts:say:ask', (_event, body) => sayClient.ask(body));
  handle('qx:shorts:say:cancel', sayClient.cancel);
}
