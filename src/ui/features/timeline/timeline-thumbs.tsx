/*
 * Draws the film strip for the visible part of the source by laying pictures from sprite sheets
 * side by side. Tiles are counted from the start of the source, so pictures keep their place while
 * the window scrolls. Each tile takes the second under its left edge, finds the sheet that holds
 * it and shifts that sheet as a background; a tile without a picture stays empty.
 */
import type { CSSProperties } from 'react';
import type { MediaTimeline } from '#media/timeline/media-timeline.ts';
import { mediaSrc } from '#shared/media-src.ts';
import type { Rotation } from '#shared/project/project-types.ts';
import { firstIndex } from '#shared/sorted.ts';
import styles from './timeline.module.css';
import type { Zoom } from './timeline-layout.ts';

const THUMBS_HEIGHT = 56;

interface TimelineThumbsProps {
  timeline: MediaTimeline;
  spriteUrls: readonly string[];
  /** In seconds of the source. */
  zoom: Zoom;
  /** The part of the source's film strip that is seen. */
  scrollLeftPx: number;
  viewportPx: number;
  rotate: Rotation;
}

/** A window on the film strip of the source: pictures side by side, each as wide as it is. */
export function TimelineThumbs({
  timeline,
  spriteUrls,
  zoom,
  scrollLeftPx,
  viewportPx,
  rotate,
}: TimelineThumbsProps) {
  const { thumbWidth, thumbHeight, perSprite, sprites, durationSeconds } = timeline;
  const lies = rotate === 90 || rotate === 270;
  // After a quarter turn the picture's width stands upright, so it sets the scale. A 160 by 90
  // picture then gets 56 / 160 = 0.35 and a tile 31.5 px wide.
  const scale = THUMBS_HEIGHT / (lies ? thumbWidth : thumbHeight);
  const tileWidth = (lies ? thumbHeight : thumbWidth) * scale;
  const lastSecond = Math.ceil(durationSeconds) - 1;

  const tiles = [];
  for (
    let tile = Math.floor(scrollLeftPx / tileWidth);
    tile * tileWidth < scrollLeftPx + viewportPx;
    tile++
  ) {
    const second = Math.min(Math.floor((tile * tileWidth) / zoom.pxPerSecond), lastSecond);
    // Before the first sheet this is -1, which finds neither a sheet nor an address, so the tile
    // is skipped.
    const sheet = firstIndex(sprites, ({ startSeconds }) => startSeconds > second) - 1;
    const { startSeconds, count } = sprites[sheet] ?? { startSeconds: 0, count: 0 };
    const url = spriteUrls[sheet];
    const place = Math.floor(second - startSeconds);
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
  return <div className={styles.thumbs}>{tiles}</div>;
}
