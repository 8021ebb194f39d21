// Searches for faces, one request at a time, since the core handles only one.
import { showsCut } from '#render/cameras/angle-cover.ts';
import { trackOfPerson } from '#shared/project/cuts/face-rows.ts';
import type { Clip, Segment } from '#shared/project/project-types.ts';
import type { TrackedFaces, TrackWishes } from '#vision/requests.ts';
import { expandTrack } from '#vision/track/face-track.ts';
import { FACE_TEXTS } from '../ko-frame.ts';
import { asked } from './clip-edits.ts';
import { faceFailureText, inBatches, inSourceTime, trackCommands } from './face-answers.ts';
import type { PlaceWork } from './place-work.ts';

export const showsSeveral = ({ id, segments }: Clip, manyIn?: string) =>
  segments.some((cut) => id === manyIn || cut.faceTrackPeople?.length);

/** Whether both people are visible in most of the cut. Each may look away at any moment. */
export const showsBoth = (cut: Segment): boolean =>
  [0, 1].every((person) => {
    const faces = expandTrack(trackOfPerson(cut, person), cut.sourceStart, cut.sourceEnd);
    return faces.filter(Boolean).length >= faces.length / 2;
  });

export const peopleRowsOf = ({ tracks }: TrackedFaces) =>
  Object.values(tracks).flatMap((track) => track.faceTrackPeople ?? []);

export type FaceSearch = ReturnType<typeof createFaceSearch>;

export function createFaceSearch(work: PlaceWork) {
  const { editor, finders, store, openClip, sourceNow, subjectNow, isOpen, tell, edit, ask } = work;
  /**
   * Waits for the previous search, because the core handles one request about faces at a time and this one runs unseen.
   */
  let lookingForPeople: Promise<unknown> = Promise.resolve();

  /** Returns the second camera that a cut shows. Where it hasn't filmed the whole cut, the source is shown. */
  const cameraOf = (cut: Segment) =>
    editor.get().project.angles?.find((angle) => angle.id === cut.angle && showsCut(angle, cut));

  /** Whether the cut's faces were found in the picture that it shows. */
  const hasOwnFaces = (cut: Segment) => cut.faceAngle === cameraOf(cut)?.id;

  /**
   * Returns null when the action ends here, after telling the user why. A stopped run keeps the finished cuts. Cuts of a
   * second camera are searched in its picture, except for two people, whose frames belong to the source.
   */
  async function trackFaces(cuts: readonly Segment[], { follow, ...wishes }: TrackWishes) {
    const { design } = openClip();
    const at = subjectNow();
    const { clipId, ...source } = at;
    const cameras = new Map(cuts.map((cut) => [cut.id, wishes.mouth ? undefined : cameraOf(cut)]));
    const groups = [...new Set(cameras.values())].map((camera) =>
      cuts.filter(({ id }) => cameras.get(id) === camera),
    );
    let batch = { before: 0, share: 1 };
    const unfollow = finders().faces.onProgress(({ projectId, ratio }) => {
      if (projectId === source.projectId) store.set({ ratio: batch.before + ratio * batch.share });
    });
    const answer = await ask('faces', () =>
      inBatches(groups, async (some, done) => {
        await lookingForPeople;
        batch = { before: done / cuts.length, share: some.length / cuts.length };
        store.set({ ratio: batch.before });
        const camera = cameras.get(some[0]!.id);
        if (!camera) {
          const segments = asked(some);
          return finders().faces.track({ ...source, ...wishes, follow, segments, rotate: design.rotate });
        }
        const segments = asked(some, camera.offset);
        const found = await finders().faces.track({ ...source, ...wishes, videoPath: camera.path, segments });
        return found.ok ? inSourceTime(found, camera) : found;
      }),
    );
    unfollow();
    if (!answer.ok) {
      tell(at, faceFailureText(answer.reason, FACE_TEXTS.failed));
      return null;
    }

    const commands = trackCommands(clipId, answer, (id) => cameras.get(id));
    if (answer.many) store.set({ manyIn: clipId });
    if (!answer.cancelled)
      return { ...answer, commands, note: answer.partial ? FACE_TEXTS.partial : undefined };
    await edit(at, () => ({ commands, note: FACE_TEXTS.stopped }));
    return null;
  }

  /** Runs once a cut has shown several people. It searches the longest cut that shows both people of a pair. */
  async function findPeople(): Promise<void> {
    const { id: clipId, segments, design } = openClip();
    if (!showsSeveral(openClip(), store.get().manyIn)) return;
    const withBoth = segments.filter(showsBoth);
    const { start, end } = asked(withBoth.length > 0 ? withBoth : segments).reduce((longest, cut) =>
      cut.end - cut.start > longest.end - longest.start ? cut : longest,
    );
    const at = subjectNow();
    const source = sourceNow();
    const cutKey = [source.projectId, clipId, start, end].join('|');
    const looking = lookingForPeople.then(() =>
      store.get().found?.cutKey === cutKey
        ? null
        : ask(null, () => finders().faces.people({ ...source, start, end, rotate: design.rotate })),
    );
    lookingForPeople = looking;
    const answer = await looking;
    if (answer?.ok && isOpen(at)) store.set({ found: { clipId, cutKey, people: answer.people, pair: [] } });
  }

  return { cameraOf, hasOwnFaces, trackFaces, findPeople, peopleFound: () => lookingForPeople };
}
