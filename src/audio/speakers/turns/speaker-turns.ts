// Decides who fills the screen in a clip of two people. Showing the wrong person is worse than showing both, so every
// uncertain part shows both.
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
/** The lower quartile of a mouth's movement counts as resting. */
const RESTING_SHARE = 0.25;

export interface TalkFindings extends Range {
  speakers: readonly SpeakerRow[];
  peopleRows: PeopleRows;
  words: readonly TimedWord[];
  /** True when the labels are based on voice prints. */
  voice?: boolean;
  wide?: Wide;
  /** True when the mouths decide for these chunks and the labels are ignored. */
  mouthFirst?: boolean;
  chunks?: readonly VoiceChunk[];
}

/** Recognises names under which a transcription has mixed the speech of both people. */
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

/** Returns no turns when the range has no labels. */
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
