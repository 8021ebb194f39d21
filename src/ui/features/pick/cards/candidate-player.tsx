import { useEffect, useRef } from 'react';
import { mediaSrc } from '#shared/media-src.ts';
import type { SourceSpan } from '#shared/project/project-types.ts';
import { brightenHdr } from '#ui/kit/films/hdr-video.ts';

/** Milliseconds between updates, as often as a media element reports its time. */
const COUNT_MS = 250;

interface CandidatePlayerProps {
  url: string;
  /** Played in this order, skipping the gaps between them. */
  ranges: readonly SourceSpan[];
  muted: boolean;
  className?: string;
  /** Receives the position in the source. */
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
    /** Returns the position to jump to, if playback must jump. */
    const reach = (seconds: number): number | undefined => {
      const range = ranges[place];
      heard.current.onTime?.(seconds);
      if (!range || seconds < range.end) return;
      place += 1;
      if (!ranges[place]) end();
      return ranges[place]?.start;
    };
    const step = () => {
      const next = reach(video.currentTime);
      if (next !== undefined) video.currentTime = next;
    };
    // When the file can't be played, the time is simulated, so that stills and captions still follow the scene.
    let counted = ranges[0]?.start ?? 0;
    const counter = setInterval(() => {
      if (video.error) counted = reach(counted) ?? counted + COUNT_MS / 1000;
    }, COUNT_MS);
    video.addEventListener('timeupdate', step, hand);
    video.addEventListener('ended', end, hand);
    if (video.readyState > 0) begin();
    else video.addEventListener('loadedmetadata', begin, { once: true, signal: hand.signal });
    return () => {
      hand.abort();
      clearInterval(counter);
      video.pause();
    };
  }, [ranges]);
  // A removed media element keeps its connection open until its source is unloaded.
  useEffect(() => {
    const video = element.current!;
    video.src = mediaSrc(url);
    return () => {
      video.removeAttribute('src');
      video.load();
    };
  }, [url]);
  return <video ref={element} className={className} muted={muted} playsInline onLoadedData={brightenHdr} />;
}
