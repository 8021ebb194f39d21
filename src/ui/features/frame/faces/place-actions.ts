// What the tab has the core look for in the picture, and the edits that follow. Each action is one undo step, and an
// answer that comes for another clip or source is dropped.
import type { QxDesktop } from '#bridge/contract.ts';
import { type PlaceFindings, placeLayoutResult, splitAtShots } from '#editing/place/place-layouts.ts';
import { reframeAfterSourceCrop } from '#editing/place/reframe.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import { same } from '#shared/project/fields.ts';
import { applyCommand } from '#shared/project/project-reducer.ts';
import {
  type Clip,
  type Design,
  newId,
  type PersonSeed,
  type Segment,
  type SourceCrop,
} from '#shared/project/project-types.ts';
import type { Editor } from '#ui/editor/editor-store.ts';
import { createStore } from '#ui/kit/store.ts';
import type { PersonSpot, TrackWishes } from '#vision/requests.ts';
import { BARS_TEXTS, FACE_TEXTS } from '../ko-frame.ts';

type Finders = Pick<QxDesktop['shorts'], 'faces' | 'source'>;
export type FollowMode = NonNullable<Design['faceFollow']> | 'off';

interface PlaceState {
  busy: 'faces' | 'bars' | null;
  /** Of a face run, from 0 to 1. */
  ratio: number | null;
  /** The people of a clip's longest cut, and those of them that are chosen for two frames. */
  found: { clipId: string; cutKey: string; people: PersonSpot[]; pair: PersonSpot[] } | null;
}

const seedOf = ({ cx, cy, h }: PersonSeed): PersonSeed => ({ cx, cy, h });
const asked = (cuts: readonly Segment[]) =>
  cuts.map(({ id, sourceStart, sourceEnd }) => ({ id, start: sourceStart, end: sourceEnd }));

export function createPlaceActions(editor: Editor, finders: () => Finders) {
  const store = createStore<PlaceState>({ busy: null, ratio: null, found: null });
  /** The last two frames that were set by themselves, with what they were made from. */
  let autoLayout:
    | (Pick<PlaceFindings, 'anyFace' | 'people'> & { clipId: string; dualFrame: unknown })
    | null = null;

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

  /** Null when the answer is no longer wanted; a call that throws has failed. */
  async function ask<Answer>(busy: PlaceState['busy'], call: () => Promise<Answer>) {
    const about = () => [sourceNow(), editor.get().clip?.id];
    const before = about();
    if (busy) store.set({ busy });
    const answer = await call().catch(() => ({ ok: false as const, reason: 'failed' }));
    if (busy) store.set({ busy: null, ratio: null });
    return same(before, about()) ? answer : null;
  }

  /** Null when the action ends here, which the user has been told. A stopped run keeps the cuts that it finished. */
  async function trackFaces(cuts: readonly Segment[], wishes: TrackWishes) {
    const { id: clipId, design } = openClip();
    const source = sourceNow();
    const unfollow = finders().faces.onProgress(({ projectId, ratio }) => {
      if (projectId === source.projectId) store.set({ ratio });
    });
    const request = { ...source, ...wishes, segments: asked(cuts), rotate: design.rotate };
    const answer = await ask('faces', () => finders().faces.track(request));
    unfollow();
    if (answer && !answer.ok) editor.say(answer.reason === 'busy' ? FACE_TEXTS.busy : FACE_TEXTS.failed);
    if (!answer?.ok) return null;

    const commands: EditCommand[] = [{ type: 'set-segment-faces', clipId, faces: answer.faces }];
    for (const [segmentId, track] of Object.entries(answer.tracks)) {
      commands.push({
        type: 'set-segment-track',
        clipId,
        segmentId,
        faceTrack: track.faceTrack,
        faceTrackGaps: track.faceTrackGaps,
        faceTrackPeople: track.faceTrackPeople ?? undefined,
        faceTrackPeopleGaps: track.faceTrackPeopleGaps ?? undefined,
        shots: track.shots,
        range: track.range,
      });
    }
    if (!answer.cancelled) return { ...answer, commands };
    apply(commands, FACE_TEXTS.stopped);
    return null;
  }

  function applyFollowDesign(before: readonly EditCommand[], design: Patch<Design>, note?: string): void {
    const { project } = editor.get();
    const tracked = before.reduce(applyCommand, project).clips.find(({ id }) => id === openClip().id)!;
    const splits = design.faceFollow === 'smooth' ? splitAtShots(tracked, newId) : [];
    apply(
      [...before, ...splits, setDesign(design)],
      splits.length > 0 ? FACE_TEXTS.split(splits.length) : note,
    );
  }

  async function followSmoothly(): Promise<void> {
    const { segments } = openClip();
    const untracked = segments.filter((cut) => !cut.faceTrack);
    const follow = segments.find((cut) => cut.followPick)?.followPick;
    const run = untracked.length > 0 ? await trackFaces(untracked, { follow }) : { commands: [] };
    if (run) applyFollowDesign(run.commands, { faceFollow: 'smooth' });
  }

  async function setFaceFollow(mode: FollowMode): Promise<void> {
    if (mode === 'smooth') return followSmoothly();
    const { id: clipId, segments, design } = openClip();
    const faceless = mode === 'off' ? [] : segments.filter((cut) => !cut.face);
    const follows = setDesign({ faceFollow: mode === 'off' ? null : mode });
    if (faceless.length === 0) return apply([follows]);

    const request = { ...sourceNow(), segments: asked(faceless), rotate: design.rotate };
    const answer = await ask('faces', () => finders().faces.analyze(request));
    if (!answer) return;
    if (!answer.ok)
      return editor.say(answer.reason === 'unsupported' ? FACE_TEXTS.unsupported : FACE_TEXTS.notFound);
    const found: EditCommand = { type: 'set-segment-faces', clipId, faces: answer.faces };
    const hasNone = faceless.length === segments.length && !Object.values(answer.faces).some(Boolean);
    if (hasNone) apply([found], FACE_TEXTS.noFace);
    else apply([found, follows]);
  }

  async function runLayout(kind: 'speaker' | 'talk', pair?: PersonSeed[]): Promise<void> {
    const run = await trackFaces(openClip().segments, { pair });
    if (!run) return;
    const clip = openClip();
    const found = { anyFace: Object.values(run.faces).some(Boolean), people: run.people };
    const { design, note } = placeLayoutResult(kind, {
      ...found,
      ...shapeOf(clip),
      crop: clip.design.sourceCrop,
    });
    applyFollowDesign(run.commands, design, note);
    autoLayout = design.dualFrame
      ? { ...found, clipId: clip.id, dualFrame: openClip().design.dualFrame }
      : null;
  }

  /** Once some cut has shown several persons. */
  async function findPeople(): Promise<void> {
    const { id: clipId, segments, design } = openClip();
    if (!segments.some((cut) => cut.faceTrackPeople?.length)) return;
    const { start, end } = asked(segments).reduce((longest, cut) =>
      cut.end - cut.start > longest.end - longest.start ? cut : longest,
    );
    const source = sourceNow();
    const cutKey = [source.projectId, clipId, start, end].join('|');
    if (store.get().found?.cutKey === cutKey) return;
    const answer = await ask(null, () =>
      finders().faces.people({ ...source, start, end, rotate: design.rotate }),
    );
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
      followMiss ? FACE_TEXTS.otherCamera : FACE_TEXTS.picked,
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

  /** Without a crop the user keeps the bars. */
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
    const cuts = asked(openClip().segments);
    if (cuts.length === 0) return;
    const [from, to] = [Math.min(...cuts.map((cut) => cut.start)), Math.max(...cuts.map((cut) => cut.end))];
    const answer = await ask('bars', () => finders().source.bars({ ...sourceNow(), from, to }));
    if (answer?.ok && answer.crop) applySourceCrop(answer.crop, BARS_TEXTS.cropped);
    else if (answer) editor.say(answer.ok ? BARS_TEXTS.none : BARS_TEXTS.failed);
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    setFaceFollow,
    runLayout,
    findPeople,
    followPerson,
    pickTalkPerson,
    cropSourceBars,
    keepSourceBars: () => applySourceCrop(null),
    stop: () => finders().faces.cancelTrack({ projectId: sourceNow().projectId }),
  };
}
