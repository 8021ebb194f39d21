/** Embeds fonts and pictures in a print document, because its window can't load anything. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isPathInside } from '#kit/path-inside.ts';

export const EBOOK_PDF_MAX_IMAGE = 320 * 1024;

const EBOOK_FONTS = [
  { family: 'Pretendard', weight: 400, file: 'Pretendard-Regular.otf', folder: 'ebook-fonts' },
  { family: 'Pretendard', weight: 600, file: 'Pretendard-SemiBold.otf', folder: 'ebook-fonts' },
  { family: 'Pretendard', weight: 700, file: 'Pretendard-Bold.otf', folder: 'fonts' },
  { family: 'Pretendard', weight: 900, file: 'Pretendard-Black.otf', folder: 'fonts' },
  { family: 'NanumMyeongjo', weight: 800, file: 'NanumMyeongjo-ExtraBold.ttf', folder: 'fonts' },
] as const;

const PICTURE = /<img class="eb-(shot|cover|open|promise)-img" src="([^"]*)" alt="([^"]*)"[^>]*>/g;
const DATA_URL = /^data:image\/(webp|jpeg);base64,([A-Za-z0-9+/=]*)$/;
const ENTITIES: Record<string, string> = { amp: '&', quot: '"', '#39': "'", lt: '<', gt: '>' };

export type ReadBytes<From> = (from: From) => Promise<Buffer | null>;

/** The font styles for the document. Fonts that can't be read are left out. */
export async function ebookFontCss(read: ReadBytes<(typeof EBOOK_FONTS)[number]>): Promise<string> {
  const rules = EBOOK_FONTS.map(async (font) => {
    const bytes = await read(font).catch(() => null);
    if (!bytes?.length) return [];
    const [type, format] = font.file.endsWith('.otf') ? ['otf', 'opentype'] : ['ttf', 'truetype'];
    const src = `url(data:font/${type};base64,${bytes.toString('base64')}) format('${format}')`;
    return `@font-face { font-family: '${font.family}'; font-weight: ${font.weight}; font-style: normal; font-display: block; src: ${src}; }`;
  });
  return (await Promise.all(rules)).flat().join('\n');
}

/** Reads a picture of the application by the local address that the page uses. Other files are refused. */
export const ownPictureReader =
  (appDir: string): ReadBytes<string> =>
  async (address) => {
    const { protocol, hostname, pathname } = new URL(address);
    const path = join(appDir, decodeURIComponent(pathname));
    const isOwn =
      protocol === 'http:' && hostname === '127.0.0.1' && isPathInside(join(appDir, 'ui', 'assets'), path);
    return isOwn && /\.webp$/i.test(path) ? readFile(path) : null;
  };

async function dataUrlOf(written: string, read: ReadBytes<string>): Promise<string | null> {
  const address = written.replace(/&(amp|quot|#39|lt|gt);/g, (_, name) => ENTITIES[name]!);
  const [, type = 'webp', data] = DATA_URL.exec(address) ?? [];
  const bytes = data === undefined ? await read(address).catch(() => null) : Buffer.from(data, 'base64');
  if (!bytes?.length || bytes.length > EBOOK_PDF_MAX_IMAGE) return null;
  if (type === 'jpeg' && !(bytes.length > 3 && bytes.toString('hex', 0, 3) === 'ffd8ff')) return null;
  return `data:image/${type};base64,${bytes.toString('base64')}`;
}

/** Embeds the document's pictures. One that can't be read is replaced by an empty space. */
export async function inlineEbookImages(html: string, read: ReadBytes<string>): Promise<string> {
  const urls = await Promise.all(
    [...html.matchAll(PICTURE)].map(([, , address]) => dataUrlOf(address!, read)),
  );
  return html.replace(PICTURE, (_, kind, _address, alt) => {
    const url = urls.shift();
    if (url) return `<img class="eb-${kind}-img" src="${url}" alt="${alt}">`;
    return `<span class="eb-shot-wait${kind === 'shot' ? '' : ` eb-${kind}-wait`}" role="img" aria-label="${alt}"></span>`;
  });
}
