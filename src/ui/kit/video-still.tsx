import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { mediaSrc } from '#shared/media-src.ts';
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

const FILL: CSSProperties = { display: 'block', width: '100%', height: '100%', objectFit: 'cover' };

/** Where a video shows what it is about: many begin in black. */
export const TELLING_SHARE = 0.1;

export interface VideoStillProps {
  src: string;
  /** Seconds of the video. */
  at: number;
  className?: string;
  onPainted?: (canvas: HTMLCanvasElement) => void;
}

/** One frame of a video, filling its box; empty until it is there and where the video can't be shown. */
export function VideoStill({ src, at, className, onPainted }: VideoStillProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [isPainted, setPainted] = useState(false);
  const heard = useRef(onPainted);
  heard.current = onPainted;
  useEffect(() => {
    let isWanted = src !== '';
    if (!isWanted) return;
    void stills.draw(src, at, canvas.current!).then((painted) => {
      if (!isWanted || !painted) return;
      setPainted(true);
      heard.current?.(canvas.current!);
    });
    return () => {
      isWanted = false;
    };
  }, [src, at]);
  const shown = { opacity: isPainted ? 1 : 0, transition: 'opacity var(--calm)' };
  return <canvas ref={canvas} className={className} style={{ ...FILL, ...shown }} />;
}
