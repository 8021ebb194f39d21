// Chooses the scenes of a talk by its sentences alone. A scene begins with a sentence that is understood without the one
// before it, keeps to its subject, and ends with a finished thought. What lies between two scenes is left out.
import { clamp } from '#shared/numbers.ts';
import type { TimedLine } from '../script/caption-lines.ts';
import { type RatedLine, rate, secondsOf } from './rated-sentences.ts';
import { MOST_WORTH, sceneTitle } from './scene-title.ts';
import { isQuestion } from './sentence-roles.ts';
import { isAbout, type VideoName, videoName } from './video-name.ts';

const SHORTEST_SECONDS = 15;
/** Scenes shorter than this rarely hold a whole thought. */
const SHORT_SECONDS = 27;
const LONGEST_SECONDS = 58;
/** One scene is offered for this much of the talk. */
const SECONDS_PER_SCENE = 150;
const FEWEST_SCENES = 3;
const WORTH_SHOWING = 0;
/** So many scenes may be worth a little less, since the user wants to choose. */
const CHOICES = 2;
const WORTH_CHOOSING = -5;
/** A long talk without good scenes still offers one for so much of it. */
const SECONDS_PER_POOR_SCENE = 600;
export interface Scene {
  title: string;
  lines: readonly RatedLine[];
}

/** Rates how much of a scene is about the same things, above all its beginning. */
function unityOf(lines: readonly RatedLine[]): number {
  const counts = new Map<string, number>();
  for (const noun of lines.flatMap(({ nouns }) => [...nouns])) counts.set(noun, (counts.get(noun) ?? 0) + 1);
  const belongs = lines.map(({ nouns }) => [...nouns].some((noun) => counts.get(noun)! > 1));
  return (
    (5 * belongs.filter(Boolean).length) / lines.length + 4 * Number(belongs[0]) + Number(belongs.at(-1))
  );
}

/** A question needs this much of an answer. */
const ANSWER_SECONDS = 10;
/** Rates what must not stand inside of a scene: the beginning of another subject, and a question that stays open. */
function strayCost(row: readonly RatedLine[]): number {
  const end = row.at(-1)!.end;
  return row
    .slice(1)
    .reduce(
      (cost, { text, end: asked, beginsNew }) =>
        cost + (beginsNew ? 3 : 0) + (isQuestion(text) && end - asked < ANSWER_SECONDS ? 3 : 0),
      0,
    );
}

interface Row {
  lines: readonly RatedLine[];
  score: number;
}
function scoreOf(row: readonly RatedLine[]): number {
  const [{ opens }, { closes }] = [row[0]!, row.at(-1)!];
  // Where one scene could end and another begin, the row holds two thoughts.
  const bestBreak = Math.max(0, ...row.slice(1).map((line, at) => line.opens + row[at]!.closes));
  const adds = row.reduce((sum, line) => sum + line.adds, 0);
  // Nothing makes up for a beginning that isn't understood or a thought that isn't finished.
  const torn = Math.min(0, opens) + Math.min(0, closes - 1);
  const shortness = Math.max(0, SHORT_SECONDS - secondsOf(row)) / 3;
  // A good end tells more about a scene than a good beginning.
  const ends = closes + Math.max(0, closes);
  return opens + ends + torn + adds + unityOf(row) - bestBreak - strayCost(row) - shortness;
}

/** Every row of sentences that is short enough for a scene, the best first. */
function rowsOf(lines: readonly RatedLine[]): Row[] {
  const all = lines[0] ? secondsOf(lines) : 0;
  // A talk of a minute or two still offers a choice.
  const longest = all > LONGEST_SECONDS ? clamp(all / 2, SHORT_SECONDS, LONGEST_SECONDS) : LONGEST_SECONDS;
  const rows: Row[] = [];
  for (const first of lines.keys()) {
    for (let end = first + 1; end <= lines.length; end++) {
      const row = lines.slice(first, end);
      // A single sentence that exceeds the limit still becomes a scene.
      if (secondsOf(row) > longest && row.length > 1) break;
      rows.push({ lines: row, score: scoreOf(row) });
    }
  }
  return rows.toSorted((one, other) => other.score - one.score);
}

interface TitledRow extends Row {
  title: string;
  isSure: boolean;
  /** Called after the video, since nothing in it makes a sure title. */
  isNamed?: true;
}
const titledRows = (rows: readonly Row[], name: VideoName | null): TitledRow[] =>
  rows
    .map(({ lines, score }): TitledRow => {
      const { title, worth, isSure } = sceneTitle(lines);
      if (!isSure && name && isAbout(lines, name))
        return { title: name.title, lines, isSure: true, isNamed: true, score };
      return { title, lines, isSure, score: score + worth };
    })
    .toSorted((one, other) => other.score - one.score);

const isGood = ({ score, isSure }: TitledRow) => isSure && score >= WORTH_SHOWING;
const isFair = ({ score, isSure }: TitledRow) => isSure && score >= WORTH_CHOOSING;
const rankOf = (row: TitledRow) => (row.isNamed ? 1 : 2 * Number(row.isSure)) + Number(isGood(row));

/** Returns the best scenes in the order of the talk, at most `limit`. One may be called after the video. */
export function scenesOf(sentences: readonly TimedLine[], limit: number, sourceName = ''): Scene[] {
  const lines = rate(sentences);
  const name = videoName(sourceName, lines);
  const rows = rowsOf(lines);
  if (!rows[0]) return [];
  const wanted = Math.min(limit, Math.max(FEWEST_SCENES, Math.round(secondsOf(lines) / SECONDS_PER_SCENE)));
  const scenes: Scene[] = [];
  const longEnough = rows.filter(({ lines: row }) => secondsOf(row) >= SHORTEST_SECONDS);
  // No title makes the others worth choosing.
  const likely = titledRows(
    longEnough.filter(({ score }) => score + MOST_WORTH >= WORTH_CHOOSING),
    name,
  );
  const titled = likely.some(isFair) ? likely : titledRows(longEnough, name);
  const fewest = Math.max(1, Math.floor(secondsOf(lines) / SECONDS_PER_POOR_SCENE));
  const mostWith = (row: TitledRow) =>
    isGood(row) ? wanted : Math.min(wanted, isFair(row) ? Math.max(CHOICES, fewest) : fewest);
  for (const each of titled.toSorted((one, other) => rankOf(other) - rankOf(one))) {
    const { title: first, lines: row } = each;
    if (scenes.length >= mostWith(each)) break;
    const isFree = scenes.every(
      ({ lines: taken }) => row.at(-1)!.end <= taken[0]!.start || row[0]!.start >= taken.at(-1)!.end,
    );
    if (!isFree) continue;
    const taken = scenes.map(({ title }) => title);
    const other = taken.includes(first) ? sceneTitle(row, taken) : null;
    if (each.isSure && other?.isSure === false) continue;
    scenes.push({ title: other?.title ?? first, lines: row });
  }
  if (scenes.length > 0) return scenes.toSorted((one, other) => one.lines[0]!.start - other.lines[0]!.start);
  // A talk without a good scene is offered as a whole if it is short enough.
  const row = secondsOf(lines) <= LONGEST_SECONDS ? lines : rows[0].lines;
  return [{ title: sceneTitle(row).title, lines: row }];
}
