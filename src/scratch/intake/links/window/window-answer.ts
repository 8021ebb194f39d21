/** Checks the answer of a foreign page field by field, because the page's own scripts may have changed it. */
import { asRecord, listOf, textUpTo } from '#shared/record.ts';
import { type LinkFacts, SCRATCH_TEXT_MAX } from '#shared/scratch/read-types.ts';
import { webUrlOf } from '#shared/web-url.ts';
import { FOUND_MAX, linkFactsOf, STREAM_LIST } from '../page-media.ts';
import { TITLE_MAX } from '../page-text.ts';
import { SITES } from '../sites.ts';

/** A page with fewer characters than this and no picture counts as empty. */
export const WINDOW_TEXT_MIN = 200;

/** Size limits of an answer. The script in the page uses the same ones. */
export const ANSWER_MAX = {
  ...FOUND_MAX,
  title: TITLE_MAX,
  text: SCRATCH_TEXT_MAX,
  address: 2000,
  alt: 100,
  apollo: 2_000_000,
};

/** Characters. Further down, these words probably belong to the page's subject and not to a blocked page. */
const BLOCK_WORDS_REACH = 2000;
const BLOCK_WORDS =
  /로봇(?:이 아[니닌님닙]|인지| 여부)|captcha|접근이 제한|access denied|are you a robot|보안 문자|비정상적인 접근|사용권한이 (?:없|제한)/i;
export const LOGIN_PAGE = new RegExp(
  `^https?://(?:${SITES.portal.login.replaceAll('.', '\\.')}|(?:login|accounts)\\.[^/]*)/|/(?:nidlogin|login|signin)(?:[./?]|$)`,
  'i',
);
const LOGIN_TITLE = new RegExp(`^(?:${SITES.portal.name}\\s*)?로그인$|^(?:log|sign) ?in\\b`, 'i');
const ERROR_TITLE = /에러 ?페이지|시스템 ?오류|페이지를 찾을 수 없|not found|^\[?에러|^error\b/i;

export interface ShownPage extends LinkFacts {
  blocked?: undefined;
  title: string;
  text: string;
  /** The size is 0 when the page hadn't loaded the picture. */
  images: { src: string; w: number; h: number; alt: string }[];
  videos: { src: string; poster?: string }[];
  /** The data block of a place, as JSON. */
  apollo?: string;
}

export type WindowAnswer = ShownPage | { blocked: true };

const addressOf = (value: unknown) => webUrlOf(value, ANSWER_MAX.address)?.href ?? '';
const aboveZero = (value: unknown) => (Number.isFinite(value) ? Math.max(0, value as number) : 0);
const recordsOf = (value: unknown, limit: number) =>
  listOf(value)
    .slice(0, limit)
    .map((item) => asRecord(item) ?? {});

/** Whether the page is a robot check, a login or an error. No attempt is made to get around these. */
function isWall(title: string, text: string, href: unknown): boolean {
  if (BLOCK_WORDS.test(title) || BLOCK_WORDS.test(text.slice(0, BLOCK_WORDS_REACH))) return true;
  // An address that isn't a web address belongs to the browser's own error page.
  if (typeof href === 'string' && (!/^https?:/i.test(href) || LOGIN_PAGE.test(href))) return true;
  return LOGIN_TITLE.test(title.trim()) || ERROR_TITLE.test(title.trim());
}

export function cleanWindowResult(answer: unknown): WindowAnswer {
  const raw = asRecord(answer) ?? {};
  const title = textUpTo(raw.title, ANSWER_MAX.title);
  const text = textUpTo(raw.text, ANSWER_MAX.text);
  const images = recordsOf(raw.images, ANSWER_MAX.images)
    .map(({ src, w, h, alt }) => ({
      src: addressOf(src),
      w: Math.round(aboveZero(w)),
      h: Math.round(aboveZero(h)),
      alt: textUpTo(alt, ANSWER_MAX.alt),
    }))
    .filter(({ src }) => src);
  const videos = recordsOf(raw.videos, ANSWER_MAX.videos)
    .map(({ src, poster }) => ({ src: addressOf(src), poster: addressOf(poster) || undefined }))
    .filter(({ src }) => src && !STREAM_LIST.test(src));
  const apollo = typeof raw.apollo === 'string' && raw.apollo.length <= ANSWER_MAX.apollo ? raw.apollo : '';

  const isEmpty = images.length === 0 && text.trim().length < WINDOW_TEXT_MIN && !apollo;
  if (isEmpty || isWall(title, text, raw.href)) return { blocked: true };
  const facts = linkFactsOf({
    price: aboveZero(raw.price),
    rating: aboveZero(raw.rating),
    reviews: aboveZero(raw.reviews),
  });
  return { title, text, images, videos, apollo: apollo || undefined, ...facts };
}
