/*
 * Shows the library screen and holds what belongs to the view: the picks, the playing film, the
 * open detail and the number of rendered groups. The list, the scan and the messages come from the
 * library's store. Each new list is grouped by clip, filtered by the post table and cut to the
 * current page count. The detail view hides the list without unmounting it, so the list's state
 * survives, and its scroll position is saved and restored by hand.
 */
import { Film, FolderPlus } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import type { LibraryItem } from '#exports/library/requests.ts';
import { useOutdatedFilms } from '#ui/editor/films/clips-now.ts';
import { POSTS } from '#ui/features/posts/ko-posts.ts';
import { usePostTable } from '#ui/features/posts/post-status.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { FilmDialog } from '#ui/kit/films/film-dialog.tsx';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import type { Place } from '#ui/places/place.ts';
import { Slot } from '#ui/places/placed.tsx';
import { FilmDetail } from './film-detail.tsx';
import { FilmGroup, hideLabel, type RowActions } from './film-row.tsx';
import { ImportDialog } from './import-dialog.tsx';
import { IMPORT, LIBRARY } from './ko-export-library.ts';
import styles from './library.module.css';
import { pickedSummary, versionGroups } from './library-list.ts';
import { useInView } from './use-in-view.ts';
import { useLibrary } from './use-library.ts';

/** This many clips are rendered at first, and again each time the user nears the list's end. */
const PAGE = 40;
const TITLE_ID = 'exlib-title';

export function LibraryScreen({ place }: { place: Place }) {
  const library = useLibrary();
  const { list, scan, said } = useStore(library.store, (state) => state);
  const [picked, setPicked] = useState<ReadonlySet<string>>(new Set());
  const [played, setPlayed] = useState<LibraryItem | null>(null);
  // The id is kept rather than the item, so the detail view shows the fresh data after each read.
  const [detailId, setDetailId] = useState<string | null>(null);
  const [count, setCount] = useState(PAGE);
  const root = useRef<HTMLDivElement>(null);
  // A ref, since the position is needed only on return and a change shouldn't render anything.
  const scrolled = useRef(0);
  // The scrolling element is the page's main element, outside this component, so it is looked up
  // when needed.
  const scroller = () => root.current?.closest('main');
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever presses the menu's row again wants the list
  useEffect(() => setDetailId(null), [place]);

  // Hidden clips are already left out here, so everything derived from items leaves them out too.
  const groups = useMemo(() => versionGroups(list?.ok ? list.items : []), [list]);
  const items = groups.flat();
  const postTable = usePostTable(items);
  // A group stays whole if at least one of its versions passes the filter, so an older version can
  // keep its clip in view.
  const shown = groups.filter((versions) => versions.some(postTable.isShown));
  // Limited to the groups now rendered, and to their latest versions, since older rows show no
  // such chip.
  const isOutdated = useOutdatedFilms(shown.slice(0, count).map(([latest]) => latest));
  // Built from items and not from shown, so picks stay selected while a filter hides their rows.
  // Ids that have left the list drop out by themselves.
  const pickedItems = items.filter(({ id }) => picked.has(id));
  // If the open video leaves the list, for example by being hidden, this becomes undefined and the
  // list is shown again.
  const detail = items.find(({ id }) => id === detailId);

  const returnToList = (id: string) => {
    setDetailId(null);
    library.store.set({ said: null });
    // The list is still hidden at this point, so scrolling and focusing wait for the next frame.
    // Focus goes back to the info button that opened the detail, or to the title if that row is
    // gone; preventScroll keeps the restored position.
    requestAnimationFrame(() => {
      scroller()?.scrollTo(0, scrolled.current);
      const button = root.current?.querySelector<HTMLElement>(`[data-lib-info="${id}"]`);
      (button ?? document.getElementById(TITLE_ID))?.focus({ preventScroll: true });
    });
  };

  const actions: RowActions = {
    library,
    picked,
    statusOf: postTable.statusOf,
    isOutdated,
    onPick: ({ id }, isPicked) =>
      setPicked(new Set(isPicked ? [...picked, id] : [...picked].filter((other) => other !== id))),
    onPlay: setPlayed,
    onInfo({ id }) {
      // The position must be read before the scroll to the top, or 0 would be saved.
      scrolled.current = scroller()?.scrollTop ?? 0;
      scroller()?.scrollTo(0, 0);
      setDetailId(id);
    },
  };

  const body = () => {
    // The order matters: a null list means that nothing was read yet, and a failed or corrupt one
    // must not pass for an empty library. The last check separates an empty library from a filter
    // without matches.
    if (!list) return <PanelState kind="loading" title={LIBRARY.loading} />;
    if (!list.ok) {
      const action = { label: LIBRARY.retry, onClick: library.read };
      return (
        <PanelState kind="failed" title={LIBRARY.unreadable} text={LIBRARY.unreadableNext} action={action} />
      );
    }
    if (list.corrupt) return <PanelState kind="failed" title={LIBRARY.broken} text={LIBRARY.brokenNext} />;
    if (groups.length === 0) {
      return (
        <PanelState kind="empty" icon={<Film size={22} />} title={LIBRARY.empty} text={LIBRARY.emptyNext} />
      );
    }
    if (shown.length === 0) return <PanelState kind="empty" title={POSTS.noMatch} />;
    return (
      <ul className={styles.list}>
        {shown.slice(0, count).map((versions) => (
          <FilmGroup key={versions[0].group} versions={versions} actions={actions} />
        ))}
        {count < shown.length && <ListEnd key={count} onSeen={() => setCount(count + PAGE)} />}
      </ul>
    );
  };

  const summary = pickedSummary(pickedItems, postTable.isPosted);
  return (
    <div ref={root}>
      {detail && <FilmDetail item={detail} library={library} onBack={() => returnToList(detail.id)} />}
      <div className={styles.screen} hidden={detail !== undefined}>
        <header className={styles.head}>
          <h1 id={TITLE_ID} tabIndex={-1}>
            {LIBRARY.title}
          </h1>
          <Slot name="export-head" props={{}} />
          <Button icon={<FolderPlus size={16} />} onClick={library.scan}>
            {IMPORT.open}
          </Button>
        </header>
        {postTable.filters}
        {body()}
        {pickedItems.length > 0 && (
          <div className={styles.picked}>
            <strong>{summary.count}</strong>
            <span className="figures">{summary.sub}</span>
            <Button kind="quiet" onClick={() => setPicked(new Set())}>
              {LIBRARY.unpick}
            </Button>
            <Button onClick={() => library.hide(pickedItems).then(() => setPicked(new Set()))}>
              {hideLabel(pickedItems)}
            </Button>
            <Slot name="export-picked" props={{ items: pickedItems }} />
          </div>
        )}
      </div>
      {played?.url && <FilmDialog title={played.title} url={played.url} onClose={() => setPlayed(null)} />}
      {scan && <ImportDialog scan={scan} library={library} />}
      {said && <Toast {...said} />}
    </div>
  );
}

/**
 * An invisible marker after the last rendered group. With 95 groups the count goes 40, 80, 120,
 * and at 120 the marker is no longer rendered. The caller's key remounts it for each page, so its
 * visibility is measured anew before another page is added.
 */
function ListEnd({ onSeen }: { onSeen: () => void }) {
  const [ref, isSeen] = useInView<HTMLLIElement>();
  useEffect(() => {
    if (isSeen) onSeen();
  });
  return <li ref={ref} className={styles.end} aria-hidden />;
}
