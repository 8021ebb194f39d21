/**
 * Measures what a viewer notices in a clip: how soon the speech begins, its pauses, and whether the captions can be
 * read.
 */
import { hookLines } from '#editing/proposals/cold-open.ts';
import { hookLineScore } from '#editing/proposals/hook-lines.ts';
import { TITLE_CONCEPTS, type TitleConcept } from '#shared/copy-types.ts';
import { readingSeconds } from '#shared/project/captions/hand-captions.ts';
import { cutLength, cutRate } from '#shared/project/cuts/cut-times.ts';
import { type Caption, type Clip, clipSpeed, roundSeconds } from '#shared/project/project-types.ts';
import type { SilenceInterval } from '#shared/render/render-types.ts';
import { SILENCE_TRIM_PRESETS } from '#timing/segment-trim.ts';

const LONG_PAUSE_SECONDS = 1;
const OPENING_SECONDS = 3;
const READING_SLACK_SECONDS = 0.3;
const CUE_SLACK_SECONDS = 0.05 + 1e-9;

const CONCEPT_PATTERNS: Partial<Record<TitleConcept, RegExp>> = {
  question: /[?？](\n|$)/,
  number: /\d|(한|두|세|네|다섯|여섯|일곱|여덟|아홉|열) ?(가지|개|번|명|달)/,
  howto: /방법|어떻게|꿀팁|[법팁]$/,
  compare: /vs|차이|비교|보다 /i,
  extreme: /가장|제일|최고|최악|절대|무조건/,
  reason: /이유|까닭|왜 /,
  shock: /충격|반전|설마|소름/,
};

/** Whether the title matches a concept; null when its words can't show that. */
const titleFitsConcept = (concept: TitleConcept, { line1 = '', line2 = '' }) =>
  CONCEPT_PATTERNS[concept]?.test(`${line1.trim()}\n${line2.trim()}`.trim()) ?? null;

function captionPieces({ cues = [], text, fromSeconds, toSeconds }: Caption) {
  const shown = cues.filter((cue) => cue.text.trim());
  const isInside = ({ from, to }: (typeof cues)[number]) =>
    from >= fromSeconds - CUE_SLACK_SECONDS && to <= toSeconds + CUE_SLACK_SECONDS;
  return shown.length > 0 && shown.every(isInside) ? shown : [{ text, from: fromSeconds, to: toSeconds }];
}

/** The caption lines with their times on the joined cuts, before the clip's speed. */
function outputCaptionLines(clip: Clip) {
  const speed = clipSpeed(clip);
  let at = 0;
  const cuts = clip.segments.map((segment) => {
    const [start, length] = [at, cutLength(segment, speed)];
    at += length;
    return { segment, start, length, split: segment.captions.some(({ excluded }) => excluded) };
  });
  const lines = cuts.flatMap(({ segment, start }, seg) => {
    const rate = cutRate(segment, speed);
    const said = segment.captions.filter(({ excluded, text }) => !excluded && text.trim());
    return said.map((caption) => ({
      caption,
      seg,
      rate,
      start: start + caption.fromSeconds / rate,
      end: start + caption.toSeconds / rate,
      srcStart: segment.sourceStart + caption.fromSeconds,
      srcEnd: segment.sourceStart + caption.toSeconds,
    }));
  });
  return { lines, cuts };
}

export type ClipFacts = ReturnType<typeof clipFacts>;

/** Measures a clip. With `silences`, only the silent part of a gap between two lines counts as a pause. */
export function clipFacts(clip: Clip, silences: readonly SilenceInterval[] | null) {
  const { design } = clip;
  const speed = clipSpeed(clip);
  const mode = design.silenceTrimMode;
  const preset = mode === 'normal' || mode === 'light' ? SILENCE_TRIM_PRESETS[mode] : null;
  const left = (quiet: number, kept: number, most: number) => Math.max(Math.min(quiet, kept), quiet - most);
  const head = (quiet: number) =>
    preset ? left(quiet, preset.beforePaddingSeconds, preset.maxTrimStartSeconds) : quiet;
  const tail = (quiet: number) =>
    preset ? left(quiet, preset.afterPaddingSeconds, preset.maxTrimEndSeconds) : quiet;
  const { lines, cuts } = outputCaptionLines(clip);

  function gapBetween(before: (typeof lines)[number], after: (typeof lines)[number]): number {
    const [from, to] = [cuts[before.seg]!, cuts[after.seg]!];
    if (from !== to) {
      const between = cuts
        .slice(before.seg + 1, after.seg)
        .reduce((sum, cut) => sum + (cut.split ? 0 : cut.length), 0);
      const ending = from.split ? 0 : tail(from.start + from.length - before.end);
      return ending + between + (to.split ? 0 : head(after.start - to.start));
    }
    const silent = silences?.reduce(
      (sum, { startSeconds: start, endSeconds: end }) =>
        sum + Math.max(0, Math.min(end, after.srcStart) - Math.max(start, before.srcEnd)),
      0,
    );
    return from.split
      ? 0
      : Math.min(after.start - before.end, (silent ?? Number.POSITIVE_INFINITY) / before.rate);
  }

  const leadTrim = lines[0] ? lines[0].start - head(lines[0].start) : 0;
  const playedAt = (time: number) => roundSeconds((time - leadTrim) / speed);
  const opening = lines.filter(({ start }) => playedAt(start) < OPENING_SECONDS);
  const firstWords = opening.map(({ caption }) => caption.text.trim()).join(' ');
  const titles = [clip.title, ...(clip.plan?.chapters ?? []).map(({ title }) => title)];
  const tooBrief = lines.flatMap(({ caption, rate }) =>
    (caption.hidden ? [] : captionPieces(caption)).filter(
      ({ text, from, to }) =>
        (to - from) / rate / speed + READING_SLACK_SECONDS < readingSeconds(text.trim()),
    ),
  );
  const title = design.title?.mode === 'none' ? undefined : design.title;
  return {
    firstSpeech: lines[0] && !design.intro ? playedAt(lines[0].start) : null,
    firstWords,
    hookWeight: hookLineScore(firstWords, clip.hook, titles)?.score ?? null,
    hookCandidates: hookLines(clip, []).length,
    longPauses: lines.slice(1).filter((line, at) => gapBetween(lines[at]!, line) / speed > LONG_PAUSE_SECONDS)
      .length,
    captionsOn: design.captionStyle !== 'none',
    readShort: tooBrief.length,
    titleLines: [title?.line1, title?.line2, title?.line3].filter((line) => line?.trim()).length,
    titleConcepts: TITLE_CONCEPTS.filter((concept) => titleFitsConcept(concept, title ?? {})),
    hasMusic: design.bgm !== undefined,
  };
}
