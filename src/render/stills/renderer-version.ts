/** Raised by hand whenever a still is drawn in another way: kept stills are then drawn anew. */
const SHORTS_FRAME_RENDERER_VERSION = 'frame-v32-captions-of-the-film';

/** Part of the key of every kept still, so that no build shows what another one drew. */
export function rendererVersion({
  buildCommit,
  version,
}: {
  buildCommit: string | null;
  version: string;
}): string {
  return `${buildCommit || version || 'unknown'}:${SHORTS_FRAME_RENDERER_VERSION}`;
}
