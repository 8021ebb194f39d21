import { promptWithTerms } from '#transcribe/server/title-keyterms.ts';
import BIBLE_BOOKS from './bible-books.json' with { type: 'json' };

/** No short names of books: words of one or two letters pull the recogniser to wrong places. */
const CHURCH_TERMS = [
  ...BIBLE_BOOKS.map(({ name }) => name),
  ...'설교 하나님 예수 예배 찬양 은혜 성경 목사 교회 복음 주님 아멘 성도 간증 십자가'.split(' '),
];

/** The user's own terms stay first; of ours the last ones go where the server takes no more. */
export const withExtraTerms = (prompt: string): string => promptWithTerms(prompt, CHURCH_TERMS);
