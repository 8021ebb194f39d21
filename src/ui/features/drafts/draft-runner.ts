// Takes queued videos from the core, one at a time, whatever screen is open. It must not wait for animation frames,
// because a minimised window gets none.
import type { QxDesktop } from '#bridge/contract.ts';
import type { DraftReason } from '#channel/drafts/draft-rules.ts';
import type { AutoDraftState, TakenItem } from '#channel/drafts/requests.ts';
import { newId } from '#shared/project/project-types.ts';
import { DRAFT_REASONS } from '#ui/features/home/ko-home.ts';
import type { InboxNotice } from '#ui/features/inbox/inbox-store.ts';
import type { Readable } from '#ui/kit/state/store.ts';
import { AUTO_DRAFT_COPY } from './ko-drafts.ts';

const RETRY_MS = 60_000;

export type WorkResult = { ok: true; clips: number } | { ok: false; reason: DraftReason };

interface RunnerOptions {
  autoDraft: Pick<QxDesktop['shorts']['autoDraft'], 'take' | 'finish'>;
  held: Pick<QxDesktop['held'], 'drop'>;
  work(item: TakenItem, projectId: string): Promise<WorkResult>;
  pushNotices(notices: readonly InboxNotice[]): void;
}

function autoDraftNotice(result: WorkResult, projectId: string): InboxNotice {
  const at = new Date().toISOString();
  const { made, failed } = AUTO_DRAFT_COPY;
  if (result.ok) {
    const target = { screen: 'project', id: projectId } as const;
    return { id: `draft-made:${projectId}`, kind: 'draft-made', at, text: made, target };
  }
  const text = result.reason === 'failed' ? failed : `${failed} · ${DRAFT_REASONS[result.reason]}`;
  return { id: `draft-failed:${projectId}`, kind: 'draft-failed', at, text };
}

/** Returns whether a video was taken, however its draft ended. Never throws. */
async function runAutoDraftOnce({ autoDraft, held, work, pushNotices }: RunnerOptions): Promise<boolean> {
  const projectId = newId();
  const taken = await autoDraft.take({ projectId }).catch(() => null);
  if (!taken || !('item' in taken)) return false;
  const { item } = taken;
  const result = await work(item, projectId).catch((): WorkResult => ({ ok: false, reason: 'failed' }));
  // The stored transcript isn't needed any more: the project contains it, or there is no project.
  await held.drop({ projectId, kind: 'transcript' }).catch(() => {});
  const ended = await autoDraft
    .finish({ ticket: item.ticket, projectId, clips: 0, ...result })
    .catch(() => null);
  if (!ended?.requeued) pushNotices([autoDraftNotice(result, projectId)]);
  return true;
}

/** Returns a function that makes the runner check at once instead of after a minute. */
export function startDraftRunner(drafts: Readable<{ state: AutoDraftState | null }>, options: RunnerOptions) {
  const inputs = () => {
    const { queued = 0, working = false } = drafts.get().state ?? {};
    return queued > 0 || working ? `${queued} ${working}` : null;
  };
  let known = inputs();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isRunning = false;
  let wasWoken = false;

  async function look(): Promise<void> {
    wasWoken = true;
    if (isRunning) return;
    clearTimeout(timer);
    isRunning = true;
    // The core reports a new state before it returns, so changes during a run are checked when it ends.
    while (wasWoken && inputs() !== null) {
      wasWoken = false;
      if (await runAutoDraftOnce(options)) wasWoken = true;
    }
    isRunning = false;
    if (inputs() !== null) timer = setTimeout(look, RETRY_MS);
  }

  drafts.subscribe(() => {
    if (inputs() === known) return;
    known = inputs();
    void look();
  });
  void look();
  return look;
}
