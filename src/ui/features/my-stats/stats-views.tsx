import { RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import { countedMarks } from '#channel/publish/rules/publish-seen.ts';
import type { MyStatsView } from '#channel/stats/requests.ts';
import type { LibraryItem } from '#exports/library/requests.ts';
import { failureText, signedCall } from '#ui/account/signed-call.ts';
import { dateText } from '#ui/features/home/home-lines.ts';
import { posts } from '#ui/features/posts/post-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { countText } from '#ui/kit/words/count-text.ts';
import { STATS, STATS_FAILURES } from './ko-my-stats.ts';
import styles from './stats.module.css';

const SAID_MS = 5000;

const stats = createStore({ view: null as MyStatsView | null });

const readStats = () =>
  qxDesktop!.shorts.myStats.get().then(
    (view) => stats.set({ view }),
    () => {},
  );

/** The totals of all YouTube posts of this video. */
export function RowFigures({ item }: { item: LibraryItem }) {
  const items = useStore(stats, ({ view }) => view?.items);
  const jobs = useStore(posts, (all) => all.jobs);
  const jobIds = new Set(countedMarks(item.marks, jobs).map(({ jobId }) => jobId));
  const own = [...jobIds].flatMap((id) => items?.[id ?? ''] ?? []);
  const counted = own.filter((post) => post.state === 'ok');
  if (counted.length === 0)
    return own.some(({ state }) => state === 'gone') && <span className={styles.figures}>{STATS.gone}</span>;
  const total = (counts: number[]) => countText(counts.reduce((sum, count) => sum + count));
  const likes = counted.flatMap((post) => post.likes ?? []);
  return (
    <span className={styles.figures} title={STATS.source}>
      {STATS.views(total(counted.map(({ views }) => views)))}
      {likes.length > 0 && ` · ${STATS.likes(total(likes))}`}
    </span>
  );
}

export function RefreshFigures() {
  const view = useStore(stats, (state) => state.view);
  const [isBusy, setBusy] = useState(false);
  const [isLimited, setLimited] = useState(false);
  const [said, setSaid] = useState<Outcome | null>(null);
  useEffect(() => {
    void readStats();
    // The statistics may have been refreshed meanwhile.
    window.addEventListener('focus', readStats);
    return () => window.removeEventListener('focus', readStats);
  }, []);
  useEffect(() => {
    if (!said) return;
    const timer = setTimeout(setSaid, SAID_MS, null);
    return () => clearTimeout(timer);
  }, [said]);

  const refreshMyStats = async () => {
    setBusy(true);
    setSaid(null);
    const answer = await signedCall(qxDesktop!.shorts.myStats.refresh);
    await readStats();
    setBusy(false);
    if (answer.ok) return setSaid(answer.recent ? { text: STATS.recent } : null);
    setLimited(answer.reason === 'limit');
    setSaid({ text: failureText(STATS_FAILURES, answer.reason), failed: true });
  };

  if (!view?.rows.length) return null;
  const asOf = view.fetchedAt && STATS.asOf(dateText(view.fetchedAt, new Date()), view.stale);
  return (
    <>
      <span className={styles.figures}>{view.ok ? asOf : STATS.unreadable}</span>
      <Button
        icon={<RefreshCw size={16} />}
        busy={isBusy}
        off={isLimited && STATS_FAILURES.limit}
        onClick={refreshMyStats}
      >
        {STATS.refresh}
      </Button>
      {said && <Toast text={said.text} tone={said.failed ? 'fail' : undefined} />}
    </>
  );
}
