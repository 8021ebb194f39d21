/**
 * Converts layer times. The user places layers on the joined cuts, but the export trims, extends and splits those cuts.
 * Converting by the source's time keeps each layer on its scene.
 */
import type { JoinedSeconds } from '#shared/clocks.ts';
import { looseNumber, roundTo } from '#shared/numbers.ts';
import type { RenderCut } from '#shared/render/render-payload.ts';
import type { PlanSegment } from '#shared/render/render-types.ts';
import { rateOf, segmentRate } from '#timing/segment-speed.ts';

type Cut = Pick<RenderCut, 'id' | 'sourceStartSeconds' | 'sourceEndSeconds' | 'speed'>;
type Piece = Pick<PlanSegment, 'id' | 'startSeconds' | 'endSeconds' | 'rate'>;

/** A part of the source and its place on a joined timeline. */
interface Stretch {
  id: string;
  sourceStart: number;
  sourceEnd: number;
  rate: number;
  from: number;
  to: number;
}

type PlacedCut = Stretch & { pieces: Stretch[] };

/**
 * Layer times are rounded to milliseconds but cut borders aren't, so a time this close to a border counts as being on
 * it.
 */
const ON_BORDER_SECONDS = 0.0005 + 1e-9;

function endToEnd(stretches: Omit<Stretch, 'from' | 'to'>[]): Stretch[] {
  let to = 0;
  return stretches.map((stretch) => {
    const from = to;
    const sourceEnd = Math.max(stretch.sourceStart, stretch.sourceEnd);
    to += (sourceEnd - stretch.sourceStart) / stretch.rate;
    return { ...stretch, sourceEnd, from, to };
  });
}

const sourceSecond = (cut: Stretch, time: number) => cut.sourceStart + (time - cut.from) * cut.rate;

function onPiece({ pieces }: PlacedCut, second: number): number | undefined {
  const piece = pieces.find(({ sourceStart, sourceEnd }) => sourceStart <= second && second <= sourceEnd);
  return piece && piece.from + (second - piece.sourceStart) / piece.rate;
}

/** Moves a start forward when its moment was trimmed away. */
function mapStart(time: number, cuts: PlacedCut[], total: number): number {
  const cut = cuts.find(({ to, pieces }) => time < to - ON_BORDER_SECONDS && pieces.length > 0);
  if (!cut) return total;
  const { pieces } = cut;
  if (time <= cut.from + ON_BORDER_SECONDS) return pieces[0]!.from;
  const second = sourceSecond(cut, time);
  return (
    onPiece(cut, second) ?? pieces.find((piece) => piece.sourceStart > second)?.from ?? pieces.at(-1)!.to
  );
}

/** Moves an end back when its moment was trimmed away. */
function mapEnd(time: number, cuts: PlacedCut[]): number {
  const cut = cuts.findLast(({ from, pieces }) => time > from + ON_BORDER_SECONDS && pieces.length > 0);
  if (!cut) return 0;
  const { pieces } = cut;
  if (time >= cut.to - ON_BORDER_SECONDS) return pieces.at(-1)!.to;
  const second = sourceSecond(cut, time);
  return onPiece(cut, second) ?? pieces.findLast((piece) => piece.sourceEnd < second)?.to ?? pieces[0]!.from;
}

/** When a layer's whole scene was removed, the returned end isn't after the start. */
export function remapLayerTimes<Timed extends { from: JoinedSeconds; to: JoinedSeconds }>(
  layers: Timed[],
  cuts: readonly Cut[],
  segments: readonly Piece[],
  clipSpeed = 1,
): Timed[] {
  if (layers.length === 0 || cuts.length === 0 || segments.length === 0) return layers;
  const pieces = endToEnd(
    segments.map((piece) => ({
      id: piece.id,
      sourceStart: piece.startSeconds,
      sourceEnd: piece.endSeconds,
      rate: rateOf(piece),
    })),
  );
  const placed = endToEnd(
    cuts.map((cut, index) => ({
      id: typeof cut?.id === 'string' && cut.id ? cut.id : `segment-${index + 1}`,
      sourceStart: Math.max(0, looseNumber(cut?.sourceStartSeconds) || 0),
      sourceEnd: looseNumber(cut?.sourceEndSeconds) || 0,
      rate: segmentRate(cut?.speed, clipSpeed),
    })),
  ).map((cut) => ({
    ...cut,
    pieces: pieces.filter(({ id }) => id === cut.id || id.startsWith(`${cut.id}-cue-`)),
  }));
  const total = pieces.at(-1)!.to;
  return layers.map((layer) => ({
    ...layer,
    from: roundTo(mapStart(layer.from, placed, total), 3),
    to: roundTo(mapEnd(layer.to, placed), 3),
  }));
}
