// Titles a scene with one of its own sentences.
import { lettersOf } from '#shared/letters.ts';
import { bareWord } from '#shared/particles.ts';
import { OPENERS } from '../script/speech-words.ts';
import { hookLineScore, isAlike } from './hook-lines.ts';
import {
  asksAgreement,
  asksTheRoom,
  endsWithVerb,
  goesOn,
  hesitates,
  isCourtesy,
  isFinished,
  isInQuote,
  points,
  prepares,
} from './sentence-roles.ts';

interface Line {
  text: string;
  nouns: ReadonlySet<string>;
}
interface Headline {
  text: string;
  /** What the headline is worth in any scene. */
  score: number;
}
export interface TitledLine extends Line {
  headlines: readonly Headline[];
}

const MAX_CHARS = 30;
/** Fewer letters rarely tell what a scene is about. */
const FEWEST_LETTERS = 12;

/** A title needs no speaker and no exclamation in front. */
const NEEDLESS = /^(?:우?와[,!]*|저는|제가)$/;
/** Behind these, the rest of a sentence is understood without its beginning. */
const ENDS_ASIDE = /(?:지만|[는은인한던]데|니까|때문에|으며|면서|고|(?<![든는은]지|거나),),?$/;

/**
 * Shortens a sentence to a headline. What a Korean sentence says stands at its end, so whole clauses go from its
 * beginning until the rest can be read at a glance. The rest must begin with a noun. Returns an empty text when that is
 * impossible.
 */
function shorten({ text, nouns }: Line): string {
  const words = text.replace(/[.,…。、]+$/, '').split(' ');
  const first = words.findIndex((word) => !NEEDLESS.test(word) && !OPENERS.has(bareWord(word)));
  const beginsWell = (at: number) =>
    ENDS_ASIDE.test(words[at - 1]!) && [...nouns].some((noun) => words[at]!.startsWith(noun));
  for (let at = Math.max(0, first); at < words.length; at++) {
    const title = words.slice(at).join(' ');
    if (title.length <= MAX_CHARS && (at <= first || beginsWell(at))) return title;
  }
  return '';
}

const SENTENCE_GAP = /(?<=[.?!…]["'”’]?)\s+/;

/** Returns the whole sentences of a line that are understood alone and short enough for a title. */
export function headlinesOf({ text, nouns }: Line): Headline[] {
  return text
    .split(SENTENCE_GAP)
    .filter((part) => isFinished(part) && endsWithVerb(part))
    .filter((part) => !prepares(part) && !asksAgreement(part) && !isCourtesy(part))
    .map((part) => ({ part, title: shorten({ text: part, nouns }) }))
    .filter(({ title }) => title !== '' && !isInQuote(title))
    .map(({ part, title }) => ({
      text: title,
      score:
        Math.min(2, (hookLineScore(title)?.score ?? 0) / 2) -
        (goesOn(title) || points(title) || asksTheRoom(title) || hesitates(title) ? 8 : 0) -
        Math.max(0, FEWEST_LETTERS - lettersOf(title).length) -
        (part.length > MAX_CHARS ? 1.5 : 0),
    }));
}

/** Rates how much a scene speaks of the things that a title names. */
function aboutness(title: string, scene: readonly Line[]): number {
  const named = scene.flatMap(({ nouns }) => [...nouns]).filter((noun) => title.includes(noun));
  const things = new Set(named).size;
  return things === 0 ? -4 : Math.min(3, things) + Math.min(3, named.length - things);
}

const CLEAR_SCORE = 1;

/**
 * Returns the sentence that tells best what the scene is about. It is clear when a viewer understands it alone. A scene
 * without a whole sentence is titled with its first words.
 */
export function sceneTitle(scene: readonly TitledLine[]): { title: string; isClear: boolean } {
  const opening = scene[0]!;
  let best: Headline | null = null;
  for (const line of scene) {
    for (const { text, score } of line.headlines) {
      // The first sentence shows as a caption while the title stands above it.
      const repeats = line === opening || isAlike(text, opening.text) ? 6 : 0;
      const total = score + aboutness(text, scene) - repeats;
      if (!best || total > best.score) best = { text, score: total };
    }
  }
  if (best) return { title: best.text, isClear: best.score >= CLEAR_SCORE };
  const room = opening.text.slice(0, MAX_CHARS);
  const isWhole = room === opening.text;
  const title = isWhole ? room : `${room.slice(0, Math.max(room.lastIndexOf(' '), MAX_CHARS / 2))}…`;
  return { title, isClear: false };
}
