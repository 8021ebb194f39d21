/*
 * Shows sticker sections as one virtual scrolling list. `rowsOf` flattens the sections into title
 * rows and cell rows of known height, the virtualizer picks the rows near the viewport, and
 * `Cells` draws their buttons. A remote cell goes through `useCellPicture`, so mounting its row
 * queues the download and unmounting it cancels one still pending. A click measures the picture
 * and passes its ratio to `onPick`.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { memo, type Ref, useImperativeHandle, useMemo, useRef } from 'react';
import { mediaSrc } from '#shared/media-src.ts';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useCellPicture } from './cell-pictures.ts';
import type { Cell, Section } from './sticker-sections.ts';
import styles from './stickers.module.css';

const TITLE_HEIGHT = 30;
const SMALL = { columns: 6, height: 52 };
const LARGE = { columns: 4, height: 64 };

/**
 * A row without `cells` is a section title. Cell rows repeat the title of their section, so that
 * any row at the top of the view can tell which section it belongs to.
 */
type Row = { height: number; title: string; columns?: number; cells?: Cell[] };

function rowsOf(sections: readonly Section[]): Row[] {
  return sections.flatMap(({ title, cells, isLarge }) => {
    const { columns, height } = isLarge ? LARGE : SMALL;
    // 20 small cells make ceil(20 / 6) = 4 rows, the last with 2 cells.
    const rows = Array.from({ length: Math.ceil(cells.length / columns) }, (_, row) => ({
      title,
      height,
      columns,
      cells: cells.slice(row * columns, (row + 1) * columns),
    }));
    return [{ title, height: TITLE_HEIGHT }, ...rows];
  });
}

function RemotePicture({ url, name }: Cell) {
  const state = useCellPicture(mediaSrc(url));
  if (state === 'there') return <img src={mediaSrc(url)} alt="" draggable={false} />;
  return state === 'missing' ? (
    <span className={styles.name}>{name}</span>
  ) : (
    <span className={styles.waiting} />
  );
}

interface Picking {
  /** The cell whose picture is being downloaded for a layer. */
  busyId: string | null;
  /** `ratio` is the picture's height divided by its width. */
  onPick(cell: Cell, ratio: number): void;
}

/**
 * Scrolling renders the grid again, but `cells` keeps its identity while `rows` is unchanged, so
 * `memo` skips rows already drawn. This also needs a stable `onPick`.
 */
const Cells = memo(({ cells, busyId, onPick }: Picking & { cells: Cell[] }) =>
  cells.map((cell) => (
    <button
      key={cell.id}
      type="button"
      className={styles.cell}
      title={cell.name}
      aria-label={cell.name}
      aria-busy={cell.id === busyId || undefined}
      data-tones={cell.hasTones || undefined}
      onClick={async ({ currentTarget }) => {
        // There is no image while the cell shows a spinner, a placeholder or its name.
        const image = currentTarget.querySelector('img');
        // Natural sizes are known only once the picture has loaded. A failed decode is swallowed,
        // so the press still counts.
        await image?.decode().catch(() => {});
        // A picture 512 wide and 256 high gives 0.5. Without a measurable picture the ratio falls
        // back to 1, a square.
        onPick(cell, image?.naturalWidth ? image.naturalHeight / image.naturalWidth : 1);
      }}
    >
      {cell.id === busyId ? (
        <Spinner />
      ) : cell.isRemote ? (
        <RemotePicture {...cell} />
      ) : (
        <img src={mediaSrc(cell.url)} alt="" decoding="async" draggable={false} />
      )}
    </button>
  )),
);

export interface GridHandle {
  goTo(title: string): void;
}

interface GridProps extends Picking {
  sections: readonly Section[];
  ref: Ref<GridHandle>;
  /** Receives the title of the topmost visible section. */
  onSection(title: string): void;
}

/** Renders only visible rows, so that only their pictures are loaded. */
export function StickerGrid({ sections, ref, onSection, busyId, onPick }: GridProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const rows = useMemo(() => rowsOf(sections), [sections]);
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller.current,
    // Rows are never measured, so these heights must match the ones set in the row's style below.
    estimateSize: (index) => rows[index]!.height,
    // One extra row, so that keyboard focus can move on.
    overscan: 1,
    // Follows `range`, which leaves out the overscan row, so the title is that of a row in view.
    onChange: ({ range }) => range && onSection(rows[range.startIndex]!.title),
  });
  // `findIndex` meets the title row before the cell rows that share its title, so the section's
  // heading lands at the top. The title must belong to a present section.
  useImperativeHandle(ref, () => ({
    goTo: (title) =>
      list.scrollToIndex(
        rows.findIndex((row) => row.title === title),
        { align: 'start' },
      ),
  }));
  return (
    <div ref={scroller} className={styles.scroller} data-sticker-grid>
      <div style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ index, start }) => {
          const { title, height, columns = 1, cells } = rows[index]!;
          const place = { top: start, height, gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))` };
          return (
            <div key={index} className={styles.row} style={place}>
              {cells ? <Cells cells={cells} busyId={busyId} onPick={onPick} /> : <h4>{title}</h4>}
            </div>
          );
        })}
      </div>
    </div>
  );
}
