/**
 * The two ways to export to CapCut: filling an empty project, or making a film without captions and a separate subtitle
 * file.
 */
import { mkdir } from 'node:fs/promises';
import { basename, dirname } from 'node:path';
import type { AskerEvent } from '#bridge/contract.ts';
import { pushToAsker } from '#bridge/push.ts';
import { fillTo, geometryFor } from '#geometry/aspects.ts';
import { pickFillFraming, sourceCropRect } from '#geometry/crop-framing.ts';
import { rotatedBox } from '#geometry/turn-mirror.ts';
import { fileExists } from '#kit/file-facts.ts';
import { sourceFileStats } from '#media/source-path.ts';
import { angleFaceFraming, faceFramingAt } from '#render/cameras/angle-framing.ts';
import { computeFaceFramings } from '#render/cuts/cut-framing.ts';
import type { RenderShortPayloadToFile } from '#render/encode/render-file.ts';
import { FILE_NAME_MAX, sanitizeFileName } from '#shared/file-name.ts';
import { alignFor, alignXFor } from '#shared/orientation.ts';
import { asRecord } from '#shared/record.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { FaceFraming, PlanSegment, Size } from '#shared/render/render-types.ts';
import { type FilmCueServices, filmCues } from '../captions/caption-file-channels.ts';
import type { FinishFilm } from '../finish-film.ts';
import { savingInto } from '../save-failure.ts';
import type { SavePlaces } from '../save-places.ts';
import { editPoints, frameRateOf } from '../timelines/edit-cuts.ts';
import { streamRateText } from '../timelines/fcpxml-export.ts';
import { capcutDraftReadme, capcutVideoReadme } from '../timelines/ko-readme.ts';
import { xmlLeftOut } from '../timelines/left-out.ts';
import {
  type EditServices,
  editTitleOf,
  prepareEditExport,
  sequenceCues,
} from '../timelines/prepare-edit.ts';
import { editStemOf, writeSideFiles } from '../timelines/side-files.ts';
import {
  buildCapcutDraft,
  type CropBox,
  canvasOf,
  cropBoxFromFill,
  type Seed,
  turnedSize,
} from './capcut-draft.ts';
import { type DraftsStore, exportDraft } from './capcut-store.ts';
import type { CapcutFailure, CapcutVideo, FilledDraft } from './requests.ts';

const INTRO_TITLE_SECONDS = 3;
const NO_CAPTIONS = ' (자막 없음)';
const TAG = 'export-capcut';

export interface CapcutWayServices extends EditServices, FilmCueServices {
  store: DraftsStore;
  /** The folder for a draft's subtitle file and its instructions. */
  sideDir(): Promise<string>;
  askShortSavePath: SavePlaces['askShortSavePath'];
  renderShortPayloadToFile: RenderShortPayloadToFile;
  finishFilm: FinishFilm;
}

/**
 * The part of the source that fills the canvas in a cut. Null in a layout that doesn't fill it, and for two persons, who
 * have a picture each.
 */
function cropOf(
  payload: RenderPayload,
  cut: PlanSegment,
  face: FaceFraming | null,
  size: Size,
): CropBox | null {
  const {
    aspect = '9:16',
    rotate,
    mirror,
    sourceCrop,
    dualFrame,
    videoZoom,
    videoAlignX,
    videoAlignY,
  } = payload;
  if ((cut.layout ?? payload.layout) !== 'top-gradient' || dualFrame) return null;
  // The film is cropped after its black bars were removed and the picture was mirrored. The draft uses the original
  // picture, so the crop is converted.
  const { width, height } = turnedSize(size, rotate);
  const { x, y, w, h } = sourceCropRect(rotatedBox(sourceCrop, rotate), width, height);
  const isMirrored = cut.mirror === true;
  const framing = pickFillFraming({
    segmentFrame: cut.angle ? undefined : alignFor(cut.frame, isMirrored, false),
    faceFraming: alignFor(face ?? undefined, isMirrored, false),
    videoZoom,
    videoAlignX: alignXFor(videoAlignX, mirror === true, false),
    videoAlignY,
  });
  const canvas = canvasOf(aspect);
  const crop = cropBoxFromFill(fillTo(canvas.width, canvas.height, framing), { width: w, height: h });
  return crop && { ...crop, x: x + crop.x, y: y + crop.y };
}

function titleOf(payload: RenderPayload) {
  const { mode, line1, line2, line3 } = asRecord(payload.title) ?? {};
  const text = [line1, line2, line3].filter((line) => typeof line === 'string' && line.trim()).join('\n');
  if (mode === 'none' || !text) return null;
  return { text, start: 0, end: mode === 'intro' ? INTRO_TITLE_SECONDS : Number.POSITIVE_INFINITY };
}

async function buildDraft(
  services: CapcutWayServices,
  payload: RenderPayload,
  seed: Seed,
  sourceName?: string,
) {
  if (!(await sourceFileStats(payload.videoPath))) return 'source-moved';
  const edit = await prepareEditExport(services, payload);
  if (!edit) return 'failed';
  const { plan, cuts, size } = edit;
  if (!(await sourceFileStats(plan.videoPath))) return 'source-moved';
  const rateText = streamRateText(edit.video);
  const { fps } = frameRateOf(rateText);
  const { points } = editPoints(cuts, fps, plan.playbackSpeed);
  if (points.length === 0) return 'failed';

  const cues = await sequenceCues(services, payload, cuts, rateText).catch(() => []);
  const { aspect = '9:16' } = payload;
  const framings = computeFaceFramings(plan.segments, payload, geometryFor(aspect).renderSize);
  // The draft uses the first camera, and its cuts don't move within themselves.
  const faces = plan.segments.map((cut, index) =>
    faceFramingAt(angleFaceFraming(cut, false, framings[index]!), cut.durationSeconds / 2),
  );
  const built = buildCapcutDraft(seed, {
    aspect,
    sourcePath:
      (await services.gatherVoiceOnlyPlate?.(plan.videoPath, await services.sideDir())) ?? plan.videoPath,
    sourceName,
    sourceWidth: size.width,
    sourceHeight: size.height,
    sourceDurationS: edit.durationSeconds,
    fps,
    cuts: cuts.map((cut, index) => ({
      ...cut,
      crop: cropOf(payload, plan.segments[index]!, faces[index]!, size),
    })),
    speed: plan.playbackSpeed,
    rotate: payload.rotate,
    captions: cues,
    title: titleOf(payload),
  });
  const followsFace = framings.some((framing) => framing?.path);
  return { built, edit, cues, followsFace, speeds: points.some(({ speed }) => speed) };
}

export async function exportCapcutDraft(
  services: CapcutWayServices,
  payload: RenderPayload,
  { sourceName, ...place }: { candidates: readonly string[]; folder: unknown; sourceName?: string },
): Promise<FilledDraft | CapcutFailure> {
  const filled = await exportDraft(services.store, place, (seed) =>
    buildDraft(services, payload, seed, sourceName),
  );
  if (!filled.ok) return filled;
  const { dir, folder, name, version } = filled.project;
  const { built, edit, cues, followsFace, speeds } = filled.made;
  const { counts } = built;
  await services.noteSent?.(edit.plan.videoPath, dir);
  const leftOut = xmlLeftOut(payload, 'capcut').filter((key) => key !== 'title' || counts.title === 0);
  if (followsFace) leftOut.push('faceFollow');

  const app = services.productName;
  const sideDir = await services.sideDir();
  await mkdir(sideDir, { recursive: true }).catch(() => {});
  const sourceFile = basename(edit.plan.videoPath);
  const told = { app, name: edit.title, xmlFile: name, sourceFile, cuts: counts.cuts, speeds, leftOut };
  const sideFiles = await writeSideFiles({
    dir: sideDir,
    stem: editStemOf(edit.title, app),
    cues: () => cues,
    readme: (captionsFile) => capcutDraftReadme({ ...told, captionsFile }),
    tag: TAG,
  });
  const speed = edit.plan.playbackSpeed;
  return { ok: true, way: 'draft', project: { folder, name }, version, counts, leftOut, speed, ...sideFiles };
}

export async function exportCapcutVideo(
  services: CapcutWayServices,
  event: AskerEvent,
  payload: RenderPayload,
  scratchAi: boolean,
): Promise<CapcutVideo | CapcutFailure | { ok: false; canceled: true }> {
  if (!(await sourceFileStats(payload.videoPath))) return { ok: false, reason: 'source-moved' };
  const app = services.productName;
  const name = editTitleOf(payload, app);
  // Shortens the title if needed, but never the words that distinguish this film from the one with captions.
  const max = FILE_NAME_MAX - NO_CAPTIONS.length;
  const shortTitle = sanitizeFileName(name, { max, ending: NO_CAPTIONS });
  const wanted = await services.askShortSavePath(shortTitle + NO_CAPTIONS);
  if (!wanted) return { ok: false, canceled: true };

  const rendering = services.renderShortPayloadToFile({ ...payload, captionStyle: 'none' }, wanted, {
    dropTempDir: true,
    isNew: !(await fileExists(wanted)),
    onProgress: (progress) =>
      pushToAsker(event, 'qx:shorts:capcut:progress', { ...progress, index: 0, count: 1 }),
  });
  const { outputPath: videoPath } = await savingInto(dirname(wanted), rendering);
  await services.finishFilm({ outputPath: videoPath, payload, meta: scratchAi ? { scratchAi } : null });

  // A save dialog may return Korean names in decomposed form.
  const stem = basename(videoPath, '.mp4').normalize('NFC');
  const sideFiles = await writeSideFiles({
    dir: dirname(videoPath),
    stem: stem.endsWith(NO_CAPTIONS) ? stem.slice(0, -NO_CAPTIONS.length) : stem,
    cues: () => (payload.captionStyle === 'none' ? [] : filmCues(services, payload)),
    readme: (captionsFile) => capcutVideoReadme({ app, name, xmlFile: basename(videoPath), captionsFile }),
    tag: TAG,
  });
  return { ok: true, way: 'video', videoPath, ...sideFiles };
}
