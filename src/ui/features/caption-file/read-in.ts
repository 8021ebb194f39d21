// A subtitle file that is read into a clip. The clip's lines follow the speech, so they keep their times and take the
// file's words; only what falls between them becomes a line of its own.
import { type CueLine, spreadCaptionLines } from '#editing/script/caption-lines.ts';
import type { SubtitleCue } from '#editing/script/subtitle-file.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { type Clip, newId } from '#shared/project/project-types.ts';
import type { CaptionRow } from '#shared/render/caption-types.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';

/** A cue belongs to a row, or to a cut, that holds at least this share of the shorter of the two. */
const MIN_OVERLAP_SHARE = 0.5;

/** The clip as the film shows it. */
export interface ShownClip {
  clip: Clip;
  rows: readonly CaptionRow[];
  timeMap: StageTimeMap;
}

type Range = Pick<SubtitleCue, 'start' | 'end'>;

const overlap = (one: Range, other: Range) => Math.min(one.end, other.end) - Math.max(one.start, other.start);
const belongs = (one: Range, other: Range) =>
  overlap(one, other) >= MIN_OVERLAP_SHARE * Math.min(one.end - one.start, other.end - other.start);

/** The stretch that a cue shares most time with, if it belongs to it. */
function homeOf<Home extends Range>(cue: Range, homes: readonly Home[]): Home | null {
  let best: Home | null = null;
  for (const home of homes) if (overlap(cue, home) > (best ? overlap(cue, best) : 0)) best = home;
  return best && belongs(cue, best) ? best : null;
}

/** The stretches of the source that the film shows, in played seconds. */
const playedSpans = ({ spans, playbackSpeed }: StageTimeMap) =>
  spans.map(({ sourceStart, sourceEnd, outputStart, outputEnd, rate = 1 }) => ({
    start: outputStart / playbackSpeed,
    end: outputEnd / playbackSpeed,
    source: { start: sourceStart, end: sourceEnd },
    speed: rate * playbackSpeed,
  }));

/** Cues of the whole source, where the clip plays them. */
export function playedCuesOfSource(cues: readonly SubtitleCue[], timeMap: StageTimeMap): SubtitleCue[] {
  let last: SubtitleCue | undefined;
  return playedSpans(timeMap).flatMap(({ start, end, source, speed }) =>
    cues.flatMap((cue) => {
      // A cue goes on behind a pause that was cut out of it.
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

/** A cue that stands over several rows gives each a share of its words, by the time that they have in common. */
function sharesOf<Home extends Range>(cue: SubtitleCue, homes: readonly Home[]) {
  const own = homes.filter((home) => overlap(cue, home) > 0 && belongs(cue, home));
  const words = cue.text.split(' ');
  const all = own.reduce((sum, home) => sum + overlap(cue, home), 0);
  let [passed, given] = [0, 0];
  return own.flatMap((home) => {
    passed += overlap(cue, home);
    const share = words.slice(given, Math.round((words.length * passed) / all));
    given += share.length;
    return share.length > 0 ? { home, text: share.join(' ') } : [];
  });
}

const textOf = (lines: readonly { text: string }[]) => lines.map(({ text }) => text).join(' ');

/** `cues` are in played seconds. `placed`: how many of them lie in the clip. */
export function readInCommands({ clip, rows, timeMap }: ShownClip, cues: readonly SubtitleCue[]) {
  const clipId = clip.id;
  const spans = playedSpans(timeMap);
  const homes = rows.map((row) => ({ start: row.startSeconds, end: row.endSeconds, row }));
  const piecesOf = new Map<string | null, CueLine[]>();
  const added: EditCommand[] = [];
  let inRows = 0;

  for (const cue of cues) {
    const shares = sharesOf(cue, homes);
    for (const { home, text } of shares) {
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
    if (shares.length > 0) {
      inRows += 1;
      continue;
    }
    const span = homeOf(cue, spans);
    if (!span) continue;
    const inSource = (second: number) => span.source.start + (second - span.start) * span.speed;
    const middle = (span.source.start + span.source.end) / 2;
    const cut = clip.segments.find(
      ({ sourceStart, sourceEnd }) => sourceStart <= middle && middle < sourceEnd,
    );
    if (!cut) continue;
    const [from, to] = [Math.max(cut.sourceStart, inSource(cue.start)), inSource(cue.end)];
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
      // Rows lose punctuation that their line keeps: a line that reads the same stays as it is.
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
