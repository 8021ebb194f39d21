import { escapeHtml } from '#shared/html.ts';
import { ART_CREDIT, type PictureUrls } from '../catalog.ts';
import type { EbookImage } from '../chapter/chapter-types.ts';
import { tag } from './figure-text.ts';

type PictureKind = 'shot' | 'cover' | 'open' | 'promise';

/** The core searches for the pictures of a print by exactly this order of attributes. */
export function pictureHtml(
  { src, alt }: Pick<EbookImage, 'src' | 'alt'>,
  urls: PictureUrls,
  kind: PictureKind,
) {
  const url = urls[src];
  if (!url) return tag('span', { class: `eb-${kind}-wait`, role: 'img', 'aria-label': alt });
  const late = kind === 'shot' ? ' loading="lazy" decoding="async"' : '';
  return `<img class="eb-${kind}-img" src="${escapeHtml(url)}" alt="${escapeHtml(alt)}"${late}>`;
}

/** `small` holds the pictures that must not be enlarged in print. */
export function renderImageFigure(image: EbookImage, urls: PictureUrls, small?: ReadonlySet<string>): string {
  const caption =
    tag('span', { class: 'eb-shot-cap' }, escapeHtml(image.caption)) +
    tag('span', { class: 'eb-shot-credit' }, escapeHtml(image.credit));
  const marks = {
    class: image.credit === ART_CREDIT ? 'eb-shot-one eb-shot-art' : 'eb-shot-one',
    'data-small': small?.has(image.src) && '',
  };
  return tag('figure', marks, pictureHtml(image, urls, 'shot') + tag('figcaption', {}, caption));
}
