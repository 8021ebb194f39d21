import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { ProjectSource, SourceSpan } from '#shared/project/project-types.ts';
import { classes } from '#ui/kit/controls/classes.ts';
import { VideoStill } from '#ui/kit/films/video-still.tsx';
import { PICK } from '../ko-pick.ts';
import styles from '../pick.module.css';

const FRAME_WIDTH = 84;

interface BandSpan {
  key: string;
  title: string;
  /** The row, from 0. Scenes that overlap in the source are placed below each other. */
  lane: number;
  from: number;
  to: number;
  isPicked: boolean;
}

interface RecommendBandProps {
  source: ProjectSource;
  sentences: readonly SourceSpan[];
  spans?: readonly BandSpan[];
  /** The scene whose card is under the pointer. */
  activeKey?: string | null;
  /** Shows the whole strip bright, because no scene is highlighted yet. */
  lit?: boolean;
  onSpan?: (key: string) => void;
}

/** Shows the whole source as a strip of pictures, with its speech and the proposed scenes. */
export function RecommendBand({ source, sentences, spans = [], activeKey, lit, onSpan }: RecommendBandProps) {
  const { playbackUrl, durationSeconds } = source;
  const speech = useMemo(
    () => sentences.map(({ start, end }) => `M${start} 0H${end}V1H${start}Z`).join(''),
    [sentences],
  );
  if (!(durationSeconds > 0)) return null;
  const percent = (seconds: number) => `${(100 * seconds) / durationSeconds}%`;
  const height = 100 / (1 + Math.max(0, ...spans.map(({ lane }) => lane)));
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be positioned in every engine
    <div
      className={classes(styles.band, lit && styles.lit)}
      role="group"
      aria-label={PICK.band}
      data-recommend-band
    >
      <BandFrames videoUrl={playbackUrl} durationSeconds={durationSeconds} />
      <svg
        className={styles.speech}
        viewBox={`0 0 ${durationSeconds} 1`}
        preserveAspectRatio="none"
        aria-hidden="true"
      >
        <path d={speech} />
      </svg>
      {spans.map(({ key, title, lane, from, to, isPicked }) => (
        <button
          key={`${key} ${from}`}
          type="button"
          className={classes(styles.span, isPicked && styles.picked, key === activeKey && styles.active)}
          style={{
            left: percent(from),
            width: percent(to - from),
            top: `${lane * height}%`,
            height: `${height}%`,
          }}
          title={title}
          aria-label={title}
          onClick={() => onSpan?.(key)}
        />
      ))}
    </div>
  );
}

function BandFrames({ videoUrl, durationSeconds }: { videoUrl: string; durationSeconds: number }) {
  const strip = useRef<HTMLDivElement>(null);
  const [count, setCount] = useState(0);
  useLayoutEffect(() => {
    const measure = () => setCount(Math.max(1, Math.round(strip.current!.offsetWidth / FRAME_WIDTH)));
    const watcher = new ResizeObserver(measure);
    watcher.observe(strip.current!);
    return () => watcher.disconnect();
  }, []);
  const times = useMemo(
    () => Array.from({ length: count }, (_, place) => ((place + 0.5) * durationSeconds) / count),
    [count, durationSeconds],
  );
  return (
    <div ref={strip} className={styles.frames}>
      {times.map((at, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a frame is its place
        <VideoStill key={place} src={videoUrl} at={at} />
      ))}
    </div>
  );
}
