// Turns a finished episode into an ordinary project with its video, its words and one captioned clip.
import type { QxDesktop } from '#bridge/contract.ts';
import type { OfEpisode } from '#church/drama/requests.ts';
import type { DramaMaterial } from '#church/drama/run/summaries.ts';
import { projectFromSource } from '#editing/proposals/new-project.ts';
import { failed, type OkAnswer } from '#shared/answer.ts';
import { errorFailCode } from '#shared/fail-codes.ts';
import { cleanDesign } from '#shared/project/checks/design-normalize.ts';
import { normalizeProject } from '#shared/project/checks/project-normalize.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import type { Project, Transcript } from '#shared/project/project-types.ts';
import { amendProject } from '#ui/editor/project/change-project.ts';
import { withHeldTranscript } from '#ui/features/prepare/held-transcript.ts';
import { segmentOf } from './episodes.ts';

type Bridge = Pick<QxDesktop, 'church' | 'project' | 'shorts'>;

const ID_START = 'drama-';
export const isEpisodeProject = (projectId: string) => projectId.startsWith(ID_START);

function transcriptOf(material: DramaMaterial): Transcript {
  const words = material.words.map((word, index) => ({ ...word, index, p: 1 }));
  const sentences = material.sentences.map((sentence, index) => {
    const said = words.slice(sentence.wordStart, sentence.wordEnd + 1);
    return { ...sentence, index, text: said.map(({ text }) => text).join(' ') };
  });
  return { language: 'ko', words, sentences };
}

function withClip(project: Project, material: DramaMaterial): Project {
  const { title, seconds, caption, words } = material;
  // What a user types or orders for a clip is kept by its id, for all projects.
  const clipId = `${project.id}-clip`;
  const commands: EditCommand[] = [
    { type: 'add-clip', clipId, title, segments: [{ id: 'whole', sourceStart: 0, sourceEnd: seconds }] },
    { type: 'set-design', clipId, design: { captionOffsetY: 0, ...cleanDesign(caption) } },
  ];
  // Without words, the editor offers to transcribe the video.
  if (words.length > 0) commands.unshift({ type: 'set-transcript', transcript: transcriptOf(material) });
  const made = commands.reduce(applyCommand, { ...project, name: title || project.name });
  // The cut covers the whole video, so more exact word times must not move its edges. The user hasn't placed the captions.
  const clips = made.clips.map(({ captionsPlaced: _, ...clip }) => ({
    ...clip,
    segments: clip.segments.map((cut) => ({ ...cut, boundaryEditedByUser: true })),
  }));
  return { ...made, clips };
}

/** The record gave up its words for the first project. If that one was deleted, the sermon still has them. */
async function withWords({ project: projects }: Bridge, material: DramaMaterial): Promise<DramaMaterial> {
  const { projectId, words } = material;
  if (words.length > 0 || !projectId) return material;
  const loaded = await projects.load({ id: projectId });
  const sermon = loaded.ok ? normalizeProject(loaded.project) : null;
  return { ...material, ...(sermon && segmentOf(await withHeldTranscript(sermon), material)) };
}

/** Returns which video the project has now. */
async function saveProject(
  bridge: Bridge,
  id: string,
  material: DramaMaterial,
  mayCreate: boolean,
): Promise<OkAnswer<{ video?: string }>> {
  const { project: projects, shorts } = bridge;
  const loaded = await projects.load({ id });
  const earlier = loaded.ok ? normalizeProject(loaded.project) : null;
  // `create` overwrites, so it must not run when an existing project is only temporarily unreadable.
  if (!earlier && (loaded.ok || loaded.reason !== 'not-found')) return loaded.ok ? failed('corrupt') : loaded;
  if (!earlier && !mayCreate) return failed('not-found');
  const { video } = material;
  if (earlier?.source?.path === video) return { ok: true, video };

  const file = await shorts.inspectVideo({ videoPath: video }).catch(() => null);
  if (!file) return earlier ? { ok: true, video: earlier.source?.path } : failed('no-video');
  const known = await projects.fingerprint({ path: file.path });
  const now = new Date().toISOString();
  const named = { ...file, name: `${material.title}.mp4` };
  const fresh = projectFromSource(named, 'fingerprint' in known ? known.fingerprint : '', id, now);
  if (!fresh.source) return failed('no-video');
  // An earlier video may come back, and films that were made of it are up to date again.
  const source = { ...fresh.source, version: fresh.source.fingerprint || undefined };
  if (earlier) {
    // A redrawn video has the same sound and length, so the user's edits remain valid.
    const placed = await amendProject(id, () => [{ type: 'set-source', source }]);
    return placed === 'placed' ? { ok: true, video } : failed('failed');
  }
  const project = withClip({ ...fresh, source }, await withWords(bridge, material));
  const created = await projects.create({ id, name: project.name, project });
  return created.ok ? { ok: true, video } : created;
}

/**
 * Creates the episode's project, or updates the existing one with the newest video. Both share the episode's id, so
 * there is never a second project. Without `mayCreate`, a project that the user has deleted stays deleted.
 */
export async function projectOfEpisode(
  bridge: Bridge,
  episode: OfEpisode,
  { mayCreate = true } = {},
): Promise<OkAnswer<{ projectId: string }>> {
  const projectId = `${ID_START}${episode.runId}-${episode.item}`;
  const answer = await bridge.church!.dramaMaterial(episode);
  if (!answer.ok) return answer;
  const saved = await saveProject(bridge, projectId, answer.material, mayCreate).catch((error) =>
    failed(errorFailCode(error)),
  );
  if (!saved.ok) return saved;
  // This deletes the episode's words, which the project has now stored. When it fails, it is repeated the next time the
  // episode is opened.
  await bridge.church!.dramaMade({ ...episode, projectId, video: saved.video }).catch(() => {});
  return { ok: true, projectId };
}
