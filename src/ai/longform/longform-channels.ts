import type { RequestFrame } from '#bridge/request-frame.ts';
import { isValidId } from '#shared/ids.ts';
import type { JobBoard } from '#shell/stores/job-board.ts';
import type { LongformClient } from './longform-client.ts';

interface LongformServices {
  client: LongformClient;
  jobBoard: Pick<JobBoard, 'track'>;
  /** Called when a plan has arrived. */
  onPlan(): void;
}

export function registerLongformChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  { client, jobBoard, onPlan }: LongformServices,
): void {
  handle('qx:shorts:longform:supported', () => client.supported());
  handle('qx:shorts:longform:plan', async (_event, payload) => {
    const projectId = isValidId(payload?.projectId) ? payload.projectId : undefined;
    const answer = await jobBoard.track({ kind: 'longform', projectId }, () =>
      client.plan(payload, { tag: projectId }),
    );
    if (answer.ok) onPlan();
    return answer;
  });
  handle('qx:shorts:longform:cancel', (_event, payload) => {
    if (isValidId(payload?.projectId)) client.cancel(payload.projectId);
  });
}
