import { createPublishLedger, seenMarks } from '#channel/publish/publish-ledger.ts';
import { createRecordedPublish } from '#channel/publish/recorded-publish.ts';
import { createRetryRunner } from '#channel/publish/retry-runner.ts';
import { registerSocialChannels } from '#channel/publish/social-channels.ts';
import { createSocialClient } from '#channel/publish/social-client.ts';
import type { Concern } from '../../concerns.ts';
import type { Core } from '../../core.ts';
import { devBlobPut } from '../../dev-stock-fetch.ts';

/** Posts to the social platforms and records the posts. */
export function buildPublish(core: Core): Concern {
  const { slots } = core;
  const { madeFiles } = slots;
  const ledger = createPublishLedger({ filePath: core.inUserData('publish-ledger.json') });
  slots.publishLedger = ledger;
  slots.readSeenMarks = async () => {
    const { entries, unreadable } = await ledger.snapshot();
    return unreadable ? null : (fingerprint) => seenMarks(entries, fingerprint);
  };
  const client = createSocialClient({ server: core.server, putImpl: devBlobPut(core) });
  const { publishRecorded, isBusy } = createRecordedPublish({
    client,
    ledger,
    onEnded: () => slots.appHello.pushAppHello(),
  });
  core.busyTests.set(isBusy, 'upload');
  const runner = createRetryRunner({ ledger, client, publish: publishRecorded });

  return {
    register: (frame) =>
      registerSocialChannels(frame, {
        client,
        ledger,
        runner,
        publishRecorded,
        madeFiles,
        readFilms: async () => (await slots.exportLibrary.snapshot()).entries,
        dataDeletionUrl: core.brand.dataDeletionUrl,
        openExternal: core.openExternal,
        showItem: (path) => void (core.args.smokeOutputDir || core.os.showItem(path)),
        onPublished: (post) => core.capture('upload_scheduled', post),
      }),
    idle: ledger.idle,
  };
}
