// Actions that search the picture for faces and other content, and the resulting edits. Each action is one undo step. A
// result reaches its clip wherever the user is by then, unless the clip has got another source.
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
  type Project,
  type Segment,
  type SourceCrop,
} from '#shared/project/project-types.ts';
import { REFUSALS } from '#ui/account/ko-sign-in.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { createProjectChanges } from '#ui/editor/project/change-project.ts';
import type { Editor } from '#ui/editor/project/editor-store.ts';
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

/** The clip that an action is for. When its search ends, another clip may be open, or none. */
interface Subject {
  projectId: string;
  videoPath: string;
  clipId: string;
}

interface Edit {
  commands: readonly EditCommand[];
  note?: string;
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

const setDesign = (clipId: string, design: Patch<Design>): EditCommand => ({
  type: 'set-design',
  clipId,
  design,
});

const shapeOf = ({ design: { aspect, rotate, mirror } }: Clip) => ({
  size: geometryFor(aspect).renderSize,
  rotate,
  mirror,
});

/** What the user can frame by himself. */
const FRAMING = ['layout', 'dualFrame', 'videoZoom', 'videoAlignX', 'videoAlignY', 'faceFollow'] as const;
const CUT_FRAMING = ['layout', 'frame', 'dualTop', 'focus'] as const;

/** Whether the user has framed a clip by hand while it was searched. */
const isFramedSince = (before: Clip, now: Clip) =>
  FRAMING.some((key) => !same(before.design[key], now.design[key])) ||
  now.segments.some((cut) => {
    const old = before.segments.find(({ id }) => id === cut.id);
    return old && CUT_FRAMING.some((key) => !same(old[key], cut[key]));
  });

const FOUND_FACES: readonly EditCommand['type'][] = ['set-segment-faces', 'set-segment-track'];

/** The clip as it would be after these commands. */
const clipAfter = (project: Project, clipId: string, commands: readonly EditCommand[]) =>
  commands.reduce(applyCommand, project).clips.find(({ id }) => id === clipId)!;

/** `warning` is shown in addition to any other message. */
function followEdit(
  project: Project,
  clipId: string,
  before: readonly EditCommand[],
  design: Patch<Design>,
  note?: string,
  warning?: string,
): Edit {
  const splits =
    design.faceFollow === 'smooth' ? splitAtShots(clipAfter(project, clipId, before), newId) : [];
  const faces =
    splits.length > 0 ? [facesOfPieces(clipAfter(project, clipId, [...before, ...splits]), splits)] : [];
  return {
    commands: [...before, ...splits, ...faces, setDesign(clipId, design)],
    note: warning ?? (splits.length > 0 ? FACE_TEXTS.split(splits.length) : note),
  };
}

const peopleRowsOf = ({ tracks }: TrackedFaces) =>
  Object.values(tracks).flatMap((track) => track.faceTrackPeople ?? []);

export function createPlaceActions(editor: Editor, finders: () => Finders) {
  const store = createStore<PlaceState>({ busy: null, ratio: null, found: null });
  const { changeProject, latestProject } = createProjectChanges(editor, () => qxDesktop!.project);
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
  const sourceNow = () => {
    const { project } = editor.get();
    return { projectId: project.id, videoPath: project.source?.path ?? '' };
  };
  const subjectNow = (): Subject => ({ ...sourceNow(), clipId: openClip().id });
  const isOpen = ({ clipId, ...source }: Subject) =>
    editor.get().clip?.id === clipId && same(source, sourceNow());
  /** What an action has to say is only understood beside its clip. */
  const tell = (at: Subject, text: string, undo = false) => {
    if (isOpen(at)) editor.say(text, { undo });
  };

  /** Lays a result into its clip as it is now. */
  async function edit(at: Subject, plan: (clip: Clip, project: Project) => Edit): Promise<void> {
    let note: string | undefined;
    const before = editor.get().project;
    await changeProject(at.projectId, (project) => {
      const clip = project.clips.find(({ id }) => id === at.clipId);
      if (!clip || (project.source?.path ?? '') !== at.videoPath) return null;
      const made = plan(clip, project);
      note = made.note;
      return made.commands;
    });
    if (note) tell(at, note, editor.get().project !== before);
  }

  /** A call that throws counts as failed. */
  async function ask<Answer>(busy: PlaceState['busy'], call: () => Promise<Answer>) {
    if (busy) store.set({ busy });
    const answer = await call().catch(() => ({ ok: false as const, reason: 'failed' }));
    if (busy) store.set({ busy: null, ratio: null });
    return answer;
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
        await lookingForPeople;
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

  /** `since` is the clip as it was when the search began. A framing that the user has set meanwhile stays. */
  const layOut = async (
    at: Subject,
    kind: 'speaker' | 'talk',
    found: FoundPeople,
    before: readonly EditCommand[] = [],
    warning?: string,
    since?: Clip,
  ): Promise<void> => {
    let isKept = false;
    await edit(at, (clip, project) => {
      isKept = since !== undefined && isFramedSince(since, clip);
      if (isKept) return { commands: before.filter(({ type }) => FOUND_FACES.includes(type)) };
      const { design, note } = placeLayoutResult(kind, {
        ...found,
        ...shapeOf(clip),
        crop: clip.design.sourceCrop,
      });
      const made = followEdit(project, clip.id, before, design, note, warning);
      const { dualFrame } = clipAfter(project, clip.id, made.commands).design;
      autoLayout = design.dualFrame ? { ...found, clipId: clip.id, dualFrame } : null;
      return made;
    });
    if (!isKept || !isOpen(at)) return;
    const onClick = () => void layOut(at, kind, found, before, warning);
    editor.say(FACE_TEXTS.framedByHand, { action: { label: FACE_TEXTS.arrange, onClick } });
  };

  /** Sets two frames and, in the same undo step, shows the speaker in the whole picture. */
  async function applyTalk(
    at: Subject,
    run: TrackedFaces & { note?: string },
    before: readonly EditCommand[],
    since: Clip,
  ): Promise<void> {
    const warning = run.note;
    const found = { anyFace: Object.values(run.faces).some(Boolean), people: run.people };
    if (!run.people) return layOut(at, 'talk', found, before, warning, since);
    const { clipId, ...source } = at;
    const project = await latestProject(at.projectId);
    const clip = project?.clips.find(({ id }) => id === clipId);
    if (!project || !clip) return;
    const wishes = { mouth: true, pair: run.people.map(seedOf), rotate: clip.design.rotate };
    isStopped = false;
    const plan = await ask('voices', () =>
      planTalk({
        project: before.reduce(applyCommand, project),
        clip: clipAfter(project, clipId, before),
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
        isStopped: () => isStopped,
      }),
    );
    // Checks that the cuts haven't changed since the splits were planned.
    const now = (await latestProject(at.projectId))?.clips.find(({ id }) => id === clipId);
    const fits = 'commands' in plan && now && same(asked(clip.segments), asked(now.segments));
    if (fits) await layOut(at, 'talk', found, [...before, ...plan.commands], warning ?? plan.note, since);
    else await layOut(at, 'talk', found, before, TALK_TEXTS.bothFrames(TALK_TEXTS.notSplit()), since);
  }

  /** `labels` are commands that join the undo step. */
  async function runLayout(
    kind: 'speaker' | 'talk',
    pair?: PersonSeed[],
    since: Clip = openClip(),
  ): Promise<void> {
    const at = subjectNow();
    const { clipId } = at;
    const { segments } = openClip();
    const follow = segments.find((cut) => cut.followPick)?.followPick;
    const run = await trackFaces(segments, { pair, follow, ...(kind === 'talk' && { mouth: true }) });
    if (!run) return;
    const { commands } = run;
    // Two people who are never visible together may be one person who walks, so two frames are only offered.
    const isDoubtful = kind === 'talk' && run.people && !run.many && !pair;
    if (kind === 'talk' && !isDoubtful) {
      chosenPair = { clipId, pair };
      return applyTalk(at, run, commands, since);
    }
    const found = { anyFace: Object.values(run.faces).some(Boolean), people: run.people };
    await layOut(at, 'speaker', found, commands, run.note, since);
    if (!isDoubtful) return;
    const onClick = () => void layOut(at, 'talk', found);
    if (isOpen(at)) editor.say(PLACE_NOTES.noPair, { action: { label: FACE_TEXTS.talkAnyway, onClick } });
  }

  /**
   * Arranges each of these clips for two speakers once it is open and no other search runs, even after the project was
   * closed and opened again.
   */
  function queueTalk(clipIds: readonly string[]): void {
    const { id: projectId, clips } = editor.get().project;
    const waiting = new Map(clipIds.map((id) => [id, clips.find((clip) => clip.id === id)]));
    async function next(): Promise<void> {
      const { project, clip } = editor.get();
      const isFree = !queuedTalk.get().isRunning && !store.get().busy;
      if (waiting.size === 0) for (const leave of following) leave();
      else if (project.id === projectId && clip && waiting.has(clip.id) && isFree) {
        queuedTalk.set({ isRunning: true });
        await runLayout('talk', undefined, waiting.get(clip.id));
        waiting.delete(clip.id);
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
    const at = subjectNow();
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
    // The labels are stored, so that the next press in that clip finds them.
    if (!isOpen(at)) return;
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
    const at = subjectNow();
    const { clipId, ...video } = at;
    const { project } = editor.get();
    const run = await trackFaces(segments, { follow: segments.find((cut) => cut.followPick)?.followPick });
    if (!run) return;
    const tracked = clipAfter(project, clipId, run.commands).segments.filter((cut) => !cut.faceAngle);
    const face = tracked.find((cut) => cut.face)?.face;
    const faceRows = tracked.flatMap(facesAtSamples);
    const { width = 0, height = 0 } = project.source ?? {};
    const aspect = positiveOr(width / height, face?.aspect ?? DEFAULT_SOURCE_ASPECT);
    const found = await ask('product', () =>
      finders().product.find({ ...video, ...spanOf(segments), faceRows, aspect }),
    );
    if (!found.ok) return tell(at, FACE_TEXTS.productFailed);

    await edit(at, (_, latest) => {
      const clip = clipAfter(latest, clipId, run.commands);
      const shape = { ...shapeOf(clip), crop: clip.design.sourceCrop };
      const product = productLayout({ ...shape, found, face, sourceAspect: aspect });
      const { design, note } = placeLayoutResult('product', { ...shape, anyFace: Boolean(face), product });
      const focuses = spanFocusCommands(clip, product.spans, newId, product.places);
      return { commands: [...run.commands, setDesign(clipId, design), ...focuses], note: run.note ?? note };
    });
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
  const applySourceCrop = (at: Subject, crop: SourceCrop | null, note?: string) =>
    edit(at, (clip, project) => {
      const { width = 0, height = 0 } = project.source ?? {};
      const reframed = reframeAfterSourceCrop(clip, crop, width / height);
      const auto =
        autoLayout?.clipId === clip.id && same(autoLayout.dualFrame, clip.design.dualFrame) && autoLayout;
      const { dualFrame } = auto
        ? placeLayoutResult('talk', { ...auto, ...shapeOf(clip), crop }).design
        : reframed;
      const design = { sourceCrop: crop, keepSourceBars: crop ? null : (true as const) };
      const commands = [
        ...reframed.commands,
        setDesign(clip.id, { ...design, ...(dualFrame && { dualFrame }) }),
      ];
      if (auto) auto.dualFrame = clipAfter(project, clip.id, commands).design.dualFrame;
      return { commands, note };
    });

  async function cropSourceBars(): Promise<void> {
    const { segments } = openClip();
    if (segments.length === 0) return;
    const at = subjectNow();
    const answer = await ask('bars', () => finders().source.bars({ ...sourceNow(), ...spanOf(segments) }));
    if (answer.ok && answer.crop) await applySourceCrop(at, answer.crop, BARS_TEXTS.cropped);
    else tell(at, answer.ok ? BARS_TEXTS.none : BARS_TEXTS.failed);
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
    keepSourceBars: () => void applySourceCrop(subjectNow(), null),
    labelSpeakersPrecisely,
    stop() {
      const { faces, speakers, talkLocalCancel } = finders();
      isStopped = true;
      for (const cancel of [faces.cancelTrack, speakers.cancel, talkLocalCancel])
        void cancel({ projectId: sourceNow().projectId });
    },
  };
}
