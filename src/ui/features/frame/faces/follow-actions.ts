// Makes the picture follow a face: the largest one, or a person whom the user has chosen.
import { same } from '#shared/project/checks/fields.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import type { Design, PersonSeed, Segment } from '#shared/project/project-types.ts';
import { FACE_TEXTS } from '../ko-frame.ts';
import { asked, clipAfter, followEdit, seedOf, setDesign } from './clip-edits.ts';
import { faceFailureText, inBatches } from './face-answers.ts';
import type { FaceSearch } from './face-search.ts';
import type { PlaceWork } from './place-work.ts';

type FollowMode = NonNullable<Design['faceFollow']> | 'off';

export function createFollowActions(work: PlaceWork, search: FaceSearch) {
  const { finders, openClip, subjectNow, tell, edit, ask } = work;
  const { cameraOf, hasOwnFaces, trackFaces, peopleFound } = search;

  async function followTracked(faceFollow: Design['faceFollow'], cuts: readonly Segment[]): Promise<void> {
    const at = subjectNow();
    const follow = openClip().segments.find((cut) => cut.followPick)?.followPick;
    const run = cuts.length > 0 ? await trackFaces(cuts, { follow }) : { commands: [], note: undefined };
    if (!run) return;
    await edit(at, ({ id }, project) =>
      clipAfter(project, id, run.commands).segments.some((cut) => cut.face)
        ? followEdit(project, id, run.commands, { faceFollow }, undefined, run.note)
        : { commands: [], note: run.note ?? FACE_TEXTS.noFace },
    );
  }

  async function setFaceFollow(mode: FollowMode): Promise<void> {
    const at = subjectNow();
    const { clipId, ...source } = at;
    const { segments, design } = openClip();
    const without = (field: 'face' | 'faceTrack') =>
      segments.filter((cut) => !cut[field] || !hasOwnFaces(cut));
    if (mode === 'smooth') return followTracked(mode, without('faceTrack'));
    const faceless = mode === 'off' ? [] : without('face');
    if (mode !== 'off' && faceless.some(cameraOf)) return followTracked(mode, faceless);
    const follows = setDesign(clipId, { faceFollow: mode === 'off' ? null : mode });
    if (faceless.length === 0) return edit(at, () => ({ commands: [follows] }));

    const answer = await ask('faces', () =>
      inBatches([asked(faceless)], async (batch) => {
        await peopleFound();
        return finders().faces.analyze({ ...source, segments: batch, rotate: design.rotate });
      }),
    );
    if (!answer.ok) return tell(at, faceFailureText(answer.reason, FACE_TEXTS.notFound));
    const found: EditCommand = { type: 'set-segment-faces', clipId, faces: answer.faces };
    const hasNone = faceless.length === segments.length && !Object.values(answer.faces).some(Boolean);
    const isWhole = faceless.every(({ id }) => id in answer.faces);
    await edit(at, () =>
      hasNone
        ? { commands: [found], note: FACE_TEXTS.noFace }
        : { commands: [found, follows], note: isWhole ? undefined : FACE_TEXTS.partial },
    );
  }

  async function followPerson(person: PersonSeed): Promise<void> {
    const seed = seedOf(person);
    const at = subjectNow();
    const { clipId } = at;
    const { segments } = openClip();
    if (segments.every((cut) => same(cut.followPick, seed))) return;
    const run = await trackFaces(segments, { follow: seed });
    if (!run) return;
    const followMiss = Object.values(run.tracks).some(({ follow }) => follow === 'largest');
    await edit(at, () => ({
      commands: [...run.commands, { type: 'set-follow-person', clipId, seed }],
      note: run.note ?? (followMiss ? FACE_TEXTS.otherCamera : FACE_TEXTS.picked),
    }));
  }

  return { setFaceFollow, followPerson };
}
