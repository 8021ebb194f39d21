/** Reads the cues that the user fixed in caption editing, as they are stored with a caption line. */
import {
  getCaptionLineMeasure,
  getVisibleCaptionLength,
  layOutInFrame,
  layoutPhraseLines,
  normalizeCaptionText,
  shouldBalanceCaptionLines,
  splitCaptionTextIntoRenderChunks,
} from '#captions/caption-chunks.ts';
import { asRecord } from '#shared/record.ts';
import type { CaptionCue, CaptionTextOptions, StoredCue } from '#shared/render/caption-types.ts';

/**
 * The cues that the user fixed; null when the line has none and is divided automatically. A cue may always have two
 * lines, since two cues that were joined need them. A cue that is too long becomes several that share its time, so that
 * no text is lost.
 */
export function getExplicitCues(
  caption: { cues?: readonly StoredCue[] | null },
  layout: string | undefined,
  options: CaptionTextOptions = {},
): CaptionCue[] | null {
  const cues = (caption.cues ?? []).flatMap((stored): CaptionCue[] => {
    const record = asRecord(stored);
    const typed = record ? record.text : stored;
    const text = normalizeCaptionText(typed);
    if (!text) return [];
    const time = timeOf(record);
    const lines = linesOfCue(text, layout, options);
    if (lines) return [{ text: lines.join('\n'), ...time }];
    return shareTime(splitCaptionTextIntoRenderChunks(text, layout, options), time);
  });
  return cues.length > 0 ? cues : null;
}

type CueTime = Omit<CaptionCue, 'text'>;

function timeOf(record: Record<string, unknown> | null): CueTime {
  const from = record?.fromSeconds;
  const to = record?.toSeconds;
  const timed = Number.isFinite(from) && Number.isFinite(to) && Number(to) > Number(from);
  return timed
    ? { fromSeconds: Number(from), toSeconds: Number(to) }
    : { fromSeconds: null, toSeconds: null };
}

function linesOfCue(text: string, layout: string | undefined, options: CaptionTextOptions): string[] | null {
  const typed = text.split('\n');
  return layOutInFrame(layout, options, (budget) =>
    // Line breaks that the user typed stay as long as the lines fit.
    typed.length === 2 && typed.every((line) => getCaptionLineMeasure(line) <= budget)
      ? typed
      : layoutPhraseLines(typed.join(' '), budget, 2, shouldBalanceCaptionLines(text, options)),
  );
}

function shareTime(texts: string[], { fromSeconds, toSeconds }: CueTime): CaptionCue[] {
  if (fromSeconds === null || toSeconds === null) {
    return texts.map((text) => ({ text, fromSeconds, toSeconds }));
  }
  const weights = texts.map((text) => Math.max(1, getVisibleCaptionLength(text)));
  const perWeight = (toSeconds - fromSeconds) / weights.reduce((sum, weight) => sum + weight, 0);
  let before = 0;
  return texts.map((text, at) => {
    const from = fromSeconds + perWeight * before;
    before += weights[at]!;
    return { text, fromSeconds: from, toSeconds: fromSeconds + perWeight * before };
  });
}
