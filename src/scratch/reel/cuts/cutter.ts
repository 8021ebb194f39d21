/**
 * Plans the cuts of one reel. It remembers what earlier cuts showed, and makes the cuts that all kinds of scenes use.
 */
import type { ReelPlan } from '#shared/scratch/bake.ts';
import type { SceneRole } from '#shared/scratch/plan.ts';
import type { MoveId, MovePlan, ShotContent, VideoShot } from '#shared/scratch/shots.ts';
import { belowTitle } from '../moves/face-places.ts';
import { FRAME_SIZE } from '../moves/frame-places.ts';
import { motionPlan } from '../moves/move-plan.ts';
import { type MoveHistory, pickMotion, TALL } from '../moves/pick-move.ts';
import { REEL, round3, sceneFrames, sumOf } from '../reel-plan.ts';
import { type PictureFacts, type ReelScene, showsPicture } from '../reel-scene.ts';
import { CUT, halvesOf, rolesOf, shotLengths } from './lengths.ts';
import { isScreen, limitRepeats } from './repeats.ts';
import {
  calmMotion,
  keepInside,
  type SeenPicture,
  steadyView,
  type View,
  type ViewOrder,
  viewsOf,
} from './views.ts';

/** Seconds that one picture may stay in a single cut. */
export const DWELL = CUT.max;
/** Assumed length of a generated or stock video when it is unknown. */
export const VIDEO_SECONDS = 5;
/** Seconds. A longer part of a video is split in two, and the second half is shown closer. */
const VIDEO_SPLIT = 3.2;
const VIDEO_CLOSER = 1.35;
const ACCENT_AT = 0.25;

/** A scene with the data measured for planning its cuts. */
export interface CutScene extends ReelScene {
  /** Length of the video file in seconds. */
  clipLength?: number;
  voiceSeconds?: number;
  /** Seconds from the start of the voice. */
  pauses?: readonly number[];
  /** Path of a picture that is shown below the scene's own. */
  pairPath?: string;
}

/** A scene with its place in the reel. `voiceAt` and `pauses` count from the scene's start. */
export interface PlacedScene extends CutScene {
  index: number;
  role: SceneRole;
  frames: number;
  seconds: number;
  voiceAt: number;
  pauses: readonly number[];
  /** Default lengths of the scene's cuts. */
  lengths: number[];
}

export type TimedShot = ShotContent & { seconds: number };

export interface CutInput {
  scenes: readonly CutScene[];
  plan: ReelPlan;
  /** Photos that no scene shows. */
  spares?: readonly PictureFacts[];
}

/** Whether a scene shows a picture of a place. Only such pictures fit the line of another scene. */
export const showsPlace = (scene: CutScene): scene is CutScene & PictureFacts =>
  showsPicture(scene) && (!scene.photoKind || scene.photoKind === 'lifestyle');

export const videoLengthOf = ({ clipLength }: CutScene, fallback: number): number => clipLength || fallback;

function placeScenes(list: readonly CutScene[], plan: ReelPlan): PlacedScene[] {
  return rolesOf(list).map((role, index) => {
    const times = plan.scenes[index] ?? { start: 0, end: 0, voiceAt: 0 };
    const frames = sceneFrames(times);
    const voiceAt = times.voiceAt - times.start;
    const pauses = (list[index]!.pauses ?? []).map((pause) => pause + voiceAt);
    const lengths = shotLengths(frames / REEL.fps, role, { first: index === 0, pauses });
    return {
      ...list[index]!,
      index,
      role,
      frames,
      seconds: round3(frames / REEL.fps),
      voiceAt,
      pauses,
      lengths,
    };
  });
}

export type Cutter = ReturnType<typeof createCutter>;

/** Pictures that were given to one scene aren't available for later ones, so the order of the calls matters. */
export function createCutter({ scenes: given, plan, spares = [] }: CutInput) {
  const unshownIn = (list: readonly CutScene[]) => (picture: PictureFacts) =>
    !list.some(({ path }) => path === picture.path);
  const kept = spares.filter(unshownIn(given));
  const { list, uses } = limitRepeats(given, kept);
  const scenes = placeScenes(list, plan);
  const pool = given.filter(showsPlace);
  const freeSpares = new Set(kept.filter(unshownIn(list)));
  const lent = new Set<string>();
  const history: MoveHistory = {
    counts: {},
    total: sumOf(scenes.map(({ lengths }) => lengths.length)),
    seed: 0,
  };
  let poolTurn = 0;
  let calmTurn = 0;

  const nextOf = (choices: PictureFacts[]) =>
    choices.length > 0 ? choices[poolTurn++ % choices.length] : undefined;

  /**
   * Notes the movement of the last cut. After anything but a moving picture, the next movement can be chosen freely.
   */
  function noteMove(id?: MoveId): void {
    history.prev = id;
    if (id) history.counts[id] = (history.counts[id] ?? 0) + 1;
  }

  function moveOf(picture: PictureFacts, view: View, seconds: number, role: SceneRole): MovePlan {
    const { base, closeUp, steady, calm, place } = view;
    const { fit, area, boxes } = place;
    if (calm) {
      noteMove();
      return calmMotion(++calmTurn % 2 === 0);
    }
    const { w, h } = picture.src ?? FRAME_SIZE;
    const kind = h / w > TALL && view.name === 'full' ? 'detail' : picture.photoKind;
    const [faces, { blends }] = [place.faces.length, picture];
    const { id, punch, focus } = pickMotion(
      { role, kind, aspect: w / h, faces, boxes, closeUp, blends, steady, focus: view.focus, base, seconds },
      history,
    );
    noteMove(id);
    history.seed += 1;
    const move = motionPlan(id, { seconds, base, focus, boxes, punchAt: punch ? ACCENT_AT : undefined });
    if (!('z' in move)) return move;
    if (fit === 'contain' && closeUp) return belowTitle(keepInside(move, area), boxes);
    return belowTitle(move, fit === 'cover' && faces === 0 ? boxes : place.faces);
  }

  /** Makes one cut for each length. `order` chooses the view of each cut, and counting starts at `from`. */
  function pictureShots(
    picture: SeenPicture,
    lengths: readonly number[],
    { role, order, from = 0, label }: { role: SceneRole; order: ViewOrder; from?: number; label?: string },
  ): TimedShot[] {
    const facts = viewsOf(picture);
    const { boxes, faces } = facts.views[0].place;
    const { fill } = picture;
    // A card's place was chosen on the whole picture. A pan or a close view would push a logo, a face or what the user's
    // photo shows under it.
    const { priced, carded, photoKind } = picture;
    const isHeld =
      (priced && boxes.length > 0) || ((priced || carded) && (faces.length > 0 || photoKind !== undefined));
    const viewOf = isHeld && !label ? steadyView : order;
    return lengths.map((seconds, k) => {
      const view = viewOf(facts, from + k);
      const motion = moveOf(picture, view, seconds, role);
      const { path, fit, crop, alignY } = view.place;
      return {
        kind: 'picture',
        path,
        fit,
        fill,
        crop,
        alignY,
        motion,
        view: label ?? view.name,
        role,
        seconds,
      };
    });
  }

  function videoShot(
    shot: Omit<VideoShot, 'kind'> & { role: SceneRole; view: string; seconds: number },
  ): TimedShot {
    noteMove();
    return { kind: 'video', ...shot };
  }

  return {
    scenes,
    uses,
    /** A scene that uses one of these removes it from the list. */
    freeSpares,
    noteMove,
    pictureShots,
    videoShot,

    /**
     * Makes cuts of a scene's video that look as if filmed by two cameras. The second cut starts earlier if necessary,
     * so that it has moving material for its whole length, since a frozen picture looks broken. Under a card there is
     * only the first, because a closer view could move a face under it.
     */
    videoShots(
      { path = '', focus, role, carded }: PlacedScene,
      total: number,
      { speed = 1, material = Infinity } = {},
    ): TimedShot[] {
      const lengths = total > VIDEO_SPLIT && !carded ? halvesOf(total) : [total];
      return lengths.map((seconds, k) => {
        const start = round3(Math.max(0, Math.min(k * lengths[0]!, material / speed - seconds) * speed));
        const clip: VideoShot['clip'] = { start, length: round3(seconds * speed), focus };
        if (k > 0) clip.zoom = VIDEO_CLOSER;
        if (speed < 1) clip.speed = round3(speed);
        return videoShot({ path, clip, role, view: k > 0 ? 'closer' : 'video', seconds });
      });
    },

    /** Returns a picture of another scene, if possible not of a neighbouring one. */
    companionFor({ index }: PlacedScene): PictureFacts | undefined {
      const allowed = pool.filter(uses.allows);
      const fresh = allowed.filter(unshownIn(scenes.slice(Math.max(0, index - 1), index + 2)));
      const companion = nextOf(fresh.length > 0 ? fresh : allowed);
      if (companion) uses.count(companion);
      return companion;
    },

    /** Returns a picture that was removed from all scenes by the repeat limit. Each is returned only once. */
    unusedCompanion(suits: (picture: PictureFacts) => boolean = () => true): PictureFacts | undefined {
      const companion = nextOf(
        pool.filter(unshownIn(scenes)).filter((each) => !lent.has(each.path) && suits(each)),
      );
      if (companion) lent.add(companion.path);
      return companion;
    },

    /** Returns a spare photo, but only for a long scene in the middle whose line isn't about one particular thing. */
    spareFor(scene: PlacedScene): PictureFacts | undefined {
      const { index, seconds, role, priced, mention } = scene;
      const isInner = index > 0 && index < scenes.length - 1;
      if (!isInner || seconds <= 2 * DWELL || role === 'problem' || role === 'cta' || priced || mention) {
        return undefined;
      }
      const spare = [...freeSpares].find((each) => isScreen(each) === isScreen(scene));
      if (spare) freeSpares.delete(spare);
      return spare;
    },
  };
}
