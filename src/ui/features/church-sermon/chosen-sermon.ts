// The sermon chosen for the next video, and what requests for clip proposals say about it.
import type { RecommendRequest } from '#ai/recommend/requests.ts';
import type { ProjectSource, SourceSermon } from '#shared/project/project-types.ts';
import { createStore } from '#ui/kit/state/store.ts';

export const chosenSermon = createStore({ sermon: null as SourceSermon | null });

/** Returns the chosen sermon and clears the choice, which applies to one video only. */
export function takeChosenSermon(): SourceSermon | null {
  const { sermon } = chosenSermon.get();
  chosenSermon.set({ sermon: null });
  return sermon && { id: sermon.id, title: sermon.title, scripture: sermon.scripture };
}

const RETRY_MS = 2000;

async function readSermon(id: string) {
  const read = () => globalThis.qxDesktop!.church!.sermons({ id }).catch(() => null);
  const answer = await read();
  if (answer?.ok) return answer;
  // The network may just be coming back.
  await new Promise((done) => setTimeout(done, RETRY_MS));
  return read();
}

/** Reads the manuscript again, because it may have been corrected. Without it, title and scripture still help. */
export async function sermonFieldsOf(
  source: ProjectSource | undefined,
): Promise<Pick<RecommendRequest, 'sermon' | 'sermonRange'>> {
  if (!globalThis.qxDesktop?.church || !source) return {};
  const { sermon, section, sectionInFile } = source;
  const answer = sermon && (await readSermon(sermon.id));
  return {
    sermon: answer && 'sermon' in answer ? answer.sermon : sermon,
    sermonRange: sectionInFile && section && { startSeconds: section.from, endSeconds: section.to },
  };
}
