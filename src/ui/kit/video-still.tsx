import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { mediaSrc } from '#shared/media-src.ts';
import { createCoreStills } from './core-stills.ts';
import { createStillQueue } from './video-stills.ts';

const WAIT_MS = 8000;

let shared: HTMLVideoElement | null = null;

function release(): void {
  shared?.removeAttribute('src');
  shared?.load();
  shared = null;
}

function open(url: string): HTMLVideoElement {
  const address = new URL(mediaSrc(url), location.href).href;
  if (shared?.src === address) return shared;
  release();
  shared = document.createElement('video');
  shared.muted = true;
  shared.preload = 'auto';
  shared.src = address;
  return shared;
}

function waitFor(video: HTMLVideoElement, event: 'loadeddata' | 'seeked'): Promise<boolean> {
  return new Promise((done) => {
    const end = (came: boolean) => {
      clearTimeout(timer);
      hand.abort();
      done(came);
    };
    const hand = new AbortController();
    const timer = setTimeout(end, WAIT_MS, false);
    video.addEventListener(event, () => end(true), hand);
    video.addEventListener('error', () => end(false), hand);
  });
}

/** As many pixels as the canvas shows, and never more than the video has. */
function paint(video: HTMLVideoElement, canvas: HTMLCanvasElement): boolean {
  const { videoWidth, videoHeight } = video;
  const context = canvas.getContext('2d');
  if (!context || !videoWidth) return false;
  const wanted = Math.max(canvas.clientWidth / videoWidth, canvas.clientHeight / videoHeight);
  const scale = Math.min(1, wanted * devicePixelRatio);
  canvas.width = Math.round(videoWidth * scale);
  canvas.height = Math.round(videoHeight * scale);
  context.imageSmoothingQuality = 'high';
  context.drawImage(video, 0, 0, canvas.width, canvas.height);
  return true;
}

const stills = createStillQueue({
  open,
  waitFor,
  paint,
  release,
  isShown: (canvas: HTMLCanvasElement) => canvas.isConnected,
});

/** Videos of which the element gave no picture and the core did. */
const unplayable = new Set<string>();
/** The picture covers its box, so it may be so much wider than the box is high. */
const COVER = 16 / 9;

const FILL: CSSProperties = {
  display: 'block',
  width: '100%',
  height: '100%',
  objectFit: 'cover',
  // In a flat box the middle of an upright video shows a chest without a head.
  objectPosition: '50% 25%',
};

/** Where a video shows what it is about: many begin in black. */
export const TELLING_SHARE = 0.1;

interface VideoStillProps {
  src: string;
  /** Seconds of the video. */
  at: number;
  className?: string;
  onPainted?: (canvas: HTMLCanvasElement) => void;
}

/** One frame of a video, filling its box; empty until it is there. The core gives what the page can't play. */
export function VideoStill({ src, at, className, onPainted }: VideoStillProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [isPainted, setPainted] = useState(false);
  const heard = useRef(onPainted);
  heard.current = onPainted;
  const shownSrc = useRef(src);
  shownSrc.current = src;
  const [{ coreStills, tell }] = useState(() => {
    const tell = () => {
      setPainted(true);
      heard.current?.(canvas.current!);
    };
    const coreStills = createCoreStills((still) => {
      if (!still || !canvas.current) return;
      unplayable.add(shownSrc.current);
      canvas.current.width = still.width;
      canvas.current.height = still.height;
      canvas.current.getContext('2d')?.drawImage(still, 0, 0);
      still.close();
      tell();
    });
    return { coreStills, tell };
  });
  useEffect(() => coreStills.stop, [coreStills]);
  useEffect(() => {
    let isWanted = src !== '';
    if (!isWanted) return;
    const target = canvas.current!;
    const drawn = unplayable.has(src) ? Promise.resolve(false) : stills.draw(src, at, target);
    void drawn.then((painted) => {
      if (!isWanted) return;
      if (painted) return tell();
      const mostPixels = Math.max(target.clientWidth, COVER * target.clientHeight) * devicePixelRatio;
      coreStills.show({ url: src, at, mostPixels });
    });
    return () => {
      isWanted = false;
    };
  }, [src, at, coreStills, tell]);
  const shown = { opacity: isPainted ? 1 : 0, transition: 'opacity var(--calm)' };
  return <canvas ref={canvas} className={className} style={{ ...FILL, ...shown }} />;
}
