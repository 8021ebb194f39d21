/*
 * Draws a row of source stills as toggle buttons, evenly spaced from a given second. The parent
 * owns the choice: it answers which picture is chosen and is told about each press. The clip's
 * segments only decide which pictures are marked as used, and a marked picture can still be
 * picked.
 */
import type { SourceSeconds } from '#shared/clocks.ts';
import { type Clip, roundSeconds } from '#shared/project/project-types.ts';
import { clockText, tenthsText } from '#shared/time-text.ts';
import { useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { VideoStill } from '#ui/kit/films/video-still.tsx';
import styles from './add-cut.module.css';
import { ADD_TEXTS } from './ko-add-cut.ts';

export const PICTURES = 8;
export const FRAME_SECONDS = 1 / 30;

/**
 * Spans that merely touch don't overlap. With a segment from 10 to 12, the frame at 12 is unused,
 * while one from 9.99 to 10.02 is used.
 */
export const isUsed = (segments: Clip['segments'], from: SourceSeconds, to: SourceSeconds) =>
  segments.some(({ sourceStart, sourceEnd }) => sourceStart < to && from < sourceEnd);

interface PictureStripProps {
  label: string;
  from: SourceSeconds;
  /** The seconds from one picture to the next. */
  step: number;
  /**
   * `place` counts the pictures from 0 and `time` is rounded. From 10 with a step of 0.5, place 3
   * is 11.5.
   */
  isChosen: (time: SourceSeconds, place: number) => boolean;
  onPick: (time: SourceSeconds, place: number) => void;
}

/** Pictures of the source at even distances, of which the user picks one. */
export function PictureStrip({ label, from, step, isChosen, onPick }: PictureStripProps) {
  const { segments } = useClip();
  // The project must have a source before this is rendered, or reading the address throws.
  const src = useEditor((state) => state.project.source!.playbackUrl);
  return (
    <fieldset className={styles.strip}>
      <legend>{label}</legend>
      {Array.from({ length: PICTURES }, (_, place) => roundSeconds(from + place * step)).map(
        (time, place) => {
          const text = step < 1 ? tenthsText(time) : clockText(time);
          return (
            <button
              key={time}
              type="button"
              aria-label={ADD_TEXTS.moment(text)}
              aria-pressed={isChosen(time, place)}
              onClick={() => onPick(time, place)}
            >
              <VideoStill src={src} at={time} />
              <span className="figures">{text}</span>
              {isUsed(segments, time, time + FRAME_SECONDS) && <em>{ADD_TEXTS.used}</em>}
            </button>
          );
        },
      )}
    </fieldset>
  );
}
