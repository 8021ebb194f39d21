/*
 * Shows either the shelf of all books or the reader for one, depending on the place's id. Opening
 * a book or going back to the shelf changes the place, and the new place then decides what is
 * drawn. Both views share the guide's stylesheet, which is put into the page as text together with
 * the serif font.
 */
import { useEffect, useState } from 'react';
import { EBOOK_CATALOG, PAGE_LANGUAGE, type PictureUrls, readingMinutes } from '#guides/catalog.ts';
import stylesheet from '#guides/ebook.css?raw';
import { EBOOK_COPY } from '#guides/ko-ebooks.ts';
import { ebookCoverHtml } from '#guides/page/cover.ts';
import { ebookAccentVars } from '#guides/page/names.ts';
import { go, type Place } from '#ui/places/place.ts';
import { BOOK_FACTS, resolveEbookPictures } from './book-files.ts';
import { EbookReader } from './ebook-reader.tsx';
import './ebooks.css';

/** The font for case titles has three megabytes. The browser loads it only for chapters that use it. */
const SERIF_FACE = `@font-face {
  font-family: "NanumMyeongjo";
  font-weight: 800;
  font-display: swap;
  src: url("../assets/fonts/NanumMyeongjo-ExtraBold.ttf");
}`;

/**
 * Without an id, this leads to the shelf.
 */
const open = (id?: string) => go({ screen: 'ebooks', id });

function EbookShelf({ onOpen }: { onOpen(id: string): void }) {
  const [covers, setCovers] = useState<PictureUrls>({});
  // The shelf is drawn at once with no cover addresses and again when they arrive. If they can't
  // be loaded, it stays usable without them.
  useEffect(() => {
    resolveEbookPictures(EBOOK_CATALOG.map(({ cover }) => cover)).then(setCovers, () => {});
  }, []);
  return (
    <section className="ebk ebk-shelf">
      <h1 className="ebk-shelf-title">{EBOOK_COPY.shelf}</h1>
      <p>{EBOOK_COPY.help}</p>
      <ul className="ebk-books">
        {EBOOK_CATALOG.map((book) => {
          // A book without facts has 0 characters, and its reading time is left out below.
          const minutes = readingMinutes(BOOK_FACTS[book.id]?.chars ?? 0);
          const title = book.title[PAGE_LANGUAGE];
          return (
            <li key={book.id} className="ebk-book" style={ebookAccentVars(book.accent)}>
              <button
                type="button"
                className="ebk-cover-btn"
                aria-label={title}
                onClick={() => onOpen(book.id)}
              >
                <span
                  className="ebk-cover"
                  aria-hidden
                  // biome-ignore lint/security/noDangerouslySetInnerHtml: our own markup, every text of it escaped
                  dangerouslySetInnerHTML={{ __html: ebookCoverHtml(book, PAGE_LANGUAGE, covers) }}
                />
              </button>
              <p className="ebk-book-title">{title}</p>
              <p className="ebk-book-sub">{book.sub[PAGE_LANGUAGE]}</p>
              <p className="ebk-book-meta">
                {EBOOK_COPY.chapters(book.chapters.length)}
                {minutes > 0 && ` · ${EBOOK_COPY.minutes(minutes)}`}
              </p>
            </li>
          );
        })}
      </ul>
    </section>
  );
}

export function EbookScreen({ place }: { place: Place }) {
  // "views/02-swipe" gives the book `views` and the chapter `02-swipe`. For "views" the chapter is
  // empty, `indexOf` returns -1 and `Math.max` makes it 0, the first chapter. An unknown chapter
  // does the same, and an unknown book or a missing id shows the shelf.
  const [bookId, chapterId = ''] = place.id?.split('/') ?? [];
  const book = EBOOK_CATALOG.find(({ id }) => id === bookId);
  return (
    <>
      <style>{SERIF_FACE + stylesheet}</style>
      {book ? (
        <EbookReader
          key={place.id}
          book={book}
          first={Math.max(0, book.chapters.indexOf(chapterId))}
          onBack={() => open()}
        />
      ) : (
        <EbookShelf onOpen={open} />
      )}
    </>
  );
}
