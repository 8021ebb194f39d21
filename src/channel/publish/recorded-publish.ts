import { notSaved } from '#kit/not-saved.ts';
import { quickFingerprint } from '#kit/quick-fingerprint.ts';
import { createRunCount } from '#kit/run-count.ts';
import type { PublishAnswer, PublishRequest } from '#shared/social.ts';
import type { PublishLedger } from './publish-ledger.ts';
import type { SocialClient } from './social-client.ts';

interface RecordedPublishOptions {
  client: Pick<SocialClient, 'publish'>;
  ledger: Pick<PublishLedger, 'begin' | 'settle'>;
  /** Called when an upload has ended, because an update may be waiting for that. */
  onEnded(): void;
}

/** Makes the function for all publishing. If the record can't be written, the video is still sent. */
export function createRecordedPublish({ client, ledger, onEnded }: RecordedPublishOptions) {
  const publishes = createRunCount();

  async function publish(request: PublishRequest, retryOf?: string): Promise<PublishAnswer> {
    const { filePath, accountId, platform, ...payload } = request;
    const rowId = await quickFingerprint(filePath)
      .then((fingerprint) => ledger.begin({ fingerprint, filePath, accountId, platform, payload, retryOf }))
      .catch(() => null);
    const answer = await client.publish(request);
    if (rowId && (answer.ok || !answer.uncertain))
      await ledger
        .settle(rowId, answer.ok ? { jobId: answer.job.id } : { drop: true })
        .catch(notSaved("sent post's state"));
    return answer;
  }

  return {
    publishRecorded: (request: PublishRequest, retryOf?: string): Promise<PublishAnswer> =>
      publishes.during(() => publish(request, retryOf)).finally(onEnded),
    isBusy: publishes.isRunning,
  };
}
