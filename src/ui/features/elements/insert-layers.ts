import { getCaptionLineMeasure, layoutPhraseLines } from '#captions/caption-lines.ts';
import { fittedRankY } from '#editing/layers/rank-items.ts';
import {
  newTextDefaults,
  type TextLook,
  type TextPreset,
  withTextLook,
} from '#editing/layers/text-styles.ts';
import { geometryFor } from '#geometry/render-geometry.ts';
import { textLayerSettle } from '#layers/compositor/text-layer.ts';
import { isLayerOn } from '#layers/model/layers-at-moment.ts';
import { type JoinedSeconds, playedFromJoined } from '#shared/clocks.ts';
import { FINAL_FRAME_RATE } from '#shared/limits.ts';
import { joinedLength } from '#shared/project/cuts/cut-times.ts';
import type { EditCommand, Patch } from '#shared/project/edit-commands.ts';
import { DEFAULT_TEXT_SIZE, type LayerMeasures, rulesOf } from '#shared/project/layers/layer-kinds.ts';
import {
  type Clip,
  clipSpeed,
  type EffectLayer,
  type Layer,
  MAX_LAYERS,
  newId,
  type TextLayer,
} from '#shared/project/project-types.ts';
import { LAYER_BLOCK_TEXTS } from '#ui/editor/layers/ko-layers.ts';
import { aspectOf, layerHomeBox, layersOf, spanAt } from '#ui/editor/layers/layer-actions.ts';
import { playheadOutput } from '#ui/editor/layers/spread-layer.ts';
import { intoView, stageView } from '#ui/editor/layers/stage-view.ts';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { type EditorState, editor } from '#ui/editor/project/editor-store.ts';
import { notePress } from '#ui/editor/project/note-press.ts';
import { awaitFaces } from './await-faces.ts';
import { besideOthers } from './beside-others.ts';
import { ELEMENT_TEXTS, RANK_TEXTS, TEXT_TEXTS } from './ko-elements.ts';
import { panelView } from './panel-view.ts';

/** The size of new text layers, the same as for captions. */
const NEW_TEXT_SIZE = 80;
/** How much of the frame's width the rows of a new text may take. */
const TEXT_ROOM = 0.86;
/**
 * How wide a typed row may be, by the same measure. Letters are narrower than their size, so it still fits the frame,
 * even in the widest built-in font and on a coloured box.
 */
const TYPED_ROOM = 1.15;
/** Seconds inside a layer's time at which the displayed frame surely contains the layer. */
const EDGE_SECONDS = 0.05;

export const layerCommand = ({ id }: Layer, patch: Patch<Layer>): EditCommand => ({
  type: 'update-layer',
  clipId: editor.get().clip!.id,
  layerId: id,
  patch,
});

export const updateLayer = (layer: Layer, patch: Patch<Layer>) => editor.dispatch(layerCommand(layer, patch));

/** Why the open clip can't take another layer; null when it can. */
export function whyNoLayer({ clip, layersLocked }: EditorState): string | null {
  if (layersLocked) return LAYER_BLOCK_TEXTS.locked;
  if (!clip || joinedLength(clip) <= 0) return LAYER_BLOCK_TEXTS['empty-clip'];
  return layersOf(clip).length >= MAX_LAYERS ? ELEMENT_TEXTS.full : null;
}

/** The last layer that the playhead was moved to, and the resulting position. */
let followed = { from: 0, jumps: -1, seconds: 0 };

/**
 * A new layer begins at the playhead. If the playhead was moved there to show another layer, the new one begins
 * together with that layer.
 */
export function newLayerStart(clip: Clip): JoinedSeconds {
  const { jumps, seconds } = playhead.get();
  const stands = jumps === followed.jumps && Math.abs(seconds - followed.seconds) < 1 / FINAL_FRAME_RATE;
  return stands ? followed.from : playheadOutput(clip);
}

/** Moves the playhead to where a layer is fully visible. */
export function showEntered(layer: Layer): void {
  if (layer.kind !== 'motion') {
    seekInto(layer, layer.kind === 'text' ? textLayerSettle(layer) : (rulesOf(layer.kind).entrance ?? 0));
    return;
  }
  // Loaded on demand, because this module imports all animations, which many clips don't use.
  import('#motion/entrance.ts').then(
    ({ entranceOf }) => seekInto(layer, entranceOf(layer, layer.to - layer.from)),
    () => seekInto(layer, 0),
  );
}

/** Between two frames, the stage shows the earlier one, which may not contain a new layer yet. */
function isShown(layer: Layer, clip: Clip): boolean {
  const at = playheadOutput(clip);
  const frameBefore = Math.max(0, at - clipSpeed(clip) / FINAL_FRAME_RATE);
  return isLayerOn(layer, at) && isLayerOn(layer, frameBefore);
}

function seekInto(layer: Layer, entrance: number): void {
  const { clip } = editor.get();
  if (!clip || !layersOf(clip).some(({ id }) => id === layer.id)) return;
  if (entrance === 0 && isShown(layer, clip)) return;
  const edge = EDGE_SECONDS * clipSpeed(clip);
  const at = Math.min(layer.to - edge, layer.from + entrance + edge);
  playhead.seek(playedFromJoined(at, clipSpeed(clip)));
  const { jumps, seconds } = playhead.get();
  followed = { from: layer.from, jumps, seconds };
}

export function openLayer(layerId: string, options?: { toWrite?: boolean }): void {
  editor.pick({ kind: 'layer', id: layerId }, options);
  panelView.set({ picker: null });
  editor.openTab('layer');
}

/** Tells that a layer has come, and leaves it to the user to open it. */
export function tellAdded(layer: Layer, text: string = ELEMENT_TEXTS.added): void {
  editor.say(text, { action: { label: ELEMENT_TEXTS.show, onClick: () => showLayer(layer) } });
}

/** Opens a layer that was added. Whoever has gone on since his press is only told of it (`notePress`). */
export function openAdded(layer: Layer, isAwaited: () => boolean): void {
  if (isAwaited()) {
    openLayer(layer.id, { toWrite: true });
    showEntered(layer);
  } else tellAdded(layer);
}

/**
 * Adds a layer to the open clip and opens its settings, or tells the user why not. `make` receives a new id and the
 * layer's time. `isAwaited` comes from the press if something had to be fetched since.
 */
export function insertLayer(
  make: (base: Pick<Layer, 'id' | 'from' | 'to'>, clip: Clip) => Layer,
  { seconds, ...measures }: { seconds?: number } & LayerMeasures = {},
  isAwaited = notePress(),
): Layer | null {
  const why = whyNoLayer(editor.get());
  if (why) {
    editor.say(why);
    return null;
  }
  const clip = editor.get().clip!;
  const made = make({ id: newId(), ...spanAt(clip, newLayerStart(clip), seconds) }, clip);
  const layer = besideOthers(made, clip, measures);
  if (!editor.dispatch({ type: 'add-layer', clipId: clip.id, layer })) return null;
  awaitFaces(layer, clip);
  openAdded(layer, isAwaited);
  return layer;
}

const atHome = <New extends Layer>(layer: New, clip: Clip): New =>
  intoView({ ...layer, ...layerHomeBox(layer, aspectOf(clip)) }, aspectOf(clip), stageView());

/** Returns a text for this layer. A line that is wider than the frame is broken between its words. */
export function textInFrame(
  { size = DEFAULT_TEXT_SIZE, brandRow, x }: TextLayer,
  text: string,
  widest = TYPED_ROOM,
): string {
  const frame = geometryFor(aspectOf(editor.get().clip!)).playRes.x / size;
  // Beside the middle, a wide row would leave the frame.
  const room = Math.max(TEXT_ROOM, widest * 2 * Math.min(x, 1 - x)) * frame;
  const fits = (line: string) => Boolean(brandRow) || getCaptionLineMeasure(line) <= room;
  return text
    .split('\n')
    .flatMap((line) => (fits(line) ? line : layoutPhraseLines(line, TEXT_ROOM * frame, Infinity)!))
    .join('\n');
}

/** Adds a text layer. Without typed text, it shows a sample that the user can replace. */
export function addTextLayer(typed: string, style?: TextLook & Partial<TextLayer>): void {
  const text = typed.trim() || TEXT_TEXTS.sample;
  insertLayer((base, clip) => {
    const plain: TextLayer = {
      ...base,
      kind: 'text',
      text,
      x: 0.5,
      y: 0.2,
      size: NEW_TEXT_SIZE,
      color: 'white',
    };
    const styled = withTextLook({ ...plain, ...newTextDefaults(clip.design) }, style);
    return intoView({ ...styled, text: textInFrame(styled, text, TEXT_ROOM) }, aspectOf(clip), stageView());
  });
}

export const insertTextPreset = (preset: TextPreset, typed = '') => addTextLayer(typed, preset);

/** The edit itself sets time, place and size. */
export function insertBrandName(typed: string): void {
  const name = typed.trim() || (editor.get().clip?.design.brand?.name ?? '');
  const row = { pinned: true, brandRow: { part: 'name', spot: 'top-left' }, align: undefined } as const;
  addTextLayer(name, { ...row, bold: true, shadow: { color: 'ink', depth: 2 } });
}

export const insertEffect = (choice: Pick<EffectLayer, 'effect' | 'color'>) =>
  insertLayer((base, clip) => atHome({ ...base, ...choice, kind: 'effect', x: 0, y: 0 }, clip));

export const insertMosaic = () =>
  insertLayer((base, clip) => atHome({ ...base, kind: 'blur', x: 0, y: 0, w: 0, h: 0, strength: 2 }, clip));

export const insertRankBoard = () =>
  insertLayer((base, clip) => {
    const items = RANK_TEXTS.samples.map((label) => ({ label }));
    const board = atHome<Layer>({ ...base, kind: 'rank', x: 0, y: 0, items, color: 'yellow' }, clip);
    return { ...board, y: fittedRankY(board.y, items.length, aspectOf(clip)) };
  });

export function showLayer(layer: Layer): void {
  openLayer(layer.id);
  if (!isShown(layer, editor.get().clip!)) showEntered(layer);
}
