// Shows one or two speakers, and who speaks when.
import { chosenCuts } from '#editing/cuts/chosen-cuts.ts';
import { autoFocus } from '#editing/place/cut-pieces.ts';
import { PLACE_NOTES } from '#editing/place/ko-place.ts';
import { type PlaceFindings, personInCell, placeLayoutResult } from '#editing/place/place-layouts.ts';
import { spanFocusCommands } from '#editing/place/product-layout.ts';
import { shownFace } from '#geometry/turn-mirror.ts';
import { alignFor, segmentMirrored } from '#shared/orientation.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import { type Clip, newId, type PersonSeed } from '#shared/project/project-types.ts';
import type { PersonSpot, TrackedFaces } from '#vision/requests.ts';
import { FACE_TEXTS, TALK_TEXTS } from '../ko-frame.ts';
import { clipAfter, dividedAtShots, followEdit, seedOf, setDesign, shapeOf } from './clip-edits.ts';
import { type FaceSearch, peopleRowsOf, showsBoth } from './face-search.ts';
import type { PlaceWork, Subject } from './place-work.ts';
import { createTalkQueue } from './queued-talk.ts';
import { createSpeakerLabels } from './speaker-labels.ts';
import { planTalk } from './talk-voices.ts';

type FoundPeople = Pick<PlaceFindings, 'anyFace' | 'people'>;

/** In a clip of two frames, a shot in which only one person is visible gets one picture. */
function framesOfOne(clip: Clip): EditCommand[] {
  const { id: clipId, design, segments } = clip;
  const { size, rotate, mirror } = shapeOf(clip);
  return segments.flatMap((cut): EditCommand[] => {
    if (!cut.face || showsBoth(cut)) return [];
    const part = personInCell(shownFace(cut.face, { crop: design.sourceCrop, rotate }), size);
    const top = alignFor(part, false, segmentMirrored(cut.mirror, mirror));
    return [
      { type: 'set-segment-dual-top', clipId, segmentId: cut.id, top },
      autoFocus(clipId, cut.id, 'top'),
    ];
  });
}

export type TalkActions = ReturnType<typeof createTalkActions>;

export function createTalkActions(work: PlaceWork, search: FaceSearch) {
  const { editor, finders, store, latestProject, openClip, subjectNow, isOpen, frame, ask } = work;
  const { cameraOf, trackFaces, peopleFound } = search;
  /** What the last two frames that were set automatically were based on. */
  let autoLayout: (FoundPeople & { clipId: string }) | null = null;

  const framesOfBoth = (clip: Clip) =>
    autoLayout?.clipId === clip.id
      ? placeLayoutResult('talk', { ...autoLayout, ...shapeOf(clip), crop: clip.design.sourceCrop }).design
          .dualFrame
      : undefined;
  /** Frames both people anew for what the clip has become, unless the user has framed them. */
  const framesAfter = (before: Clip, after: Clip) =>
    before.design.dualFrame && same(before.design.dualFrame, framesOfBoth(before))
      ? framesOfBoth(after)
      : undefined;
  // A half that becomes wider would also show the other person.
  editor.follow((before, after) =>
    after.clips.flatMap((clip) => {
      const was = before.clips.find(({ id }) => id === clip.id);
      if (!was || was.design.aspect === clip.design.aspect || was.design.dualFrame !== clip.design.dualFrame)
        return [];
      const dualFrame = framesAfter(was, clip);
      return dualFrame ? [setDesign(clip.id, { dualFrame })] : [];
    }),
  );

  /** The two people the user chose for the latest two-person layout. */
  let chosenPair: { clipId: string; pair?: PersonSeed[] } | null = null;
  let isStopped = false;

  /** `since` is the clip as it was when the search began. */
  const layOut = (
    at: Subject,
    kind: 'speaker' | 'talk',
    found: FoundPeople,
    before: readonly EditCommand[] = [],
    warning?: string,
    since?: Clip,
  ): Promise<void> =>
    frame(at, since, (clip, project) => {
      const { design, note } = placeLayoutResult(kind, {
        ...found,
        ...shapeOf(clip),
        crop: clip.design.sourceCrop,
      });
      autoLayout = design.dualFrame ? { ...found, clipId: clip.id } : null;
      return followEdit(project, clip.id, before, design, note, warning);
    });

  /** Sets two frames. For a speaker, whoever talks fills the whole picture, in the same undo step. */
  async function applyTalk(
    at: Subject,
    kind: 'speaker' | 'talk',
    run: TrackedFaces & { note?: string; commands: EditCommand[] },
    since: Clip,
  ): Promise<void> {
    const found = { anyFace: true, people: run.people };
    const { clipId, ...source } = at;
    const project = await latestProject(at.projectId);
    if (!project?.clips.some(({ id }) => id === clipId)) return;
    const before = dividedAtShots(project, clipId, run.commands).commands;
    const clip = clipAfter(project, clipId, before);
    const lay = (commands: readonly EditCommand[], note?: string) => {
      const all = [...before, ...commands];
      const ones = framesOfOne(clipAfter(project, clipId, all));
      return layOut(at, 'talk', found, [...all, ...ones], run.note ?? note, since);
    };
    if (kind === 'talk') return lay(spanFocusCommands(clip, [], newId));
    const wishes = { mouth: true, pair: run.people!.map(seedOf), rotate: clip.design.rotate };
    isStopped = false;
    const plan = await ask('voices', () =>
      planTalk({
        project: before.reduce(applyCommand, project),
        clip,
        peopleRows: peopleRowsOf(run),
        async trackMouths({ from: start, to: end }) {
          await peopleFound();
          const unfollow = finders().faces.onProgress(({ ratio }) => store.set({ ratio }));
          const asking = finders().faces.track({
            ...source,
            ...wishes,
            segments: [{ id: 'wide', start, end }],
          });
          const answer = await asking.finally(unfollow);
          return answer.ok && !answer.cancelled ? peopleRowsOf(answer) : null;
        },
        talkLocal: finders().talkLocal,
        isStopped: () => isStopped,
      }),
    );
    // The user may have changed the cuts since the splits were planned.
    const latest = await latestProject(at.projectId);
    const now = latest?.clips.find(({ id }) => id === clipId);
    const old = project.clips.find(({ id }) => id === clipId)!;
    const isSame = latest && now && same(chosenCuts(project, old), chosenCuts(latest, now));
    if (isSame && 'commands' in plan) await lay(plan.commands, plan.note);
    else await lay([], TALK_TEXTS.bothFrames(TALK_TEXTS.notSplit()));
  }

  async function runLayout(
    kind: 'speaker' | 'talk',
    pair?: PersonSeed[],
    since: Clip = openClip(),
  ): Promise<void> {
    const at = subjectNow();
    const { clipId } = at;
    const { segments } = openClip();
    const follow = segments.find((cut) => cut.followPick)?.followPick;
    // In the pictures of second cameras, a face is followed, since two frames belong to the source.
    const mouth = kind === 'talk' || !segments.some(cameraOf);
    const run = await trackFaces(segments, { pair, follow, mouth });
    if (!run) return;
    if (mouth && run.people && (run.many || pair)) {
      chosenPair = { clipId, pair };
      return applyTalk(at, kind, run, since);
    }
    // Two people who are never visible together may be one person who walks, so two frames are only offered.
    const isDoubtful = kind === 'talk' && run.people;
    const found = { anyFace: Object.values(run.faces).some(Boolean), people: run.people };
    await layOut(at, isDoubtful ? 'speaker' : kind, found, run.commands, run.note, since);
    if (!isDoubtful) return;
    const onClick = () => void layOut(at, 'talk', found);
    if (isOpen(at)) editor.say(PLACE_NOTES.noPair, { action: { label: FACE_TEXTS.talkAnyway, onClick } });
  }

  async function pickTalkPerson(person: PersonSpot): Promise<void> {
    const { found } = store.get();
    if (found?.clipId !== openClip().id) return;
    const pair = found.pair.includes(person) ? [] : [...found.pair, person];
    store.set({ found: { ...found, pair: pair.length === 2 ? [] : pair } });
    if (pair.length === 1) editor.say(FACE_TEXTS.oneMore);
    if (pair.length === 2)
      await runLayout(
        'talk',
        pair.map(seedOf).sort((one, other) => one.cx - other.cx),
      );
  }

  return {
    runLayout,
    queueTalk: createTalkQueue(work, (since) => runLayout('speaker', undefined, since)),
    labelSpeakersPrecisely: createSpeakerLabels(work, {
      pairIn: (clipId) => (chosenPair?.clipId === clipId ? chosenPair.pair : undefined),
      layOut: (pair) => runLayout('speaker', pair),
    }),
    pickTalkPerson,
    framesAfter,
    stop() {
      isStopped = true;
    },
  };
}
