// Actions that search the picture for faces and other content, and the resulting edits. Each action is one undo step.
// Results for another clip or source are ignored.
import type { QxDesktop } from '#bridge/contract.ts';
import { PLACE_NOTES } from '#editing/place/ko-place.ts';
import { type PlaceFindings, placeLayoutResult, splitAtShots } from '#editing/place/place-layouts.ts';
import { productLayout, spanFocusCommands } from '#editing/place/product-layout.ts';
import { reframeAfterSourceCrop } from '#editing/place/reframe.ts';
import { clipSourceRanges, isLabelledPrecisely } from '#editing/place/talk.ts';
import { DEFAULT_SOURCE_ASPECT } from '#geometry/crop-framing.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { showsCut } from '#render/cameras/angle-cover.ts';
import { positiveOr } from '#shared/numbers.ts';
import { same } from '#shared/project/checks/fields.ts';
import { trackOfPerson, trackValueAt } from '#shared/project/cuts/face-rows.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import {
  type Clip,
  type Design,
  newId,
  type PersonSeed,
  type Segment,
  type SourceCrop,
} from '#shared/project/project-types.ts';
import { createProjectChanges } from '#ui/editor/project/change-project.ts';
import type { Editor } from '#ui/editor/project/editor-store.ts';
import { REFUSALS } from '#ui/features/sign-in/ko-sign-in.ts';
import { answerRefusal } from '#ui/features/sign-in/sheets.ts';
import { createStore } from '#ui/kit/state/store.ts';
import type { PersonSpot, TrackedFaces, TrackWishes } from '#vision/requests.ts';
import { facesAtSamples } from '#vision/track/face-track.ts';
import { BARS_TEXTS, FACE_TEXTS, TALK_TEXTS } from '../ko-frame.ts';
import { faceFailureText, facesOfPieces, inBatches, inSourceTime, trackCommands } from './face-answers.ts';
import { queuedTalk } from './queued-talk.ts';
import { planTalk } from './talk-voices.ts';

type Finders = Pick<
  QxDesktop['shorts'],
  'faces' | 'source' | 'product' | 'speakers' | 'talkLocal' | 'talkLocalCancel'
>;
type FollowMode = NonNullable<Design['faceFollow']> | 'off';

interface PlaceState {
  busy: 'faces' | 'voices' | 'bars' | 'product' | null;
  ratio: number | null;
  /** The last clip in which several faces were visible at once, even if they weren't a pair. */
  manyIn?: string;
  /** The people in a clip's longest cut, and the two that are chosen for two frames. */
  found: { clipId: string; cutKey: string; people: PersonSpot[]; pair: PersonSpot[] } | null;
}

type FoundPeople = Pick<PlaceFindings, 'anyFace' | 'people'>;

export const showsSeveral = ({ id, segments }: Clip, manyIn?: string) =>
  segments.some((cut) => id === manyIn || cut.faceTrackPeople?.length);

/** Whether both people are visible in the middle of the cut. */
function showsBoth(cut: Segment): boolean {
  const middle = (cut.sourceStart + cut.sourceEnd) / 2;
  return [0, 1]
    .map((person) => trackOfPerson(cut, person))
    .every(({ rows, gaps }) => trackValueAt(rows, middle, gaps));
}

const seedOf = ({ cx, cy, h }: PersonSeed): PersonSeed => ({ cx, cy, h });
const asked = (cuts: readonly Segment[], offset = 0) =>
  cuts.map(({ id, sourceStart, sourceEnd }) => ({
    id,
    start: sourceStart + offset,
    end: sourceEnd + offset,
  }));

/** Returns the range from the earliest start of the cuts to their latest end. */
const spanOf = (cuts: readonly Segment[]) => ({
  from: Math.min(...cuts.map((cut) => cut.sourceStart)),
  to: Math.max(...cuts.map((cut) => cut.sourceEnd)),
});

const peopleRowsOf = ({ tracks }: TrackedFaces) =>
  Object.values(tracks).flatMap((track) => track.faceTrackPeople ?? []);

export function createPlaceActions(editor: Editor, finders: () => Finders) {
  const store = createStore<PlaceState>({ busy: null, ratio: null, found: null });
  const { changeProject } = createProjectChanges(editor, () => qxDesktop!.project);
  /** The last two frames that were set automatically, and the data they were based on. */
  let autoLayout: (FoundPeople & { clipId: string; dualFrame: unknown }) | null = null;

  /**
   * Waits for the previous search, because the core handles one request about faces at a time and this one runs unseen.
   */
  let lookingForPeople: Promise<unknown> = Promise.resolve();

  /** The two people the user chose for the latest two-person layout. */
  let chosenPair: { clipId: string; pair?: PersonSeed[] } | null = null;
  let isStopped = false;

  const openClip = () => editor.get().clip!;
  const setDesign = (design: Patch<Design>): EditCommand => ({
    type: 'set-design',
    clipId: openClip().id,
    design,
  });
  const sourceNow = () => {
    const { project } = editor.get();
    return { projectId: project.id, videoPath: project.source?.path ?? '' };
  };
  const shapeOf = ({ design: { aspect, rotate, mirror } }: Clip) => ({
    size: geometryFor(aspect).renderSize,
    rotate,
    mirror,
  });
  const apply = (commands: readonly EditCommand[], note?: string) => {
    const undo = editor.dispatchAll(commands);
    if (note) editor.say(note, { undo });
  };

  /** Returns null when the result is no longer needed. A call that throws counts as failed. */
  async function ask<Answer>(busy: PlaceState['busy'], call: () => Promise<Answer>) {
    const about = () => [sourceNow(), editor.get().clip?.id];
    const before = about();
    if (busy) store.set({ busy });
    const answer = await call().catch(() => ({ ok: false as const, reason: 'failed' }));
    if (busy) store.set({ busy: null, ratio: null });
    return same(before, about()) ? answer : null;
  }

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
    const { id: clipId, design } = openClip();
    const source = sourceNow();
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
    if (answer && !answer.ok) editor.say(faceFailureText(answer.reason, FACE_TEXTS.failed));
    if (!answer?.ok) return null;

    const commands = trackCommands(clipId, answer, (id) => cameras.get(id));
    if (answer.many) store.set({ manyIn: clipId });
    if (!answer.cancelled)
      return { ...answer, commands, note: answer.partial ? FACE_TEXTS.partial : undefined };
    apply(commands, FACE_TEXTS.stopped);
    return null;
  }

  /** The open clip as it would be after these commands. */
  const clipAfter = (commands: readonly EditCommand[]) =>
    commands.reduce(applyCommand, editor.get().project).clips.find(({ id }) => id === openClip().id)!;

  /** `warning` is shown in addition to any other message. */
  function applyFollowDesign(
    before: readonly EditCommand[],
    design: Patch<Design>,
    note?: string,
    warning?: string,
  ): void {
    const splits = design.faceFollow === 'smooth' ? splitAtShots(clipAfter(before), newId) : [];
    const faces = splits.length > 0 ? [facesOfPieces(clipAfter([...before, ...splits]), splits)] : [];
    apply(
      [...before, ...splits, ...faces, setDesign(design)],
      warning ?? (splits.length > 0 ? FACE_TEXTS.split(splits.length) : note),
    );
  }

  async function followTracked(faceFollow: Design['faceFollow'], cuts: readonly Segment[]): Promise<void> {
    const follow = openClip().segments.find((cut) => cut.followPick)?.followPick;
    const run = cuts.length > 0 ? await trackFaces(cuts, { follow }) : { commands: [], note: undefined };
    if (!run) return;
    if (clipAfter(run.commands).segments.some((cut) => cut.face))
      applyFollowDesign(run.commands, { faceFollow }, undefined, run.note);
    else editor.say(run.note ?? FACE_TEXTS.noFace);
  }

  async function setFaceFollow(mode: FollowMode): Promise<void> {
    const { id: clipId, segments, design } = openClip();
    const without = (field: 'face' | 'faceTrack') =>
      segments.filter((cut) => !cut[field] || !hasOwnFaces(cut));
    if (mode === 'smooth') return followTracked(mode, without('faceTrack'));
    const faceless = mode === 'off' ? [] : without('face');
    if (mode !== 'off' && faceless.some(cameraOf)) return followTracked(mode, faceless);
    const follows = setDesign({ faceFollow: mode === 'off' ? null : mode });
    if (faceless.length === 0) return apply([follows]);

    const source = sourceNow();
    const answer = await ask('faces', () =>
      inBatches([asked(faceless)], async (batch) => {
        await lookingForPeople;
        return finders().faces.analyze({ ...source, segments: batch, rotate: design.rotate });
      }),
    );
    if (!answer) return;
    if (!answer.ok) return editor.say(faceFailureText(answer.reason, FACE_TEXTS.notFound));
    const found: EditCommand = { type: 'set-segment-faces', clipId, faces: answer.faces };
    const hasNone = faceless.length === segments.length && !Object.values(answer.faces).some(Boolean);
    if (hasNone) apply([found], FACE_TEXTS.noFace);
    else
      apply(
        [found, follows],
        faceless.every(({ id }) => id in answer.faces) ? undefined : FACE_TEXTS.partial,
      );
  }

  function applyLayout(
    kind: 'speaker' | 'talk',
    found: FoundPeople,
    before: readonly EditCommand[] = [],
    warning?: string,
  ) {
    const clip = openClip();
    const { design, note } = placeLayoutResult(kind, {
      ...found,
      ...shapeOf(clip),
      crop: clip.design.sourceCrop,
    });
    applyFollowDesign(before, design, note, warning);
    autoLayout = design.dualFrame
      ? { ...found, clipId: clip.id, dualFrame: openClip().design.dualFrame }
      : null;
  }

  /** Sets two frames and, in the same undo step, shows the speaker in the whole picture. */
  async function applyTalk(
    run: TrackedFaces,
    before: readonly EditCommand[],
    warning?: string,
  ): Promise<void> {
    const found = { anyFace: Object.values(run.faces).some(Boolean), people: run.people };
    if (!run.people) return applyLayout('talk', found, before, warning);
    const source = sourceNow();
    const { id: clipId, segments, design } = openClip();
    const wishes = { mouth: true, pair: run.people.map(seedOf), rotate: design.rotate };
    isStopped = false;
    const plan = await ask('voices', () =>
      planTalk({
        project: before.reduce(applyCommand, editor.get().project),
        clip: clipAfter(before),
        peopleRows: peopleRowsOf(run),
        async trackMouths({ from: start, to: end }) {
          await lookingForPeople;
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
        isStopped: () => isStopped || editor.get().clip?.id !== clipId,
      }),
    );
    if (!plan) return;
    // Checks that the cuts haven't changed since the splits were planned.
    const fits = 'commands' in plan && same(asked(segments), asked(openClip().segments));
    if (fits) applyLayout('talk', found, [...before, ...plan.commands], warning ?? plan.note);
    else applyLayout('talk', found, before, TALK_TEXTS.bothFrames(TALK_TEXTS.notSplit()));
  }

  /** `labels` are commands that join the undo step. */
  async function runLayout(kind: 'speaker' | 'talk', pair?: PersonSeed[]): Promise<void> {
    const { id: clipId, segments } = openClip();
    const follow = segments.find((cut) => cut.followPick)?.followPick;
    const run = await trackFaces(segments, { pair, follow, ...(kind === 'talk' && { mouth: true }) });
    if (!run) return;
    const { commands } = run;
    // Two people who are never visible together may be one person who walks, so two frames are only offered.
    const isDoubtful = kind === 'talk' && run.people && !run.many && !pair;
    if (kind === 'talk' && !isDoubtful) {
      chosenPair = { clipId, pair };
      return applyTalk(run, commands, run.note);
    }
    const found = { anyFace: Object.values(run.faces).some(Boolean), people: run.people };
    applyLayout('speaker', found, commands, run.note);
    if (!isDoubtful) return;
    const talkByHand = () => editor.get().clip?.id === clipId && applyLayout('talk', found);
    editor.say(PLACE_NOTES.noPair, { action: { label: FACE_TEXTS.talkAnyway, onClick: talkByHand } });
  }

  /**
   * Arranges each of these clips for two speakers once it is open and no other search runs, even after the project was
   * closed and opened again.
   */
  function queueTalk(clipIds: readonly string[]): void {
    const waiting = new Set(clipIds);
    const projectId = editor.get().project.id;
    async function next(): Promise<void> {
      const { project, clip } = editor.get();
      const isFree = !queuedTalk.get().isRunning && !store.get().busy;
      if (waiting.size === 0) for (const leave of following) leave();
      else if (project.id === projectId && clip && waiting.has(clip.id) && isFree) {
        queuedTalk.set({ isRunning: true });
        await runLayout('talk');
        // The result for a clip that is no longer open was dropped, so that clip stays in the queue.
        if (editor.get().clip?.id === clip.id) waiting.delete(clip.id);
        queuedTalk.set({ isRunning: false });
      }
    }
    // Checks after each change whether the next clip's turn has come. The check is delayed, because an action is
    // briefly not busy between two of its steps.
    const following = [editor, store, queuedTalk].map(({ subscribe }) =>
      subscribe(() => void setTimeout(next)),
    );
    void next();
  }

  async function labelSpeakersPrecisely(): Promise<void> {
    const used = clipSourceRanges(openClip());
    if (!used) return;
    const pair = chosenPair?.clipId === openClip().id ? chosenPair.pair : undefined;
    if (isLabelledPrecisely(editor.get().project, used.ranges)) return runLayout('talk', pair);
    if (used.tooLong) return editor.say(TALK_TEXTS.tooLong);
    const source = sourceNow();
    const unfollow = finders().speakers.onProgress(({ projectId, done, count }) => {
      if (projectId === source.projectId) store.set({ ratio: done / count });
    });
    const answer = await ask('voices', async () => {
      const labelled = await finders().speakers.label({ ...source, ranges: used.ranges });
      if (labelled.ok) {
        const ranges = labelled.ranges.map(({ from, to }): [number, number] => [from, to]);
        const labels = { sourcePath: source.videoPath, ranges, speakers: labelled.speakers };
        // They are paid for and belong to the source, whichever clip is open by now.
        await changeProject(source.projectId, () => [{ type: 'set-precise-speakers', ...labels }], 'fact');
      }
      return labelled;
    });
    unfollow();
    if (!answer) return;
    if (answer.ok) return runLayout('talk', pair);
    const reason = answer.reason === 'signed-out' ? 'auth' : (answer.reason ?? '');
    if (reason !== 'auth' && !(reason in REFUSALS)) return editor.say(TALK_TEXTS.notLabelled(reason));
    const refusal = await answerRefusal(reason);
    if (refusal.next === 'stop') editor.say(refusal.text);
    else await labelSpeakersPrecisely();
  }

  /** Finds the faces first, because a moving head could be mistaken for the product. */
  async function findProduct(): Promise<void> {
    const { segments } = openClip();
    if (segments.length === 0) return;
    const run = await trackFaces(segments, { follow: segments.find((cut) => cut.followPick)?.followPick });
    if (!run) return;
    const tracked = clipAfter(run.commands).segments.filter((cut) => !cut.faceAngle);
    const face = tracked.find((cut) => cut.face)?.face;
    const faceRows = tracked.flatMap(facesAtSamples);
    const { width = 0, height = 0 } = editor.get().project.source ?? {};
    const aspect = positiveOr(width / height, face?.aspect ?? DEFAULT_SOURCE_ASPECT);
    const found = await ask('product', () =>
      finders().product.find({ ...sourceNow(), ...spanOf(segments), faceRows, aspect }),
    );
    if (!found) return;
    if (!found.ok) return editor.say(FACE_TEXTS.productFailed);

    const clip = clipAfter(run.commands);
    const shape = { ...shapeOf(clip), crop: clip.design.sourceCrop };
    const product = productLayout({ ...shape, found, face, sourceAspect: aspect });
    const { design, note } = placeLayoutResult('product', { ...shape, anyFace: Boolean(face), product });
    const focuses = spanFocusCommands(clip, product.spans, newId, product.places);
    apply([...run.commands, setDesign(design), ...focuses], run.note ?? note);
  }

  /** Runs once a cut has shown several people. It searches the longest cut that shows both people of a pair. */
  async function findPeople(): Promise<void> {
    const { id: clipId, segments, design } = openClip();
    if (!showsSeveral(openClip(), store.get().manyIn)) return;
    const withBoth = segments.filter(showsBoth);
    const { start, end } = asked(withBoth.length > 0 ? withBoth : segments).reduce((longest, cut) =>
      cut.end - cut.start > longest.end - longest.start ? cut : longest,
    );
    const source = sourceNow();
    const cutKey = [source.projectId, clipId, start, end].join('|');
    const looking = lookingForPeople.then(() =>
      store.get().found?.cutKey === cutKey
        ? null
        : ask(null, () => finders().faces.people({ ...source, start, end, rotate: design.rotate })),
    );
    lookingForPeople = looking;
    const answer = await looking;
    if (answer?.ok) store.set({ found: { clipId, cutKey, people: answer.people, pair: [] } });
  }

  async function followPerson(person: PersonSeed): Promise<void> {
    const seed = seedOf(person);
    const { id: clipId, segments } = openClip();
    if (segments.every((cut) => same(cut.followPick, seed))) return;
    const run = await trackFaces(segments, { follow: seed });
    if (!run) return;
    const followMiss = Object.values(run.tracks).some(({ follow }) => follow === 'largest');
    apply(
      [...run.commands, { type: 'set-follow-person', clipId, seed }],
      run.note ?? (followMiss ? FACE_TEXTS.otherCamera : FACE_TEXTS.picked),
    );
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

  /** Without a crop, the black bars stay. */
  function applySourceCrop(crop: SourceCrop | null, note?: string): void {
    const clip = openClip();
    const { width = 0, height = 0 } = editor.get().project.source ?? {};
    const reframed = reframeAfterSourceCrop(clip, crop, width / height);
    const auto =
      autoLayout?.clipId === clip.id && same(autoLayout.dualFrame, clip.design.dualFrame) && autoLayout;
    const { dualFrame } = auto
      ? placeLayoutResult('talk', { ...auto, ...shapeOf(clip), crop }).design
      : reframed;
    const design = { sourceCrop: crop, keepSourceBars: crop ? null : (true as const) };
    apply([...reframed.commands, setDesign({ ...design, ...(dualFrame && { dualFrame }) })], note);
    if (auto) auto.dualFrame = openClip().design.dualFrame;
  }

  async function cropSourceBars(): Promise<void> {
    const { segments } = openClip();
    if (segments.length === 0) return;
    const answer = await ask('bars', () => finders().source.bars({ ...sourceNow(), ...spanOf(segments) }));
    if (answer?.ok && answer.crop) applySourceCrop(answer.crop, BARS_TEXTS.cropped);
    else if (answer) editor.say(answer.ok ? BARS_TEXTS.none : BARS_TEXTS.failed);
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    setFaceFollow,
    runLayout,
    queueTalk,
    findProduct,
    findPeople,
    followPerson,
    pickTalkPerson,
    cropSourceBars,
    keepSourceBars: () => applySourceCrop(null),
    labelSpeakersPrecisely,
    stop() {
      const { faces, speakers, talkLocalCancel } = finders();
      isStopped = true;
      for (const cancel of [faces.cancelTrack, speakers.cancel, talkLocalCancel])
        void cancel({ projectId: sourceNow().projectId });
    },
  };
}
