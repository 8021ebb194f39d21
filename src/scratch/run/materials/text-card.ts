/** Chooses the words for a scene without a picture. */
import { cardColorOf, type TextCard } from '#shared/scratch/cards.ts';
import type { PlanScene } from '#shared/scratch/plan.ts';
import { isSurePrice } from '#shared/scratch/price-label.ts';
import { factIn } from './line-facts.ts';

/** Letters of a title or a label that two rows can hold, and of a fact in three. */
const CARD_WORDS_MAX = 20;
const FACT_MAX = 28;

/** Returns words that fit on a card, or an empty text: a part of them could say something else. */
export const wholeOnCard = (words = ''): string =>
  words.trim().length <= CARD_WORDS_MAX ? words.trim() : '';

/** Returns a whole line in as many letters as a fact may have, without the mark at its end. */
export const lineOnCard = (line: string): string =>
  line.trim().length <= FACT_MAX ? line.trim().replace(/[.!]+$/, '') : '';

/**
 * The words are what the scene's own card names, or else the fact that its line tells. They are empty for a line without
 * one: a word that only happens to stand in the line would say little, or something else.
 */
export function cardFor(scene: Pick<PlanScene, 'text' | 'card'>, templateId = ''): TextCard {
  const label = isSurePrice(scene) ? wholeOnCard(scene.card?.label) : '';
  const word = label || factIn(scene.text, FACT_MAX) || '';
  return { color: cardColorOf(templateId), word };
}
