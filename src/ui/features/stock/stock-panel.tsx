import { History, Search, SearchX } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { defaultSearchQuery, searchSuggestions } from '#editing/script/search-terms.ts';
import { same } from '#shared/project/checks/fields.ts';
import type { Clip } from '#shared/project/project-types.ts';
import {
  normalizeText,
  STOCK_KINDS,
  type StockKind,
  type StockSource,
  stockSourceLabel,
  stockSourcesOf,
} from '#shared/stock.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { momentAt, playhead, usePlayhead } from '#ui/editor/playing/playhead.ts';
import { editor, useClip, useEditor } from '#ui/editor/project/editor-store.ts';
import { whyNoLayer } from '#ui/features/elements/insert-layers.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Segmented, Select, TextField } from '#ui/kit/controls/fields.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { FillButton } from './fill-button.tsx';
import { KIND_NAMES, STOCK, searchFailure } from './ko-stock.ts';
import styles from './stock.module.css';
import { createStockSearch } from './stock-search.ts';
import { stockStatus } from './stock-status.ts';
import { StockTile } from './stock-tile.tsx';

const search = createStockSearch(() => qxDesktop!.shorts.stock);
/** The user's last choices. The search words belong to one clip; another clip starts with its own. */
const chosen = createStore({
  kind: 'photo' as StockKind,
  source: 'pexels' as StockSource,
  q: '',
  /** What the user typed or picked. Empty for an automatic search with the clip's own words. */
  typed: '',
  clipId: '',
});

const languageNow = () => editor.get().project.transcript?.language;
function cutIndexAt(clip: Clip, seconds: number): number {
  const { segmentId } = momentAt(clip, seconds);
  return clip.segments.findIndex(({ id }) => id === segmentId);
}

/** The tab 무료 소재. */
export function StockPanel() {
  const clipId = useEditor(({ clip }) => clip?.id);
  const isReady = useStore(chosen, (state) => state.clipId === clipId);
  useEffect(() => {
    const { clip } = editor.get();
    if (isReady || !clip) return;
    const q = defaultSearchQuery(clip, languageNow(), cutIndexAt(clip, playhead.get().seconds));
    chosen.set({ q, typed: '', clipId: clip.id });
  }, [isReady]);
  return isReady && <Finder />;
}

function Finder() {
  const sources = useStore(stockStatus, (state) => state.sources);
  const { q, ...wanted } = useStore(chosen, (state) => state);
  const [typed, setTyped] = useState(wanted.typed);
  const kinds = STOCK_KINDS.filter((each) => stockSourcesOf(each, sources).length > 0);
  const kind = kinds.includes(wanted.kind) ? wanted.kind : (kinds[0] ?? wanted.kind);
  const offered = stockSourcesOf(kind, sources);
  const source = offered.includes(wanted.source) ? wanted.source : (offered[0] ?? wanted.source);
  useEffect(() => {
    const { results, isSearching } = search.get();
    const query = { kind, source, q, page: 1 };
    if (isSearching || !same({ ...results?.query, page: 1 }, query)) void search.searchStock(query);
  }, [kind, source, q]);

  const again = async (page: number) => {
    if (search.get().failure === 'auth') await answerRefusal('auth');
    await search.searchStock({ kind, source, q, page });
  };
  const find = (words: string) => {
    setTyped(words);
    const next = normalizeText(words) ?? words.trim();
    if (next === q) void again(1);
    chosen.set({ q: next, typed: words });
  };
  return (
    <div className={styles.panel}>
      <TextField
        label={STOCK.search}
        placeholder={STOCK.searchHint}
        icon={<Search size={15} />}
        value={typed}
        onChange={setTyped}
        onKeyDown={(event) => event.key === 'Enter' && !event.nativeEvent.isComposing && find(typed)}
      />
      <div className={styles.line}>
        <Segmented
          label={STOCK.kind}
          value={kind}
          choices={kinds.map((value) => ({ value, label: KIND_NAMES[value] }))}
          onChange={(value) => chosen.set({ kind: value })}
        />
        <Select
          label={STOCK.source}
          value={source}
          choices={offered.map((value) => ({ value, label: stockSourceLabel(value) }))}
          onChange={(value) => chosen.set({ source: value })}
        />
      </div>
      <Suggestions current={q} onPick={find} />
      <div className={styles.line}>
        <h3>{!q ? STOCK.popular : wanted.typed ? STOCK.results : STOCK.suggested(q)}</h3>
        {kinds.some((each) => each !== 'gif') && <FillButton />}
      </div>
      {q && !normalizeText(q) ? (
        <PanelState kind="empty" title={STOCK.tooShort} />
      ) : (
        <Results onSearch={again} />
      )}
    </div>
  );
}

function Suggestions({ current, onPick }: { current: string; onPick(words: string): void }) {
  const clip = useClip();
  const cutIndex = usePlayhead(({ seconds }) => cutIndexAt(clip, seconds));
  const suggested = useMemo(() => searchSuggestions(clip, languageNow(), cutIndex), [clip, cutIndex]);
  const recent = useStore(search, (state) => state.recent);
  return (
    <div className={styles.words}>
      {suggested.map(({ label, query, where }) => (
        <button key={query} type="button" aria-pressed={query === current} onClick={() => onPick(query)}>
          {label}
          <small>{typeof where === 'number' ? STOCK.cut(where) : STOCK.where[where]}</small>
        </button>
      ))}
      {recent
        .filter((words) => words !== current && suggested.every(({ query }) => query !== words))
        .map((words) => (
          <button key={words} type="button" title={STOCK.recent} onClick={() => onPick(words)}>
            <History size={12} />
            {words}
          </button>
        ))}
    </div>
  );
}

function Results({ onSearch }: { onSearch(page: number): void }) {
  const { results, isSearching, failure } = useStore(search, (state) => state);
  const why = useEditor(whyNoLayer);
  if (!results?.items.length) {
    if (isSearching) return <PanelState kind="loading" title={STOCK.searching} />;
    if (!failure)
      return (
        <PanelState kind="empty" icon={<SearchX size={24} />} title={STOCK.empty} text={STOCK.emptyNext} />
      );
    const retry = { label: STOCK.retry, onClick: () => onSearch(1) };
    return <PanelState kind="failed" title={searchFailure(failure)} action={retry} />;
  }
  return (
    <>
      {results.stale && <p className={styles.note}>{STOCK.stale}</p>}
      <ul className={styles.tiles} aria-label={STOCK.results}>
        {results.items.map((item) => (
          <StockTile key={item.id} item={item} why={why} />
        ))}
      </ul>
      {failure && (
        <p className={styles.note} role="alert">
          {searchFailure(failure)}
        </p>
      )}
      {results.next && (
        <Button kind="quiet" busy={isSearching} onClick={() => onSearch(results.query.page + 1)}>
          {STOCK.more}
        </Button>
      )}
    </>
  );
}
