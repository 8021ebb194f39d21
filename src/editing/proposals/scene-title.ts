// Titles a scene with the headline that tells best what it is about.
import type { TimedLine } from '../script/caption-lines.ts';
import type { Line } from './clear-sentences.ts';
import type { Headline } from './headlines.ts';
import { isAlike } from './hook-lines.ts';
import { roomFor } from './plain-sentences.ts';
import { subjectOf } from './scene-subject.ts';
import { goesOn } from './sentence-roles.ts';

export interface TitledLine extends Line, TimedLine {
  headlines: readonly Headline[];
}

/** With fewer points a stranger may misunderstand the headline, or it is only a side remark. */
const SURE_SCORE = 1;
/** A title with these points makes its scene neither better nor worse. */
const PLAIN_SCORE = 4;
/** What a point of the title is worth beside those of the sentences. */
const WORTH = 1.3;
/** More points don't make it better. */
const BEST_SCORE = 7.5;
/** Still better than a mere noun. */
const FAIR_SCORE = -3;
/** A scene is about what so much of it speaks of. */
const MAIN_SHARE = 1 / 2;
const MOST_ABOUT = 0.75;
/** So much of a scene must answer the question that is its title. */
const ANSWER_SHARE = 2 / 3;
const UNANSWERED = 3;
/** What the best title is worth. */
export const MOST_WORTH = WORTH * (BEST_SCORE - PLAIN_SCORE) + 1;
/** A scene is hardly shown for such a title. */
const UNSURE = -20;

export interface SceneTitle {
  title: string;
  /** How well a stranger understands it. */
  worth: number;
  isSure: boolean;
}

/** Returns the title that tells best what the scene is about, but none of those that other scenes have. */
export function sceneTitle(scene: readonly TitledLine[], taken: readonly string[] = []): SceneTitle {
  const [opening, closing] = [scene[0]!, scene.at(-1)!];
  const seconds = closing.end - opening.start;
  const said = new Map<string, readonly TitledLine[]>();
  const linesWith = (thing: string) => {
    const lines = said.get(thing) ?? scene.filter(({ text }) => text.includes(thing));
    said.set(thing, lines);
    return lines;
  };
  /** A headline about something that the scene says only once is a side remark. */
  const aboutness = (things: readonly string[]) => {
    const again = things.filter((thing) => linesWith(thing).length > 1).length;
    const about = new Set(things.flatMap(linesWith)).size;
    const points = again === 0 ? -1 : again > 1 && again === things.length ? 0.5 : 0;
    return points + (about > scene.length * MAIN_SHARE ? 0.25 : 0);
  };
  const scoreOf = ({ text, kind, things, score }: Headline, line: TitledLine) => {
    const isOpen =
      kind === 'asks'
        ? closing.end - line.end < seconds * ANSWER_SHARE
        : // The reason was told before the scene: "그래서 절을 하는 거예요".
          kind === 'why' && line === opening && goesOn(line.text);
    // The first sentence shows as a caption while the title stands above it. Any other that tells enough is better.
    const repeats = kind !== 'asks' && (line === opening || isAlike(text, opening.text));
    const total = score + aboutness(things) - (isOpen ? UNANSWERED : 0);
    return repeats ? Math.min(total, PLAIN_SCORE) - 0.5 : total;
  };
  let best = { title: '', score: Number.NEGATIVE_INFINITY, isLast: false };
  for (const line of scene) {
    for (const headline of line.headlines) {
      if (headline.score + MOST_ABOUT <= best.score || taken.includes(headline.text)) continue;
      const score = scoreOf(headline, line);
      if (score > best.score) best = { title: headline.text, score, isLast: line === closing };
    }
  }
  if (best.score >= FAIR_SCORE) {
    // A scene that ends with what it says is finished.
    const worth = WORTH * (Math.min(BEST_SCORE, best.score) - PLAIN_SCORE) + (best.isLast ? 1 : 0);
    return { title: best.title, worth, isSure: best.score >= SURE_SCORE };
  }
  const title = subjectOf(scene, taken) || best.title || beginningOf(opening.text);
  return { title, worth: UNSURE, isSure: false };
}

function beginningOf(text: string): string {
  const room = text.slice(0, roomFor(text));
  return room === text ? text : `${room.slice(0, Math.max(room.lastIndexOf(' '), room.length / 2))}…`;
}
