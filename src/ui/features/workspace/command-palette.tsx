import { Search } from 'lucide-react';
import { type KeyboardEvent, useEffect, useId, useMemo, useRef, useState } from 'react';
import { PALETTE_TEXTS } from '#ui/editor/controls/ko-editor.ts';
import { type PaletteHit, paletteKeyAction, searchPalette } from '#ui/editor/controls/palette.ts';
import { actions, keyOf, usePaletteRows } from '#ui/editor/controls/workspace-actions.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { classes } from '#ui/kit/controls/classes.ts';
import { Key } from '#ui/kit/controls/panel.tsx';
import { usePopupKeys } from '#ui/kit/popups/popup-keys.ts';
import { tabFor } from '#ui/places/register.ts';
import styles from './command-palette.module.css';

/** Ids of recently used rows, latest first, kept until the page closes. */
let recent: string[] = [];

export function CommandPalette({ onClose }: { onClose: () => void }) {
  const box = useRef<HTMLDialogElement>(null);
  const listId = useId();
  const [query, setQuery] = useState('');
  const [at, setAt] = useState(0);
  const rows = usePaletteRows();
  const hits = useMemo(() => searchPalette(rows, query, recent), [rows, query]);
  usePopupKeys(box, 'dialog', onClose);
  useEffect(() => box.current?.showModal(), []);
  useEffect(() => {
    box.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: 'nearest' });
  });

  const run = (hit: PaletteHit | undefined) => {
    if (!hit || hit.row.why) return;
    const { row, matched } = hit;
    recent = [row.id, ...recent.filter((id) => id !== row.id)];
    onClose();
    if (row.kind === 'control') return actions.run(row.target);
    editor.openTab(row.target);
    if (matched) void tabFor(row.target)?.onFound?.(matched);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const action = paletteKeyAction(event.nativeEvent);
    if (!action) return;
    event.preventDefault();
    if (action === 'close') onClose();
    if (action === 'run') run(hits[at]);
    if (action === 'next') setAt((at + 1) % Math.max(1, hits.length));
    if (action === 'prev') setAt((at - 1 + hits.length) % Math.max(1, hits.length));
  };
  return (
    <dialog
      ref={box}
      className={styles.palette}
      aria-label={PALETTE_TEXTS.title}
      onCancel={(event) => {
        event.preventDefault();
        onClose();
      }}
      onPointerDown={(event) => event.target === box.current && onClose()}
    >
      <div className={styles.field}>
        <Search size={16} />
        <input
          role="combobox"
          aria-expanded="true"
          aria-controls={listId}
          aria-activedescendant={hits[at] && `${listId}-${at}`}
          aria-label={PALETTE_TEXTS.title}
          placeholder={PALETTE_TEXTS.hint}
          autoComplete="off"
          spellCheck={false}
          value={query}
          onChange={(event) => {
            setQuery(event.target.value);
            setAt(0);
          }}
          onKeyDown={onKeyDown}
          // The field keeps the focus while the command palette is open.
          onBlur={(event) => event.target.focus()}
        />
      </div>
      <div id={listId} className={styles.list} role="listbox" aria-label={PALETTE_TEXTS.title}>
        {hits.length === 0 && <p className={styles.none}>{PALETTE_TEXTS.none}</p>}
        {hits.map((hit, place) => {
          const { row, matched, section } = hit;
          return (
            <div key={row.id}>
              {section && section !== hits[place - 1]?.section && (
                <h3 className={styles.section}>{PALETTE_TEXTS.sections[section]}</h3>
              )}
              {/* biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the field above has the keys */}
              <div
                id={`${listId}-${place}`}
                className={classes(styles.row, row.why && styles.off)}
                role="option"
                aria-selected={place === at}
                aria-disabled={row.why ? true : undefined}
                onPointerMove={() => place !== at && setAt(place)}
                onClick={() => run(hit)}
              >
                <span>{row.name}</span>
                <span className={styles.aside}>{row.why ?? matched}</span>
                {row.keys && !row.why && <Key>{keyOf(row.target)}</Key>}
              </div>
            </div>
          );
        })}
      </div>
    </dialog>
  );
}
