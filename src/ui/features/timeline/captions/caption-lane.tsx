import { memo, useMemo, useState } from 'react';
import { linesOn } from '#ui/editor/lines/played-lines.ts';
import { classes } from '#ui/kit/controls/classes.ts';
import { useStore } from '#ui/kit/state/store.ts';
import type { LaneProps } from '#ui/places/stage-parts.ts';
import { TIMELINE_TEXTS } from '../ko-timeline.ts';
import { bandNarrow, PRESSABLE_PX } from '../scale/timeline-layout.ts';
import styles from '../timeline.module.css';
import { heard } from '../timeline-store.ts';
import { type CaptionHandlers, createCaptionHandlers } from './caption-gestures.ts';

/** Captions narrower than this show no text. */
const READABLE_PX = 28;

const EDGES = ['start', 'end'] as const;

export function CaptionLane({ clip, axis, scale, facts }: LaneProps) {
  const lines = useMemo(() => linesOn(clip, axis, scale), [clip, axis, scale]);
  const [handlers] = useState(() => createCaptionHandlers(facts));
  const seen = lines.filter(({ from, to }) => to > scale.from && from < scale.to);
  const { wide, bands } = bandNarrow(seen, scale, PRESSABLE_PX);
  const px = (seconds: number) => seconds * scale.pxPerSecond;
  return (
    <ul className={styles.captions} aria-label={TIMELINE_TEXTS.caption}>
      {bands.map(({ from, to }, place) => (
        <li
          // biome-ignore lint/suspicious/noArrayIndexKey: a band is its place
          key={place}
          className={styles.captionBand}
          style={{ transform: `translateX(${px(from)}px)`, width: px(to - from) }}
          title={TIMELINE_TEXTS.captionBand}
        />
      ))}
      {wide.map(({ caption, from, to }) => {
        const width = px(to - from);
        return (
          <li key={caption.captionId} style={{ transform: `translateX(${px(from)}px)`, width }}>
            <CaptionBlock
              id={caption.captionId}
              text={caption.text}
              isShown={!caption.hidden && !caption.excluded}
              isReadable={width >= READABLE_PX}
              {...handlers}
            />
            {caption.cues?.slice(1).map((cue) => (
              <i
                key={cue.from}
                className={styles.cueBreak}
                style={{ left: `${(100 * cue.from) / (caption.toSeconds - caption.fromSeconds)}%` }}
              />
            ))}
          </li>
        );
      })}
    </ul>
  );
}

interface CaptionBlockProps extends CaptionHandlers {
  id: string;
  text: string;
  isShown: boolean;
  isReadable: boolean;
}

const CaptionBlock = memo(function CaptionBlock({
  id,
  text,
  isShown,
  isReadable,
  onPick,
  onOpen,
  onEdgePress,
}: CaptionBlockProps) {
  const isHeard = useStore(heard, ({ captionId }) => captionId === id);
  return (
    <>
      <button
        type="button"
        className={classes(styles.caption, !isShown && styles.hidden, isHeard && styles.heard)}
        aria-label={text}
        title={isShown ? text : `${TIMELINE_TEXTS.hidden}: ${text}`}
        onPointerDown={(event) => event.stopPropagation()}
        onClick={() => onPick(id)}
        onDoubleClick={() => onOpen(id)}
      >
        {isReadable && text}
      </button>
      {isReadable &&
        EDGES.map((edge) => (
          <span
            key={edge}
            className={classes(styles.captionEdge, styles[edge])}
            title={TIMELINE_TEXTS.captionEdge}
            onPointerDown={(event) => onEdgePress(event, id, edge)}
          />
        ))}
    </>
  );
});
