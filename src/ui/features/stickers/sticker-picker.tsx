/*
 * Lets the user find a sticker and add it to the video. `StickerPicker` loads the stock once into
 * a module-level store and shows a loading or failed state until it is there. `Shelves` then
 * derives the sections from stock, shelf and query and hands them to the grid. A press in the grid
 * goes through `usePicking` to `insertSticker`, while the grid reports its topmost section back so
 * that the matching group button is marked.
 */
import { Flag, Hand, Hash, Lightbulb, PawPrint, Pizza, Plane, Search, Smile, Trophy } from 'lucide-react';
import { type CSSProperties, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import { panelView } from '#ui/features/elements/panel-view.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented, TextField } from '#ui/kit/controls/fields.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { cellPictures, retryCellPictures } from './cell-pictures.ts';
import { insertSticker } from './insert-sticker.ts';
import { STICKER_TEXTS } from './ko-stickers.ts';
import { type GridHandle, StickerGrid } from './sticker-grid.tsx';
import { type Cell, type Shelf, type Stock, stickerSections } from './sticker-sections.ts';
import styles from './stickers.module.css';

const SHELVES = (['built-in', '2d', '3d', 'anim'] as const).map((value) => ({
  value,
  label: STICKER_TEXTS.shelves[value],
}));
/** In the order of the catalogue's groups. */
const GROUP_ICONS = [Smile, Hand, PawPrint, Pizza, Plane, Trophy, Lightbulb, Hash, Flag];
/**
 * One colour per entry of `STICKER_TEXTS.tones`, in the same order; both are indexed by the stored
 * tone.
 */
const TONE_FACES = ['#ffc83d', '#f7d7c4', '#d8b094', '#bb9167', '#8e562e', '#613d30'];

/** Kept while the application runs, because the picker closes whenever a sticker is added. */
const picker = createStore<{ stock: Stock | 'failed' | null; shelf: Shelf; tone: number }>({
  stock: null,
  shelf: 'built-in',
  tone: 0,
});

async function loadStock(): Promise<void> {
  // Clearing first brings back the loading state when a retry replaces `failed`.
  picker.set({ stock: null });
  try {
    const { list, emojiCatalog } = qxDesktop!.shorts.stickers;
    // Both lists are needed, so if either request rejects, the whole load counts as failed.
    const [{ stickers }, catalog] = await Promise.all([list(), emojiCatalog()]);
    picker.set({ stock: { stickers, catalog } });
  } catch {
    picker.set({ stock: 'failed' });
  }
}

export function StickerPicker() {
  const stock = useStore(picker, (state) => state.stock);
  useEffect(() => {
    // `failed` is truthy, so reopening the picker after a failure shows the retry button instead
    // of loading again by itself.
    if (!picker.get().stock) void loadStock();
  }, []);
  if (!stock) return <PanelState kind="loading" title={STICKER_TEXTS.loading} />;
  if (stock !== 'failed') return <Shelves stock={stock} />;
  const again = { label: STICKER_TEXTS.again, onClick: loadStock };
  return <PanelState kind="failed" title={STICKER_TEXTS.notLoaded} action={again} />;
}

/** Only the latest press counts. It also counts when the picker is closed before the sticker has arrived. */
function usePicking() {
  const [busyId, setBusyId] = useState<string | null>(null);
  const presses = useRef(0);
  // The callback never changes, which lets the memoized grid rows skip rendering. It therefore
  // reads the tone from the store at the time of the press instead of capturing it.
  const onPick = useCallback(async (cell: Cell, ratio: number) => {
    presses.current += 1;
    const press = presses.current;
    // Each press remembers its own number. After presses 1 and 2, the check for press 1 compares 2
    // with 1 and fails, so its late answer is dropped.
    const isWanted = () => presses.current === press;
    setBusyId(cell.id);
    await insertSticker(cell, { tone: picker.get().tone, ratio, isWanted });
    // An outdated press must not clear the id, or it would remove the spinner of the newer one.
    if (isWanted()) setBusyId(null);
  }, []);
  return { busyId, onPick };
}

function Shelves({ stock }: { stock: Stock }) {
  const shelf = useStore(picker, (state) => state.shelf);
  const tone = useStore(picker, (state) => state.tone);
  // Selecting a boolean rather than the count avoids a render for each further picture that fails.
  const isMissing = useStore(cellPictures, ({ missing }) => missing > 0);
  // Runs once per mount. A search carried over from the panel is kept only if this shelf has
  // matches for it, so the picker doesn't open on an empty result.
  const [query, setQuery] = useState(() => {
    const { foundBy } = panelView.get();
    return stickerSections(stock, shelf, foundBy).length > 0 ? foundBy : '';
  });
  const [topSection, setTopSection] = useState('');
  // Typing, changing shelf or new stock rebuilds the sections. Other renders, such as a new top
  // section while scrolling, must keep the same array, because the grid derives its rows from it.
  const sections = useMemo(() => stickerSections(stock, shelf, query), [stock, shelf, query]);
  // The grid's key contains shelf and query, so a change of either mounts a new grid that starts
  // at the top, and this ref then points to that one.
  const grid = useRef<GridHandle>(null);
  const picking = usePicking();
  return (
    <div className={styles.picker} style={{ '--tone': TONE_FACES[tone] } as CSSProperties}>
      <div className={styles.tools}>
        <TextField
          label={STICKER_TEXTS.search}
          placeholder={STICKER_TEXTS.searchHint}
          icon={<Search size={14} />}
          value={query}
          onChange={setQuery}
        />
        <Segmented
          label={STICKER_TEXTS.shelf}
          value={shelf}
          choices={SHELVES}
          onChange={(next) => picker.set({ shelf: next })}
        />
        {shelf !== 'built-in' && !query.trim() && (
          <nav className={styles.groups} aria-label={STICKER_TEXTS.groups}>
            {stock.catalog.groups.map(({ name }, index) => {
              // Icons are matched by position, so GROUP_ICONS needs an entry for each group of the
              // catalogue; an undefined component can't be rendered.
              const Icon = GROUP_ICONS[index]!;
              return (
                <button
                  key={name}
                  type="button"
                  title={name}
                  aria-label={name}
                  aria-current={name === topSection || undefined}
                  disabled={!sections.some(({ title }) => title === name)}
                  onClick={() => grid.current?.goTo(name)}
                >
                  <Icon size={16} />
                </button>
              );
            })}
          </nav>
        )}
      </div>
      {sections.length > 0 ? (
        <StickerGrid
          key={`${shelf} ${query}`}
          ref={grid}
          sections={sections}
          onSection={setTopSection}
          {...picking}
        />
      ) : (
        <PanelState kind="empty" title={STICKER_TEXTS.nothing} text={STICKER_TEXTS.nothingHint} />
      )}
      {isMissing && (
        <p className={styles.foot} role="status" data-warn>
          {STICKER_TEXTS.noPictures}
          <Button kind="quiet" onClick={retryCellPictures}>
            {STICKER_TEXTS.again}
          </Button>
        </p>
      )}
      {shelf === 'anim' && <Tones tone={tone} />}
    </div>
  );
}

/**
 * Stores the index of the pressed tone, not its name or colour. `insertSticker` sends that number
 * with the emoji request, so a new choice affects later presses only.
 */
function Tones({ tone }: { tone: number }) {
  return (
    <div className={styles.foot}>
      {STICKER_TEXTS.otherLook}
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a flex line in every engine */}
      <div className={styles.tones} role="group" aria-label={STICKER_TEXTS.tone}>
        {STICKER_TEXTS.tones.map((name, index) => (
          <button
            key={name}
            type="button"
            title={name}
            aria-label={name}
            aria-pressed={index === tone}
            style={{ color: TONE_FACES[index] }}
            onClick={() => picker.set({ tone: index })}
          />
        ))}
      </div>
    </div>
  );
}
