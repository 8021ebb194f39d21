import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { mediaSrc } from '#shared/media-src.ts';
import { createSlots } from './slots.ts';

/** The browser opens six connections at most; stills must leave room for the player. */
const stillSlots = createSlots(2);

function captureStill(video: HTMLVideoElement): string | null {
  const canvas = document.createElement('canvas');
  canvas.width = video.videoWidth;
  canvas.height = video.videoHeight;
  try {
    canvas.getContext('2d')!.drawImage(video, 0, 0);
    return canvas.toDataURL('image/jpeg', 0.8);
  } catch {
    return null;
  }
}

/** An element that lost its source keeps its connection until it loads nothing. */
function unload(video: HTMLVideoElement | null): void {
  video?.removeAttribute('src');
  video?.load();
}

/** The same function at every drawing: a new one would unload the video while it plays. */
const unloadOnLeave = (video: HTMLVideoElement | null) => () => unload(video);

const FILL: CSSProperties = { display: 'block', width: '100%', height: '100%', objectFit: 'cover' };

/** A thumbnail that plays while the pointer is over it. */
export function HoverVideo({ src }: { src: string }) {
  const [still, setStill] = useState<string | null>(null);
  const [loading, setLoading] = useState(false);
  const [over, setOver] = useState(false);
  const giveBack = useRef<(() => void) | null>(null);
  const loader = useRef<HTMLVideoElement>(null);

  useEffect(() => {
    setStill(null);
    setLoading(false);
    if (!src) return;
    const end = stillSlots.take(() => setLoading(true));
    giveBack.current = end;
    return end;
  }, [src]);

  const finish = (picture: string | null) => {
    unload(loader.current);
    setStill(picture);
    setLoading(false);
    giveBack.current?.();
  };
  const address = mediaSrc(src);
  return (
    <div
      style={{ width: '100%', height: '100%' }}
      onPointerEnter={() => {
        if (loading) finish(null);
        setOver(true);
      }}
      onPointerLeave={() => setOver(false)}
    >
      {over ? (
        <video src={address} style={FILL} muted loop playsInline autoPlay ref={unloadOnLeave} />
      ) : still ? (
        <img src={still} alt="" style={FILL} />
      ) : loading ? (
        <video
          ref={loader}
          src={`${address}#t=0.1`}
          style={FILL}
          muted
          playsInline
          preload="auto"
          onLoadedData={(event) => finish(captureStill(event.currentTarget))}
          onError={() => finish(null)}
        />
      ) : null}
    </div>
  );
}
