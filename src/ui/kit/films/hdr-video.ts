// Browsers show HDR videos darker than others on an ordinary screen.

/** What is known of the file that a video element shows. The stage asks for each picture that it draws. */
const known = new WeakMap<HTMLVideoElement, { src: string; isHdr: boolean }>();

export function isHdrVideo(image: CanvasImageSource): boolean {
  if (!(image instanceof HTMLVideoElement)) return false;
  const src = image.currentSrc;
  const last = known.get(image);
  if (last?.src === src) return last.isHdr;
  try {
    const frame = new VideoFrame(image);
    const transfer = String(frame.colorSpace.transfer);
    frame.close();
    const isHdr = transfer === 'hlg' || transfer === 'pq';
    known.set(image, { src, isHdr });
    return isHdr;
  } catch {
    // The first picture comes later, or the video has only sound.
    return false;
  }
}

/** Makes a video about as bright as its stills. An element calls this when its video has loaded. */
export function brightenHdr({ currentTarget: video }: { currentTarget: HTMLVideoElement }): void {
  // Its first picture, which tells the colours, comes after that event.
  video.requestVideoFrameCallback(() => {
    const isDimmed = isHdrVideo(video) && !matchMedia('(dynamic-range: high)').matches;
    video.style.filter = isDimmed ? 'brightness(1.4)' : '';
  });
}
