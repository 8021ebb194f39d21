import { createCopyClient } from '#ai/copy/copy-client.ts';
import { createSayClient } from '#ai/say/say-client.ts';
import { registerTextChannels } from '#ai/text-channels.ts';
import { createTranslateClient } from '#ai/translate/translate-client.ts';
import type { Concern } from '../../concerns.ts';
import type { Core } from '../../core.ts';

/** Handles the server's text functions: translating captions, writing copy and reading typed requests. */
export function buildTexts({ server, slots, capture }: Core): Concern {
  const aiUsed = (kind: 'translate' | 'say') => capture('ai_used', { kind });
  const translateClient = createTranslateClient(server);
  const copyClient = createCopyClient(server);
  const sayClient = createSayClient(server, {
    supported: () => slots.recommendClient.supportsSay(),
    onAnswered: () => aiUsed('say'),
  });
  return {
    register: (frame) => registerTextChannels(frame, { translateClient, copyClient, sayClient, aiUsed }),
    stop: sayClient.cancel,
  };
}
