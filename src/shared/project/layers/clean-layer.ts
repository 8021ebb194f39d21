/** Cleans layers for the project and for the film. Unknown fields are dropped. */
import { asRecord } from '../../record.ts';
import { anyNumber, type Clean, oneOf, onlyTrue, recordOf, text } from '../checks/fields.ts';
import {
  BRAND_PLACEMENTS,
  type Layer,
  type LayerBase,
  type LayerKind,
  type LayerSpot,
  type SceneMoment,
} from '../project-types.ts';
import { type CleanField, LAYER_KIND_KEYS, rulesOf, seconds, share } from './layer-kinds.ts';

const spot = recordOf<LayerSpot>({ x: share, y: share, w: anyNumber }, { required: ['x', 'y'] });

const moment = recordOf<SceneMoment>({ cut: text(1), time: seconds }, { required: ['cut'] });

const bound = recordOf<Pick<LayerBase, 'pinned' | 'brandRow' | 'scene' | 'found'>>({
  pinned: onlyTrue,
  brandRow: recordOf(
    { part: oneOf(['name', 'mark']), spot: oneOf(BRAND_PLACEMENTS) },
    { required: ['part', 'spot'] },
  ),
  scene: recordOf(
    { from: seconds, to: seconds, start: moment, end: moment, seconds },
    { required: ['from', 'to', 'start', 'end', 'seconds'] },
  ),
  found: recordOf({ at: spot, wanted: spot }, { required: ['at', 'wanted'] }),
});

function clean(value: unknown, isForFilm: boolean): Layer | null {
  const layer = asRecord(value);
  const kind = oneOf(LAYER_KIND_KEYS)(layer?.kind);
  const [from, to] = [seconds(layer?.from), seconds(layer?.to)];
  if (!layer || !kind || from === null || to === null || to <= from) return null;
  const { fields, required } = rulesOf<LayerKind>(kind);
  const own: Record<string, unknown> = {};
  for (const [name, cleanField] of Object.entries<CleanField<unknown>>(fields)) {
    const sent = layer[name];
    const kept = isForFilm || (sent !== undefined && sent !== null) ? cleanField(sent, layer) : null;
    if (kept !== null) own[name] = kept;
  }
  if (!required.every((name) => name in own)) return null;
  const base = { id: text()(layer.id) ?? undefined, kind, from, to, x: share(layer.x), y: share(layer.y) };
  // The film must know a logo from other pictures, or it draws a mosaic's box on the frame above it.
  const others = isForFilm ? layer.pinned === true && { pinned: true } : bound(layer);
  return { ...base, ...others, ...own } as Layer;
}

/** A layer that can't be drawn is never stored. */
export const cleanLayer: Clean<Layer> = (value) => {
  const layer = clean(value, false);
  return layer?.id && !('path' in layer && layer.path === '') ? layer : null;
};

/** Fills in what the stored layer leaves to the film, and drops what only the editor needs. */
export const completeLayer: Clean<Layer> = (value) => clean(value, true);
