// Times captions by aligned words, which are more exact than the transcript. Only renders that bring such words use
// this.
import { applyPrecisionToCue, pickAlignedWordById } from '#captions/align/precision-rules.ts';
import type { CueWindow } from '#captions/cue-timing.ts';
import type { RenderCaption, WordTimeSource } from '#shared/render/caption-types.ts';
import type { PrecisionWord } from '#shared/render/render-payload.ts';

export interface PreciseLine {
  startOf(cue: CueWindow & { text: string }, firstWordIndex: number): number;
  wordsFrom(firstWordIndex: number): WordTimeSource;
}

/** Null when the render has no aligned words, or the line's place in the source is unknown. */
export function preciseLine(
  caption: Partial<RenderCaption>,
  precisionWords: readonly PrecisionWord[] | null | undefined,
  offset: number,
): PreciseLine | null {
  const { startSeconds, sourceStartSeconds } = caption;
  if (!precisionWords?.length) return null;
  if (!Number.isFinite(startSeconds) || !Number.isFinite(sourceStartSeconds)) return null;
  // The user's shift is added afterwards, so that it doesn't influence the rules.
  const toBody = Number(startSeconds) - Number(sourceStartSeconds) + offset;
  return {
    startOf: ({ text, start, end }, firstWordIndex) =>
      offset +
      applyPrecisionToCue({
        cueStart: start - offset,
        cueEnd: end - offset,
        cueText: text,
        caption,
        precisionWords,
        firstWordIndex,
      }).start,
    wordsFrom: (firstWordIndex) => ({
      firstWordIndex,
      label: 'aligned',
      lookupAlignedWord: (wordIndex, text) => {
        const word = pickAlignedWordById(precisionWords, {
          captionId: caption.id ?? null,
          wordIndex,
          text,
        });
        return word && { start: word.start + toBody, end: (word.end ?? word.start) + toBody };
      },
    }),
  };
}
