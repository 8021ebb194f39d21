import { type CSSProperties, useState } from 'react';
import { getVisibleCaptionLength, splitCaptionTextIntoRenderChunks } from '#captions/caption-chunks.ts';
import type { SourceSeconds } from '#shared/clocks.ts';
import { DEFAULT_PLAY_RES } from '#shared/limits.ts';
import type { TranscriptSentence } from '#shared/project/project-types.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import { getCaptionStyleOptions } from '#subtitles/style/caption-style.ts';
import { captionWidthShare } from '#subtitles/style/caption-width.ts';
import styles from '../pick.module.css';

/** The distance between two lines, relative to the font size. */
const LINE_HEIGHT = 1.1;

/** Returns the part of a sentence that the film shows at a moment, with its line breaks. */
function pieceAt(sentence: TranscriptSentence, at: SourceSeconds, film: RenderPayload): string {
  const { text, start, end } = sentence;
  const widthShare = captionWidthShare(film.layout, film);
  const pieces = splitCaptionTextIntoRenderChunks(text, film.layout, { ...film, widthShare });
  let unsaid = (getVisibleCaptionLength(text) * (at - start)) / (end - start);
  for (const piece of pieces) {
    unsaid -= getVisibleCaptionLength(piece);
    if (unsaid < 0) return piece;
  }
  return pieces.at(-1) ?? '';
}

interface SceneCaptionProps {
  filmOf: () => RenderPayload | null;
  sentences: readonly TranscriptSentence[];
  /** The position in the source; null before the video plays. */
  at: SourceSeconds | null;
  /** Font and colours of the kept look. */
  letters: { block: CSSProperties; line: CSSProperties } | null;
}

/** Shows what is said in a scene as the film's captions do: with their line breaks, at their place. */
export function SceneCaption({ filmOf, sentences, at, letters }: SceneCaptionProps) {
  const [film] = useState(filmOf);
  const sentence = at === null ? undefined : sentences.findLast(({ start }) => start <= at);
  if (!film || at === null || !sentence || film.captionStyle === 'none') return null;
  const { alignment, marginV, fontSize } = getCaptionStyleOptions(film.layout, film);
  const { height } = DEFAULT_PLAY_RES;
  // A single line stands where the first of two would.
  const top = alignment === 8 ? marginV : height - marginV - 2 * LINE_HEIGHT * fontSize;
  return (
    <span
      className={styles.line}
      data-film-caption
      data-worn={letters ? true : undefined}
      style={{
        ...letters?.block,
        top: `${(100 * top) / height}%`,
        fontSize: `${(100 * fontSize) / height}cqh`,
        lineHeight: LINE_HEIGHT,
      }}
    >
      <span style={letters?.line}>{pieceAt(sentence, at, film)}</span>
    </span>
  );
}
