/** Graphs draw with whole pictures of square pixels. Camcorders and broadcasts often store something else. */
import { pixelAspectOf } from '#geometry/video-place.ts';

const FIELD_ORDERS = ['tt', 'bb', 'tb', 'bt'];
/** The side that is stored too short grows, so no detail is lost. `sar` follows a turn that the file asks for. */
const TO_SQUARE_PIXELS = "scale='2*round(iw*max(sar,1)/2)':'2*round(ih/min(sar,1)/2)',setsar=1";

/** The filters that make the stream's picture plain; none for an ordinary one. */
export function plainPictureFilters(stream: Record<string, unknown> | undefined): string[] {
  return [
    ...(FIELD_ORDERS.includes(String(stream?.field_order)) ? ['yadif'] : []),
    ...(pixelAspectOf(stream) === 1 ? [] : [TO_SQUARE_PIXELS]),
  ];
}
