import { useEffect, useRef } from 'react';
import { mediaSrc } from '#shared/media-src.ts';
import type { SourceSpan } from '#shared/project/project-types.ts';

export interface CandidatePlayerProps {
  url: string;
  /** Played in their order, over the gaps between them. */
  ranges: readonly SourceSpan[];
  muted: boolean;
  className?: string;
  /** Where in the source it plays. */
  onTime?: (seconds: number) => void;
  onEnd?: () => void;
}

export function CandidatePlayer({ url, ranges, muted, className, onTime, onEnd }: CandidatePlayerProps) {
  const element = useRef<HTMLVideoElement>(null);
  const heard = useRef({ onTime, onEnd });
  heard.current = { onTime, onEnd };
  useEffect(() => {
    const video = element.current!;
    const hand = new AbortController();
    let place = 0;
    const end = () => {
      video.pause();
      heard.current.onEnd?.();
    };
    const begin = () => {
      if (!ranges[0]) return;
      video.currentTime = ranges[0].start;
      video.play().catch(() => {});
    };
    const step = () => {
      const range = ranges[place];
      heard.current.onTime?.(video.currentTime);
      if (!range || video.currentTime < range.end) return;
      place += 1;
      const next = ranges[place];
      if (next) video.currentTime = next.start;
      else end();
    };
    video.addEventListener('timeupdate', step, hand);
    video.addEventListener('ended', end, hand);
    if (video.readyState > 0) begin();
    else video.addEventListener('loadedmetadata', begin, { once: true, signal: hand.signal });
    return () => {
      hand.abort();
      video.pause();
    };
  }, [ranges]);
  // An element that goes away keeps its connection until it loads nothing.
  useEffect(() => {
    const video = element.current!;
    video.src = mediaSrc(url);
    return () => {
      video.removeAttribute('src');
      video.load();
    };
  }, [url]);
  return <video ref={element} className={className} muted={muted} playsInline />;
}
