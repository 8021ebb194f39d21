import { useEffect, useState } from 'react';
import { givenTitle } from '#editing/copy/given-title.ts';
import { outdatedNote } from '#editing/script/follow-words.ts';
import type { Project } from '#shared/project/project-types.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { libraryRecord } from '#ui/editor/films/bake.ts';
import { lengthOf } from '#ui/editor/playing/playhead.ts';
import { shownCandidates } from '#ui/features/pick/pick.ts';
import type { ShownClip } from './draft-clip-row.tsx';
import type { KnownFiles } from './draft-gate.ts';
import { UNRANKED } from './draft-publish.ts';

/** The clips that have a cut, best proposal first. */
export function draftClipsOf(project: Project): ShownClip[] {
  const { clips, source, recommendations: session } = project;
  const best = shownCandidates(session?.candidates ?? [], { picked: [], sort: 'score', length: 'all' });
  const order = best.map(({ id }) => session?.clipIds[id]);
  return clips
    .flatMap((clip, place) => {
      const [cut] = clip.segments;
      if (!cut || !source) return [];
      const { title, credit } = libraryRecord(project, clip.id);
      return {
        clipId: clip.id,
        title: givenTitle(title),
        outdated: outdatedNote(clip),
        rank: order.indexOf(clip.id) + 1 || UNRANKED + place,
        credit,
        durationSeconds: lengthOf(clip),
        still: { src: source.playbackUrl, at: cut.sourceStart },
      };
    })
    .sort((one, other) => one.rank - other.rank);
}

async function readFacts(projectId: string) {
  const { draftPublish, library, stock, ai } = qxDesktop!.shorts;
  const [day, films, files] = await Promise.all([
    draftPublish.list(),
    library.list().catch(() => null),
    Promise.all([stock.status(), ai.features()]).then(
      ([{ credits }, { made }]): KnownFiles => ({ credits, made }),
      () => null,
    ),
  ]);
  const isKnown = films?.ok && !films.ledgerBroken && !films.corrupt;
  return {
    day,
    files,
    /** All exported versions of the project's clips. Null when it isn't known what was posted. */
    films: isKnown ? films.items.filter((item) => item.projectId === projectId) : null,
  };
}

export type CoreFacts = Awaited<ReturnType<typeof readFacts>>;

/** Null until the data is loaded. It is loaded again for another user, and when `turn` changes. */
export function useCoreFacts(projectId: string, turn: unknown) {
  const [facts, setFacts] = useState<CoreFacts | null>(null);
  const email = useAuth()?.email;
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    let isCurrent = true;
    void readFacts(projectId).then((read) => isCurrent && setFacts(read));
    return () => {
      isCurrent = false;
    };
  }, [projectId, email, turn]);
  return facts;
}
