// A book's cover for shelf and print, on a grid of the printed page's millimetres.
import { escapeHtml } from '#shared/html.ts';
import type { Ebook, Language, PictureUrls } from '../catalog.ts';
import { EBOOK_COPY } from '../ko-ebooks.ts';
import { type Marks, tag, wrapFigureText } from './figure-text.ts';
import { chapterNoText } from './names.ts';
import { pictureHtml } from './pictures.ts';

const NIGHT = '#101728';
const PAPER = '#f7f8fb';

const line = (d: string, stroke: string, width: number) =>
  tag('path', {
    d,
    stroke,
    'stroke-width': width,
    fill: 'none',
    'stroke-linecap': 'round',
    'stroke-linejoin': 'round',
  });
const plate = (x: number, y: number, width: number, height: number, rx: number, marks: Marks) =>
  tag('rect', { x, y, width, height, rx, ...marks });

/** What each book is about, as it stands in an upright video of 54 by 96. */
const MOTIFS: Record<string, (accent: string) => string[]> = {
  diagnosis: (accent) => [line('M5 50h10l5-16l9 32l7-24l4 8h9', accent, 3)],
  titles: (accent) => [
    plate(11, 14, 32, 7, 2, { fill: PAPER }),
    plate(6, 24, 42, 9, 2, { fill: accent }),
    tag('path', { d: 'M21 52v20l16-10z', fill: PAPER, opacity: 0.35 }),
  ],
  views: (accent) =>
    [22, 39, 56, 73].map((cy, place) =>
      tag('circle', {
        cx: 27,
        cy,
        r: 11.5,
        fill: 'none',
        stroke: place % 2 ? PAPER : accent,
        'stroke-width': 2.6,
      }),
    ),
  copyright: (accent) => [
    line('M27 24l18 6v17c0 12-8 21-18 26c-10-5-18-14-18-26V30z', accent, 2.6),
    line('M33 41a8.5 8.5 0 1 0 0 12', PAPER, 3),
  ],
};

function words(text: string, y: number, size: number, width: number, marks: Marks): string[] {
  return wrapFigureText(text, width).map((each, place) =>
    tag('text', { x: 14, y: y + place * size * 1.25, 'font-size': size, ...marks }, escapeHtml(each)),
  );
}

export function ebookCoverHtml(book: Ebook, language: Language, urls: PictureUrls): string {
  const { id, no, cover, accent } = book;
  const title = book.title[language];
  if (cover && urls[cover]) return pictureHtml({ src: cover, alt: title }, urls, 'cover');
  const outline = { fill: 'none', stroke: accent, 'stroke-width': 0.5, opacity: 0.3 };
  const video = plate(0, 0, 54, 96, 6, { fill: '#1c2740', stroke: accent, 'stroke-width': 0.8 });
  const body = [
    plate(0, 0, 148, 210, 0, { fill: NIGHT }),
    ...words(`${EBOOK_COPY.series} ${chapterNoText(no)}`, 22, 4.6, 30, { fill: accent, 'font-weight': 700 }),
    ...words(title, 44, 15, 8, { fill: PAPER, 'font-weight': 900, 'letter-spacing': -0.4 }),
    ...words(book.sub[language], 76, 5.2, 26, { fill: '#b7c0d2' }),
    plate(-14, 119, 33.75, 60, 4, outline),
    plate(27, 109, 45, 80, 5, outline),
    tag('g', { transform: 'translate(80 101)' }, video + (MOTIFS[id]?.(accent).join('') ?? '')),
  ];
  return tag(
    'svg',
    { class: 'eb-cover-svg', viewBox: '0 0 148 210', role: 'img', 'aria-label': title },
    body.join(''),
  );
}
