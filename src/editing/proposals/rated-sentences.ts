// Rates how well each sentence of a talk begins a scene, ends one, and adds to one.
import type { TimedLine } from '../script/caption-lines.ts';
import { sentencesIn } from '../script/speech.ts';
import { isHalfAsked, standsAlone } from './clear-sentences.ts';
import { headlinesOf } from './headlines.ts';
import { hookLineScore } from './hook-lines.ts';

import type { TitledLine } from './scene-title.ts';
import {
  advertises,
  announces,
  asksAgreement,
  asksGuest,
  beginsTorn,
  concludes,
  explains,
  givesReason,
  goesOn,
  introduces,
  isCourtesy,
  isFinished,
  isInQuote,
  isQuestion,
  meansSomebody,
  points,
  pointsBack,
  prepares,
  requestsAdvice,
  sumsUp,
  surprises,
  turnsAway,
  withoutNotes,
} from './sentence-roles.ts';
import { thingsIn, wordsOf } from './title-words.ts';
import { nounFinder } from './topic-words.ts';

/** After a silence this long, the speaker has moved on to another subject. */
const NEW_THOUGHT_SECONDS = 1;
/** Shorter sentences are mostly answers and calls. */
const FEWEST_CHARS = 14;
const SHORT_ANSWER = 8;

interface Line extends TimedLine {
  nouns: ReadonlySet<string>;
  /** Whether it speaks of anything. */
  hasThing: boolean;
  /** Whether a stranger understands it. */
  isAlone: boolean;
}
/** A sentence with its points as the beginning, the end and a part of a scene. */
export interface RatedLine extends TitledLine {
  opens: number;
  closes: number;
  adds: number;
  /** Another subject begins here. */
  beginsNew: boolean;
}
export const secondsOf = (lines: readonly TimedLine[]) => lines.at(-1)!.end - lines[0]!.start;

type Rule = [points: number, fits: (line: Line, before?: Line, after?: Line) => boolean | undefined];
const sum = (rules: readonly Rule[], lines: readonly Line[], at: number) =>
  rules.reduce(
    (total, [points, fits]) => total + (fits(lines[at]!, lines[at - 1], lines[at + 1]) ? points : 0),
    0,
  );

const pauseBetween = (one: TimedLine, next: TimedLine) => next.start - one.end >= NEW_THOUGHT_SECONDS;

/** The next subject is named, or somebody asks for it and gets a whole answer. */
const beginsSubject = ({ text }: Line, after?: Line) =>
  announces(text) ||
  (asksGuest(text) && !!after && after.text.length >= SHORT_ANSWER && !isQuestion(after.text));

/** Talks begin with greetings, and with what somebody asks. */
const FIRST_SECONDS = 45;

const OPENING: readonly Rule[] = [
  [2, ({ text, hasThing }) => hasThing && !asksAgreement(text) && hookLineScore(text) !== null],
  [1, ({ text, hasThing }) => hasThing && isQuestion(text)],
  [2.5, (line, before) => before && pauseBetween(before, line)],
  [1.5, ({ isAlone }) => isAlone],
  [-2, ({ start }) => start < FIRST_SECONDS],
  [-2, (line, before) => !line.isAlone && !(before && isSeam(before, line))],
  // "Not that …" answers what a viewer hasn't heard.
  [-2, ({ text }) => /(?:^|\s)아[니닙]\S*/.test(text)],
  [-2.5, ({ text }) => turnsAway(text)],
  [-4, ({ text }) => (goesOn(text) && !announces(text)) || isCourtesy(text)],
  [-2, ({ text }) => pointsBack(text)],
  [-3, ({ text }) => points(text)],
  [-4, ({ text }) => (explains(text) || !isFinished(text)) && !announces(text)],
  // The rest of the sentence before it: "안 돼요. 억지로 갖다 붙이면."
  [-6, ({ text }) => /(?:면|[어아해]서|니까|때문에)[.]$/.test(text)],
  [-3, ({ text }) => givesReason(text)],
  [-3, ({ text }) => isInQuote(text) && !/^["“]/.test(text)],
  [-2, ({ text }) => meansSomebody(text) || /^["“‘']/.test(text)],
  [-2, ({ text }) => sentencesIn(text)[0]!.length < FEWEST_CHARS && !announces(text)],
  [-2, ({ text, hasThing }) => !hasThing && !announces(text)],
  [-3, ({ text, nouns }) => beginsTorn(text, nouns)],
  [3, (line, _, after) => beginsSubject(line, after)],
  // Those in the room answer: "네."
  [-3, ({ text }, _, after) => isQuestion(text) && after && after.text.length < SHORT_ANSWER],
  [-3, (_, before) => before && (isQuestion(before.text) || !isFinished(before.text))],
];

/** What a viewer understands alone holds him. */
const isClear = ({ headlines }: TitledLine) =>
  headlines.some(({ kind, score }) => kind !== 'names' && score >= 3);

const MOST_ADDED_CHARS = 14;
/** Speakers add a few words to a finished sentence: "본체를 통째로 사세요, 완제품을." Returns it without them. */
function lastSentence(text: string): string {
  const [last = '', before = ''] = sentencesIn(text).toReversed();
  const isAdded = last.length < MOST_ADDED_CHARS && !isFinished(last) && before !== '';
  return isAdded ? before : last;
}

const CLOSING: readonly Rule[] = [
  [2, ({ text }) => concludes(lastSentence(text))],
  [1.5, ({ text }) => sumsUp(text)],
  // A pause behind a question only waits for the answer.
  [2.5, (line, _, after) => !after || (pauseBetween(line, after) && !isQuestion(line.text))],
  [2, (_, __, after) => after && announces(after.text)],
  [
    -6,
    ({ text }, _, after) =>
      isQuestion(text) || !isFinished(lastSentence(text)) || (after && isHalfAsked(text, after.text)),
  ],
  [-3, ({ text }) => prepares(text) || isCourtesy(text)],
  // A new thought that isn't followed, and words to somebody in the room.
  [-4, ({ text }) => turnsAway(text) || introduces(text)],
  [-5, ({ text }) => /^(?:네|예|응|그거야)(?=[\s,.])/.test(text)],
  [-2, ({ text }) => text.length < FEWEST_CHARS],
  [-1, ({ hasThing }) => !hasThing],
  [
    -2,
    (line, _, after) =>
      after &&
      !pauseBetween(line, after) &&
      !isQuestion(after.text) &&
      (goesOn(after.text) || pointsBack(after.text)),
  ],
  [-2, (_, __, after) => after && sumsUp(after.text)],
];

const ABOUT_ME = /(?:^|\s)(?:저는|제가|저의|저희|저도|저를|제)(?=\s)/g;
const timesAboutMe = ({ text }: TimedLine) => text.match(ABOUT_ME)?.length ?? 0;
/** A question to an expert begins the talk with the asker's own story. It is asked within this share of the talk. */
const STORY_SHARE = 1 / 3;
/** Earlier questions are greetings. */
const STORY_SECONDS = 15;
/** Who asks often says so first, tells more, and then asks again. */
const ASKS_AGAIN_SECONDS = 30;

/**
 * Returns what each sentence loses because somebody introduces his question with it. Where everybody says "제가", as in
 * vlogs and interviews, that word shows no asker.
 */
function storyCosts(lines: readonly Line[]): number[] {
  const usual = lines.reduce((total, line) => total + timesAboutMe(line), 0) / lines.length;
  const asked = lines.reduce(
    (last, { text, start }, at) =>
      start > STORY_SECONDS &&
      requestsAdvice(text) &&
      (last < 0 || start - lines[last]!.end < ASKS_AGAIN_SECONDS)
        ? at
        : last,
    -1,
  );
  const isStory = asked >= 0 && lines[asked]!.end < lines.at(-1)!.end * STORY_SHARE;
  return lines.map(
    (line, at) => timesAboutMe(line) * Math.max(0, 1.2 - 4 * usual) + (isStory && at <= asked ? 2.5 : 0),
  );
}

const NEAR_SENTENCES = 3;
/** How much the sentences before a place and those behind it speak of the same things. */
function bondAt(lines: readonly Line[], at: number): number {
  const nounsOf = (some: readonly Line[]) => new Set(some.flatMap(({ nouns }) => [...nouns]));
  const before = nounsOf(lines.slice(Math.max(0, at - NEAR_SENTENCES), at));
  const common = [...nounsOf(lines.slice(at, at + NEAR_SENTENCES))].filter((noun) => before.has(noun));
  return Math.min(3, common.length) * 0.8;
}

/** After a pause, and where the next subject is named, the speaker himself divides his talk. */
const isSeam = (one: Line, next: Line) => pauseBetween(one, next) || beginsSubject(next);
/** Talks with fewer seams are rated by their sentences alone. */
const SECONDS_PER_SEAM = 60;

/** Rates each sentence of a talk, without those that hold only a note. */
export function rate(sentences: readonly TimedLine[]): RatedLine[] {
  const said = sentences
    .map((line) => ({ ...line, text: withoutNotes(line.text) }))
    .filter(({ text }) => text !== '');
  const nounsOf = nounFinder(said.map(({ text }) => text));
  const lines = said.map((line) => {
    const nouns = nounsOf(line.text);
    const hasThing = thingsIn(wordsOf(line.text, nouns)).length > 0;
    return { ...line, nouns, hasThing, isAlone: standsAlone({ text: line.text, nouns }) };
  });
  const costs = storyCosts(lines);
  const seams = lines.map((line, at) => at === 0 || isSeam(lines[at - 1]!, line));
  const hasSeams = lines[0] && seams.filter(Boolean).length * SECONDS_PER_SEAM > secondsOf(lines);
  const offSeam = (at: number) => (hasSeams && at < lines.length && !seams[at] ? 1 : 0);
  const titled = lines.map((line, at) => ({ ...line, headlines: headlinesOf(line, lines[at + 1]?.text) }));
  return titled.map((line, at) => ({
    ...line,
    opens:
      sum(OPENING, lines, at) +
      (isClear(line) && line.isAlone ? 1.5 : 0) -
      bondAt(lines, at) / 2 -
      3 * offSeam(at),
    closes: sum(CLOSING, lines, at) - bondAt(lines, at + 1) - 1.5 * offSeam(at + 1),
    beginsNew: beginsSubject(line, lines[at + 1]),
    adds:
      (surprises(line.text) ? 0.7 : 0) +
      (isClear(line) ? 0.5 : 0) -
      (isCourtesy(line.text) || advertises(line.text) ? 5 : 0) -
      costs[at]!,
  }));
}
