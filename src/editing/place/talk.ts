// Makes a clip of two people in two frames, in which the current speaker gets the whole picture.
import {
  inMilliseconds,
  lengthOf,
  liesIn,
  mergeRanges,
  type Range,
  rangesSeconds,
} from '#audio/speakers/ranges.ts';
import type { VoiceChunk, VoiceClusterAnswer } from '#audio/speakers/requests.ts';
import type { SpeakerTurn } from '#audio/speakers/turns/build-turns.ts';
import { speakerTurns, type TalkFindings } from '#audio/speakers/turns/speaker-turns.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { clamp, roundTo } from '#shared/numbers.ts';
import type { EditCommand } from '#shared/project/edit-commands.ts';
import { outside } from '#shared/project/measured-rows.ts';
import type { Clip, Project, SpeakerRow } from '#shared/project/project-types.ts';
import { autoFocus, cutPieces } from './cut-pieces.ts';

const SPEAKER_RANGE_MERGE_GAP = 2;
const WIDE_WINDOW_SECONDS = 180;
const TALK_BUSY_RETRIES = 10;
const TALK_BUSY_WAIT_MS = 1500;
/** Whether mouth movements may decide between two voices that sound alike. */
const MOUTH_FIRST_ON = false;

export function clipSourceRanges({ segments }: Clip) {
  const cuts = segments.map(({ sourceStart: from, sourceEnd: to }) => ({ from, to }));
  const ranges = mergeRanges(cuts, SPEAKER_RANGE_MERGE_GAP);
  if (ranges.length === 0) return null;
  const span = { from: ranges[0]!.from, to: ranges.at(-1)!.to };
  return { ranges, span, seconds: rangesSeconds(ranges) };
}

/**
 * Returns the range in which voices are compared. A short clip holds too little of two voices, so the range grows into
 * the source around it. `same` is true when the clip itself is long enough.
 */
export function wideSpeakerWindow(clip: Clip, sourceDuration = 0): (Range & { same: boolean }) | null {
  const used = clipSourceRanges(clip);
  if (!used) return null;
  const { span, seconds } = used;
  if (seconds >= WIDE_WINDOW_SECONDS - 1e-6) return { ...span, same: true };
  if (lengthOf(span) > WIDE_WINDOW_SECONDS || !(sourceDuration > 0) || span.to > sourceDuration + 0.5)
    return null;
  const end = Math.max(span.to, sourceDuration);
  const length = Math.min(end, WIDE_WINDOW_SECONDS);
  const from = clamp(span.from - (length - lengthOf(span)) / 2, 0, end - length);
  return { from: roundTo(from, 3), to: roundTo(from + length, 3), same: false };
}

const preciseOf = ({ source, preciseSpeakers }: Project) =>
  preciseSpeakers?.sourcePath === source?.path ? preciseSpeakers : undefined;

/** Whether the server has told who speaks in all of these ranges. */
export function isLabelled(project: Project, ranges: readonly Range[]): boolean {
  const labelled = mergeRanges((preciseOf(project)?.ranges ?? []).map(([from, to]) => ({ from, to })));
  return ranges
    .map(inMilliseconds)
    .every(({ from, to }) => labelled.some((range) => liesIn(from, range) && liesIn(to, range)));
}

/** Returns who speaks in these ranges. The server's labels are used where they exist, else the transcript's. */
export function speakerMarks(project: Project, ranges: readonly Range[]): SpeakerRow[] {
  const labels = preciseOf(project);
  const transcribed = outside(project.transcript?.speakers ?? [], labels?.ranges ?? []);
  const marks = [...transcribed, ...(labels?.speakers ?? [])];
  return marks.some(([start, end]) => ranges.some(({ from, to }) => end > from && start < to)) ? marks : [];
}

/**
 * Asks again while the core is busy. It separates voices for one caller at a time, and never while it prepares a
 * timeline.
 */
export async function askUntilFree(
  ask: () => Promise<OkAnswer<VoiceClusterAnswer>>,
  wait: (milliseconds: number) => Promise<unknown>,
  stop: () => boolean,
): Promise<OkAnswer<VoiceClusterAnswer>> {
  for (let retries = 0; !stop(); retries++) {
    const answer = await ask().catch(() => ({ ok: false as const, reason: 'failed' }));
    if (answer.ok || answer.reason !== 'busy' || retries === TALK_BUSY_RETRIES) return answer;
    await wait(TALK_BUSY_WAIT_MS);
  }
  return { ok: false, reason: 'cancelled' };
}

/** Person 0 is the left one and stands in the upper frame. */
const FOCUS_OF = { 0: 'top', 1: 'bottom', both: undefined } as const;

function turnFocusCommands(clip: Clip, turns: readonly SpeakerTurn[], newId: () => string) {
  const { splits, pieces } = cutPieces(
    clip,
    turns.map(({ from }) => from),
    newId,
  );
  const looks = pieces.map(({ cut, middle }) => {
    const turn = turns.find(({ from, to }) => from <= middle && middle < to);
    return turn ? FOCUS_OF[turn.who] : cut.focus;
  });
  const focuses = pieces.flatMap(({ cut, segmentId }, index) =>
    looks[index] === cut.focus ? [] : [autoFocus(clip.id, segmentId, looks[index])],
  );
  return { commands: [...splits, ...focuses], looks };
}

export interface TalkVoices extends Pick<TalkFindings, 'speakers' | 'voice' | 'wide'> {
  /** Stretches of two voices that couldn't be told apart by sound. */
  chunks?: readonly VoiceChunk[];
}

/** Returns null when no speaker is certain enough to be shown alone. */
export function talkFocusPlan(
  clip: Clip,
  findings: TalkVoices & Pick<TalkFindings, 'peopleRows' | 'words'>,
  newId: () => string,
): { commands: EditCommand[]; switches: number } | null {
  const used = clipSourceRanges(clip);
  const mouthFirst = MOUTH_FIRST_ON && findings.speakers.length === 0;
  const turns = used ? speakerTurns({ ...findings, ...used.span, mouthFirst }) : [];
  if (turns.every(({ who }) => who === 'both')) return null;
  const { commands, looks } = turnFocusCommands(clip, turns, newId);
  return { commands, switches: looks.filter((look, index) => index > 0 && look !== looks[index - 1]).length };
}
