// Chooses the scenes of a talk by its sentences alone. A scene begins with a sentence that is understood without the one
// before it, keeps to its subject, and ends with a finished thought. What lies between two scenes is left out.
import { clamp } from '#shared/numbers.ts';
import type { TimedLine } from '../script/caption-lines.ts';
import { hookLineScore } from './hook-lines.ts';
import { talkOf } from './scene-subject.ts';
import { headlinesOf, NAMES_SUBJECT, sceneTitle, type TitledLine } from './scene-title.ts';
import {
  announces,
  asksAgreement,
  asksGuest,
  beginsTorn,
  concludes,
  explains,
  goesOn,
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
import { nounFinder } from './topic-words.ts';

const SHORTEST_SECONDS = 15;
/** Scenes shorter than this rarely hold a whole thought. */
const SHORT_SECONDS = 30;
const LONGEST_SECONDS = 58;
/** One scene is offered for this much of the talk. */
const SECONDS_PER_SCENE = 150;
const FEWEST_SCENES = 3;
/** This share of the scenes is offered even of a talk in which none is good. */
const ALWAYS_SHARE = 1 / 2;
const WORTH_SHOWING = 3;
/** Only the best rows get a title. Many of them overlap. */
const ROWS_PER_SCENE = 40;
/** After a silence this long, the speaker has moved on to another subject. */
const NEW_THOUGHT_SECONDS = 1;
/** Shorter sentences are mostly answers and calls. */
const FEWEST_CHARS = 14;
const SHORT_ANSWER = 8;

interface Line extends TimedLine {
  nouns: ReadonlySet<string>;
}
/** A sentence with its points as the beginning, the end and a part of a scene. */
export interface RatedLine extends TimedLine, TitledLine {
  opens: number;
  closes: number;
  adds: number;
  /** Another subject begins here. */
  beginsNew: boolean;
}
export interface Scene {
  title: string;
  lines: readonly RatedLine[];
}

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

const OPENING: readonly Rule[] = [
  [2, ({ text, nouns }) => nouns.size > 0 && !asksAgreement(text) && hookLineScore(text) !== null],
  [1, ({ text, nouns }) => nouns.size > 0 && isQuestion(text)],
  [1, (line, before) => before && pauseBetween(before, line)],
  [-2.5, ({ text }) => turnsAway(text)],
  [-4, ({ text }) => goesOn(text) || isCourtesy(text)],
  [-2, ({ text }) => pointsBack(text)],
  [-1, ({ text }) => points(text)],
  [-2, ({ text }) => explains(text) || !isFinished(text)],
  [-3, ({ text }) => isInQuote(text) && !/^["“]/.test(text)],
  [-2, ({ text }) => meansSomebody(text) || /^["“‘']/.test(text)],
  [-2, ({ text }) => text.length < FEWEST_CHARS],
  [-2, ({ nouns }) => nouns.size === 0],
  [-3, ({ text, nouns }) => beginsTorn(text, nouns)],
  [3, (line, _, after) => beginsSubject(line, after)],
  // Those in the room answer: "네."
  [-3, ({ text }, _, after) => isQuestion(text) && after && after.text.length < SHORT_ANSWER],
  [-3, (_, before) => before && (isQuestion(before.text) || !isFinished(before.text))],
];

const CLOSING: readonly Rule[] = [
  [2, ({ text }) => concludes(text)],
  [1.5, ({ text }) => sumsUp(text)],
  // A pause behind a question only waits for the answer.
  [1, (line, _, after) => !after || (pauseBetween(line, after) && !isQuestion(line.text))],
  [-6, ({ text }) => isQuestion(text) || !isFinished(text)],
  [-3, ({ text }) => prepares(text) || isCourtesy(text)],
  [-2, ({ text }) => text.length < FEWEST_CHARS],
  [-1, ({ nouns }) => nouns.size === 0],
  [-2, (_, __, after) => after && !isQuestion(after.text) && (goesOn(after.text) || pointsBack(after.text))],
  [-2, (_, __, after) => after && sumsUp(after.text)],
];

const ABOUT_ME = /(?:^|\s)(?:저는|제가|저의|저희|저도|저를|제)(?=\s)/g;
const timesAboutMe = ({ text }: TimedLine) => text.match(ABOUT_ME)?.length ?? 0;
/** A question to an expert begins the talk with the asker's own story. It is asked within this share of the talk. */
const STORY_SHARE = 1 / 3;
/** Earlier questions are greetings. */
const STORY_SECONDS = 15;

/**
 * Returns what each sentence loses because somebody introduces his question with it. Where everybody says "제가", as in
 * vlogs and interviews, that word shows no asker.
 */
function storyCosts(lines: readonly Line[]): number[] {
  const usual = lines.reduce((total, line) => total + timesAboutMe(line), 0) / lines.length;
  const asked = lines.findIndex(({ text, start }) => start > STORY_SECONDS && requestsAdvice(text));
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

function rate(sentences: readonly TimedLine[]): RatedLine[] {
  const said = sentences
    .map((line) => ({ ...line, text: withoutNotes(line.text) }))
    .filter(({ text }) => text !== '');
  const nounsOf = nounFinder(said.map(({ text }) => text));
  const lines = said.map((line) => ({ ...line, nouns: nounsOf(line.text) }));
  const costs = storyCosts(lines);
  return lines.map((line, at) => ({
    ...line,
    headlines: headlinesOf(line, lines[at + 1]?.text),
    opens: sum(OPENING, lines, at) - bondAt(lines, at),
    closes: sum(CLOSING, lines, at) - bondAt(lines, at + 1),
    beginsNew: beginsSubject(line, lines[at + 1]),
    adds: (surprises(line.text) ? 0.7 : 0) - (isCourtesy(line.text) ? 3 : 0) - costs[at]!,
  }));
}

/** Rates how much of a scene is about the same things, above all its beginning and its end. */
function unityOf(lines: readonly Line[]): number {
  const counts = new Map<string, number>();
  for (const noun of lines.flatMap(({ nouns }) => [...nouns])) counts.set(noun, (counts.get(noun) ?? 0) + 1);
  const belongs = lines.map(({ nouns }) => [...nouns].some((noun) => counts.get(noun)! > 1));
  return (4 * belongs.filter(Boolean).length) / lines.length + Number(belongs[0]) + Number(belongs.at(-1));
}

const secondsOf = (lines: readonly TimedLine[]) => lines.at(-1)!.end - lines[0]!.start;

/** A question needs this much of an answer. */
const ANSWER_SECONDS = 10;
/** Rates what must not stand inside of a scene: the beginning of another subject, and a question that stays open. */
function strayCost(row: readonly RatedLine[]): number {
  const end = row.at(-1)!.end;
  return row
    .slice(1)
    .reduce(
      (cost, { text, end: asked, beginsNew }) =>
        cost + (beginsNew ? 3 : 0) + (isQuestion(text) && end - asked < ANSWER_SECONDS ? 1.5 : 0),
      0,
    );
}

interface Row {
  lines: readonly RatedLine[];
  score: number;
}
/** Every row of sentences that is short enough for a scene, the best first. */
function rowsOf(lines: readonly RatedLine[]): Row[] {
  const all = lines[0] ? secondsOf(lines) : 0;
  // A talk of a minute or two still offers a choice.
  const longest = all > LONGEST_SECONDS ? clamp(all / 2, SHORT_SECONDS, LONGEST_SECONDS) : LONGEST_SECONDS;
  const rows: Row[] = [];
  for (const [first, opening] of lines.entries()) {
    let adds = 0;
    let bestBreak = 0;
    for (let end = first + 1; end <= lines.length; end++) {
      const row = lines.slice(first, end);
      const seconds = secondsOf(row);
      // A single sentence that exceeds the limit still becomes a scene.
      if (seconds > longest && row.length > 1) break;
      const closing = row.at(-1)!;
      adds += closing.adds;
      // Where one scene could end and another begin, the row holds two thoughts.
      if (row.length > 1) bestBreak = Math.max(bestBreak, closing.opens + row.at(-2)!.closes);
      const shortness = Math.max(0, SHORT_SECONDS - seconds) / 3;
      const score =
        opening.opens + closing.closes + adds + unityOf(row) - bestBreak - shortness - strayCost(row);
      rows.push({ lines: row, score });
    }
  }
  return rows.toSorted((one, other) => other.score - one.score);
}

/** Returns the best scenes in the order of the talk, at most `limit`. */
export function scenesOf(sentences: readonly TimedLine[], limit: number): Scene[] {
  const lines = rate(sentences);
  const rows = rowsOf(lines);
  const talk = talkOf(lines);
  if (!rows[0]) return [];
  const wanted = Math.min(limit, Math.max(FEWEST_SCENES, Math.round(secondsOf(lines) / SECONDS_PER_SCENE)));
  const scenes: Scene[] = [];
  const titled = rows
    .filter(({ lines: row }) => secondsOf(row) >= SHORTEST_SECONDS)
    .slice(0, wanted * ROWS_PER_SCENE)
    .map(({ lines: row, score }) => {
      const { title, worth } = sceneTitle(row, talk);
      return { title, lines: row, score: score + worth };
    })
    .toSorted((one, other) => other.score - one.score);
  for (const { title: first, lines: row, score } of titled) {
    if (scenes.length === wanted || (scenes.length >= wanted * ALWAYS_SHARE && score < WORTH_SHOWING)) break;
    const isFree = scenes.every(
      ({ lines: taken }) => row.at(-1)!.end <= taken[0]!.start || row[0]!.start >= taken.at(-1)!.end,
    );
    if (!isFree) continue;
    const taken = scenes.map(({ title }) => title);
    const other = taken.includes(first) ? sceneTitle(row, talk, taken) : null;
    scenes.push({ title: other && other.worth >= NAMES_SUBJECT ? other.title : first, lines: row });
  }
  if (scenes.length > 0) return scenes.toSorted((one, other) => one.lines[0]!.start - other.lines[0]!.start);
  // A talk without a good scene is offered as a whole if it is short enough.
  const row = secondsOf(lines) <= LONGEST_SECONDS ? lines : rows[0].lines;
  return [{ title: sceneTitle(row, talk).title, lines: row }];
}
