import type { Clip, FaceSummary, Project, Segment } from '#shared/project/project-types.ts';
import type { TextRect } from '#subtitles/stage/stage-text-rects.ts';
import { headOnFrame } from '#ui/features/stage/face-on-frame.ts';

const WAIT_MS = 8000;
/** As many as are searched well within that time. */
const MOST_CUTS = 8;

/** Kept out of the project: placing a title doesn't change how a cut is framed. */
const searched = new Map<string, FaceSummary | null>();

/** Where the first cuts of the open clip show their faces; none when that can't be found out in time. */
export async function faceRects({ id: projectId, source }: Project, clip: Clip): Promise<TextRect[]> {
  const { rotate } = clip.design;
  const cuts = clip.segments.filter(({ angle }) => !angle).slice(0, MOST_CUTS);
  const keyOf = (cut: Segment) => [source?.fingerprint, rotate, cut.sourceStart, cut.sourceEnd].join('|');
  const unknown = cuts.filter((cut) => !cut.face && !searched.has(keyOf(cut)));
  if (source && unknown.length > 0) {
    const segments = unknown.map(({ id, sourceStart, sourceEnd }) => ({
      id,
      start: sourceStart,
      end: sourceEnd,
    }));
    const search = qxDesktop!.shorts.faces
      .analyze({ projectId, videoPath: source.path, segments, rotate, waitMs: WAIT_MS })
      .then((answer) => {
        if (answer.ok) for (const cut of unknown) searched.set(keyOf(cut), answer.faces[cut.id] ?? null);
      });
    await Promise.race([search.catch(() => {}), new Promise((resolve) => setTimeout(resolve, WAIT_MS))]);
  }
  return cuts.flatMap((cut) => {
    const face = cut.face ?? searched.get(keyOf(cut));
    return (face && headOnFrame(clip, cut, face)) || [];
  });
}
