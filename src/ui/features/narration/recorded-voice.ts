/**
 * Lets a voice that replaces the source's sound follow later cuts. As long as its recording holds all that the film says,
 * the voice is cut from it, and nobody pays for another one.
 */
import { CHANGE_MAX_SECONDS } from '#ai/create/pick-create.ts';
import { planDubTrack } from '#ai/voice/dub-track.ts';
import type { AiVoiceAnswer, AiVoiceRequest } from '#ai/voice/voice-types.ts';
import type { StitchPart } from '#audio/narration/narration-stitch.ts';
import { axisToSource, sourceToPlayed, timelineAxis } from '#editing/cuts/clip-clocks.ts';
import { dubLines } from '#editing/translation/dub-lines.ts';
import { lackingTranslation } from '#editing/translation/translate-captions.ts';
import type { PlayedSeconds, SourceSeconds } from '#shared/clocks.ts';
import { roundTo } from '#shared/numbers.ts';
import { buildPayload } from '#shared/project/build-payload.ts';
import {
  type Clip,
  type Project,
  type RecordedDub,
  type RecordedSpeech,
  roundSeconds,
  type SourceSpan,
  type VoiceRecording,
} from '#shared/project/project-types.ts';
import { MIN_STITCH_SECONDS } from '#shared/speech.ts';
import type { StageTimeMap } from '#subtitles/stage/stage-time-map.ts';
import { parentSegmentId } from '#timing/segment-transitions.ts';
import { SILENCE_TRIM_PRESETS } from '#timing/segment-trim.ts';

/** Seconds. Nobody notices that so little of the speech is missing. */
const MISSED_SECONDS = 0.1;
/** The most that a film with shortened pauses adds at either end of a cut. */
const ADDED_PAUSE_SECONDS = SILENCE_TRIM_PRESETS.normal.maxExpandEndSeconds;
const TINY_SECONDS = 0.001;

/** The lines of a dub as the film plays them. */
export interface FilmLines {
  lines: { start: PlayedSeconds; end: PlayedSeconds; text: string }[];
  clipSeconds: PlayedSeconds;
}

/** A part of a recording, and when the film plays it. */
interface PlacedPart extends StitchPart {
  at: PlayedSeconds;
}

/**
 * What the film plays of the source. Only the core knows this, because a film leaves out pauses and deleted lines. Null
 * when the source can't be read.
 */
export async function filmOf(project: Project, clip: Clip): Promise<StageTimeMap | null> {
  const payload = buildPayload(project, clip.id);
  const answer = payload && (await qxDesktop!.shorts.stage.captions(payload).catch(() => null));
  return answer?.timeMap ?? null;
}

/** The words between which a film with shortened pauses may play more of a pause. Any other film plays what the user chose. */
export const wordsBesidePauses = ({ transcript }: Project, { design }: Clip) =>
  (design.silenceTrimMode ?? 'off') === 'off' ? undefined : transcript?.words;

/** Returns a function that converts times of the clip to those of its film. */
function timesInFilm(clip: Clip, { spans, ids, playbackSpeed }: StageTimeMap) {
  const axis = timelineAxis(clip, 'output');
  return (seconds: PlayedSeconds): PlayedSeconds => {
    const { sourceSeconds, segmentId } = axisToSource(axis, seconds);
    // A stretch of the source may play in two cuts.
    const own = spans.filter((_, at) => parentSegmentId(ids[at] ?? undefined) === segmentId);
    const [first] = own;
    const joined = first
      ? first.outputStart + sourceToPlayed(sourceSeconds, own)
      : sourceToPlayed(sourceSeconds, spans);
    return roundSeconds(joined / playbackSpeed);
  };
}

export function linesInFilm(clip: Clip, film: StageTimeMap, lang: string): FilmLines {
  const inFilm = timesInFilm(clip, film);
  return {
    lines: dubLines(clip, lang).map(({ start, end, text }) => ({
      start: inFilm(start),
      end: inFilm(start) + end - start,
      text,
    })),
    clipSeconds: roundSeconds(film.durationSeconds / film.playbackSpeed),
  };
}

/** Returns null when the film plays speech that wasn't recorded. Without `words`, all that it plays counts as speech. */
function placeSpeech(
  { spans: recorded, speed }: RecordedSpeech,
  { spans, playbackSpeed }: StageTimeMap,
  words?: readonly SourceSpan[],
): PlacedPart[] | null {
  const isPause = (from: SourceSeconds, to: SourceSeconds) =>
    to - from <= ADDED_PAUSE_SECONDS + TINY_SECONDS &&
    words?.every(({ start, end }) => Math.min(end, to) - Math.max(start, from) <= MISSED_SECONDS);
  let length = 0;
  const parts = recorded.map(({ start, end }) => {
    length += end - start;
    return { start, end, from: (length - end + start) / speed };
  });
  const placed: PlacedPart[] = [];
  for (const { sourceStart, sourceEnd, outputStart, rate = 1 } of spans) {
    let time = sourceStart;
    while (time < sourceEnd - TINY_SECONDS) {
      const startIn = ({ start }: { start: number }) => Math.max(start, time);
      const [part] = parts
        .filter(({ end }) => end > time + TINY_SECONDS)
        .sort((one, other) => startIn(one) - startIn(other));
      const start = part ? Math.min(startIn(part), sourceEnd) : sourceEnd;
      if (start - time > MISSED_SECONDS && !isPause(time, start)) return null;
      time = part ? Math.min(part.end, sourceEnd) : sourceEnd;
      if (!part || time <= start) continue;
      placed.push({
        at: (outputStart + (start - sourceStart) / rate) / playbackSpeed,
        from: part.from + (start - part.start) / speed,
        seconds: (time - start) / speed,
        tempo: roundTo((rate * playbackSpeed) / speed, 6),
      });
    }
  }
  return joined(placed);
}

const areNear = (one: number, other: number) => Math.abs(one - other) < TINY_SECONDS;

/** Joins parts that follow each other in the recording as they do in the film. */
function joined(placed: readonly PlacedPart[]): PlacedPart[] {
  const parts: PlacedPart[] = [];
  for (const next of placed) {
    const last = parts.at(-1);
    const goesOn =
      last?.tempo === next.tempo &&
      areNear(last.from + last.seconds, next.from) &&
      areNear(last.at + last.seconds / last.tempo, next.at);
    if (goesOn) last.seconds += next.seconds;
    else parts.push({ ...next });
  }
  return parts;
}

/** Returns null when a line wasn't recorded. */
function placeLines(
  { lines: recorded }: RecordedDub,
  { lines, clipSeconds }: FilmLines,
): PlacedPart[] | null {
  let later = recorded;
  const known = lines.flatMap(({ start, text }) => {
    // The same words may have been said several times.
    const line = [...later, ...recorded].find((each) => each.text === text);
    if (!line) return [];
    later = recorded.slice(recorded.indexOf(line) + 1);
    return { start, from: line.from, seconds: line.seconds };
  });
  if (known.length < lines.length) return null;
  return planDubTrack(known, clipSeconds).items.map(({ at, from, seconds, tempo, keep }) => ({
    at,
    from,
    seconds: Math.min(seconds, keep * tempo),
    tempo,
  }));
}

/** Returns the path of a sound with what the film says now. Null when not all of it was recorded. */
export async function cutRecording(
  recording: VoiceRecording,
  said: StageTimeMap | FilmLines,
  words?: readonly SourceSpan[],
): Promise<string | null> {
  let placed: PlacedPart[] | null = null;
  let recorded = 0;
  if ('lines' in recording && 'lines' in said) {
    placed = placeLines(recording, said);
    recorded = recording.lines.reduce((sum, { seconds }) => sum + seconds, 0);
  } else if ('spans' in recording && 'spans' in said) {
    placed = placeSpeech(recording, said, words);
    recorded = recording.spans.reduce((sum, { start, end }) => sum + end - start, 0) / recording.speed;
  }
  if (!placed) return null;
  const left = recorded - placed.reduce((sum, { seconds }) => sum + seconds, 0);
  const isWhole =
    left < TINY_SECONDS && placed.every(({ at, from, tempo }) => areNear(at, from) && tempo === 1);
  if (isWhole) return recording.path;
  const seconds = 'lines' in said ? said.clipSeconds : said.durationSeconds / said.playbackSpeed;
  const answer = await qxDesktop!.shorts.tts
    .stitch({
      inputs: placed.map(({ at, from, seconds: length, tempo }) => ({
        path: recording.path,
        at: roundSeconds(at),
        part: { from: roundSeconds(from), seconds: roundSeconds(length), tempo },
      })),
      totalSeconds: Math.max(MIN_STITCH_SECONDS, seconds),
    })
    .catch(() => null);
  return answer?.ok ? answer.path : null;
}

/** Returns null when the clip's film plays speech that wasn't recorded, or can't be read. */
export async function recordedVoice(
  project: Project,
  clip: Clip,
  recording: VoiceRecording,
): Promise<string | null> {
  const film = await filmOf(project, clip);
  if (!film || !('lang' in recording))
    return film && cutRecording(recording, film, wordsBesidePauses(project, clip));
  if (lackingTranslation(clip, recording.lang).length > 0) return null;
  return cutRecording(recording, linesInFilm(clip, film, recording.lang));
}

/** Describes a voice that has arrived. Undefined for a dub that doesn't tell where its lines are. */
export function recordingOf(
  request: AiVoiceRequest,
  { path, heard }: Extract<AiVoiceAnswer, { path: string }>,
): VoiceRecording | undefined {
  if (request.step === 'dub' && heard) {
    const lines = request.lines.flatMap(({ start, text }) => {
      const line = heard.find(({ from }) => areNear(from, start));
      return line ? { text, ...line } : [];
    });
    return { path, lang: request.lang, lines };
  }
  if (request.step !== 'change') return undefined;
  let left = CHANGE_MAX_SECONDS;
  const spans = request.spans.flatMap(({ start, end }) => {
    const seconds = Math.min(end - start, left);
    left -= seconds;
    return seconds > 0 ? { start, end: start + seconds } : [];
  });
  return { path, voice: request.voiceId, spans, speed: request.speed ?? 1 };
}
