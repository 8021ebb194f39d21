import { type BrollSpot, brollSpots } from '#editing/layers/broll-spots.ts';
import { elementsNow } from '#editing/merge/unchanged-since.ts';
import { type Clip, type Layer, MAX_LAYERS, newId, roundSeconds } from '#shared/project/project-types.ts';
import type { StockAsset } from '#templates/stock/requests.ts';
import { aspectOf, layersOf } from '#ui/editor/layers/layer-actions.ts';
import { defaultLayerRect } from '#ui/editor/layers/layer-boxes.ts';
import { changeProject } from '#ui/editor/project/change-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { ratioOf } from '#ui/features/library/asset-uses.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { gatherBroll } from './gather-broll.ts';
import { FILL } from './ko-stock.ts';
import { stockStatus } from './stock-status.ts';

export const filling = createStore({ run: null as { done: number; count: number } | null });

/** A layer that covers the frame below the captions. */
function spotLayer({ from, to }: BrollSpot, asset: StockAsset, clip: Clip): Layer {
  const kind = asset.kind === 'videos' ? 'video' : 'image';
  const end = roundSeconds(Math.min(to, from + (asset.durationSeconds || Number.POSITIVE_INFINITY)));
  const place = defaultLayerRect(kind, aspectOf(clip), ratioOf(asset));
  return { id: newId(), kind, path: asset.path, from, to: end, ...place, fill: true };
}

/** Adds stock videos and photos where the open clip's speech mentions them, as one undo step. */
export async function fillStockSpots(): Promise<void> {
  const { clip, project } = editor.get();
  if (!clip || filling.get().run) return;
  const why = whyNoLayer(editor.get());
  const room = MAX_LAYERS - layersOf(clip).length;
  const spots = brollSpots(clip, project.transcript?.language ?? 'ko', room);
  if (why || spots.length === 0) return editor.say(why ?? FILL.none);

  const onStep = (done: number) => filling.set({ run: { done, count: spots.length } });
  onStep(0);
  const { stock } = qxDesktop!.shorts;
  const kinds = ['video', 'photo'] as const;
  const got = await gatherBroll(stock, spots, stockStatus.get().sources, { kinds, onStep });
  filling.set({ run: null });

  /** In another project, nobody would know which clip is meant. */
  const tell: typeof editor.say = (...told) => {
    if (editor.get().project.id === project.id) editor.say(...told);
  };
  if (!got) return tell(FILL.failed, { tone: 'fail' });
  if (got.length === 0) return tell(FILL.none);
  const found = got.map(({ spot, asset }) => spotLayer(spot, asset, clip));
  let count = 0;
  const placed = await changeProject(project.id, ({ clips }) => {
    const now = clips.find(({ id }) => id === clip.id);
    if (!now) return null;
    const layers = elementsNow(found, clip, now).slice(0, MAX_LAYERS - layersOf(now).length);
    count = layers.length;
    return count > 0 ? layers.map((layer) => ({ type: 'add-layer', clipId: clip.id, layer })) : null;
  });
  if (placed === 'placed') tell(FILL.done(count), { undo: true });
  else tell(FILL.changed);
}
