// Turns the edited script into the request that makes the video.
import { isChurch } from '#shared/edition.ts';
import { isMemberOf } from '#shared/project/project-types.ts';
import { isMovie } from '#shared/scratch/ids.ts';
import { PHOTO_KINDS } from '#shared/scratch/plan.ts';
import { PRODUCT_REFS_MAX, type RunScene, type ScratchRunRequest } from '#shared/scratch/run.ts';
import { titleFor } from '../../script/follow-words.ts';
import type { ScratchInput } from '../asking/input.ts';
import type { ScratchPlanRequest } from '../asking/plan-request.ts';
import { FIRST_TEMPLATE, hasRoles, templateOf } from '../ko-templates.ts';
import { moodOf } from '../made/title-card.ts';
import { sourceOfLine } from '../plan/first-lines.ts';
import { imageReuse } from '../plan/image-reuse.ts';
import { needsWideScenes } from '../plan/moving-scenes.ts';
import { factsOf } from '../plan/picks.ts';
import { PICTURES_MAX, type ScratchPlanned } from '../plan/planned.ts';
import { oneLine } from '../text.ts';
import { PHRASES } from './prompt-phrases.ts';
import { productScenePrompt, scenePicturePrompt, scenePrompts } from './prompts.ts';
import { sceneClips, scenePhotoPaths, sparePhotos } from './scene-files.ts';

export interface RunSettings {
  flow: string;
  voiceId?: string;
  stockOn: boolean;
  videoModel?: string;
  i2vModel?: string;
}

const PHONE = /\b(?:smart)?phones?\b|폰|휴대전화/i;

/**
 * Chooses which scenes reuse a picture, within the limit. A product video that the user has added takes the place of
 * the last picture that was not previewed.
 */
function reuseWithin({ plan, picks, source, own = [], previews }: ScratchPlanned) {
  const isFixed = (at: number) =>
    source?.[at]?.kind === 'place' || previews?.some(({ scene }) => scene === at) === true;
  const marks = picks.map((pick, at) => pick === 'image' && (own[at] || isFixed(at)));
  const room = PICTURES_MAX - (source ?? []).filter((each) => each?.kind === 'product-scene').length;
  for (;;) {
    const reuse = imageReuse(plan.scenes, picks, marks);
    const last = marks.findLastIndex((mark, at) => mark && !isFixed(at));
    if (reuse.count <= room || last < 0) return reuse;
    marks[last] = false;
  }
}

/** Counts the pictures that the server will draw for a run. */
export const picturesToDraw = ({ scenes }: Pick<ScratchRunRequest, 'scenes'>): number =>
  scenes.filter(({ imageFrom, preview, productScene }, at) => productScene || (imageFrom === at && !preview))
    .length;

/** `input` holds the photos and videos from which `request` was made. */
export function prepareRun(
  planned: ScratchPlanned,
  request: ScratchPlanRequest,
  input: Pick<ScratchInput, 'photos' | 'videos'>,
  { flow, voiceId, stockOn, videoModel, i2vModel }: RunSettings,
): ScratchRunRequest {
  const { picks, source, previews, voices, planId } = planned;
  const told = planned.plan.scenes.map((scene) => ({ ...scene, text: oneLine(scene.text) }));
  const lines = told.map(({ first, text }, at) => ({
    before: first ? sourceOfLine(told, at, text).text : text,
    text,
  }));
  const [title, hook] = [planned.plan.title, planned.plan.hook].map((words) => titleFor(words, lines));
  const plan = { ...planned.plan, title: title!, hook: hook!, scenes: told };
  const template = templateOf(plan.template) ?? FIRST_TEMPLATE;
  const { look } = template;
  const photos = factsOf(request, input.photos);
  const products = photos.flatMap((photo) => (photo?.product && photo.kind !== 'screen' ? photo.path : []));
  const [paths, clips] = [scenePhotoPaths(planned, photos), sceneClips(planned, input.videos)];
  const reuse = reuseWithin(planned);
  const firstDrawn = reuse.from.findIndex((from, at) => from === at);
  const [screen, wide] = [template.subject === 'app', needsWideScenes(plan, photos)];

  const scenes = plan.scenes.map((scene, at): RunScene => {
    const [pick, from] = [picks[at], look === 'photo' ? source?.[at] : null];
    const phone = PHONE.test(scene.image) && !scene.showsProduct;
    const isProblem = scene.role === 'problem';
    const productScene = pick === 'i2v' && from?.kind === 'product-scene';
    const place = pick === 'image' && from?.kind === 'place';
    const feature = place && from.feature;
    const pictured = place
      ? { ...scene, action: [PHRASES.place, scene.action].filter(Boolean).join('. ') }
      : scene;
    const prompts = scenePrompts(pictured, look, {
      screen,
      wide: place || (wide && !scene.card),
      phone,
    });
    const entry: RunScene = {
      prompt:
        hasRoles(template) || place
          ? prompts.imagePrompt
          : scenePicturePrompt(scene, look, at !== firstDrawn, screen),
      videoPrompt: prompts.videoPrompt,
      query: scene.stock ?? null,
      photo: paths[at] ?? null,
    };
    if ((productScene && !isProblem) || feature)
      entry.prompt = productScenePrompt(scene, scene.role, look, { feature, phone }).imagePrompt;
    if (productScene) entry.productScene = true;
    if (place) entry.place = true;
    if (look === 'photo' && isProblem && (pick === 'image' || productScene)) entry.people = true;
    if (pick === 'image') Object.assign(entry, { imageFrom: reuse.from[at], motion: reuse.motion[at] });

    const kind = photos.find((photo) => photo?.path === entry.photo)?.kind;
    const preview = previews?.find((each) => each.scene === at && isMovie(each.file) === (pick === 'video'));
    const heard = voices?.find(
      (each) => each.scene === at && each.text === scene.text && each.voiceId === (voiceId ?? ''),
    );
    // A menu, a price list or a poster is there to be read, like an app's screen.
    const shownAs = kind === 'banner' ? 'screen' : kind;
    if (pick === 'photo' && isMemberOf(PHOTO_KINDS, shownAs)) entry.photoKind = shownAs;
    if (clips[at]) entry.clip = clips[at];
    if ((pick === 'image' || pick === 'video') && preview) entry.preview = preview.file;
    if (heard) entry.voicePreview = { file: heard.file, text: heard.text };
    return entry;
  });

  const isFull = !isChurch();
  return runRequest({
    flow,
    plan,
    picks,
    scenes,
    look,
    language: request.language,
    voiceId,
    mood: moodOf(plan),
    template: { id: template.id, label: template.label },
    stockOn,
    bundle: isFull,
    check: isFull,
    video: videoModel && picks.includes('video') ? { model: videoModel } : undefined,
    i2v: i2vModel && picks.includes('i2v') ? { model: i2vModel } : undefined,
    planId,
    voiceOne: isFull && !scenes.some(({ voicePreview }) => voicePreview),
    productRefs: products.slice(0, PRODUCT_REFS_MAX),
    fit: request.seconds,
    spares: sparePhotos(plan, photos, paths),
  });
}

/** Returns the request without fields that are off or empty. */
export function runRequest({ stockOn, ...prepared }: ScratchRunRequest): ScratchRunRequest {
  const told = Object.entries(prepared).filter(([, value]) =>
    Array.isArray(value) ? value.length > 0 : value,
  );
  return { ...(Object.fromEntries(told) as typeof prepared), stockOn };
}
