/** The second way to emphasise a caption word: a box in the keyword's colour behind it. */
import type { EmphasisKeyword } from './types.ts';

const isOnKeyword = (keyword: Partial<EmphasisKeyword> | null | undefined) =>
  typeof keyword?.text === 'string' && keyword.text.trim() !== '' && keyword.enabled !== false;

/** Whether there is any box to prepare for. */
export function hasHighlight(keywords: readonly EmphasisKeyword[] | null | undefined): boolean {
  return (keywords ?? []).some((keyword) => isOnKeyword(keyword) && keyword.style === 'highlight');
}
