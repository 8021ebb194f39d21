/*
 * Builds a film strip from sprite sheets, in which each tile is a span whose background is shifted
 * to a single picture. The component takes the timeline and the sheets' addresses from the
 * `timelineMedia` store and hands them with its props to `tilesOf`, which creates just the tiles
 * that touch the visible part. One index serves both `sprites` and `spriteUrls`, so the two lists
 * must keep the same order. The strip stays empty until the store has a timeline.
 */
import type { CSSProperties } from 'react';
import type { MediaTimeline } from '#media/timeline/media-timeline.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { mediaSrc } from '#shared/media-src.ts';
import type { Rotation } from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import { useStore } from '#ui/kit/state/store.ts';
import type { Zoom } from '../scale/timeline-layout.ts';
import styles from '../timeline.module.css';
import { timelineMedia } from '../timeline-store.ts';

const THUMBS_HEIGHT = 56;

interface TimelineThumbsProps {
  zoom: Zoom;
  /** The visible part of the film strip. */
  scrollLeftPx: number;
  viewportPx: number;
  rotate: Rotation;
  /** Converts a time on the strip to the source's time. Without it, the strip shows the source itself. */
  toSource?: (seconds: number) => SourceSeconds;
  /** The cut that the strip shows. Its first tile may begin before it, where the picture is another scene's. */
  cut?: { sourceStart: SourceSeconds; sourceEnd: SourceSeconds };
}

/** Shows the visible part of a film strip, as pictures side by side. */
export function TimelineThumbs(props: TimelineThumbsProps) {
  const timeline = useStore(timelineMedia, (state) => state.timeline);
  const spriteUrls = useStore(timelineMedia, (state) => state.spriteUrls);
  return <div className={styles.thumbs}>{timeline && tilesOf(timeline, spriteUrls, props)}</div>;
}

function tilesOf(
  timeline: MediaTimeline,
  spriteUrls: readonly string[],
  { zoom, scrollLeftPx, viewportPx, rotate, toSource = (seconds) => seconds, cut }: TimelineThumbsProps,
) {
  const { thumbWidth, thumbHeight, perSprite, sprites, durationSeconds } = timeline;
  const lies = rotate === 90 || rotate === 270;
  // A quarter turn lays the picture on its side, so its width has to fit the strip's height.
  // Thumbs of 160 × 90 give tiles about 99.6 px wide upright (160 × 56 / 90), and 31.5 px wide
  // when turned (90 × 56 / 160).
  const scale = THUMBS_HEIGHT / (lies ? thumbWidth : thumbHeight);
  const tileWidth = (lies ? thumbHeight : thumbWidth) * scale;
  const lastSecond = Math.ceil(durationSeconds) - 1;
  const firstOfCut = Math.ceil(cut?.sourceStart ?? 0);
  // Rounded up to a whole second inside the cut: a start at 12.3 gives 13. A cut from 12.3 to 12.8
  // contains no whole second, so the limit falls back to 0.
  const firstSecond = cut && firstOfCut < cut.sourceEnd ? firstOfCut : 0;

  const tiles = [];
  for (
    let tile = Math.floor(scrollLeftPx / tileWidth);
    tile * tileWidth < scrollLeftPx + viewportPx;
    tile++
  ) {
    const told = Math.floor(toSource((tile * tileWidth) / zoom.pxPerSecond));
    // The end of the source is applied last, so it wins over the start of the cut.
    const second = Math.min(Math.max(told, firstSecond), lastSecond);
    // Takes the sheet before the first one that starts later, which requires sheets sorted by
    // start. With starts at 0, 100 and 200, second 150 is place 50 on sheet 1.
    const sheet = firstIndex(sprites, ({ startSeconds }) => startSeconds > second) - 1;
    const { startSeconds, count } = sprites[sheet] ?? { startSeconds: 0, count: 0 };
    const url = spriteUrls[sheet];
    const place = Math.floor(second - startSeconds);
    // A skipped tile leaves a gap and doesn't move the others, because `left` is calculated from
    // the tile's number.
    if (!url || place >= count) continue;
    const width = thumbWidth * scale;
    const height = thumbHeight * scale;
    const style: CSSProperties = {
      left: tile * tileWidth - scrollLeftPx + (tileWidth - width) / 2,
      top: (THUMBS_HEIGHT - height) / 2,
      width,
      height,
      backgroundImage: `url("${mediaSrc(url)}")`,
      backgroundSize: `${width * perSprite}px ${height}px`,
      backgroundPositionX: -place * width,
      ...(rotate && { rotate: `${rotate}deg` }),
    };
    tiles.push(<span key={tile} className={styles.thumb} style={style} />);
  }
  return tiles;
}
