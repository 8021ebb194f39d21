import { promptWithTerms } from '#transcribe/server/title-keyterms.ts';
import BIBLE_BOOKS from './bible-books.json' with { type: 'json' };

/**
 * Short names of books are left out, because words of one or two letters make the speech recognition find them in wrong
 * places.
 */
const CHURCH_TERMS = [
  ...BIBLE_BOOKS.map(({ name }) => name),
  ...'설교 하나님 예수 예배 찬양 은혜 성경 목사 교회 복음 주님 아멘 성도 간증 십자가'.split(' '),
];

/** Keeps the user's own terms first. When there are too many for the server, the last church terms are dropped. */
export const withExtraTerms = (prompt: string): string => promptWithTerms(prompt, CHURCH_TERMS);
