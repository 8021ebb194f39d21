/**
 * Known faces in cuts, which titles and elements should avoid. They aren't stored in the project, where a cut's face
 * controls its framing.
 */
import { type KnownPeople, showsPart } from '#editing/place/people-frames.ts';
import type { Box } from '#geometry/crop-framing.ts';
import { createSerialQueue } from '#kit/serial-queue.ts';
import { showsCut } from '#render/cameras/angle-cover.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import {
  type Clip,
  type FaceSummary,
  type Project,
  type Segment,
  type SourceSpan,
  WIDE_ASPECTS,
} from '#shared/project/project-types.ts';
import { createStore } from '#ui/kit/state/store.ts';
import type { ShotPeople } from '#vision/requests.ts';
import { headOnFrame } from './face-on-frame.ts';

/** In a long cut, only this many seconds at the beginning are searched. */
const LOOK_SECONDS = 20;
/** The number of cuts that can be searched in a few seconds. */
const MOST_CUTS = 8;

/** In a long cut, changes of the camera are searched for so many seconds. */
const SHOTS_SECONDS = 180;

/**
 * How long an export waits for the faces of one clip, in milliseconds. A film made without them shows the wall, and an
 * office laptop needs more than a minute, so the limit only ends a search that hangs.
 */
const FILM_WAIT_MS = 10 * 60_000;

interface Look extends SourceSpan {
  /** Identifies the recording and its rotation. */
  of: string;
  face: FaceSummary | null;
  /** The face of a photo. Texts avoid it, but no cut is framed by it. */
  inPhoto?: FaceSummary | null;
  /** The two people of a conversation, found in all cuts that were searched together. */
  pair: readonly FaceSummary[] | null;
  /** Who is in each shot of the whole cut. Empty when the camera doesn't change, undefined when that isn't known. */
  shots?: readonly ShotPeople[];
  /** Up to here, changes of the camera were searched. */
  shotsUntil?: SourceSeconds;
}

export const faceLooks = createStore({ looks: [] as readonly Look[] });

/** The recording that a cut shows, and the part of it that is searched, in its own time. */
function lookedAt({ source, angles }: Project, { design }: Clip, cut: Segment) {
  const camera = angles?.find((angle) => angle.id === cut.angle && showsCut(angle, cut));
  const { path, offset } = camera ?? { path: source?.path ?? '', offset: 0 };
  const rotate = camera ? undefined : design.rotate;
  const start = cut.sourceStart + offset;
  const end = Math.min(cut.sourceEnd + offset, start + LOOK_SECONDS);
  return { path, rotate, of: `${path}|${rotate ?? 0}`, start, end };
}

/** After an edge was moved, a cut keeps its face if at least half of it was searched. */
function lookOf(project: Project, clip: Clip, cut: Segment): Look | undefined {
  const { of, start, end } = lookedAt(project, clip, cut);
  const shared = (look: Look) => Math.min(end, look.end) - Math.max(start, look.start);
  return faceLooks.get().looks.findLast((look) => look.of === of && shared(look) >= (end - start) / 2);
}

/** Returns undefined when the cut hasn't been searched. In a second camera's picture, faces matter only for its framing. */
function faceOf(project: Project, clip: Clip, cut: Segment): FaceSummary | null | undefined {
  if (cut.angle && !showsPart(clip.design, cut)) return null;
  return (cut.faceAngle === cut.angle && cut.face) || lookOf(project, clip, cut)?.face;
}

export const knownPeople = (project: Project, clip: Clip, cut: Segment): KnownPeople => ({
  face: faceOf(project, clip, cut),
  pair: lookOf(project, clip, cut)?.pair,
  isApart: Boolean(project.source?.scratch),
  shots: shotsOf(project, clip, cut),
});

/** Who is in each shot of a cut or a part of it. Empty when the camera doesn't change in it, or when that isn't known. */
function shotsOf(
  project: Project,
  clip: Clip,
  cut: Segment,
  { start: from, end: to }: SourceSpan = { start: cut.sourceStart, end: cut.sourceEnd },
): readonly ShotPeople[] {
  const { shots = [] } = (!cut.angle && lookOf(project, clip, cut)) || {};
  const isShown = ({ start }: ShotPeople, index: number) =>
    start < to && (shots[index + 1]?.start ?? cut.sourceEnd) > from;
  return shots.filter(isShown);
}

/** Who is in each shot matters where a layout shows a part of the picture, and on wide frames, where the title lies on it. */
const needsShots = ({ design }: Clip, cut: Segment) =>
  !cut.angle && (showsPart(design, cut) || WIDE_ASPECTS.includes(design.aspect));

/** A cut may be this much longer than when the camera was searched for changes. */
const LONGER_SECONDS = 0.5;

function isSearched(project: Project, clip: Clip, cut: Segment): boolean {
  if (faceOf(project, clip, cut) === undefined) return false;
  const { shotsUntil = 0 } = lookOf(project, clip, cut) ?? {};
  return !needsShots(clip, cut) || shotsEnd(clip, cut) <= shotsUntil + LONGER_SECONDS;
}

/** The cuts that are searched: the first ones, and the first one of every camera. */
export const firstCuts = ({ segments }: Clip) =>
  segments.filter(
    ({ angle }, index) => index < MOST_CUTS || segments.findIndex((cut) => cut.angle === angle) === index,
  );

export const areFacesKnown = (project: Project, clip: Clip): boolean =>
  firstCuts(clip).every((cut) => isSearched(project, clip, cut));

/**
 * Returns the known heads in these cuts of the clip, in shares of the frame. Of a conversation, both people count. With a
 * `part` of the source, only the shots in it do.
 */
export function knownHeads(
  project: Project,
  clip: Clip,
  cuts: readonly Segment[] = clip.segments,
  part?: SourceSpan,
): Box[] {
  return cuts.flatMap((cut) => {
    // Texts don't avoid faces in the picture of a second camera.
    if (cut.angle) return [];
    const look = lookOf(project, clip, cut);
    const shots = shotsOf(project, clip, cut, part);
    const whole = {
      start: cut.sourceStart,
      face: faceOf(project, clip, cut) ?? look?.inPhoto,
      pair: look?.pair,
    };
    return (shots.length > 0 ? shots : [whole]).flatMap(({ start, face, pair }) => {
      const people = (face && !cut.dualTop && pair) || [face];
      const shot = { ...cut, sourceStart: Math.max(start, cut.sourceStart) };
      return people.flatMap((person) => (person && headOnFrame(clip, shot, person, project)) || []);
    });
  });
}

/** The last cut that is searched stands for those after it: without its pauses, a talk has many small cuts. */
function shotsEnd({ segments }: Clip, cut: Segment): SourceSeconds {
  const latest = cut.sourceStart + SHOTS_SECONDS;
  const shown = cut === segments[MOST_CUTS - 1] ? segments.slice(MOST_CUTS - 1) : [cut];
  const ends = shown.flatMap(({ sourceStart, sourceEnd }) => (sourceStart < latest ? sourceEnd : []));
  return Math.min(latest, Math.max(...ends));
}

/** Searches one recording after the other. */
async function look(project: Project, clip: Clip, waitMs?: number): Promise<string | null> {
  const cuts = firstCuts(clip).filter((cut) => !isSearched(project, clip, cut));
  if (!project.source || cuts.length === 0) return null;
  for (const path of new Set(cuts.map((cut) => lookedAt(project, clip, cut).path))) {
    const why = await lookIn(
      project,
      clip,
      cuts.filter((cut) => lookedAt(project, clip, cut).path === path),
      waitMs,
    );
    if (why) return why;
  }
  return null;
}

async function lookIn(project: Project, clip: Clip, cuts: readonly Segment[], waitMs?: number) {
  const { id: projectId } = project;
  const { path: videoPath, rotate, of } = lookedAt(project, clip, cuts[0]!);
  const segments = cuts.map((cut) => {
    const { start, end } = lookedAt(project, clip, cut);
    return { id: cut.id, start, end, cutEnd: needsShots(clip, cut) ? shotsEnd(clip, cut) : undefined };
  });
  const patience = waitMs === undefined ? { givesWay: true } : { waitMs };
  const answer = await qxDesktop!.shorts.faces
    .analyze({ projectId, videoPath, segments, rotate, ...patience })
    .catch(() => null);
  if (!answer?.ok) {
    const why = answer?.reason ?? 'failed';
    if (why === 'busy' || videoPath === project.source?.path) return why;
    // A second camera that can't be searched shows its middle. The other recordings are searched all the same.
    const unseen = segments.map(({ start, end }) => ({ of, start, end, face: null, pair: null }));
    faceLooks.set({ looks: [...faceLooks.get().looks, ...unseen] });
    return null;
  }
  const found = segments.flatMap(({ id, start, end, cutEnd }) =>
    id in answer.faces
      ? {
          of,
          start,
          end: answer.shots?.[id]?.length ? cutEnd! : end,
          face: answer.faces[id]!,
          inPhoto: answer.inPhotos?.[id],
          pair: answer.people,
          shots: cutEnd ? (answer.shots?.[id] ?? []) : undefined,
          shotsUntil: cutEnd,
        }
      : [],
  );
  faceLooks.set({ looks: [...faceLooks.get().looks, ...found] });
  return found.length < segments.length ? 'busy' : null;
}

const inTurn = createSerialQueue();

/**
 * Searches the first cuts of a clip. Returns why some are still unknown, or null when none is. `waitMs` is how long the
 * caller waits; without it, the search yields to all others.
 */
export function lookForFaces(project: Project, clip: Clip, waitMs?: number): Promise<string | null> {
  const search = inTurn(() => look(project, clip, waitMs));
  if (waitMs === undefined) return search;
  return Promise.race([search, new Promise<string>((give) => setTimeout(give, waitMs, 'busy'))]);
}

/** The same before a film is made. `onLooking` is called only when there is something to search. */
export async function lookForFilm(
  project: Project,
  clip: Clip,
  onLooking?: (clipId: string) => void,
): Promise<string | null> {
  if (areFacesKnown(project, clip)) return null;
  onLooking?.(clip.id);
  return lookForFaces(project, clip, FILM_WAIT_MS);
}
