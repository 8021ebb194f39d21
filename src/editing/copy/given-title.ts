import { withoutLanguage } from '../translation/ko-languages.ts';

/** Returns an empty text for an automatic clip name or one made from it, because viewers shouldn't see it. */
export const givenTitle = (title: string) =>
  /^쇼츠 \d+(?: ·| 복사본|$)/.test(title) ? '' : withoutLanguage(title);
