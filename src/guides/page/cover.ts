// Draws the cover of a book for the shelf and for print.
import type { Ebook, Language, PictureUrls } from '../catalog.ts';
import { pictureHtml } from './pictures.ts';

export const ebookCoverHtml = ({ cover, title }: Ebook, language: Language, urls: PictureUrls): string =>
  pictureHtml({ src: cover, alt: title[language] }, urls, 'cover');
