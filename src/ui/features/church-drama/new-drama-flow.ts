// The choices for a new drama. The store outlives the screen, because the proposals cost money.
import {
  type DramaLook,
  EPISODE_SECONDS,
  MAX_EPISODES,
  MAX_PICK_SENTENCES,
} from '#church/drama/drama-types.ts';
import type { ShownRun } from '#church/drama/requests.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { same } from '#shared/project/checks/fields.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { Clip, Project } from '#shared/project/project-types.ts';
import { signedCall } from '#ui/account/signed-call.ts';
import { withHeldTranscript } from '#ui/features/prepare/held-transcript.ts';
import { askForOthers, keepAnswer, noteSaved, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { isStoryOf, type Proposal, piecesOf, proposalOf } from './episodes.ts';
import { reloadRuns, runsStore } from './runs-store.ts';

/** At most this many projects are checked, because each must be read completely. */
const MOST_TRIED = 10;
const UNASKED = { proposals: [] as Proposal[], picked: [] as number[], failure: null as string | null };

export const newDrama = createStore({
  projectId: '',
  /** Null until it is read. */
  project: null as Project | null,
  /** Empty for the whole sermon. */
  clipId: '',
  ...UNASKED,
  look: { style: 'watercolor', mode: 'mix', model: 'basic' } as DramaLook,
  busy: null as 'finding' | 'starting' | null,
});

/** The stories that were found and paid for, by sermon and clip. They outlive the application. */
const PICKS_KEY = 'drama-picks';
const madeForOf = (projectId: string, clipId = '') => `${projectId} ${clipId}`;

const proposalsOf = (project: Project, picks: readonly unknown[], clip?: Clip) =>
  picks.flatMap((pick) => proposalOf(project, pick, clip) ?? []);

/** Whether the story has a drama, finished or not. Nothing can be continued of one that failed. */
export const isMade = (runs: readonly ShownRun[], story: Proposal) =>
  runs.some(({ items }) => items.some((item) => item.status !== 'failed' && isStoryOf(item, story)));

/** Once one of the stories has a drama, the user may have come back for that one, so nothing else is picked for him. */
function firstPicked(proposals: readonly Proposal[]): number[] {
  const { runs } = runsStore.get();
  return runs && !proposals.some((story) => isMade(runs, story)) ? [0] : [];
}

/** Shows the stories that were found before. Returns whether there are any. */
function showFound(): boolean {
  const { project, projectId, clipId } = newDrama.get();
  const picks = readAnswers<unknown[]>(PICKS_KEY)[madeForOf(projectId, clipId)];
  const clip = project?.clips.find(({ id }) => id === clipId);
  const proposals = project && picks ? proposalsOf(project, picks, clip) : [];
  if (proposals.length === 0) return false;
  newDrama.set({ proposals, picked: firstPicked(proposals) });
  return true;
}

/** Why no story can be found in a project. The search would be paid for all the same. */
function lackOf({ source, transcript }: Project): string | null {
  if (source && source.durationSeconds < EPISODE_SECONDS.min) return 'short-video';
  return transcript?.sentences.length ? null : 'no-words';
}

/** Returns a failure for a project that can't be used. */
async function readSermon(id: string): Promise<Pick<ReturnType<typeof newDrama.get>, 'project' | 'failure'>> {
  const loaded = await qxDesktop!.project.load({ id }).catch(() => failed('failed'));
  if (!loaded.ok) return { project: null, failure: loaded.reason ?? 'failed' };
  const stored = normalizeProject(loaded.project);
  if (!stored) return { project: null, failure: 'corrupt' };
  const project = await withHeldTranscript(stored);
  const lack = loaded.sourceStatus === 'missing' ? 'source' : lackOf(project);
  return { project: lack ? null : project, failure: lack };
}

/** Reads the project again. Existing proposals stay when the choice hasn't changed. */
export async function chooseSermon(projectId: string, clipId = ''): Promise<void> {
  const before = newDrama.get();
  const isOther = before.projectId !== projectId || before.clipId !== clipId;
  if (before.projectId !== projectId) newDrama.set({ project: null });
  if (isOther) newDrama.set({ projectId, clipId, ...UNASKED });
  const [sermon] = await Promise.all([readSermon(projectId), runsStore.get().runs ?? reloadRuns()]);
  const now = newDrama.get();
  if (now.projectId !== projectId) return;
  newDrama.set(sermon);
  if (isOther && now.clipId === clipId) showFound();
}

/** Chooses the newest project with a sermon. Songs and films without footage are projects, too, but contain no sermon. */
export async function chooseNewestSermon(projectIds: readonly string[]): Promise<void> {
  const { projectId } = newDrama.get();
  let chosen = projectIds[0]!;
  for (const id of projectIds.slice(0, MOST_TRIED)) {
    const { project } = await readSermon(id);
    if (!project || project.source?.scratch) continue;
    chosen = id;
    break;
  }
  if (newDrama.get().projectId === projectId) await chooseSermon(chosen);
}

async function proposalsFor(project: Project, clip?: Clip): Promise<OkAnswer<{ proposals: Proposal[] }>> {
  if (clip && !proposalOf(project, null, clip)) return failed('too-short');
  const { section, sectionInFile, originalTitle } = project.source!;
  const range = section && sectionInFile && { start: section.from, end: section.to };
  const pieces = clip && piecesOf(clip);
  const only = pieces && {
    start: Math.min(...pieces.map(({ start }) => start)),
    end: Math.max(...pieces.map(({ end }) => end)),
  };
  const all = project.transcript!.sentences.map(({ text, start, end }) => ({ text, start, end }));
  // When a recording is too long for one request, only sentences from the wanted range on are sent.
  const from = all.length > MAX_PICK_SENTENCES ? ((only ?? range)?.start ?? 0) : 0;
  const sentences = all.filter(({ end }) => end >= from).slice(0, MAX_PICK_SENTENCES);
  const title = originalTitle ?? project.name;
  const answer = await askForOthers(() =>
    signedCall(() => qxDesktop!.church!.dramaPick({ projectId: project.id, sentences, range, only, title })),
  );
  if (!answer.ok) return answer;
  const found = 'only' in answer ? [answer.only] : clip ? [answer.picks[0]] : answer.picks;
  if (proposalsOf(project, found, clip).length === 0) return failed('no-story');
  const madeFor = madeForOf(project.id, clip?.id);
  // The earlier ones are paid for, too, so they stay behind the new ones.
  const earlier = readAnswers<unknown[]>(PICKS_KEY)[madeFor] ?? [];
  const picks = [...found, ...earlier.filter((pick) => !found.some((other) => same(pick, other)))];
  keepAnswer(PICKS_KEY, madeFor, picks);
  noteSaved(answer);
  return { ok: true, proposals: proposalsOf(project, picks, clip) };
}

/** Others are searched for only while the user can see the stories that were found before. */
export async function findStories(): Promise<void> {
  const { project, projectId, clipId, proposals } = newDrama.get();
  if (!project) return;
  if (proposals.length === 0 && showFound()) return;
  newDrama.set({ ...UNASKED, busy: 'finding' });
  const answer = await proposalsFor(
    project,
    project.clips.find(({ id }) => id === clipId),
  );
  newDrama.set({ busy: null });
  if (newDrama.get().projectId !== projectId || newDrama.get().clipId !== clipId) return;
  newDrama.set(
    answer.ok
      ? { proposals: answer.proposals, picked: firstPicked(answer.proposals) }
      : { failure: answer.reason ?? 'failed' },
  );
}

export function togglePicked(index: number): void {
  const { picked } = newDrama.get();
  if (picked.includes(index)) newDrama.set({ picked: picked.filter((other) => other !== index) });
  else if (picked.length < MAX_EPISODES) newDrama.set({ picked: [...picked, index] });
}

export const dropProposals = () => newDrama.set(UNASKED);

export async function startDrama(): Promise<void> {
  const { proposals, picked, look } = newDrama.get();
  const items = proposals.flatMap((proposal, index) =>
    picked.includes(index) ? { ...proposal, ...look } : [],
  );
  newDrama.set({ busy: 'starting', failure: null });
  const answer = await signedCall(() => qxDesktop!.church!.dramaStart({ items }));
  await reloadRuns();
  newDrama.set({ busy: null, ...(answer.ok ? UNASKED : { failure: answer.reason ?? 'failed' }) });
}
