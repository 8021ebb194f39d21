/*
 * Shows the library in two views, the user's own files and material from other projects. The file
 * list, the newly added paths and the paths being deleted come from the shared `library` store,
 * while view and filter are local state. `OwnFiles` compares the list with the open project:
 * visible files fill the main list, and hidden files that the project uses get a section below it.
 * Restoring one of those reads the store again, which redraws both parts.
 */
import { FolderOpen, Plus } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { type AssetItem, isImageKind } from '#media/library/types.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { Chip, PanelState, Tabs } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { addAnyFiles, findUsedKeys } from './asset-actions.ts';
import { AssetRow, AssetThumb, assetFacts, assetName, ShelfRow } from './asset-row.tsx';
import { BusyButton } from './busy-button.tsx';
import { FILTERS, SHELF_TEXTS } from './ko-library.ts';
import styles from './library.module.css';
import { library, reloadLibrary, useLibrary } from './library-store.ts';
import { OtherProjects } from './other-projects.tsx';
import { Paged } from './paged.tsx';
import { useUserTrackPreview } from './user-track-preview.ts';

/**
 * Derived from the choices, so a new entry in `FILTERS` is accepted here without a second list.
 */
type Filter = (typeof FILTERS)[number]['value'];

const VIEWS = [
  { value: 'mine', label: SHELF_TEXTS.mine },
  { value: 'others', label: SHELF_TEXTS.others },
] as const;

/** The tab 보관함. */
export function AssetsShelf() {
  const [view, setView] = useState<'mine' | 'others'>('mine');
  // Kept here and not in `OwnFiles`, which is unmounted while the other view is open and would
  // forget the choice.
  const [filter, setFilter] = useState<Filter>('all');
  const fresh = useStore(library, (state) => state.fresh);
  // New files must be visible, so the filter is reset.
  useEffect(() => {
    // Each add stores a new array, so the effect also runs when the same file is added twice. An
    // empty one leaves the user's choice alone.
    if (fresh.length === 0) return;
    setView('mine');
    setFilter('all');
  }, [fresh]);
  return (
    <div className={styles.shelf}>
      <header>
        <Tabs label={SHELF_TEXTS.views} value={view} tabs={VIEWS} onChange={setView} />
        <BusyButton icon={<Plus size={15} />} run={addAnyFiles}>
          {SHELF_TEXTS.add}
        </BusyButton>
      </header>
      {view === 'mine' ? <OwnFiles filter={filter} onFilter={setFilter} /> : <OtherProjects />}
    </div>
  );
}

function OwnFiles({ filter, onFilter }: { filter: Filter; onFilter(filter: Filter): void }) {
  const items = useLibrary();
  const { isUnread, fresh, leaving } = useStore(library, (state) => state);
  const project = useEditor((state) => state.project);
  // Yields a set of paths, which decides both the mark on a row and which hidden files are listed.
  // It is computed again only when the project or the list changes.
  const used = useMemo(() => findUsedKeys([project], items ?? []), [project, items]);
  const preview = useUserTrackPreview();
  // The list is null until a first read succeeds. If a later read fails, the store keeps the old
  // list, so the failure is shown only when there is nothing else to show.
  if (!items) {
    const retry = { label: SHELF_TEXTS.retry, onClick: reloadLibrary };
    if (isUnread) return <PanelState kind="failed" title={SHELF_TEXTS.unread} action={retry} />;
    return <PanelState kind="loading" title={SHELF_TEXTS.loading} />;
  }

  // A file being deleted disappears at once, before the list has been read again.
  const shelfItems = items.filter(({ hidden, path }) => !hidden && !leaving.includes(path));
  const hiddenHere = items.filter(({ hidden, path }) => hidden && used.has(path));
  // Hidden files that this project doesn't use don't count, so a library with nothing but those
  // appears empty.
  if (shelfItems.length + hiddenHere.length === 0) {
    const icon = <FolderOpen size={24} />;
    return <PanelState kind="empty" icon={icon} title={SHELF_TEXTS.empty} text={SHELF_TEXTS.emptyNext} />;
  }
  // The filter `pictures` covers all image kinds; the other values are compared with the kind
  // itself.
  const passes = ({ kind }: AssetItem) =>
    filter === 'all' || filter === (isImageKind(kind) ? 'pictures' : kind);
  // Being used takes precedence over being new, so a row has one mark at most.
  const marksOf = ({ path }: AssetItem) =>
    used.has(path) ? (
      <Chip tone="ok">{SHELF_TEXTS.used}</Chip>
    ) : (
      fresh.includes(path) && <Chip>{SHELF_TEXTS.fresh}</Chip>
    );
  // The key on `Paged` mounts it anew for each filter, so no paging state carries over from a
  // longer list. The hint about a missing kind looks at the main list only and can therefore stand
  // above hidden files of that kind.
  return (
    <div className={styles.body}>
      <Segmented label={SHELF_TEXTS.kinds} value={filter} choices={FILTERS} onChange={onFilter} />
      {!shelfItems.some(passes) && <p className={styles.hint}>{SHELF_TEXTS.noneOfKind}</p>}
      <Paged key={filter} items={shelfItems.filter(passes)}>
        {(shown) => (
          <ul aria-label={SHELF_TEXTS.list}>
            {shown.map((item) => (
              <AssetRow key={item.path} item={item} preview={preview} marks={marksOf(item)} />
            ))}
          </ul>
        )}
      </Paged>
      {hiddenHere.some(passes) && <HiddenHere items={hiddenHere.filter(passes)} />}
    </div>
  );
}

/** Files that were deleted from the library, possibly in another project, while this project uses them. */
function HiddenHere({ items }: { items: readonly AssetItem[] }) {
  const show = async ({ kind, file }: AssetItem) => {
    // A rejected call becomes null and is reported like an answer that isn't ok.
    const answer = await qxDesktop!.shorts.assets.showUsed({ kind, file }).catch(() => null);
    if (!answer?.ok) editor.say(SHELF_TEXTS.unshown, { tone: 'fail' });
    // Also runs after a failure, so that the section shows the state on the disk and not the one
    // before the click.
    await reloadLibrary();
  };
  return (
    <section>
      <h3 className={styles.hint}>{SHELF_TEXTS.hiddenHere}</h3>
      <ul>
        {items.map((item) => (
          <ShelfRow
            key={item.path}
            thumb={<AssetThumb item={item} />}
            name={assetName(item)}
            facts={assetFacts(item)}
          >
            <Button onClick={() => show(item)}>{SHELF_TEXTS.showAgain}</Button>
          </ShelfRow>
        ))}
      </ul>
    </section>
  );
}
