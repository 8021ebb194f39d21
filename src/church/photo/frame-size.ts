import type { Size } from '#shared/render/render-types.ts';
import type { StageMedia } from '../photo-stage/plan/stage-plan.ts';

const FRAME_LONG_MAX = 1920;

export const ratioOf = ({ ratio }: StageMedia) => (Number.isFinite(ratio) && ratio! > 0 ? ratio : undefined);

/** Returns the size at which a clip's frames cover their cell at its largest zoom. The stage crops them. */
export function frameSizeOf(cell: StageMedia, film: Size): Size {
  const [cellWidth, cellHeight] = [cell.rect.w * film.width, cell.rect.h * film.height];
  const ratio = ratioOf(cell) ?? cellWidth / cellHeight;
  const zoom = Math.max(1, Number(cell.from?.scale) || 1, Number(cell.to?.scale) || 1);
  const [width, height] =
    ratio > cellWidth / cellHeight ? [cellHeight * ratio, cellHeight] : [cellWidth, cellWidth / ratio];
  const scale = Math.min(zoom, FRAME_LONG_MAX / Math.max(width, height));
  const side = (length: number) => 2 * Math.max(1, Math.round((length * scale) / 2));
  return { width: side(width), height: side(height) };
}
