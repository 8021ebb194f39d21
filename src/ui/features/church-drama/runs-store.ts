// Drama runs and their progress. Once it has been read, the store follows the core, also while other screens are shown.
import type { EpisodeProgress, StepKind } from '#church/drama/drama-types.ts';
import type { DramaPushes, OfEpisode, ShownRun } from '#church/drama/requests.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { refreshAuth } from '#ui/account/auth-store.ts';
import { signedCall } from '#ui/account/signed-call.ts';
import { pressed, tellFailedPress } from '#ui/kit/popups/failed-press.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { go, placeNow } from '#ui/places/place.ts';
import { projectOfEpisode } from './episode-project.ts';
import { dramaReasonText } from './ko-drama.ts';

export interface EpisodeState {
  progress?: EpisodeProgress;
  /** The user's request that the core hasn't finished yet. */
  doing?: { what: StepKind; index: number } | { what: 'rebuild' | 'open' };
  failure?: string;
  /** The wish of a new picture that failed, so that the user needn't type it again. */
  refused?: { what: StepKind; index: number; note: string };
}

export const runsStore = createStore({
  /** Null until they are read. */
  runs: null as ShownRun[] | null,
  isUnlisted: false,
  /** Keyed by `episodeKey`. */
  episodes: {} as Record<string, EpisodeState | undefined>,
  /**
   * For each run, whether the user asked to stop or resume it. Kept until the run stops, because a waiting run reports
   * nothing itself.
   */
  asked: {} as Record<string, 'stop' | 'resume' | undefined>,
});

const church = () => qxDesktop!.church!;
export const episodeKey = ({ runId, item }: OfEpisode) => `${runId} ${item}`;

const runOf = (runId: string) => runsStore.get().runs?.find((run) => run.runId === runId);

function changeEpisode(episode: OfEpisode, change: EpisodeState): void {
  const { episodes } = runsStore.get();
  const key = episodeKey(episode);
  runsStore.set({ episodes: { ...episodes, [key]: { ...episodes[key], ...change } } });
}

const noteAsked = (runId: string, what?: 'stop' | 'resume') =>
  runsStore.set({ asked: { ...runsStore.get().asked, [runId]: what } });

function hear(event: DramaPushes['church:drama-progress']): void {
  const { runId } = event;
  const isLook = (progress?: object) => progress !== undefined && 'castWait' in progress;
  // The look at the cast is told every second.
  const isKnown =
    'item' in event && isLook(event) && isLook(runsStore.get().episodes[episodeKey(event)]?.progress);
  if ('item' in event) {
    changeEpisode(event, { progress: event });
    // Once the episode goes on, a portrait that couldn't be redrawn says nothing about it any more.
    if (!isLook(event)) changeEpisode(event, { failure: undefined });
  } else {
    noteAsked(runId);
    for (const { index } of runOf(runId)?.items ?? [])
      changeEpisode({ runId, item: index }, { progress: undefined });
    if (event.step === 'paused' && event.reason === 'auth') void refreshAuth();
  }
  if (!('ratio' in event || isKnown)) void reloadRuns();
}

/**
 * The video that this page has last given to the project of an episode. An earlier one comes back under its own name when
 * a scene is taken back.
 */
const given = new Map<string, string | null>();

/** A project receives a redrawn video at once, because the user may go on with it from the home screen. */
function giveNewVideos(runs: readonly ShownRun[]): void {
  for (const { runId, items } of runs)
    for (const { index, video, videoUrl, isProjectOld } of items) {
      const episode = { runId, item: index };
      if (!isProjectOld || !videoUrl || given.get(episodeKey(episode)) === video) continue;
      given.set(episodeKey(episode), video);
      void projectOfEpisode(qxDesktop!, episode, { mayCreate: false }).catch(() => {});
    }
}

let turn = 0;

export async function reloadRuns(): Promise<void> {
  if (turn === 0) church().onDramaProgress(hear);
  turn += 1;
  const asked = turn;
  const answer = await church()
    .dramaRuns()
    .catch(() => null);
  if (asked !== turn) return;
  runsStore.set(answer?.ok ? { runs: answer.runs, isUnlisted: false } : { isUnlisted: true });
  if (answer?.ok) giveNewVideos(answer.runs);
}

export async function stopRun(runId: string): Promise<void> {
  noteAsked(runId, 'stop');
  const isAsked = await pressed(church().dramaStop({ runId }));
  await reloadRuns();
  // The run may have ended a moment before.
  if (!isAsked || runOf(runId)?.status !== 'running') noteAsked(runId);
}

export async function resumeRun(runId: string): Promise<void> {
  noteAsked(runId, 'resume');
  const answer = await signedCall(() => church().dramaResume({ runId }));
  if (!answer.ok) noteAsked(runId);
  // Who closes the sign-in knows why nothing happens.
  if (!answer.ok && answer.reason !== 'auth') tellFailedPress(dramaReasonText(answer.reason));
  await reloadRuns();
}

export const acceptCast = (runId: string) => church().dramaCastOk({ runId });

/** Less than the look at the cast takes. */
const LOOK_ON_MS = 20_000;

/** Keeps the scenes from being drawn while the user is asked about a portrait. Returns what ends that. */
export function lookOn(episode: OfEpisode): () => void {
  const tell = () =>
    void church()
      .dramaCastOk({ ...episode, isAsked: true })
      .catch(() => {});
  tell();
  const timer = setInterval(tell, LOOK_ON_MS);
  return () => clearInterval(timer);
}

async function doing(
  episode: OfEpisode,
  what: EpisodeState['doing'],
  work: () => Promise<OkAnswer>,
): Promise<boolean> {
  changeEpisode(episode, { doing: what, failure: undefined });
  const answer = await work().catch(() => failed('failed'));
  await reloadRuns();
  changeEpisode(episode, { doing: undefined, failure: answer.ok ? undefined : (answer.reason ?? 'failed') });
  // Clears the progress of a rebuild only. A run clears its own progress when it ends.
  if (/build|done/.test(runsStore.get().episodes[episodeKey(episode)]?.progress?.step ?? ''))
    changeEpisode(episode, { progress: undefined });
  return answer.ok;
}

export async function redraw(episode: OfEpisode, what: StepKind, index: number, note: string): Promise<void> {
  const isDrawn = await doing(episode, { what, index }, () =>
    signedCall(() => church().dramaRedraw({ ...episode, what, index, note })),
  );
  changeEpisode(episode, { refused: isDrawn ? undefined : { what, index, note } });
}

/** With a scene, that one is shown again as before. */
export const rebuild = (episode: OfEpisode, scene?: number) =>
  doing(episode, { what: 'rebuild' }, () => church().dramaRebuild({ ...episode, scene }));

export const openEpisode = (episode: OfEpisode) =>
  doing(episode, { what: 'open' }, async () => {
    const open = () => projectOfEpisode(qxDesktop!, episode);
    let answer = await open();
    // The video may have been deleted with the project. It is joined again from its parts, which costs nothing.
    if (!answer.ok && answer.reason === 'no-video' && (await church().dramaRebuild(episode)).ok)
      answer = await open();
    if (answer.ok && placeNow().screen === 'church-drama')
      go({ screen: 'editor', projectId: answer.projectId });
    return answer;
  });
