// Remembers what the script said before the user edited it.
import { commonPairs } from '#shared/common-pairs.ts';
import { withWon } from '#shared/scratch/prices.ts';
import { signOf, wordsIn } from './line-words.ts';
import type { ScratchScene } from './planned.ts';

export type FirstLine = NonNullable<ScratchScene['first']>;

/** Share of the words that another scene's line and the typed one must have in common. */
const ALIKE = 0.8;

export function firstLineOf({
  first,
  text,
  card,
  image,
  action,
  video,
  shots,
  stock,
}: ScratchScene): FirstLine {
  const label = withWon(card?.label ?? '');
  return first ?? { text, label, kind: card?.kind ?? '', image, action, video, shots, stock };
}

function likeness(one: string, other: string): number {
  const [own, told] = [one, other].map((line) => wordsIn(line).map(signOf)) as [string[], string[]];
  return (commonPairs(own, told).length * 2) / Math.max(1, own.length + told.length);
}

/** Returns the script's line from which the typed one was made. It is another scene's after the user has swapped two. */
export function sourceOfLine(scenes: readonly ScratchScene[], at: number, text: string): FirstLine {
  const own = firstLineOf(scenes[at]!);
  const others = scenes.map(firstLineOf).map((first) => ({ first, alike: likeness(first.text, text) }));
  const [best] = others.toSorted((one, other) => other.alike - one.alike);
  return best && best.alike >= ALIKE && best.alike > likeness(own.text, text) ? best.first : own;
}
