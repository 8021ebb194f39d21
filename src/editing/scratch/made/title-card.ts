// Decides whether a video opens with its title on a card, and what suits the occasion that it announces.
import type { ScratchPlan } from '#shared/scratch/plan.ts';
import { FIRST_TEMPLATE, templateOf } from '../ko-templates.ts';

/** Only where a word begins: 특별세일, 출발인데 and 중부고속도로 announce no death. */
const FUNERAL = /(?<!\p{L})(?:부고|빈소|발인|영결식)|장례식장/u;
const DEATH = new RegExp(`(?<!\\p{L})(?:별세|소천|서거|타계)|${FUNERAL.source}`, 'u');

const textOf = ({ title, hook, scenes }: ScratchPlan) =>
  [title, hook, ...scenes.map(({ text }) => text)].join('\n');

export const isObituary = (plan: ScratchPlan): boolean => DEATH.test(textOf(plan));

/** Whether the video invites to a funeral. Others may tell of a death, too, as a tale does. */
export const isFuneralNotice = (plan: ScratchPlan): boolean =>
  FUNERAL.test(textOf(plan)) && templateOf(plan.template)?.subject !== 'tale';

const FAMILY_FEAST = /결혼(?:식|합니다|해요)|청첩|약혼식|돌잔치|첫돌|백일잔치|환갑|칠순|팔순/;

/** The id of the template that a video looks like. A family's invitation among the news would look like an office's notice. */
export const lookOf = ({ template, title, hook }: ScratchPlan): string =>
  template === 'news' && FAMILY_FEAST.test(`${title}\n${hook}`) ? 'story' : template;

/** The mood of the music. A funeral is announced without any. */
export const moodOf = (plan: ScratchPlan): string =>
  isFuneralNotice(plan) ? '' : (templateOf(lookOf(plan)) ?? FIRST_TEMPLATE).mood;

/**
 * Returns the words of the title card, or nothing where the opening is better without it. The hook stands above the
 * picture all the time, so a card that repeats half of it would only cover the picture. And a word that only a later line
 * tells may be the answer to the hook.
 */
export function titleCardOf(plan: ScratchPlan): string {
  const { title, hook, scenes } = plan;
  const [first, ...later] = scenes;
  if (!templateOf(lookOf(plan))?.motion?.startsWith('intro-') || !hook.trim()) return '';
  // A death is no headline.
  if (isObituary(plan)) return '';
  const wordsOf = (text: string) => text.match(/[\p{L}\p{N}]+/gu) ?? [];
  const words = wordsOf(title).map((word) => word.slice(0, 2));
  // Short verbs change their second syllable: 재는 법 and 이렇게 재면.
  const isRepeated = (word: string) =>
    hook.includes(word) || wordsOf(hook).some((told) => told.length === 2 && told[0] === word[0]);
  const repeated = words.filter(isRepeated);
  // The card would stand between two other texts that name the same thing.
  const isBetween = words.some((word) => hook.includes(word) && first?.text.includes(word));
  const fresh = words.filter((word) => !hook.includes(word) && !first?.text.includes(word));
  const tellsAhead = fresh.some((word) => later.some(({ text }) => text.includes(word)));
  return isBetween || tellsAhead || repeated.length * 2 >= words.length ? '' : title.trim();
}
