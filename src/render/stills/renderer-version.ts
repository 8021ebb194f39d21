/** Increase this by hand whenever stills are drawn differently, so that cached ones are drawn again. */
const SHORTS_FRAME_RENDERER_VERSION = 'frame-v35-no-gamma';

/** Part of every cached still's key, so that each version of the application draws its own. */
export function rendererVersion({
  buildCommit,
  version,
}: {
  buildCommit: string | null;
  version: string;
}): string {
  return `${buildCommit || version || 'unknown'}:${SHORTS_FRAME_RENDERER_VERSION}`;
}
