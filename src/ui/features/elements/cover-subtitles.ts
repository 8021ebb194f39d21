import type { Box } from '#geometry/crop-framing.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { joinedLength } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { MAX_BLUR_STRENGTH } from '#shared/project/layers/layer-kinds.ts';
import {
  type BlurLayer,
  type Clip,
  newId,
  type PicturePlace,
  type Project,
} from '#shared/project/project-types.ts';
import type { LayerSpan } from '#ui/editor/layers/layer-actions.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { mapOf } from '#ui/features/stage/picture/stage-document.ts';
import { boxOver, type ClipPicture } from './cover-layers.ts';
import { tellAdded, whyNoLayer } from './insert-layers.ts';
import { ELEMENT_TEXTS } from './ko-elements.ts';

const USUAL_BAND: Box = { x: 0.02, y: 0.74, w: 0.96, h: 0.16 };
const MIN_COVER_SECONDS = 0.5;
/** Seconds. No source is longer. */
const WHOLE_SOURCE = 1e6;

const wholeClip = (clip: Clip): LayerSpan => ({
  from: 0,
  to: Math.max(joinedLength(clip), MIN_COVER_SECONDS),
});

const coverOf = (place: LayerSpan & Box): BlurLayer => ({
  ...place,
  id: newId(),
  kind: 'blur',
  strength: MAX_BLUR_STRENGTH,
});

/** Null when the source has no subtitles; undefined when the search failed. */
async function findBand({ id: projectId, source }: Project, clip: Clip): Promise<Box | null | undefined> {
  if (!source?.path) return undefined;
  const segments = clip.segments.map(({ sourceStart: start, sourceEnd: end }) => ({ start, end }));
  const asked = { projectId, videoPath: source.path, segments };
  const answer = await qxDesktop!.shorts.text.findSubtitles(asked).catch(() => null);
  return answer?.ok ? answer.band : undefined;
}

/** Null until the source's size is known. */
export function clipPicture(project: Project, clip: Clip): ClipPicture | null {
  const { width = 0, height = 0 } = project.source ?? {};
  const segments = clip.segments.map((cut) => ({ ...cut, captions: [] }));
  const payload = buildPayload({ ...project, clips: [{ ...clip, segments }] }, clip.id);
  if (!payload || width <= 0 || height <= 0) return null;
  return { payload, map: mapOf(payload), natural: { width, height }, angles: project.angles ?? [] };
}

/** The subtitles are hidden in the whole source, also in scenes that the clip gets later. */
export const placeOfBand = (band: Box): PicturePlace => ({
  start: 0,
  end: WHOLE_SOURCE,
  ...band,
  strength: MAX_BLUR_STRENGTH,
});

/** The mosaic that hides a band of the source; null where the clip doesn't show it. */
export function coverOfClip(project: Project, clip: Clip, band: Box): BlurLayer | null {
  const picture = clipPicture(project, clip);
  const span = wholeClip(clip);
  const hides = [placeOfBand(band)];
  const box = picture && boxOver(hides, span, picture);
  return box && { ...coverOf({ ...span, ...box }), hides };
}

/** Adds a cover and removes earlier ones. Clips that are made later get one for the same band. */
export function coverCommands(
  { id: clipId, design }: Clip,
  layer: BlurLayer,
  band?: Box | null,
): EditCommand[] {
  return [
    { type: 'add-layer', clipId, layer },
    ...(design.subtitleCover?.layers ?? []).map(
      (layerId) => ({ type: 'remove-layer', clipId, layerId }) as const,
    ),
    { type: 'set-design', clipId, design: { subtitleCover: { ...(band && { band }), layers: [layer.id] } } },
  ];
}

export async function coverBurnedSubtitles(): Promise<void> {
  const asked = editor.get();
  if (!asked.clip) return;
  const band = await findBand(asked.project, asked.clip);
  const { project, clip } = editor.get();
  if (project.id !== asked.project.id || clip?.id !== asked.clip.id) return;
  const why = whyNoLayer(editor.get());
  if (why) return editor.say(why);

  const found = band && coverOfClip(project, clip, band);
  const layer = found || coverOf({ ...USUAL_BAND, ...wholeClip(clip) });
  editor.dispatchAll(
    coverCommands(clip, layer, found ? band : null),
    `subtitle-cover:${clip.id}:${layer.id}`,
  );
  const missed = band === null ? ELEMENT_TEXTS.noSubtitles : ELEMENT_TEXTS.noBand;
  tellAdded(layer, found ? ELEMENT_TEXTS.covered : missed);
}
