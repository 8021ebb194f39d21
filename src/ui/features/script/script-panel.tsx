/*
 * Shows a clip's script as a virtual list and connects search, selection, editing and playback
 * with it. The outer component slows down clip updates during a trim and hands the result to a
 * memoised inner one, which builds the rows and derives the said parts from them. Rows are
 * addressed by index for scrolling, while selection and cutting use token numbers from the parts.
 * The selection and the opened line live in the shared script store, so they are reset there when
 * the parts change or the panel closes.
 */
import { useVirtualizer } from '@tanstack/react-virtual';
import { ChevronsUpDown } from 'lucide-react';
import { memo, useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { PauseBand } from '#editing/cuts/pause-batch.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { actions, nameOf, usePauses } from '#ui/editor/controls/workspace-actions.ts';
import { script, type TextRange } from '#ui/editor/lines/script-store.ts';
import { isLongClip } from '#ui/editor/playing/long-clip.ts';
import { lengthOf, playhead } from '#ui/editor/playing/playhead.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { gesture, useCuts } from '#ui/features/timeline/timeline-store.ts';
import { classes } from '#ui/kit/controls/classes.ts';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { useThrottled } from '#ui/kit/state/use-throttled.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { go } from '#ui/places/place.ts';
import { FindBar } from './find-bar.tsx';
import { SCRIPT_TEXTS } from './ko-script.ts';
import { PickBubble } from './pick-bubble.tsx';
import { ReplaceRow } from './replace-row.tsx';
import styles from './script.module.css';
import { cutPicked, goToToken, saidParts } from './script-edits.ts';
import { ScriptRowView } from './script-row.tsx';
import { useScriptRows } from './script-view.ts';
import { useFoundRow } from './use-found-row.ts';
import { rowOf, useHeardRow } from './use-heard-row.ts';
import { wordPicking } from './word-picking.ts';

const ROW_PX = 34;
const HOUR_SECONDS = 3600;
/**
 * Milliseconds between updates of the script while an edge is dragged on the timeline. In a long clip it updates only
 * at the end.
 */
const TRIMMING_MS = { usual: 200, long: 60_000 };

/**
 * This outer component renders with every change of the cuts. Script is memoised and renders from
 * above only when the slowed clip or the pauses are a new object, which keeps dragging an edge
 * cheap.
 */
export function ScriptPanel() {
  const isTrimming = useStore(gesture, ({ trim }) => trim !== null);
  const cuts = useCuts();
  const clip = useThrottled(cuts, isTrimming ? TRIMMING_MS[isLongClip(cuts) ? 'long' : 'usual'] : 0);
  return <Script clip={clip} bands={useBands()} />;
}

interface ScriptProps {
  /**
   * During a trim this can be older than the clip in the editor store, which the edit functions
   * read for themselves.
   */
  clip: Clip;
  /** The pauses by their keys. */
  bands: ReadonlyMap<string, PauseBand>;
}

const Script = memo(function Script({ clip, bands }: ScriptProps) {
  const transcript = useEditor((state) => state.project.transcript);
  const isSilent = useEditor((state) => state.project.source?.silent);
  const [query, setQuery] = useState('');
  const { rows, found, open } = useScriptRows(clip, transcript, query);
  // The memo is needed for more than speed: the effect below clears the selection for each new
  // array, so a fresh array on every render would make selecting impossible.
  const parts = useMemo(() => saidParts(rows), [rows]);
  const view = useRef<HTMLElement>(null);
  const marker = useRef<HTMLDivElement>(null);

  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => view.current,
    // Only a first guess. The real height is measured once a row is rendered, because lines can
    // wrap.
    estimateSize: () => ROW_PX,
    // Measured heights are stored by key, so they stay with their row when an opened fold or a cut
    // shifts the indexes.
    getItemKey: (index) => rows[index]!.key,
    overscan: 6,
  });
  const reveal = useCallback(
    (row: number, behavior?: 'smooth') => list.scrollToIndex(row, { align: 'center', behavior }),
    [list],
  );
  useHeardRow({ rows, parts, view, marker, reveal });

  // Numbers of tokens mean something else after an edit.
  // biome-ignore lint/correctness/useExhaustiveDependencies: for each new list
  useEffect(() => script.set({ pick: null }), [parts]);
  // Runs only when the panel is removed. It also closes the opened line, which the effect above
  // leaves open when the parts change.
  useEffect(() => () => script.set({ pick: null, edit: null }), []);

  // A line opened from elsewhere may be out of view, so the script scrolls to it.
  const typed = useStore(script, (state) => state.edit?.captionId);
  // The rows are a dependency, so an opened line is scrolled to again when its index changes. With
  // no opened line the index is -1 and nothing scrolls.
  useEffect(() => {
    const row = typed ? rowOf(rows, typed) : -1;
    if (row >= 0) list.scrollToIndex(row);
  }, [typed, rows, list]);

  const find = useFoundRow({ rows, found, isSearching: query !== '', reveal });
  const look = (text: string) => {
    setQuery(text);
    find.restart();
  };
  // The replace row gets only the captions of this found row, and none while no row is found.
  const shownRow = find.row === undefined ? undefined : rows[find.row];

  // Opening a line stops playback and drops the selection in the same store update, so a line is
  // not opened here with words still selected.
  const edit = (captionId: string, marked?: TextRange) => {
    playhead.pause();
    script.set({ pick: null, edit: { captionId, marked } });
  };
  // onEdited must keep its identity, or every memoised row would render again. It therefore reads
  // the parts through this ref, which also gives it the list as it is after the edit.
  const latestParts = useRef(parts);
  latestParts.current = parts;
  const onEdited = useCallback((captionId: string, next?: 1 | -1) => {
    const parts = latestParts.current;
    const at = parts.findIndex(({ caption }) => caption.captionId === captionId);
    // Without a direction, or beyond the first or last part, there is no next line and editing
    // ends. From part 3, a next of -1 opens part 2.
    const line = next && parts[at + next];
    script.set({ edit: line ? { captionId: line.caption.captionId } : null });
    // Continuing also moves the playhead to the new line. Otherwise the focus returns to the
    // script, so that its keys work again, without a jump in the scroll position.
    if (line) goToToken(parts, line.first);
    else view.current?.focus({ preventScroll: true });
  }, []);

  // The order of the three empty states matters. A silent source may have no transcript either,
  // and must get the offer to add a caption rather than the one to have its speech recognised.
  if (rows.length === 0 && isSilent)
    return (
      <PanelState
        kind="empty"
        title={reasonText('no-audio')}
        text={SCRIPT_TEXTS.silentNext}
        action={{ label: nameOf('addCaption'), onClick: () => actions.run('addCaption') }}
      />
    );
  if (rows.length === 0 && !transcript)
    return (
      <PanelState
        kind="empty"
        title={SCRIPT_TEXTS.unheard}
        text={SCRIPT_TEXTS.unheardNext}
        action={{
          label: SCRIPT_TEXTS.hear,
          // The project is read at the press, so this component doesn't have to subscribe to its
          // id.
          onClick: () => go({ screen: 'road', projectId: editor.get().project.id }),
        }}
      />
    );
  // Here a transcript exists but gave no rows.
  if (rows.length === 0)
    return <PanelState kind="empty" title={SCRIPT_TEXTS.empty} text={SCRIPT_TEXTS.emptyNext} />;
  return (
    <div className={styles.panel}>
      <div>
        <FindBar query={query} onQuery={look} count={found.length} place={find.place} onStep={find.step} />
        {query.trim() && (
          <ReplaceRow
            clip={clip}
            query={query}
            captionIds={shownRow ? saidParts([shownRow]).map(({ caption }) => caption.captionId) : []}
            onNext={find.showNext}
          />
        )}
      </div>
      <section
        ref={view}
        className={styles.view}
        aria-label={SCRIPT_TEXTS.name}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: words are picked with the keys
        tabIndex={0}
        {...wordPicking(view, parts, edit)}
      >
        <div ref={marker} className={styles.marker} />
        <div
          className={classes(styles.list, lengthOf(clip) >= HOUR_SECONDS && styles.long)}
          style={{ height: list.getTotalSize() }}
        >
          {list.getVirtualItems().map(({ key, index, start }) => {
            // The virtual list reads data-index from the element it measures, so that attribute
            // and the ref must stay on the same div. The start offset places the row inside a
            // container that has the height of the whole list.
            const row = rows[index]!;
            return (
              <div
                key={key}
                ref={list.measureElement}
                data-index={index}
                data-found={index === find.row || undefined}
                className={styles.place}
                style={{ top: start }}
              >
                {row.kind === 'fold' ? (
                  <button type="button" className={styles.fold} onClick={() => open(row)}>
                    <ChevronsUpDown size={13} />
                    {SCRIPT_TEXTS.fold(row.to - row.from + 1)}
                  </button>
                ) : (
                  <ScriptRowView
                    clipId={clip.id}
                    row={row}
                    transcript={transcript}
                    bands={bands}
                    query={query}
                    onEdited={onEdited}
                  />
                )}
              </div>
            );
          })}
          <PickBubble onCut={() => cutPicked(parts)} />
        </div>
        <p className={styles.how}>{SCRIPT_TEXTS.how}</p>
      </section>
    </div>
  );
});

/** Returns the pauses by their keys. The same object is returned while they don't change. */
function useBands(): ReadonlyMap<string, PauseBand> {
  const bands = usePauses((state) => state.bands);
  const kept = useRef(bands);
  const current = useMemo(() => {
    // A new array with equal content is replaced by the earlier one. The map below is then not
    // rebuilt, and the memoised rows that receive it don't render again.
    if (!same(kept.current, bands)) kept.current = bands;
    return kept.current;
  }, [bands]);
  return useMemo(() => new Map(current.map((band) => [band.key, band])), [current]);
}
