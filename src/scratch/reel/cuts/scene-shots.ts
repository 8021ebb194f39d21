/** Plans the cuts of one scene, depending on what it shows. */
import { clamp } from '#shared/numbers.ts';
import { round3, sumOf } from '../reel-plan.ts';
import { type PictureFacts, showsPicture } from '../reel-scene.ts';
import {
  type Cutter,
  DWELL,
  type PlacedScene,
  showsPlace,
  type TimedShot,
  VIDEO_SECONDS,
  videoLengthOf,
} from './cutter.ts';
import { CUT, halvesOf, shotLengths, TARGET } from './lengths.ts';
import { endHoldShots, specialShots } from './special-shots.ts';
import { againView, viewInTurn } from './views.ts';

/**
 * Seconds of a video that shares its scene with a picture: `front` is shown, `gap` is skipped, and at least `rest` must
 * be left for another scene.
 */
const VIDEO = { front: 2.4, gap: 0.3, rest: 1.2 } as const;
const SLOWEST = 0.75;
const CARD_SECONDS = 2.2;
/** Seconds. A product is shown uncut for slightly longer than other pictures. */
const PRODUCT_DWELL = DWELL + 0.05;
/** Seconds. A place may be shown this long in two cuts, before a third one is made. */
const PLACE_DWELL = 3;

type PictureScene = PlacedScene & PictureFacts;

/** The unused end of a neighbouring scene's video. */
interface Loan {
  path: string;
  start: number;
  length: number;
  at: 'head' | 'tail';
}

/** Both maps use the scene's index as key. */
interface VideoPlans {
  fronts: Map<number, { seconds: number; companion: PictureFacts }>;
  loans: Map<number, Loan>;
}

/** Must run before any cuts are made, because the end of a video may be used in the scene before it. */
export function planVideos({ scenes, unusedCompanion }: Cutter): VideoPlans {
  const plans: VideoPlans = { fronts: new Map(), loans: new Map() };
  const canBorrow = (scene: PlacedScene | undefined) =>
    showsPicture(scene) &&
    !plans.loans.has(scene.index) &&
    scene.role !== 'offer' &&
    scene.role !== 'cta' &&
    !scene.mention &&
    !(scene.index === 0 && scene.lead);

  for (const scene of scenes) {
    const { kind, path, index } = scene;
    const companion = kind === 'video' && unusedCompanion();
    if (!companion || !path) continue;
    const material = videoLengthOf(scene, VIDEO_SECONDS);
    const seconds = round3(Math.min(scene.seconds, VIDEO.front, material));
    plans.fronts.set(index, { seconds, companion });

    const start = round3(seconds + VIDEO.gap);
    const length = round3(Math.min(material - start, VIDEO.front));
    const borrower = [scenes[index + 1], scenes[index - 1]].find(canBorrow);
    if (!borrower || length < VIDEO.rest) continue;
    plans.loans.set(borrower.index, { path, start, length, at: borrower.index > index ? 'head' : 'tail' });
  }
  return plans;
}

function cardShots(cutter: Cutter, scene: PlacedScene): TimedShot[] {
  const { color, word, fontPath, role, seconds } = scene;
  const companion = seconds > DWELL && cutter.companionFor(scene);
  const before = companion
    ? cutter.pictureShots(companion, shotLengths(seconds - CARD_SECONDS, role), { role, order: viewInTurn })
    : [];
  cutter.noteMove();
  return [
    ...before,
    { kind: 'card', color, word, fontPath, role, seconds: companion ? CARD_SECONDS : seconds },
  ];
}

function madeVideoShots(cutter: Cutter, scene: PlacedScene, { fronts }: VideoPlans): TimedShot[] {
  const { path = '', role, seconds } = scene;
  const front = fronts.get(scene.index);
  if (!front) {
    const material = videoLengthOf(scene, VIDEO_SECONDS);
    return cutter.videoShots(scene, seconds, { speed: clamp(material / seconds, SLOWEST, 1), material });
  }
  const clip = { start: 0, length: front.seconds };
  const video = cutter.videoShot({ path, clip, role, view: 'video', seconds: front.seconds });
  const left = round3(seconds - front.seconds);
  if (left <= 0.05) return [video];
  const lengths = left <= DWELL ? [left] : shotLengths(left, role);
  return [video, ...cutter.pictureShots(front.companion, lengths, { role, order: againView })];
}

/**
 * Alternates between the scene's own picture and spare photos. Without spares it alternates between wide and close
 * views.
 */
function ownAndSpares(cutter: Cutter, scene: PictureScene, lengths: readonly number[]): TimedShot[] {
  const { role } = scene;
  let from = scene.again ? 1 : 0;
  let maySpare = false;
  return lengths.flatMap((seconds) => {
    const spare = maySpare && cutter.spareFor(scene);
    maySpare = !spare;
    return spare
      ? cutter.pictureShots(spare, [seconds], { role, order: viewInTurn, label: 'spare' })
      : cutter.pictureShots(scene, [seconds], { role, order: againView, from: from++ });
  });
}

function productShots(cutter: Cutter, scene: PictureScene): TimedShot[] {
  const { role, seconds, priced, lengths } = scene;
  const inTurn = { role, order: viewInTurn };
  // For a priced scene, another photo of the user's is skipped, because it might show something with a different price.
  const mate = seconds > DWELL && cutter.unusedCompanion(({ photoKind }) => !priced || !photoKind);
  if (mate) {
    const head = round3(Math.min(lengths[0] ?? TARGET[role], seconds - CUT.min));
    return [
      ...cutter.pictureShots(scene, [head], inTurn),
      ...cutter.pictureShots(mate, shotLengths(seconds - head, role), inTurn),
    ];
  }
  if (seconds <= PRODUCT_DWELL) return cutter.pictureShots(scene, [seconds], inTurn);
  return ownAndSpares(cutter, scene, shotLengths(seconds, role));
}

function loanShots(cutter: Cutter, scene: PictureScene, { path, start, length, at }: Loan): TimedShot[] {
  const { role, seconds } = scene;
  const take = round3(Math.min(length, Math.max(CUT.min, seconds - CUT.min)));
  const rest = round3(seconds - take);
  const video = (lasting: number) =>
    cutter.videoShot({ path, clip: { start, length: take }, role, view: 'video-rest', seconds: lasting });
  if (rest < CUT.min) return [video(seconds)];
  const lengths = scene.photoKind === 'product' && rest <= PRODUCT_DWELL ? [rest] : shotLengths(rest, role);
  const pictures = () => cutter.pictureShots(scene, lengths, { role, order: againView });
  return at === 'head' ? [video(take), ...pictures()] : [...pictures(), video(take)];
}

function plainPictureShots(cutter: Cutter, scene: PictureScene): TimedShot[] {
  const { path, pairPath, role } = scene;
  const total = sumOf(scene.lengths);
  const merges = scene.lengths.length > 2 && round3(total / 2) <= PLACE_DWELL && showsPlace(scene);
  const lengths = merges ? halvesOf(total) : scene.lengths;
  if (!pairPath) return ownAndSpares(cutter, scene, lengths);

  return lengths.flatMap((seconds, k): TimedShot[] => {
    if (k !== 1) return cutter.pictureShots(scene, [seconds], { role, order: againView, from: k });
    cutter.noteMove('split');
    const pair = { path: pairPath };
    return [
      { kind: 'picture', path, pair, motion: { id: 'split' }, fit: 'cover', role, view: 'pair', seconds },
    ];
  });
}

export function sceneShots(cutter: Cutter, scene: PlacedScene, videos: VideoPlans): TimedShot[] {
  const special = specialShots(cutter, scene);
  if (special) return special;
  if (scene.kind === 'video') return madeVideoShots(cutter, scene, videos);
  if (scene.kind === 'own-video') {
    return cutter.videoShots(scene, scene.seconds, { material: videoLengthOf(scene, scene.seconds) });
  }
  if (!showsPicture(scene)) return cardShots(cutter, scene);

  const ending = endHoldShots(cutter, scene);
  if (ending) return ending;
  const loan = videos.loans.get(scene.index);
  if (loan) return loanShots(cutter, scene, loan);
  return scene.photoKind === 'product' ? productShots(cutter, scene) : plainPictureShots(cutter, scene);
}
