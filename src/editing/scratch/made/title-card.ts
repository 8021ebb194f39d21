// Decides whether a video opens with its title on a card.
import type { ScratchPlan } from '#shared/scratch/plan.ts';
import { templateOf } from '../ko-templates.ts';

/**
 * Returns the words of the title card, or nothing where the opening is better without it. The hook stands above the
 * picture all the time, so a card that repeats half of it would only cover the picture. And a word that only a later line
 * tells may be the answer to the hook.
 */
export function titleCardOf({ template, title, hook, scenes: [first, ...later] }: ScratchPlan): string {
  if (!templateOf(template)?.motion?.startsWith('intro-') || !hook.trim()) return '';
  const words = (title.match(/[\p{L}\p{N}]+/gu) ?? []).map((word) => word.slice(0, 2));
  const repeated = words.filter((word) => hook.includes(word));
  const fresh = words.filter((word) => !hook.includes(word) && !first?.text.includes(word));
  const tellsAhead = fresh.some((word) => later.some(({ text }) => text.includes(word)));
  return tellsAhead || repeated.length * 2 >= words.length ? '' : title.trim();
}
