import type { JoinedSeconds } from '../../clocks.ts';
import { clamp } from '../../numbers.ts';
import { type Clip, clipSpeed, type Layer, roundSeconds } from '../project-types.ts';
import { joinedLength } from './cut-times.ts';

/** A layer that would become shorter than this keeps its old length. */
const SHORTEST_LEFT_SECONDS = 0.1;
/** Seconds. A layer whose ends lie this close to the clip's ends covers the whole clip. */
const WHOLE_CLIP_SLACK = 0.01;

/**
 * Keeps layers and narration on their scenes after the clip changed its length at the start. Layers use the clock of
 * the joined cuts. Narration uses played seconds, so its shift is divided by the clip's speed.
 */
export function shiftForLength(clip: Clip, oldLength: JoinedSeconds): Clip {
  const length = joinedLength(clip);
  const delta = length - oldLength;
  if (length <= 0 || Math.abs(delta) < 1e-6) return clip;

  const { layers, narration } = clip.design;
  const design = { ...clip.design };
  if (layers) design.layers = layers.map((layer) => shifted(layer, oldLength, length));
  if (narration && narration.from > 0) {
    const speed = clipSpeed(clip);
    const from = roundSeconds(clamp(narration.from + delta / speed, 0, length / speed));
    design.narration = { ...narration, from };
  }
  return { ...clip, design };
}

function shifted(layer: Layer, oldLength: JoinedSeconds, length: JoinedSeconds): Layer {
  if (layer.from <= WHOLE_CLIP_SLACK && layer.to >= oldLength - WHOLE_CLIP_SLACK) {
    return { ...layer, to: roundSeconds(length) };
  }
  const delta = length - oldLength;
  const from = roundSeconds(Math.max(0, layer.from + delta));
  const to = roundSeconds(Math.min(length, layer.to + delta));
  const own = layer.to - layer.from;
  if (to - from >= Math.min(own, SHORTEST_LEFT_SECONDS) - 1e-9) return { ...layer, from, to };
  const start = roundSeconds(Math.max(0, Math.min(from, length - own)));
  return { ...layer, from: start, to: roundSeconds(Math.min(length, start + own)) };
}
