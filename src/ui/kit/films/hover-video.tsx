import { type CSSProperties, useState } from 'react';
import { mediaSrc } from '#shared/media-src.ts';
import { FILL, VideoStill } from './video-still.tsx';

const OVER_STILL: CSSProperties = { ...FILL, position: 'absolute', inset: 0 };

/** Unloads the video. The browser allows few media connections, and removing only the source would keep one open. */
const unloadOnLeave = (video: HTMLVideoElement | null) => () => {
  video?.removeAttribute('src');
  video?.load();
};

/** A still of a video that plays silently while the pointer is over it. The parent element must be positioned. */
export function HoverVideo({ src, at }: { src: string; at: number }) {
  const [isOver, setOver] = useState(false);
  return (
    <span onPointerEnter={() => setOver(true)} onPointerLeave={() => setOver(false)}>
      <VideoStill src={src} at={at} />
      {isOver && (
        <video ref={unloadOnLeave} src={mediaSrc(src)} style={OVER_STILL} autoPlay muted loop playsInline />
      )}
    </span>
  );
}
