// A book's cover, for shelf and print.
import type { Ebook, Language, PictureUrls } from '../catalog.ts';
import { pictureHtml } from './pictures.ts';

export const ebookCoverHtml = ({ cover, title }: Ebook, language: Language, urls: PictureUrls): string =>
  pictureHtml({ src: cover, alt: title[language] }, urls, 'cover');
