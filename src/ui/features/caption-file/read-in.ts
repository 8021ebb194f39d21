// Reads a subtitle file into a clip. Caption lines that follow the speech keep their times and take the file's words.
// Only text between them becomes a new line. Without such lines, the file's own times hold.
import { type CueLine, spreadCaptionLines } from '#editing/script/caption-lines.ts';
import type { SubtitleCue } from '#editing/script/subtitle-file.ts';
import { isSpreadText, splitLongSentences, writtenTranscript } from '#editing/script/transcript-tools.ts';
import { handSpan } from '#shared/project/captions/hand-captions.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { type Clip, newId, type Transcript } from '#shared/project/project-types.ts';
import type { CaptionRow } from '#shared/render/caption-types.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';

/** A cue belongs to a row or a cut when they overlap by at least this share of the shorter one. */
const MIN_OVERLAP_SHARE = 0.5;

export interface ShownClip {
  transcript: Transcript | undefined;
  clip: Clip;
  rows: readonly CaptionRow[];
  timeMap: StageTimeMap;
}

type Range = Pick<SubtitleCue, 'start' | 'end'>;

const overlap = (one: Range, other: Range) => Math.min(one.end, other.end) - Math.max(one.start, other.start);
const belongs = (one: Range, other: Range) =>
  overlap(one, other) >= MIN_OVERLAP_SHARE * Math.min(one.end - one.start, other.end - other.start);

/** Returns the range that overlaps most with a cue, if the cue belongs to it. */
function homeOf<Home extends Range>(cue: Range, homes: readonly Home[]): Home | null {
  let best: Home | null = null;
  for (const home of homes) if (overlap(cue, home) > (best ? overlap(cue, best) : 0)) best = home;
  return best && belongs(cue, best) ? best : null;
}

/** The parts of the source that the exported video shows, in played seconds. */
const playedSpans = ({ spans, playbackSpeed }: StageTimeMap) =>
  spans.map(({ sourceStart, sourceEnd, outputStart, outputEnd, rate = 1 }) => ({
    start: outputStart / playbackSpeed,
    end: outputEnd / playbackSpeed,
    source: { start: sourceStart, end: sourceEnd },
    speed: rate * playbackSpeed,
  }));

/** Converts cues of the whole source to the times at which the clip plays them. */
export function playedCuesOfSource(cues: readonly SubtitleCue[], timeMap: StageTimeMap): SubtitleCue[] {
  let last: SubtitleCue | undefined;
  return playedSpans(timeMap).flatMap(({ start, end, source, speed }) =>
    cues.flatMap((cue) => {
      // A cue from which a pause was cut continues after the cut.
      if (cue === last || !belongs(cue, source)) return [];
      last = cue;
      const played = (second: number) => start + (second - source.start) / speed;
      return {
        start: Math.max(start, played(cue.start)),
        end: Math.min(end, played(cue.end)),
        text: cue.text,
      };
    }),
  );
}

type PlayedSpan = ReturnType<typeof playedSpans>[number];

/** Converts a cue that plays in a part of the source to the times at which the source has it. */
const inSource = ({ start, end, text }: SubtitleCue, span: PlayedSpan): SubtitleCue => {
  const at = (second: number) => span.source.start + (second - span.start) * span.speed;
  return { start: at(Math.max(start, span.start)), end: at(Math.min(end, span.end)), text };
};

/** Divides a cue's words among rows that it overlaps, in proportion to the shared time. */
function sharesOf<Home extends Range>(cue: SubtitleCue, homes: readonly Home[]) {
  const words = cue.text.split(' ');
  const all = homes.reduce((sum, home) => sum + overlap(cue, home), 0);
  let [passed, given] = [0, 0];
  return homes.flatMap((home) => {
    passed += overlap(cue, home);
    const share = words.slice(given, Math.round((words.length * passed) / all));
    given += share.length;
    return share.length > 0 ? { home, text: share.join(' ') } : [];
  });
}

const textOf = (lines: readonly { text: string }[]) => lines.map(({ text }) => text).join(' ');

/** A caption and a line of a file count as the same when their starts differ by at most this many seconds. */
const SAME_START_SECONDS = 0.3;

/**
 * Returns whether a timed file replaces the transcript. That is so when no speech was recognised yet and most captions
 * are at other times than the file's lines. `played` are the file's cues in played seconds.
 */
export function replacesTranscript(
  { transcript, rows }: Pick<ShownClip, 'transcript' | 'rows'>,
  played: readonly SubtitleCue[],
): boolean {
  if (transcript && !isSpreadText(transcript)) return false;
  const isThere = ({ start }: SubtitleCue) =>
    rows.some(({ startSeconds }) => Math.abs(startSeconds - start) <= SAME_START_SECONDS);
  return played.filter(isThere).length < played.length / 2;
}

/**
 * `ofSource` are the cues of a file for the whole source. A file for the clip alone leaves the words of the rest as they
 * are.
 */
export function transcriptCommands(
  { transcript, clip, timeMap }: ShownClip,
  played: readonly SubtitleCue[],
  ofSource?: readonly SubtitleCue[],
): EditCommand[] {
  const spans = playedSpans(timeMap);
  const ofClip = () => {
    const rest = (transcript?.sentences ?? []).filter(({ start, end }) =>
      clip.segments.every(({ sourceStart, sourceEnd }) => end <= sourceStart || start >= sourceEnd),
    );
    const own = played.flatMap((cue) => {
      const span = homeOf(cue, spans);
      return span ? inSource(cue, span) : [];
    });
    return [...rest, ...own].toSorted((one, other) => one.start - other.start);
  };
  const byHand = clip.segments.flatMap(({ captions }) => captions.filter(({ hand }) => hand));
  return [
    ...byHand.map(
      ({ captionId }) => ({ type: 'set-caption-hidden', clipId: clip.id, captionId, hidden: true }) as const,
    ),
    { type: 'set-transcript', transcript: splitLongSentences(writtenTranscript(ofSource ?? ofClip())) },
  ];
}

/** `cues` are in played seconds. `placed` counts those that lie in the clip. */
export function readInCommands({ clip, rows, timeMap }: ShownClip, cues: readonly SubtitleCue[]) {
  const clipId = clip.id;
  const spans = playedSpans(timeMap);
  const homes = rows.map((row) => ({ start: row.startSeconds, end: row.endSeconds, row }));
  const piecesOf = new Map<string | null, CueLine[]>();
  const added: EditCommand[] = [];
  let inRows = 0;

  const shareOut = (cue: SubtitleCue, among: typeof homes) => {
    for (const { home, text } of sharesOf(cue, among)) {
      const { captionId, fromSeconds, toSeconds } = home.row;
      const inLine = (second: number) =>
        fromSeconds + ((second - home.start) * (toSeconds - fromSeconds)) / (home.end - home.start);
      const piece = {
        text,
        fromSeconds: inLine(Math.max(cue.start, home.start)),
        toSeconds: inLine(Math.min(cue.end, home.end)),
      };
      piecesOf.set(captionId, [...(piecesOf.get(captionId) ?? []), piece]);
    }
    if (among.length > 0) inRows += 1;
  };

  for (const cue of cues) {
    const near = homes.filter((home) => overlap(cue, home) > 0);
    const own = near.filter((home) => belongs(cue, home));
    if (own.length > 0) {
      shareOut(cue, own);
      continue;
    }
    const span = homeOf(cue, spans);
    if (!span) continue;
    const middle = (span.source.start + span.source.end) / 2;
    const cut = clip.segments.find(
      ({ sourceStart, sourceEnd }) => sourceStart <= middle && middle < sourceEnd,
    );
    if (!cut) continue;
    const { start, end: to } = inSource(cue, span);
    const from = Math.max(cut.sourceStart, start);
    // Between two rows there may be no room for another line.
    if (!handSpan({ from, to }, cut, cut.captions)) {
      shareOut(cue, near);
      continue;
    }
    added.push({
      type: 'add-caption',
      clipId,
      segmentId: cut.id,
      captionId: newId(),
      text: cue.text,
      from,
      to,
    });
  }

  const changed = clip.segments
    .flatMap(({ captions }) => captions)
    .flatMap(({ captionId, fromSeconds, toSeconds }): EditCommand[] => {
      const own = rows.filter((row) => row.captionId === captionId);
      const pieces = piecesOf.get(captionId) ?? [];
      // Rows omit some punctuation of their line, so a line whose text reads the same is left unchanged.
      if (textOf(pieces) === textOf(own)) return [];
      const merged = own
        .flatMap(({ mergedCaptionIds }) => mergedCaptionIds ?? [])
        .filter((id) => id !== captionId);
      const hide = (id: string) =>
        ({ type: 'set-caption-hidden', clipId, captionId: id, hidden: true }) as const;
      if (pieces.length === 0) return [captionId, ...merged].map(hide);
      const spread = spreadCaptionLines(pieces, { fromSeconds, toSeconds });
      const lineCues =
        spread?.map(({ text, fromSeconds: from, toSeconds: to }) => ({ text, from, to })) ?? null;
      return [
        { type: 'edit-caption-text', clipId, captionId, text: textOf(pieces) },
        { type: 'set-caption-cues', clipId, captionId, cues: lineCues },
        ...merged.map(hide),
      ];
    });
  return { commands: [...changed, ...added], placed: added.length + inRows };
}
