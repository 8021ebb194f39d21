// Covers the subtitles that are burned into the source.
import type { Box } from '#geometry/crop-framing.ts';
import { MAX_BLUR_STRENGTH } from '#layers/model/layer-values.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import { joinedLength } from '#shared/project/cut-times.ts';
import { type BlurLayer, type Clip, MAX_LAYERS, newId, type Project } from '#shared/project/project-types.ts';
import { editor } from '#ui/editor/editor-store.ts';
import { type LayerSpan, layersOf } from '#ui/editor/layer-actions.ts';
import { bandInBackground, coverPieces } from './cover-layers.ts';
import { insertLayer, openLayer, whyNoLayer } from './insert-layers.ts';
import { ELEMENT_TEXTS } from './ko-elements.ts';

const USUAL_BAND: Box = { x: 0.02, y: 0.74, w: 0.96, h: 0.16 };
const MIN_COVER_SECONDS = 0.5;

const coverOf = (piece: LayerSpan & Box): BlurLayer => ({
  ...piece,
  id: newId(),
  kind: 'blur',
  strength: MAX_BLUR_STRENGTH,
});

/** Null when the source has none; undefined when that couldn't be found out. */
async function findBand({ id: projectId, source }: Project, clip: Clip): Promise<Box | null | undefined> {
  if (!source?.path) return undefined;
  const segments = clip.segments.map(({ sourceStart: start, sourceEnd: end }) => ({ start, end }));
  const asked = { projectId, videoPath: source.path, segments };
  const answer = await qxDesktop!.shorts.text.findSubtitles(asked).catch(() => null);
  return answer?.ok ? answer.band : undefined;
}

/** The blurs that hide a band of the source wherever the clip shows it, its blurred background included. */
export function coversOfClip(project: Project, clip: Clip, band: Box): BlurLayer[] {
  const payload = buildPayload(project, clip.id);
  const { width = 0, height = 0 } = project.source ?? {};
  if (!payload || width <= 0 || height <= 0) return [];
  const behind = bandInBackground(band, { width, height }, payload);
  return [
    ...coverPieces(band, { width, height }, payload),
    ...(behind ? [{ ...behind, from: 0, to: Math.max(joinedLength(clip), MIN_COVER_SECONDS) }] : []),
  ].map(coverOf);
}

export async function coverBurnedSubtitles(): Promise<void> {
  const asked = editor.get();
  if (!asked.clip) return;
  const band = await findBand(asked.project, asked.clip);
  const { project, clip } = editor.get();
  if (project.id !== asked.project.id || clip?.id !== asked.clip.id) return;
  const covers = band ? coversOfClip(project, clip, band) : [];
  const [first] = covers;

  if (!first) {
    const to = Math.max(joinedLength(clip), MIN_COVER_SECONDS);
    const note = band === null ? ELEMENT_TEXTS.noSubtitles : ELEMENT_TEXTS.noBand;
    if (insertLayer(() => coverOf({ ...USUAL_BAND, from: 0, to }))) editor.say(note);
  } else if (!whyNoLayer(editor.get()) && layersOf(clip).length + covers.length <= MAX_LAYERS) {
    const commands = covers.map((layer) => ({ type: 'add-layer', clipId: clip.id, layer }) as const);
    editor.dispatchAll(commands, `subtitle-cover:${clip.id}:${first.id}`);
    openLayer(first.id);
  } else if (insertLayer(() => first)) {
    editor.say(ELEMENT_TEXTS.coverPartly);
  }
}
