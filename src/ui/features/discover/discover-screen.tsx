import { Search } from 'lucide-react';
import { type ReactNode, useEffect } from 'react';
import { SEARCH_TEXT_MAX } from '#channel/discover/discover-request.ts';
import type { VideoRow } from '#channel/discover/found-records.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { failureText } from '#ui/account/signed-call.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { choicesOf, Segmented, Select, TextField } from '#ui/kit/controls/fields.tsx';
import { Check, OutcomeLine } from '#ui/kit/controls/form.tsx';
import { PanelState, Tabs } from '#ui/kit/controls/panel.tsx';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './discover.module.css';
import {
  askAgain,
  discover,
  type Found,
  loadPopular,
  type Result,
  search,
  setFilters,
  setFinder,
} from './discover-store.ts';
import { DISCOVER, DISCOVER_FAILURES, FILTERS } from './ko-discover.ts';
import { ChannelTable, TopChannels, VideoTable } from './tables.tsx';
import { type Saved, useSaved } from './use-saved.ts';
import { SavedVideos, VideoCard } from './video-cards.tsx';

const useDiscover = () => useStore(discover, (state) => state);

export function DiscoverScreen() {
  const { tab, popular } = useDiscover();
  const saved = useSaved();
  const problem = useStore(saved.store, (state) => state.problem);
  useEffect(() => {
    if (tab === 'popular') void loadPopular();
  }, [tab]);
  return (
    <div className={styles.screen}>
      <h1>{DISCOVER.title}</h1>
      <Tabs
        label={DISCOVER.title}
        value={tab}
        tabs={choicesOf(DISCOVER.tabs)}
        toEnds
        onChange={(next) => discover.set({ tab: next })}
      />
      {tab === 'popular' && (
        <>
          <FilterRow />
          {popular && <VideoResults result={popular} saved={saved} />}
        </>
      )}
      {tab === 'search' && <SearchTab saved={saved} />}
      {tab === 'saved' && <SavedVideos saved={saved} />}
      {problem && <Toast text={problem} tone="fail" onClose={() => saved.store.set({ problem: null })} />}
    </div>
  );
}

function SearchTab({ saved }: { saved: Saved }) {
  const { q, isQueryWrong, finder, findsChannels, videos, channels } = useDiscover();
  const isChannels = finder === 'channels';
  return (
    <>
      <form
        className={styles.search}
        onSubmit={(event) => {
          event.preventDefault();
          void search(q);
        }}
      >
        {findsChannels && (
          <Segmented
            label={DISCOVER.finder}
            value={finder}
            choices={choicesOf(DISCOVER.finders)}
            onChange={setFinder}
          />
        )}
        <TextField
          label={DISCOVER.query}
          placeholder={DISCOVER.queryHint}
          icon={<Search size={16} />}
          maxLength={SEARCH_TEXT_MAX}
          value={q}
          wrong={isQueryWrong}
          onChange={(typed) => discover.set({ q: typed })}
        />
        <Button kind="main" type="submit">
          {DISCOVER.search}
        </Button>
      </form>
      {isQueryWrong && <OutcomeLine outcome={{ text: DISCOVER_FAILURES.invalid, failed: true }} />}
      <FilterRow />
      {!isChannels && <TopChannels />}
      {!isChannels && videos && <VideoResults result={videos} saved={saved} />}
      {isChannels && channels && (
        <Results result={channels} none={DISCOVER.noChannels}>
          {(found) => (
            <>
              <ChannelTable found={found} />
              {found.leftToday !== null && (
                <p className={styles.hint}>{DISCOVER.leftToday(found.leftToday)}</p>
              )}
            </>
          )}
        </Results>
      )}
      {!(isChannels ? channels : videos) && (
        <PanelState
          kind="empty"
          icon={<Search size={22} />}
          title={DISCOVER.searchFirst}
          text={DISCOVER.searchFirstNext}
        />
      )}
    </>
  );
}

/** Shows only the filters that apply to the open tab. */
function FilterRow() {
  const { tab, finder, filters, knowsLong, layout } = useDiscover();
  const isSearch = tab === 'search';
  const select = (name: keyof typeof FILTERS) => (
    <Select
      label={FILTERS[name][0]}
      value={filters[name]}
      choices={choicesOf<string>(FILTERS[name][1])}
      onChange={(value) => setFilters({ [name]: value })}
    />
  );
  const check = (name: 'reusable' | 'long') => (
    <Check checked={filters[name]} onChange={(isOn) => setFilters({ [name]: isOn })}>
      {DISCOVER[name]}
    </Check>
  );
  if (isSearch && finder === 'channels') return <div className={styles.filters}>{select('region')}</div>;
  return (
    <div className={styles.filters}>
      {select('region')}
      {select('category')}
      {isSearch && select('order')}
      {(isSearch || filters.reusable) && select('period')}
      {knowsLong && select('lang')}
      {knowsLong && check('long')}
      {check('reusable')}
      <Segmented
        label={DISCOVER.layout}
        value={layout}
        choices={choicesOf(DISCOVER.layouts)}
        onChange={(next) => discover.set({ layout: next })}
      />
    </div>
  );
}

async function signInAndAskAgain() {
  await answerRefusal('auth');
  askAgain();
}

function Results<Row>(props: { result: Result<Row>; none: string; children(found: Found<Row>): ReactNode }) {
  const { result } = props;
  if (result.status === 'loading') return <PanelState kind="loading" title={DISCOVER.loading} />;
  if (result.status === 'ok') {
    if (result.rows.length > 0) return props.children(result);
    return <PanelState kind="empty" title={props.none} text={DISCOVER.noneNext} />;
  }
  const title = failureText(DISCOVER_FAILURES, result.reason);
  if (result.reason === 'off') return <PanelState kind="off" title={title} />;
  const action =
    result.reason === 'auth'
      ? { label: DISCOVER.login, onClick: signInAndAskAgain }
      : { label: DISCOVER.retry, onClick: askAgain };
  return <PanelState kind="failed" title={title} action={action} />;
}

function VideoResults({ result, saved }: { result: Result<VideoRow>; saved: Saved }) {
  const layout = useStore(discover, (state) => state.layout);
  return (
    <Results result={result} none={DISCOVER.noVideos}>
      {(found) => (
        <>
          {found.cc !== undefined && (
            <p className={styles.hint}>{found.cc ? DISCOVER.reusableShown : DISCOVER.reusableUnknown}</p>
          )}
          {layout === 'table' ? (
            <VideoTable found={found} saved={saved} />
          ) : (
            <ul className={styles.cards}>
              {found.rows.map((video) => (
                <VideoCard
                  key={video.id}
                  video={video}
                  saved={saved}
                  onToggle={() => saved.toggleSaved(video, found.fetchedAt)}
                />
              ))}
            </ul>
          )}
        </>
      )}
    </Results>
  );
}
