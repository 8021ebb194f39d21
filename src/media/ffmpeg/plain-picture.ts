/**
 * Finds the filters that give a source whole frames with square pixels. Camcorders and broadcasts often store something
 * else.
 */
import { pixelAspectOf } from '#geometry/shown-picture.ts';

const FIELD_ORDERS = ['tt', 'bb', 'tb', 'bt'];
/**
 * Enlarges the side that is stored too short, so that no detail is lost. ffmpeg adapts `sar` when the file asks for a
 * turn.
 */
const TO_SQUARE_PIXELS = "scale='2*round(iw*max(sar,1)/2)':'2*round(ih/min(sar,1)/2)',setsar=1";

/** Returns no filters for an ordinary stream. */
export function plainPictureFilters(stream: Record<string, unknown> | undefined): string[] {
  return [
    ...(FIELD_ORDERS.includes(String(stream?.field_order)) ? ['yadif'] : []),
    ...(pixelAspectOf(stream) === 1 ? [] : [TO_SQUARE_PIXELS]),
  ];
}
