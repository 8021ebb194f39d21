import { registerShare } from '#channel/share/share-channels.ts';
import { createShareClient } from '#channel/share/share-client.ts';
import type { Concern } from '../../concerns.ts';
import type { Core } from '../../core.ts';

/** Makes links with which others can review finished films. */
export function buildShare(core: Core): Concern {
  const { slots, server, objectStore } = core;
  const library = slots.exportLibrary;
  const client = createShareClient({ server, put: objectStore.put });
  core.busyTests.set(client.busy, 'upload');
  return {
    register: (frame) =>
      registerShare(frame, {
        client,
        library,
        onUploadEnded: () => slots.appHello.pushAppHello(),
        log: (line) => core.log('share', line),
      }),
    stop: () => void client.cancel(),
  };
}
