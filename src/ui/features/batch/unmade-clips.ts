// Offers at the next start the clips that a batch couldn't export before the application quit. Finished files are kept,
// because exporting all clips again would duplicate them.
import type { QxDesktop } from '#bridge/contract.ts';
import type { UnmadeClips } from '#exports/batch/unmade-clips.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { JobRow } from '#shell/stores/job-board.ts';
import type { Store } from '#ui/kit/state/store.ts';
import { type BatchState, isStopped, stoppedClip } from './batch-state.ts';
import { type BatchView, cardsOf } from './batch-store.ts';

function unmadeOf({ projectId, key, phase, asked, queued, failed, translate }: BatchState): UnmadeClips {
  const stopped = failed.filter(isStopped).map(({ clipId }) => clipId);
  // For the interrupted run, the library shows which clips were finished.
  const clipIds = new Set([...(phase === 'done' ? [] : asked), ...queued, ...stopped]);
  return { projectId, since: key, clipIds: [...clipIds], translate };
}

export function rememberUnmade(store: Store<BatchView>, note: (unmade: UnmadeClips | null) => void): void {
  let known = store.get().batch;
  store.subscribe(() => {
    const { batch } = store.get();
    if (batch === known) return;
    known = batch;
    const unmade = batch && unmadeOf(batch);
    note(unmade?.clipIds.length ? unmade : null);
  });
}

/** Waits until the core's exports have ended, because a batch continues while the page reloads. */
const endOfRenders = (jobs: Pick<QxDesktop['jobs'], 'get' | 'onState'>, projectId: string) =>
  new Promise<void>((done) => {
    const look = (rows: readonly JobRow[]) => {
      if (rows.some((row) => row.kind === 'render' && row.projectId === projectId && row.endedAt === null))
        return;
      unsubscribe();
      done();
    };
    const unsubscribe = jobs.onState(look);
    void jobs.get().then(look, () => look([]));
  });

interface OfferBridge {
  jobs: Pick<QxDesktop['jobs'], 'get' | 'onState'>;
  project: Pick<QxDesktop['project'], 'load'>;
  shorts: Pick<QxDesktop['shorts'], 'unmadeClips'> & {
    library: Pick<QxDesktop['shorts']['library'], 'list'>;
  };
}

export async function offerUnmade(
  store: Store<BatchView>,
  { jobs, project, shorts }: OfferBridge,
  { projectId, since, clipIds, translate }: UnmadeClips,
): Promise<void> {
  await endOfRenders(jobs, projectId);
  const [opened, library] = await Promise.all([project.load({ id: projectId }), shorts.library.list()]);
  if (store.get().batch) return;
  const saved = opened.ok && normalizeProject(opened.project);
  const cards = saved ? cardsOf(saved) : [];
  const films = library.ok ? library.items : [];
  const done = clipIds.flatMap((clipId) => {
    const film = films.find(
      (each) => each.projectId === projectId && each.clipId === clipId && Date.parse(each.doneAt) >= since,
    );
    if (!film?.url) return [];
    const { digest, choices, path, url } = film;
    return { clipId, digest, choices, outputPath: path, outputUrl: url };
  });
  const rest = cards
    .map(({ clipId }) => clipId)
    .filter((id) => clipIds.includes(id) && !done.some(({ clipId }) => clipId === id));
  if (rest.length === 0) return void shorts.unmadeClips.note(null);
  const failed = rest.map(stoppedClip);
  const batch = {
    projectId,
    key: since,
    phase: 'done',
    asked: clipIds,
    queued: [],
    translate,
    done,
    failed,
    folder: null,
  } as const;
  store.set({ batch, cards });
}
