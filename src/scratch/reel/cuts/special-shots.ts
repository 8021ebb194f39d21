/**
 * Plans scenes that show another scene's picture or video for a while. Each rule returns all cuts of its scene, or
 * null.
 */
import { clamp } from '#shared/numbers.ts';
import type { SceneRole } from '#shared/scratch/plan.ts';
import { round3 } from '../reel-plan.ts';
import { isVideoKind, type PictureFacts, showsPicture } from '../reel-scene.ts';
import { type Cutter, type PlacedScene, type TimedShot, VIDEO_SECONDS, videoLengthOf } from './cutter.ts';
import { CUT, nearestOf, shotLengths } from './lengths.ts';
import { isScreen } from './repeats.ts';
import { viewInTurn } from './views.ts';

const LEAD_SECONDS = 1.4;
/** Seconds for which the last scene's own picture stays. */
const END_HOLD = 2.6;
/** Seconds by which the cut at a spoken name may move to reach a pause. */
const MENTION_REACH = 0.5;

const showsVideo = (scene: PlacedScene) => isVideoKind(scene.kind) && Boolean(scene.path);
const lastsFor = (scene: PlacedScene, seconds: number) =>
  showsVideo(scene) ? videoLengthOf(scene, seconds) + 0.05 >= seconds : showsPicture(scene);

function ownShots(cutter: Cutter, scene: PlacedScene, seconds: number, first: boolean): TimedShot[] {
  if (!showsPicture(scene)) return cutter.videoShots(scene, seconds);
  const { role } = scene;
  return cutter.pictureShots(scene, shotLengths(seconds, role, { first }), { role, order: viewInTurn });
}

/**
 * Makes cuts from another scene's picture or video. A mention skips what that scene shows itself: its first view, or
 * the start of its video.
 */
function otherShots(
  cutter: Cutter,
  other: PlacedScene,
  seconds: number,
  role: SceneRole,
  label: 'lead' | 'mention',
): TimedShot[] {
  const leads = label === 'lead';
  cutter.uses.count(other);
  if (showsPicture(other)) {
    const lengths = leads ? [seconds] : shotLengths(seconds, role);
    return cutter.pictureShots(other, lengths, { role, order: viewInTurn, from: leads ? 0 : 1, label });
  }
  const material = videoLengthOf(other, VIDEO_SECONDS);
  const start = leads ? 0 : round3(Math.max(0, (material - seconds) / 2));
  const clip = {
    start,
    length: round3(Math.min(seconds, Math.max(0.1, material - start))),
    focus: other.focus,
  };
  return [cutter.videoShot({ path: other.path!, clip, role, view: label, seconds })];
}

/** A reel about a place opens with views of the place. */
function leadShots(cutter: Cutter, scene: PlacedScene): TimedShot[] | null {
  if (scene.index > 0 || !scene.lead) return null;
  const places = scene.lead.scenes
    .flatMap((index) => cutter.scenes[index] ?? [])
    .filter((place) => place.path !== scene.path && cutter.uses.allows(place));
  const place = places.find(showsPicture) ?? places.find(showsVideo);
  const rest = round3(scene.seconds - LEAD_SECONDS);
  if (!place || rest < CUT.min || !lastsFor(scene, rest)) return null;
  return [
    ...otherShots(cutter, place, LEAD_SECONDS, scene.role, 'lead'),
    ...ownShots(cutter, scene, rest, false),
  ];
}

/** When a line names a second menu item, the picture changes to that item. */
function mentionShots(cutter: Cutter, scene: PlacedScene): TimedShot[] | null {
  const { mention, voiceSeconds, voiceAt, pauses, seconds, role, index } = scene;
  const named = cutter.scenes[mention?.scene ?? -1];
  if (!mention || !voiceSeconds || !named?.path || named === scene || !cutter.uses.allows(named)) return null;

  const said = voiceAt + clamp(mention.at, 0, 1) * voiceSeconds;
  const at = round3(nearestOf(pauses, said, MENTION_REACH) ?? said);
  const rest = round3(seconds - at);
  if (at < CUT.min || rest < CUT.min || !lastsFor(scene, at)) return null;
  return [...ownShots(cutter, scene, at, index === 0), ...otherShots(cutter, named, rest, role, 'mention')];
}

export const specialShots = (cutter: Cutter, scene: PlacedScene): TimedShot[] | null =>
  leadShots(cutter, scene) ?? mentionShots(cutter, scene);

/**
 * A long last scene shows unused photos before its own picture. The pictures of earlier scenes belong to their lines: the
 * seedling would stand for the tree that it has become.
 */
export function endHoldShots(cutter: Cutter, scene: PlacedScene & PictureFacts): TimedShot[] | null {
  const { scenes, freeSpares } = cutter;
  const { index, role, priced, mention, photoKind } = scene;
  const before = round3(scene.seconds - END_HOLD);
  if (index < scenes.length - 1 || priced || mention || photoKind === 'product' || before < CUT.min)
    return null;

  const fillers = [...freeSpares].filter((spare) => isScreen(spare) === isScreen(scene));
  if (fillers.length === 0) return null;

  const wide = (picture: PictureFacts, seconds: number, label: string) =>
    cutter.pictureShots(picture, [seconds], { role, order: viewInTurn, label });
  return [
    ...shotLengths(before, role).flatMap((seconds, k) =>
      wide(fillers[k % fillers.length]!, seconds, 'end-fill'),
    ),
    ...wide(scene, END_HOLD, 'end-hold'),
  ];
}
