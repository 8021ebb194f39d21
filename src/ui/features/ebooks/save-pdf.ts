/*
 * Builds one printable HTML document from a whole book and hands it to the desktop side to be made
 * into a PDF. The chapters are loaded first, because their blocks name the pictures; these are
 * then re-encoded where the plan asks for it, and only then is the document put together.
 */
import type { EbookPdfAnswer } from '#exports/ebook/requests.ts';
import { type Ebook, PAGE_LANGUAGE, type PictureUrls } from '#guides/catalog.ts';
import { picturesOf } from '#guides/chapter/chapter-types.ts';
import stylesheet from '#guides/ebook.css?raw';
import { ebookImagePlan, ebookPrintHtml } from '#guides/print/print-document.ts';
import { loadChapter, resolveEbookPictures } from './book-files.ts';

/** Smaller pictures would look coarse at the full column width. */
const EBOOK_SMALL_LONG_SIDE = 800;
const EBOOK_JPEG_QUALITY = 0.86;

/**
 * Keeps the proportions and returns a data URL, so the picture is contained in the document
 * itself.
 */
async function jpegUrlOf(bitmap: ImageBitmap, scale: number): Promise<string> {
  const canvas = new OffscreenCanvas(Math.round(bitmap.width * scale), Math.round(bitmap.height * scale));
  const pen = canvas.getContext('2d')!;
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(bitmap, 0, 0, canvas.width, canvas.height);
  const reader = new FileReader();
  reader.readAsDataURL(await canvas.convertToBlob({ type: 'image/jpeg', quality: EBOOK_JPEG_QUALITY }));
  await new Promise((read) => reader.addEventListener('loadend', read));
  return reader.result as string;
}

/** A picture that can't be shrunk keeps its original address. */
async function shrinkEbookImages(plan: ReadonlyMap<string, number>, given: PictureUrls) {
  // Starts from a copy of the given addresses. A picture that fails to load or convert keeps its
  // entry, and `allSettled` lets the others go on.
  const urls = { ...given };
  const small = new Set<string>();
  await Promise.allSettled(
    Object.entries(given).map(async ([path, url]) => {
      const bitmap = await createImageBitmap(await (await fetch(url)).blob());
      // No cap means that the picture isn't re-encoded, and a cap of 0 that it is re-encoded at
      // full size. With a cap of 1000, a long side of 2000 gives the scale 0.5, and one of 600
      // stays at 1, because nothing is enlarged.
      const [longSide, cap] = [Math.max(bitmap.width, bitmap.height), plan.get(path)];
      try {
        if (cap !== undefined)
          urls[path] = await jpegUrlOf(bitmap, Math.min(1, (cap || longSide) / longSide));
        else if (longSide < EBOOK_SMALL_LONG_SIDE) small.add(path);
      } finally {
        // Frees the decoded pixels at once, even after an error, because a book's pictures are all
        // processed together.
        bitmap.close();
      }
    }),
  );
  return { urls, small };
}

export async function savePdf(book: Ebook): Promise<EbookPdfAnswer> {
  // Keeps the order of the book. A chapter without text stays in the list as null.
  const chapters = await Promise.all(book.chapters.map((id) => loadChapter(book, id)));
  const paths = picturesOf(chapters.flatMap((chapter) => chapter?.blocks ?? [])).map(({ src }) => src);
  const pictures = await resolveEbookPictures([...paths, book.cover]);
  const { urls, small } = await shrinkEbookImages(ebookImagePlan(book, chapters), pictures);
  const html = ebookPrintHtml(book, PAGE_LANGUAGE, chapters, stylesheet, urls, small);
  return qxDesktop!.shorts.ebook.pdf({ html, name: book.title[PAGE_LANGUAGE] });
}
