/*
 * Shows one book with its contents list, the chosen chapter and a button that saves the book as a
 * PDF. Choosing a chapter changes `no`; an effect then loads the text and its pictures, renders
 * them to HTML and puts both number and HTML into `shown`, which the page is drawn from. The state
 * of a save is outside the component, by book id, so a reader that is opened again finds a running
 * or finished save.
 */
import { ArrowLeft, ArrowRight, Download } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, useEffect, useState } from 'react';
import { type Ebook, PAGE_LANGUAGE } from '#guides/catalog.ts';
import { picturesOf } from '#guides/chapter/chapter-types.ts';
import { EBOOK_COPY } from '#guides/ko-ebooks.ts';
import { chapterNoText, ebookAccentVars } from '#guides/page/names.ts';
import { renderEbookChapter } from '#guides/page/render-chapter.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { placeAfterKey } from '#ui/kit/controls/place-after-key.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { BOOK_FACTS, loadChapter, resolveEbookPictures } from './book-files.ts';

/** Running and finished saves, by book. They continue when the reader is closed. */
const saves = createStore<Record<string, { busy?: true; path?: string; failure?: string }>>({});

/**
 * Each outcome replaces the book's entry, so `busy`, `path` and `failure` don't appear together
 * and a new save removes the message of the last one.
 */
async function save(book: Ebook): Promise<void> {
  saves.set({ [book.id]: { busy: true } });
  // The module is loaded on the first save. A failed load and a failed save both become `null` and
  // end in the general message.
  const answer = await import('./save-pdf.ts').then(({ savePdf }) => savePdf(book)).catch(() => null);
  let failure: string = EBOOK_COPY.failed;
  // Cancelling is no failure: the entry becomes empty, and the reader looks as it did before any
  // save.
  if (answer && 'canceled' in answer) return saves.set({ [book.id]: {} });
  if (answer?.ok) return saves.set({ [book.id]: { path: answer.path } });
  if (answer?.reason === 'busy') failure = EBOOK_COPY.busy;
  else if (answer?.cause) failure = reasonText(answer.cause);
  saves.set({ [book.id]: { failure } });
}

/**
 * If the file can't be shown, its path is dropped too. The button for showing it disappears and
 * the user can save again.
 */
async function showSaved({ id }: Ebook, path: string): Promise<void> {
  const answer = await qxDesktop!.shorts.showOutput(path).catch(() => null);
  if (!answer?.opened) saves.set({ [id]: { failure: EBOOK_COPY.notShown } });
}

/**
 * Returns null for a chapter without text. Pictures are resolved before rendering, because the
 * HTML is made in one go with their addresses in it.
 */
async function chapterHtml(book: Ebook, no: number): Promise<string | null> {
  const chapter = await loadChapter(book, book.chapters[no]!);
  if (!chapter) return null;
  const urls = await resolveEbookPictures(picturesOf(chapter.blocks).map(({ src }) => src));
  return renderEbookChapter(book, no, chapter, urls);
}

/** Scrolls to the link's target without changing the page's address. */
function followAnchor(event: MouseEvent): void {
  // The click may land on an element inside the link, hence `closest`. A bare `#` gives no id and
  // is left to the browser.
  const id = (event.target as Element).closest('a[href^="#"]')?.getAttribute('href')?.slice(1);
  const target = id ? document.getElementById(id) : null;
  if (!id) return;
  // Also stops links whose target doesn't exist, so that the address stays the same in that case
  // too.
  event.preventDefault();
  target?.scrollIntoView({ block: target.matches('li') ? 'center' : 'start' });
  // Moves the keyboard to the first link in the target. Without `preventScroll`, the focus could
  // move the text away from where it was just scrolled to.
  target?.querySelector('a')?.focus({ preventScroll: true });
}

/** Focuses the text, so that keys scroll it, because the pressed button no longer exists. */
function takeLostFocus(pane: HTMLElement | null): void {
  // The browser gives the focus to the body when the focused element is removed. If the focus is
  // still on a contents row, it stays there. React calls this when a chapter's pane appears, and
  // with null when it goes.
  if (document.activeElement === document.body) pane?.focus();
}

/**
 * Handles keys for the whole list in one place. A null from `placeAfterKey` leaves the key to the
 * browser; otherwise the default is prevented, so that the list doesn't scroll as well.
 */
function moveInContents(event: KeyboardEvent<HTMLElement>): void {
  const rows = [...event.currentTarget.querySelectorAll('button')];
  const to = placeAfterKey(event.key, rows.indexOf(event.target as HTMLButtonElement), rows.length);
  if (to === null) return;
  event.preventDefault();
  rows[to]!.focus();
}

export function EbookReader({ book, first, onBack }: { book: Ebook; first: number; onBack(): void }) {
  // `first` counts only when the reader is mounted. Later places take effect because `EbookScreen`
  // gives the reader a new key.
  const [no, setNo] = useState(first);
  // The previous chapter stays visible until the next one has loaded.
  const [shown, setShown] = useState<{ no: number; html: string | null } | null>(null);
  // There is no entry before the book's first save.
  const { busy, path, failure } = useStore(saves, (all) => all[book.id]) ?? {};
  const titles = BOOK_FACTS[book.id]?.titles ?? [];
  // Loading can finish in another order than the clicks. If chapter 2 is chosen and then chapter
  // 3, the cleanup marks the load of 2 as unwanted, and its late result is ignored. A failed load
  // is shown like a chapter without text.
  useEffect(() => {
    let isWanted = true;
    void chapterHtml(book, no)
      .catch(() => null)
      .then((html) => isWanted && setShown({ no, html }));
    return () => {
      isWanted = false;
    };
  }, [book, no]);
  // Follows the visible chapter, not the one being loaded: while chapter 1 is shown and 4 is
  // loading, the button offers 2. After the last chapter, or before one without a title, there is
  // no button.
  const next = shown && titles[shown.no + 1];

  // Contents rows without a title are marked with `aria-disabled` but not disabled, so the arrow
  // keys still reach them and a click shows the notice. The status line is present even when
  // empty, because screen readers announce changes to an existing live region. The pane's key
  // gives each chapter a new element, which starts at the top and runs `takeLostFocus` again.
  return (
    <section className="ebk ebk-read" style={ebookAccentVars(book.accent)}>
      <header className="ebk-bar">
        <IconButton
          className="ebk-back"
          icon={<ArrowLeft size={16} />}
          label={EBOOK_COPY.back}
          onClick={onBack}
        />
        <span className="ebk-bar-no figures">{chapterNoText(book.no)}</span>
        <span className="ebk-bar-title">{book.title[PAGE_LANGUAGE]}</span>
        {path && (
          <button type="button" className="ebk-pdf-open" onClick={() => showSaved(book, path)}>
            {EBOOK_COPY.show}
          </button>
        )}
        <Button
          className="ebk-pdf"
          icon={<Download className="ebk-pdf-icon" size={15} />}
          busy={busy}
          onClick={() => save(book)}
        >
          {busy ? EBOOK_COPY.saving : EBOOK_COPY.pdf}
        </Button>
      </header>
      <p className="ebk-live" role="status">
        {failure}
      </p>
      <div className="ebk-body">
        <nav className="ebk-toc" aria-label={EBOOK_COPY.toc} onKeyDown={moveInContents}>
          <p className="ebk-toc-head">{EBOOK_COPY.toc}</p>
          {book.chapters.map((id, place) => (
            <button
              key={id}
              type="button"
              className="ebk-toc-item"
              aria-current={place === no || undefined}
              aria-disabled={!titles[place] || undefined}
              onClick={() => setNo(place)}
            >
              <span className="ebk-toc-no figures">{place > 0 && chapterNoText(place)}</span>
              <span className="ebk-toc-name">{titles[place] || EBOOK_COPY.soon}</span>
            </button>
          ))}
        </nav>
        {shown && (
          <article
            key={shown.no}
            ref={takeLostFocus}
            className="ebk-pane"
            // biome-ignore lint/a11y/noNoninteractiveTabindex: it is scrolled by keys
            tabIndex={0}
            aria-label={titles[shown.no]}
            onClickCapture={followAnchor}
          >
            {shown.html === null ? (
              <p className="ebk-soon">
                <span className="ebk-soon-no figures">{chapterNoText(shown.no)}</span>
                {EBOOK_COPY.soon}
              </p>
            ) : (
              <div className="ebk-sheet">
                {/* biome-ignore lint/security/noDangerouslySetInnerHtml: our own markup, every text of it escaped */}
                <div className="eb-page" dangerouslySetInnerHTML={{ __html: shown.html }} />
              </div>
            )}
            {next && (
              <Button size="large" icon={<ArrowRight size={15} />} onClick={() => setNo(shown.no + 1)}>
                {EBOOK_COPY.next} · {next}
              </Button>
            )}
          </article>
        )}
      </div>
    </section>
  );
}
