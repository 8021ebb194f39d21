// Browsers show HDR videos darker than others on an ordinary screen.

/** What is known of the file that a video element shows. The stage asks for each picture that it draws. */
const known = new WeakMap<HTMLVideoElement, { src: string; isHdr: boolean }>();

function hasHdrFrame(video: HTMLVideoElement): boolean {
  try {
    const frame = new VideoFrame(video);
    const transfer = String(frame.colorSpace.transfer);
    frame.close();
    return transfer === 'hlg' || transfer === 'pq';
  } catch {
    // The video has only sound.
    return false;
  }
}

export function isHdrVideo(image: CanvasImageSource): boolean {
  if (!(image instanceof HTMLVideoElement) || image.readyState < image.HAVE_CURRENT_DATA) return false;
  const src = image.currentSrc;
  const last = known.get(image);
  if (last?.src === src) return last.isHdr;
  const isHdr = hasHdrFrame(image);
  known.set(image, { src, isHdr });
  return isHdr;
}

/** Makes a video about as bright as its stills. An element calls this when its video has loaded. */
export function brightenHdr({ currentTarget: video }: { currentTarget: HTMLVideoElement }): void {
  const isDimmed = isHdrVideo(video) && !matchMedia('(dynamic-range: high)').matches;
  video.style.filter = isDimmed ? 'brightness(1.4)' : '';
}
