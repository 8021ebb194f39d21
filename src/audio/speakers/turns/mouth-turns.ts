// Handles two voices that are too similar to be separated. Each chunk of speech is assigned to the person whose mouth
// moves, if the words and the voice confirm it.
import { roundTo } from '#shared/numbers.ts';
import { byTime, lengthOf, liesIn, type Range, SLACK, type TimedWord } from '../ranges.ts';
import type { VoiceChunk } from '../requests.ts';
import { centreOf, dot, meanOf, quantile } from '../vectors.ts';
import { buildTurns, MAX_UNLABELED_GAP, type SpeakerTurn } from './build-turns.ts';
import {
  type Mouth,
  mouthsIn,
  mouthsOf,
  PEOPLE,
  type PeopleRows,
  type Person,
  relativeDifference,
  scoresOf,
  type Who,
} from './mouths.ts';

const MOUTH_MARGIN = 0.3;
const MOUTH_MIN_ROWS = 2;
/** A single face that is larger than usual by this factor is from another camera. */
const MOUTH_CLOSEUP = 1.5;
const MOUTH_CLOSEUP_FRAMES = 2;
const MOUTH_AGREE = 0.8;
const MOUTH_MIN_CHECKED = 12;
const MOUTH_MIN_CHUNKS = 2;
const MOUTH_ANCHOR_REACH = 1;

interface Look {
  side: Person | null;
  /** True when there are close-ups among the shots. */
  mixed: boolean;
}

function createMouthSide(mouths: readonly Mouth[]): (chunk: Range) => Look {
  const byMoment = new Map<number, Map<Person, Mouth>>();
  for (const mouth of mouths) {
    const t = roundTo(mouth.t, 3);
    byMoment.set(t, (byMoment.get(t) ?? new Map()).set(mouth.who, mouth));
  }
  const facesWith = (count: number) =>
    [...byMoment.values()].filter(({ size }) => size === count).flatMap((frame) => [...frame.values()]);
  const together = facesWith(2);
  const typical = quantile(together.map(({ h }) => h).filter(Number.isFinite), 0.5) ?? 0;
  const closeUps = facesWith(1).filter(({ h }) => typical > 0 && h > MOUTH_CLOSEUP * typical);
  return (chunk) => {
    const mixed = mouthsIn(closeUps, chunk).length >= MOUTH_CLOSEUP_FRAMES;
    const [left, right] = PEOPLE.map((person) => scoresOf(mouthsIn(together, chunk), person));
    if (mixed || left!.length < MOUTH_MIN_ROWS) return { side: null, mixed };
    const lead = relativeDifference(meanOf(left!)!, meanOf(right!)!);
    return { side: lead > MOUTH_MARGIN ? 0 : lead < -MOUTH_MARGIN ? 1 : null, mixed };
  };
}

/**
 * Whether the mouth moves with the words. A listener who laughs or nods moves during the pauses, which the voice can't
 * show.
 */
function mouthAnchorOk(chunk: Range, own: readonly Mouth[], words: readonly TimedWord[]): boolean {
  const near = mouthsIn(own, { from: chunk.from - MOUTH_ANCHOR_REACH, to: chunk.to + MOUTH_ANCHOR_REACH });
  const isSaid = ({ t }: Mouth) => words.some(({ start, end }) => liesIn(t, { from: start, to: end }));
  const [speech, pauses] = [true, false].map((wanted) =>
    meanOf(near.filter((row) => isSaid(row) === wanted).map(({ mouth }) => mouth)),
  );
  return speech !== null && pauses !== null && speech! > pauses!;
}

type Seen = VoiceChunk & Look;

/** Returns the person whom a voice print resembles, or null while either person has too few chunks. */
function heardAs({ print }: VoiceChunk, others: readonly Seen[]): Person | null {
  const sides = PEOPLE.map((person) =>
    others.filter(({ side }) => side === person).map((other) => other.print),
  );
  if (sides.some(({ length }) => length < MOUTH_MIN_CHUNKS)) return null;
  const [left, right] = sides.map((prints) => dot(print, centreOf(prints)));
  return left! > right! ? 0 : 1;
}

/** Returns no turns when too little is confirmed. Chunks outside the range also help to confirm. */
export function mouthTurns(
  chunks: readonly VoiceChunk[],
  peopleRows: PeopleRows,
  words: readonly TimedWord[],
  range: Range,
): SpeakerTurn[] {
  const mouths = mouthsOf(peopleRows);
  const mouthSide = createMouthSide(mouths);
  const seen = chunks.toSorted(byTime).map((chunk): Seen => ({ ...chunk, ...mouthSide(chunk) }));
  const sided = seen.filter(({ side }) => side !== null);
  const anchored = sided.filter((chunk) =>
    mouthAnchorOk(
      chunk,
      mouths.filter(({ who }) => who === chunk.side),
      words,
    ),
  );
  const heard = anchored.map((chunk) =>
    heardAs(
      chunk,
      anchored.filter((other) => other !== chunk),
    ),
  );
  const checked = heard.filter((person) => person !== null).length;
  const confirmed = anchored.filter(({ side }, index) => side === heard[index]);
  const isSure =
    2 * anchored.length >= sided.length &&
    checked >= MOUTH_MIN_CHECKED &&
    confirmed.length >= MOUTH_AGREE * checked &&
    bothTalk(confirmed);
  if (!isSure) return [];

  function whoSaid(chunk: Seen): Who {
    if (confirmed.includes(chunk)) return chunk.side!;
    if (chunk.mixed || (chunk.side !== null && !anchored.includes(chunk))) return 'both';
    const before = confirmed.findLast((other) => byTime(other, chunk) < 0);
    const after = confirmed.find((other) => byTime(other, chunk) > 0);
    const isBetween =
      before && after && Math.max(chunk.from - before.to, after.from - chunk.to) <= MAX_UNLABELED_GAP + SLACK;
    return isBetween && before.side === after.side && heardAs(chunk, confirmed) === before.side
      ? before.side!
      : 'both';
  }
  const labels = seen
    .map((chunk) => ({
      from: Math.max(range.from, chunk.from),
      to: Math.min(range.to, chunk.to),
      name: String(whoSaid(chunk)),
    }))
    .filter((label) => lengthOf(label) > SLACK);
  const whoSpeaks = ({ name }: { name: string }) =>
    PEOPLE.find((person) => String(person) === name) ?? 'both';
  const turns = buildTurns(labels, { range, words, whoSpeaks });
  return turns.some(({ who }) => who !== 'both') ? turns : [];
}

const bothTalk = (looks: readonly Look[]) =>
  PEOPLE.every((person) => looks.filter(({ side }) => side === person).length >= MOUTH_MIN_CHUNKS);

/** Returns false for a monologue, in which only one mouth moves. */
export const mouthBothTalk = (chunks: readonly Range[], peopleRows: PeopleRows) =>
  bothTalk(chunks.map(createMouthSide(mouthsOf(peopleRows))));
