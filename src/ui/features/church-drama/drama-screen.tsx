import { Drama } from 'lucide-react';
import { useEffect } from 'react';
import { auth } from '#ui/account/auth-store.ts';
import { ScreenHead } from '#ui/features/church-home/screen-head.tsx';
import { ServerLine } from '#ui/features/church-home/server-line.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import type { Place } from '#ui/places/place.ts';
import styles from './drama.module.css';
import { SCREEN } from './ko-drama.ts';
import { NewDrama } from './new-drama.tsx';
import { RunCard } from './run-card.tsx';
import { reloadRuns, runsStore } from './runs-store.ts';

export function DramaScreen({ place }: { place: Place }) {
  const runs = useStore(runsStore, (state) => state.runs);
  const isUnlisted = useStore(runsStore, (state) => state.isUnlisted);
  const email = useStore(auth, (known) => known.state?.email);
  // biome-ignore lint/correctness/useExhaustiveDependencies: why a run has stopped may depend on who is signed in
  useEffect(() => void reloadRuns(), [email]);
  return (
    <div className={styles.screen}>
      <ScreenHead title={SCREEN.title} hint={SCREEN.hint} />
      <ServerLine what={SCREEN.making} />
      <NewDrama place={place} hasRuns={Boolean(runs?.length)} />
      <section className={styles.runs} aria-label={SCREEN.runs}>
        <h2>{SCREEN.runs}</h2>
        {isUnlisted && (
          <PanelState
            kind="failed"
            title={SCREEN.unlisted}
            action={{ label: SCREEN.retry, onClick: reloadRuns }}
          />
        )}
        {!runs && !isUnlisted && <PanelState kind="loading" title={SCREEN.loading} />}
        {runs?.length === 0 && (
          <PanelState kind="empty" icon={<Drama size={28} />} title={SCREEN.empty} text={SCREEN.emptyHint} />
        )}
        {runs?.map((run, at) => (
          <RunCard key={run.runId} run={run} isNewest={at === 0} />
        ))}
      </section>
    </div>
  );
}
