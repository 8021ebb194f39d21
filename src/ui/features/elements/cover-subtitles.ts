import type { Box } from '#geometry/crop-framing.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { joinedLength } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { MAX_BLUR_STRENGTH } from '#shared/project/layers/layer-kinds.ts';
import { type BlurLayer, type Clip, MAX_LAYERS, newId, type Project } from '#shared/project/project-types.ts';
import { type LayerSpan, layersOf } from '#ui/editor/layers/layer-actions.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { mapOf } from '#ui/features/stage/picture/stage-document.ts';
import { bandInBackground, type ClipPicture, coverPieces, joinPieces } from './cover-layers.ts';
import { tellAdded, whyNoLayer } from './insert-layers.ts';
import { ELEMENT_TEXTS } from './ko-elements.ts';

const USUAL_BAND: Box = { x: 0.02, y: 0.74, w: 0.96, h: 0.16 };
const MIN_COVER_SECONDS = 0.5;
/**
 * Limits the covers, because a talk between two people has many short pieces and the clip needs room for other layers.
 */
const MAX_COVERS = 8;

const coverOf = (piece: LayerSpan & Box): BlurLayer => ({
  ...piece,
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

/** The mosaics that hide a band of the source wherever the clip shows it, including its blurred background. */
export function coversOfClip(project: Project, clip: Clip, band: Box, room = MAX_COVERS): BlurLayer[] {
  const picture = clipPicture(project, clip);
  if (!picture) return [];
  const behind = bandInBackground(band, picture);
  const pieces = [
    ...coverPieces(band, picture),
    ...(behind ? [{ ...behind, from: 0, to: Math.max(joinedLength(clip), MIN_COVER_SECONDS) }] : []),
  ];
  return joinPieces(pieces, Math.min(room, MAX_COVERS)).map(coverOf);
}

/** Adds covers and removes earlier ones. Later they follow the band (`follow-covers`). */
export function coverCommands(
  { id: clipId, design }: Clip,
  covers: readonly BlurLayer[],
  band?: Box | null,
): EditCommand[] {
  const subtitleCover = { ...(band && { band }), layers: covers.map(({ id }) => id) };
  return [
    ...covers.map((layer) => ({ type: 'add-layer', clipId, layer }) as const),
    ...(design.subtitleCover?.layers ?? []).map(
      (layerId) => ({ type: 'remove-layer', clipId, layerId }) as const,
    ),
    { type: 'set-design', clipId, design: { subtitleCover } },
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

  const found = band ? coversOfClip(project, clip, band) : [];
  const [first = coverOf({ ...USUAL_BAND, from: 0, to: Math.max(joinedLength(clip), MIN_COVER_SECONDS) })] =
    found;
  if (layersOf(clip).length + found.length > MAX_LAYERS) {
    editor.dispatch({ type: 'add-layer', clipId: clip.id, layer: first });
    return tellAdded(first, ELEMENT_TEXTS.coverPartly);
  }
  const commands = found.length > 0 ? coverCommands(clip, found, band) : coverCommands(clip, [first]);
  editor.dispatchAll(commands, `subtitle-cover:${clip.id}:${first.id}`);
  const missed = band === null ? ELEMENT_TEXTS.noSubtitles : ELEMENT_TEXTS.noBand;
  tellAdded(first, found.length > 0 ? ELEMENT_TEXTS.covered : missed);
}
