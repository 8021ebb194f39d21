// Lists the books in the order of the shelf.

export type Language = 'ko';
export const PAGE_LANGUAGE: Language = 'ko';

/** Maps a picture's path to the address from which it can be shown. */
export type PictureUrls = Readonly<Record<string, string>>;

export interface Ebook {
  /** Also the name of the book's folders in `books` and `img`. */
  id: string;
  no: number;
  title: Record<Language, string>;
  sub: Record<Language, string>;
  /** The introduction comes first. The index of a chapter is its number. */
  chapters: readonly string[];
  accent: string;
  cover: string;
}

/** Marks scenes that were drawn for the books. They are shown and printed smaller than screenshots. */
export const ART_CREDIT = '이 책을 위해 그린 그림';

/** Placeholder for the product's name, which differs between editions. */
export const PRODUCT_MARK = '{앱}';

const CHARS_A_MINUTE = 500;
export const readingMinutes = (chars: number) => Math.round(chars / CHARS_A_MINUTE);

const ids = (stems: string) => stems.split(' ').map((stem, place) => `0${place}-${stem}`);

export const EBOOK_CATALOG: readonly Ebook[] = [
  {
    id: 'diagnosis',
    no: 1,
    title: { ko: '조회수가 멈춘 쇼츠 진단법' },
    sub: { ko: '첫마디부터 권리까지, 한 곳씩 짚고 고치기' },
    chapters: ids('intro read hook pace title caption topic rights routine checklist'),
    accent: '#ff7a52',
    cover: 'img/diagnosis/cover.webp',
  },
  {
    id: 'titles',
    no: 2,
    title: { ko: '손을 멈추게 하는 쇼츠 제목' },
    sub: { ko: '열두 가지 문장 틀과 예시 300개' },
    chapters: ids('intro job patterns first-screen words avoid test hashtags examples'),
    accent: '#f2b84b',
    cover: 'img/titles/cover.webp',
  },
  {
    id: 'views',
    no: 3,
    title: { ko: '조회수를 만드는 네 개의 고리' },
    sub: { ko: '멈추고, 끝까지 보고, 다시 보고, 또 찾아오게' },
    chapters: ids('intro formula swipe retention loop series analytics experiment checklist'),
    accent: '#4fd2ea',
    cover: 'img/views/cover.webp',
  },
  {
    id: 'copyright',
    no: 4,
    title: { ko: '올리기 전에 읽는 쇼츠 저작권' },
    sub: { ko: '음악, 남의 영상, 소유권 주장과 경고' },
    chapters: ids('intro basics content-id strikes reused music others platforms dispute checklist'),
    accent: '#54c98f',
    cover: 'img/copyright/cover.webp',
  },
];
