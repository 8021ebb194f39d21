/** Compares what a clip says of its source with what a voice has said of it before. All times are in source seconds. */
import { clamp } from '#shared/numbers.ts';
import { findSilenceAfter, findSilenceAt, findSilenceBefore, type SilenceMap } from '#timing/silence-map.ts';

export interface Stretch {
  start: number;
  end: number;
}

/** A voice's sound for these stretches, one after another. */
export interface SaidStretches {
  spans: readonly Stretch[];
}

/** The part of a sound that says a stretch. `from` is in seconds of the sound. */
export type SaidPart<Sound> = Stretch & { sound: Sound; from: number };

/** Nobody notices that so little of the speech is missing. */
const MISSED_SECONDS = 0.1;
/** A voice can't say less than this naturally, so what lies around it is said anew, too. */
const SHORTEST_SECONDS = 2;
/** When more than this share is new, all is said anew: it then sounds as one, for almost the same price. */
const MOSTLY_NEW = 0.8;

const lengthOf = ({ start, end }: Stretch) => end - start;
export const totalOf = (stretches: readonly Stretch[]) =>
  stretches.reduce((sum, stretch) => sum + lengthOf(stretch), 0);

/** Returns what is left of a stretch without the others. */
function without(stretch: Stretch, others: readonly Stretch[], shortest = MISSED_SECONDS): Stretch[] {
  const split = (left: Stretch[], { start, end }: Stretch) =>
    left.flatMap((each) => [
      { start: each.start, end: Math.min(each.end, start) },
      { start: Math.max(each.start, end), end: each.end },
    ]);
  return others
    .reduce((left, other) => split(left, other).filter((each) => lengthOf(each) > 0), [stretch])
    .filter((each) => lengthOf(each) > shortest);
}

/** Returns which sound says each moment: the first one in the list that has it. */
function partsOf<Sound extends SaidStretches>(sounds: readonly Sound[]): SaidPart<Sound>[] {
  const parts: SaidPart<Sound>[] = [];
  for (const sound of sounds) {
    let before = 0;
    for (const span of sound.spans) {
      for (const left of without(span, parts))
        parts.push({ ...left, sound, from: before + left.start - span.start });
      before += lengthOf(span);
    }
  }
  return parts;
}

/** Returns the parts of the sounds that a film needs, and when it plays them. */
export function placeSaid<Sound extends SaidStretches>(
  film: readonly Stretch[],
  sounds: readonly Sound[],
): (SaidPart<Sound> & { at: number })[] {
  const parts = partsOf(sounds);
  return film.flatMap((span, index) => {
    const before = totalOf(film.slice(0, index));
    return parts.flatMap((part) => {
      const start = Math.max(part.start, span.start);
      const end = Math.min(part.end, span.end);
      return end > start
        ? { ...part, start, end, from: part.from + start - part.start, at: before + start - span.start }
        : [];
    });
  });
}

export const sharesAny = (some: readonly Stretch[], others: readonly Stretch[]) =>
  some.some((one) => others.some((other) => one.start < other.end && other.start < one.end));

/** Whether somebody may be speaking around this moment. */
const isInSpeech = (pauses: SilenceMap, time: number) =>
  ![-MISSED_SECONDS, 0, MISSED_SECONDS].some((near) => findSilenceAt(pauses, time + near));

/** Widens a stretch inside its cut until it isn't too short, and begins and ends in pauses. */
function toPauses({ start, end }: Stretch, span: Stretch, pauses: SilenceMap): Stretch {
  const lacking = Math.max(0, SHORTEST_SECONDS - (end - start));
  const middleOf = (pause: SilenceMap[number] | null) => pause && (pause.startSeconds + pause.endSeconds) / 2;
  const [earliest, latest] = [start - lacking, end + lacking];
  const before = isInSpeech(pauses, earliest) ? middleOf(findSilenceBefore(pauses, earliest)) : null;
  const after = isInSpeech(pauses, latest) ? middleOf(findSilenceAfter(pauses, latest)) : null;
  return {
    start: start > span.start ? clamp(before ?? earliest, span.start, start) : start,
    end: end < span.end ? clamp(after ?? latest, end, span.end) : end,
  };
}

/** Returns the stretches of a film that have to be said because no sound has them. They begin and end in pauses. */
export async function unsaidOf(
  film: readonly Stretch[],
  sounds: readonly SaidStretches[],
  pausesOf: () => Promise<SilenceMap>,
): Promise<readonly Stretch[]> {
  const said = partsOf(sounds);
  const isNew = film.map((span) => without(span, said));
  if (totalOf(isNew.flat()) === 0) return [];
  if (totalOf(isNew.flat()) > MOSTLY_NEW * totalOf(film)) return film;
  const pauses = await pausesOf();
  const unsaid: Stretch[] = [];
  for (const [index, span] of film.entries()) {
    const stretches = isNew[index]!.map((stretch) => toPauses(stretch, span, pauses));
    if (stretches.length === 0) continue;
    const kept = without(span, stretches, SHORTEST_SECONDS);
    // A film may show the same moment twice.
    unsaid.push(...without(span, [...kept, ...unsaid]));
  }
  return totalOf(unsaid) > MOSTLY_NEW * totalOf(film) ? film : unsaid;
}
