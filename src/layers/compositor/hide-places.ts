/** Blurs places of the source's picture in a filter graph, before the picture is cropped, turned and framed. */
import type { SourceSeconds } from '#shared/clocks.ts';
import { decimalText, roundTo } from '#shared/numbers.ts';
import type { Size } from '#shared/render/render-types.ts';
import { stepSum } from '#shared/render/step-sum.ts';
import { getHiddenGeometry } from '../model/blur-geometry.ts';
import type { HiddenBox } from '../model/hidden-places.ts';
import { blurPasses } from './picture-layers.ts';

/** The usual size of the pictures. Some recordings change it on the way, so the graph computes places from shares. */
export interface HiddenInSource extends Size {
  boxes: readonly HiddenBox[];
  /** The second of the source at which the graph's times begin. */
  since: SourceSeconds;
  /** Whether the pictures have more than eight bits a colour. */
  isDeep: boolean;
  fullRange: boolean;
}

const num = (value: number) => decimalText(roundTo(value, 6));

/** An expression for the way of a box along one side of the picture, in shares. */
function wayText({ steps }: HiddenBox, side: 'x' | 'y', since: SourceSeconds): string {
  const terms = steps.map((step, index) => {
    const [from, to] = [step.start - since, step.end - since];
    const speed = side === 'x' ? step.speedX : step.speedY;
    const move = speed && `+(${num(speed)})*(clip(t,${num(from)},${num(to)})-(${num(from)}))`;
    const next = steps[index + 1];
    const conditions = [index > 0 && `gte(t,${num(from)})`, next && `lt(t,${num(next.start - since)})`];
    return { from, text: [...conditions.filter(Boolean), `(${num(step[side])}${move || ''})`].join('*') };
  });
  return stepSum('t', terms);
}

/** Reads `[hd<n>]` and ends without a label. */
function hideBox(
  n: number,
  box: HiddenBox,
  { since, width, height, isDeep, fullRange }: HiddenInSource,
): string {
  const { w: boxW, h: boxH, radius, shrunk } = getHiddenGeometry(box, { width, height });
  const side = Math.floor(Math.min(boxW, boxH) / shrunk);
  // ffmpeg refuses a radius of more than half the box, which is smaller where a recording has changed its size.
  const passesIn = (plane: number, sides: string) =>
    blurPasses(radius, plane, shrunk).replace(/^\d+/, `'min($&,floor(min(${sides})/2))'`);
  const passes = `${passesIn(side, 'w,h')}:${passesIn(side / 2, 'cw,ch')}`;
  const [x, y] = [wayText(box, 'x', since), wayText(box, 'y', since)];
  const [from, to] = [box.from - since, box.to - since];
  const on = [from > 0 && `gte(t,${num(from)})`, to < Number.POSITIVE_INFINITY && `lte(t,${num(to)})`];
  const enable = on.some(Boolean) ? `:enable='${on.filter(Boolean).join('*')}'` : '';
  const format = isDeep ? 'yuv420p10' : 'yuv420';
  const [w, h] = [
    ['iw', box.w],
    ['ih', box.h],
  ].map(([whole, share]) => `'min(${whole},2*ceil(${whole}*${num(Number(share))}/2)+2)'`);
  // Otherwise older releases of ffmpeg would change the range of brightness.
  const range = fullRange ? 'in_range=pc:out_range=pc' : 'in_range=tv:out_range=tv';
  const part = [
    `crop=${w}:${h}:'iw*(${x})':'ih*(${y})'`,
    `scale='ceil(iw/${shrunk})':'ceil(ih/${shrunk})':flags=area:${range}`,
    `boxblur=${passes}`,
    `scale='iw*${shrunk}':'ih*${shrunk}':flags=bilinear:${range}`,
    `format=${isDeep ? 'yuva420p10' : 'yuva420p'}`,
  ].join(',');
  return [
    `[hd${n}]split[hda${n}][hdb${n}]`,
    `[hdb${n}]${part}[hdc${n}]`,
    `[hda${n}][hdc${n}]overlay='clip(W*(${x}),0,max(0,W-w))':'clip(H*(${y}),0,max(0,H-h))':format=${format}${enable}`,
  ].join(';');
}

/** Makes a finished graph read pictures in which the places are hidden. `source` is the text with which it reads them. */
export function hideInSource(graph: string, source: string, hidden: HiddenInSource | undefined): string {
  if (!hidden?.boxes.length) return graph;
  let count = 0;
  const rest = graph.replaceAll(source, () => `[hid${count++}]`);
  const outputs = Array.from({ length: count }, (_, index) => `[hid${index}]`).join('');
  const boxes = hidden.boxes.map((box, n) => `${hideBox(n, box, hidden)}[hd${n + 1}]`);
  return [`${source}null[hd0]`, ...boxes, `[hd${boxes.length}]split=${count}${outputs}`, rest].join(';');
}
