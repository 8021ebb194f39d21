// Turns a part of a sermon's project into an episode: pieces of its sound, and the words with times on the episode's
// own clock.
import {
  type DramaSegment,
  EPISODE_SECONDS,
  type EpisodeRequest,
  STORIES,
} from '#church/drama/drama-types.ts';
import { clamp } from '#shared/numbers.ts';
import {
  type Clip,
  type Design,
  isMemberOf,
  type Project,
  roundSeconds,
  type SourceSpan,
  type Transcript,
} from '#shared/project/project-types.ts';
import { asRecord, textOf } from '#shared/record.ts';
import { PART_KEYS } from '#ui/features/template/template-parts.ts';

/** Seconds kept around the words, so that the fades don't cut off syllables. */
const BREATH = 0.2;
const MAX_WORD = 80;

export interface Proposal extends Omit<EpisodeRequest, 'style' | 'mode' | 'model'> {
  /** The proposal was shortened to the longest allowed episode. */
  isShortened: boolean;
}

/** The clip's cuts without the lines that the user has struck out. */
export function piecesOf({ segments }: Clip): SourceSpan[] {
  return segments.flatMap(({ sourceStart, sourceEnd, captions }) => {
    const struck = captions.filter(({ excluded }) => excluded);
    const starts = [sourceStart, ...struck.map(({ toSeconds }) => sourceStart + toSeconds)];
    const ends = [...struck.map(({ fromSeconds }) => sourceStart + fromSeconds), sourceEnd];
    return starts.map((start, at) => ({ start, end: Math.min(ends[at]!, sourceEnd) }));
  });
}

function withBreath({ words }: Transcript, { start, end }: SourceSpan): SourceSpan {
  const before = words.findLast((word) => word.end <= start)?.end ?? 0;
  const after = words.find((word) => word.start >= end)?.start ?? end + BREATH;
  return { start: Math.max(before, start - BREATH), end: Math.min(after, end + BREATH) };
}

/** The transcribed words as the clip's lines say them, by word index. The user may have corrected them anywhere. */
function correctionsOf(clip?: Clip): Map<number, string> {
  const texts = new Map<number, string>();
  for (const { text, wordStart, wordEnd } of clip?.segments.flatMap((cut) => cut.captions) ?? []) {
    if (wordStart === null || wordEnd === null) continue;
    const typed = text.trim().split(/\s+/);
    for (let at = wordStart; at <= wordEnd; at += 1)
      texts.set(at, typed.splice(0, at === wordEnd ? typed.length : 1).join(' '));
  }
  return texts;
}

function spokenIn(transcript: Transcript, pieces: readonly SourceSpan[], corrections: Map<number, string>) {
  const segment: DramaSegment = { words: [], sentences: [], seconds: 0 };
  let midEnd = false;
  for (const piece of pieces) {
    const timeOf = (time: number) =>
      roundSeconds(segment.seconds + clamp(time, piece.start, piece.end) - piece.start);
    const isHeard = ({ start, end }: SourceSpan) =>
      (start + end) / 2 >= piece.start && (start + end) / 2 < piece.end;
    for (const { wordStart, wordEnd } of transcript.sentences) {
      const heard = transcript.words.slice(wordStart, wordEnd + 1).filter(isHeard);
      const words = heard
        .map(({ index, text, start, end }) => ({
          text: (corrections.get(index) ?? text).slice(0, MAX_WORD),
          start: timeOf(start),
          end: timeOf(end),
        }))
        .filter(({ text }) => text !== '');
      if (words.length === 0) continue;
      const first = segment.words.length;
      segment.words.push(...words);
      segment.sentences.push({
        start: words[0]!.start,
        end: words.at(-1)!.end,
        wordStart: first,
        wordEnd: segment.words.length - 1,
      });
      midEnd = heard.at(-1)!.index !== wordEnd;
    }
    segment.seconds = timeOf(piece.end);
  }
  return { segment, midEnd };
}

/** What is said in an episode that was made from this sermon. */
export function segmentOf(
  { transcript, clips }: Project,
  { pieces, clipId }: Pick<EpisodeRequest, 'pieces' | 'clipId'>,
): DramaSegment | undefined {
  const corrections = correctionsOf(clips.find(({ id }) => id === clipId));
  return transcript && spokenIn(transcript, pieces, corrections).segment;
}

/**
 * Whether an episode tells this story, also when the sermon was brought in once more since. Its pieces may differ a little,
 * because word times become more exact and another search may begin a sentence later.
 */
export function isStoryOf(
  { projectId, source, pieces }: Pick<EpisodeRequest, 'projectId' | 'source' | 'pieces'>,
  story: Proposal,
): boolean {
  const shared = story.pieces
    .flatMap(({ start, end }) =>
      pieces.map((piece) => Math.max(0, Math.min(end, piece.end) - Math.max(start, piece.start))),
    )
    .reduce((seconds, part) => seconds + part, 0);
  const isSameSermon = projectId === story.projectId || source === story.source;
  return isSameSermon && 2 * shared > story.segment.seconds;
}

function firstSeconds(pieces: readonly SourceSpan[], seconds: number): SourceSpan[] {
  let left = seconds;
  return pieces.flatMap(({ start, end }) => {
    const kept = { start: roundSeconds(start), end: roundSeconds(Math.min(end, start + left)) };
    if (kept.end <= kept.start) return [];
    left -= kept.end - kept.start;
    return kept;
  });
}

/** Keeps only the look of the captions. A drama doesn't use the sermon's framing, music or translation. */
function captionSettings(design: Design = {}): Design {
  const isKept = (key: string) => PART_KEYS.captions.test(key) && key !== 'captionBilingual';
  const settings: Design = Object.fromEntries(Object.entries(design).filter(([key]) => isKept(key)));
  return settings.captionStyle === 'none' ? {} : settings;
}

/**
 * Turns a server's pick into an episode. With a clip, the pick only gives it a name. A long episode ends with the last
 * sentence that fits. Returns null when it is too short or contains no speech.
 */
export function proposalOf(project: Project, pick: unknown, clip?: Clip): Proposal | null {
  const { transcript, source } = project;
  const { start, end, title, scripture, story } = asRecord(pick) ?? {};
  if (!transcript || !source) return null;
  const isSpan = typeof start === 'number' && typeof end === 'number';
  const wanted = clip ? piecesOf(clip) : isSpan ? [withBreath(transcript, { start, end })] : [];
  const inSource = wanted.map((span) => ({
    start: span.start,
    end: Math.min(span.end, source.durationSeconds || span.end),
  }));
  const corrections = correctionsOf(clip);

  let pieces = firstSeconds(inSource, Number.POSITIVE_INFINITY);
  const whole = spokenIn(transcript, pieces, corrections).segment;
  const isShortened = whole.seconds > EPISODE_SECONDS.max;
  if (isShortened) {
    const longest = EPISODE_SECONDS.max - BREATH;
    const last = whole.sentences.findLast((line) => line.end <= longest && line.end >= EPISODE_SECONDS.min);
    const next = whole.words[(last?.wordEnd ?? 0) + 1]?.start ?? longest;
    pieces = firstSeconds(pieces, last ? clamp(next, last.end, last.end + BREATH) : longest);
  }
  const { segment, midEnd } = spokenIn(transcript, pieces, corrections);
  if (segment.seconds < EPISODE_SECONDS.min || segment.words.length === 0) return null;
  return {
    projectId: project.id,
    clipId: clip?.id ?? null,
    title: (typeof title === 'string' && title) || (clip?.title ?? project.name),
    scripture: textOf(scripture),
    story: isMemberOf(STORIES, story) ? story : null,
    caption: captionSettings((clip ?? project.clips[0])?.design),
    source: source.path,
    segment,
    pieces,
    midEnd,
    isShortened,
  };
}
