/** What the planning of one reel remembers from cut to cut, and the cuts that every kind of scene is made of. */
import type { ReelPlan } from '#shared/scratch/bake.ts';
import type { SceneRole } from '#shared/scratch/plan.ts';
import type { MoveId, MovePlan, ShotContent, VideoShot } from '#shared/scratch/shots.ts';
import { belowTitle } from '../moves/face-places.ts';
import { FRAME_SIZE } from '../moves/frame-places.ts';
import { motionPlan } from '../moves/move-plan.ts';
import { type MoveHistory, pickMotion, TALL } from '../moves/pick-move.ts';
import { PRODUCT_Y, REEL, round3, sceneFrames, sumOf } from '../reel-plan.ts';
import { type PictureFacts, type ReelScene, showsPicture } from '../reel-scene.ts';
import { CUT, halvesOf, rolesOf, shotLengths } from './lengths.ts';
import { isScreen, limitRepeats } from './repeats.ts';
import {
  keepInside,
  screenMotion,
  steadyView,
  type View,
  type ViewFacts,
  type ViewOrder,
  viewsOf,
} from './views.ts';

/** The longest that one picture stays in one cut. */
export const DWELL = CUT.max;
/** For a generated or stock video of unknown length. */
export const VIDEO_SECONDS = 5;
/** A longer stretch of video is cut in two, the second half closer. */
const VIDEO_SPLIT = 3.2;
const VIDEO_CLOSER = 1.35;
const ACCENT_AT = 0.25;

/** A scene with what was heard and measured for its cuts. */
export interface CutScene extends ReelScene {
  /** Seconds of a video's material. */
  clipLength?: number;
  voiceSeconds?: number;
  /** In seconds of the voice. */
  pauses?: readonly number[];
  /** A picture to be shown below its own. */
  pairPath?: string;
}

/** A scene in its place in the reel. `voiceAt` and `pauses` count from its start. */
export interface PlacedScene extends CutScene {
  index: number;
  role: SceneRole;
  frames: number;
  seconds: number;
  voiceAt: number;
  pauses: readonly number[];
  /** What it is cut into when nothing else applies. */
  lengths: number[];
}

export type TimedShot = ShotContent & { seconds: number };

export interface CutInput {
  scenes: readonly CutScene[];
  plan: ReelPlan;
  /** Photos that no scene uses. */
  spares?: readonly PictureFacts[];
}

/** Only pictures that show a place can stand beside another scene's line. */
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

/** What is handed out is gone for the scenes after it, so the order of the calls matters. */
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
  let screenTurn = 0;

  const nextOf = (choices: PictureFacts[]) =>
    choices.length > 0 ? choices[poolTurn++ % choices.length] : undefined;

  /** After anything but a moving picture, the next move is free. */
  function noteMove(id?: MoveId): void {
    history.prev = id;
    if (id) history.counts[id] = (history.counts[id] ?? 0) + 1;
  }

  function moveOf(
    picture: PictureFacts,
    facts: ViewFacts,
    view: View,
    seconds: number,
    role: SceneRole,
  ): MovePlan {
    const { base, closeUp, steady } = view;
    const { fit, area, boxes } = facts;
    if (fit === 'screen') {
      noteMove();
      return screenMotion(base, ++screenTurn % 2 === 0, facts);
    }
    const { w, h } = picture.src ?? FRAME_SIZE;
    const kind = h / w > TALL && view.name === 'full' ? 'detail' : picture.photoKind;
    const [faces, { blends }] = [facts.faces.length, picture];
    const { id, punch, focus } = pickMotion(
      { role, kind, aspect: w / h, faces, boxes, closeUp, blends, steady, focus: view.focus, base, seconds },
      history,
    );
    noteMove(id);
    history.seed += 1;
    const move = motionPlan(id, { seconds, base, focus, boxes, punchAt: punch ? ACCENT_AT : undefined });
    if (!('z' in move)) return move;
    return fit === 'contain' && closeUp ? keepInside(move, area) : belowTitle(move, facts.faces);
  }

  /** One cut for each length, the first in the view that `order` has for number `from`. */
  function pictureShots(
    picture: PictureFacts & Pick<ReelScene, 'priced' | 'carded'>,
    lengths: readonly number[],
    { role, order, from = 0, label }: { role: SceneRole; order: ViewOrder; from?: number; label?: string },
  ): TimedShot[] {
    const facts = viewsOf(picture);
    const { path, fill, crop } = picture;
    // A card's place was chosen on the whole picture. A pan or a close view would push a logo, a face or what the user
    // sells under it.
    const { priced, carded, photoKind } = picture;
    const isHeld =
      (priced && (facts.boxes.length > 0 || photoKind !== undefined)) ||
      ((priced || carded) && facts.faces.length > 0);
    const viewOf = isHeld && !label ? steadyView : order;
    return lengths.map((seconds, k) => {
      const view = viewOf(facts, from + k);
      const motion = moveOf(picture, facts, view, seconds, role);
      const { fit } = facts;
      return {
        kind: 'picture',
        path,
        fit,
        fill,
        crop,
        alignY: PRODUCT_Y,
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
    /** Whoever shows one takes it out. */
    freeSpares,
    noteMove,
    pictureShots,
    videoShot,

    /**
     * A scene's video from its start, as if by two cameras. The second goes back as far as it must to have moving
     * material for its part: a picture that stands still for seconds looks broken. Under a card there is only the first:
     * the other would push a face under it.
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

    /** Another scene's picture, if possible no neighbour's. */
    companionFor({ index }: PlacedScene): PictureFacts | undefined {
      const allowed = pool.filter(uses.allows);
      const fresh = allowed.filter(unshownIn(scenes.slice(Math.max(0, index - 1), index + 2)));
      const companion = nextOf(fresh.length > 0 ? fresh : allowed);
      if (companion) uses.count(companion);
      return companion;
    },

    /** A picture that the repeat limit has taken out of every scene, each only once. */
    unusedCompanion(suits: (picture: PictureFacts) => boolean = () => true): PictureFacts | undefined {
      const companion = nextOf(
        pool.filter(unshownIn(scenes)).filter((each) => !lent.has(each.path) && suits(each)),
      );
      if (companion) lent.add(companion.path);
      return companion;
    },

    /** Only for a long scene in the middle whose line is not about one thing. */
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
