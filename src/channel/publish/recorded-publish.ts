import { quickFingerprint } from '#kit/quick-fingerprint.ts';
import type { PublishAnswer, PublishRequest } from '#shared/social.ts';
import type { PublishLedger } from './publish-ledger.ts';
import type { SocialClient } from './social-client.ts';

interface RecordedPublishOptions {
  client: Pick<SocialClient, 'publish'>;
  ledger: Pick<PublishLedger, 'begin' | 'settle'>;
  /** A publish has ended, for which an update may have waited. */
  onEnded(): void;
}

/** Every publish goes through here. The ledger never holds one up: without a row it still goes out. */
export function createRecordedPublish({ client, ledger, onEnded }: RecordedPublishOptions) {
  let publishesActive = 0;

  async function publishRecorded(request: PublishRequest, retryOf?: string): Promise<PublishAnswer> {
    const { filePath, accountId, platform, ...payload } = request;
    publishesActive += 1;
    try {
      const rowId = await quickFingerprint(filePath)
        .then((fingerprint) => ledger.begin({ fingerprint, filePath, accountId, platform, payload, retryOf }))
        .catch(() => null);
      const answer = await client.publish(request);
      if (rowId && (answer.ok || !answer.uncertain))
        await ledger.settle(rowId, answer.ok ? { jobId: answer.job.id } : { drop: true }).catch(() => {});
      return answer;
    } finally {
      publishesActive -= 1;
      onEnded();
    }
  }

  return { publishRecorded, isBusy: () => publishesActive > 0 };
}
