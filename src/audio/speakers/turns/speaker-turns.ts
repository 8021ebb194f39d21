// Who fills the screen when, in a clip of two people. The wrong person is worse than both, so every doubt is "both".
import type { SpeakerRow } from '#shared/project/project-types.ts';
import { isRange, type Range, type TimedWord } from '../ranges.ts';
import type { VoiceChunk } from '../requests.ts';
import { quantile } from '../vectors.ts';
import { buildTurns, type SpeakerTurn } from './build-turns.ts';
import { mouthTurns } from './mouth-turns.ts';
import {
  hasHead,
  type Mouth,
  meanScore,
  mouthsIn,
  mouthsOf,
  PEOPLE,
  type PeopleRows,
  type Person,
  relativeDifference,
  scoresOf,
} from './mouths.ts';
import { agreeWithWide, type Label, labelsIn, pairSpeakers, type Wide, widePairs } from './pair-speakers.ts';

const TURN_MARGIN = 0.15;
const MIN_TURN_ROWS = 4;
/** A mouth is taken to rest at its lower quartile. */
const RESTING_SHARE = 0.25;

export interface TalkFindings extends Range {
  speakers: readonly SpeakerRow[];
  peopleRows: PeopleRows;
  words: readonly TimedWord[];
  /** The labels come from voice prints. */
  voice?: boolean;
  wide?: Wide;
  /** The mouths decide for these chunks, and the labels aren't read. */
  mouthFirst?: boolean;
  chunks?: readonly VoiceChunk[];
}

/** Catches a name under which a transcription has mixed both people's speech. */
function createTurnCheck(mouths: readonly Mouth[]) {
  const resting = PEOPLE.map((person) => quantile(scoresOf(mouths, person), RESTING_SHARE) ?? 0);
  return (turn: Range, who: Person): boolean => {
    const inTurn = mouthsIn(mouths, turn);
    const scores = PEOPLE.map((person) => scoresOf(inTurn, person));
    if (resting.some((value) => value <= 0) || scores.some(({ length }) => length < MIN_TURN_ROWS))
      return false;
    const busy = PEOPLE.map((person) => meanScore(scores[person]!)! / resting[person]!);
    return relativeDifference(busy[who]!, busy[1 - who]!) > TURN_MARGIN;
  };
}

/** None without labels in the range. */
export function speakerTurns(findings: TalkFindings): SpeakerTurn[] {
  const { speakers, peopleRows, words, from, to, voice = false, chunks = [] } = findings;
  const range = { from, to };
  if (!isRange(range)) return [];
  if (findings.mouthFirst) return mouthTurns(chunks, peopleRows, words, range);
  const own = labelsIn(speakers, range);
  if (own.length === 0) return [];

  const mouths = mouthsIn(mouthsOf(peopleRows), range);
  const isTrusted = voice && hasHead(mouths);
  const wide = isTrusted ? findings.wide : undefined;
  const found = wide?.shared ? widePairs(wide) : pairSpeakers(own, mouths, isTrusted);
  const { pairs, labels } =
    wide && !wide.shared ? agreeWithWide(found, own, range, wide) : { pairs: found, labels: own };
  const holds = createTurnCheck(mouths);
  const whoSpeaks = (turn: Label) => {
    const who = pairs.get(turn.name);
    return who !== undefined && (isTrusted || holds(turn, who)) ? who : 'both';
  };
  return buildTurns(labels, { range, words, whoSpeaks, guardsEdges: Boolean(wide) });
}
