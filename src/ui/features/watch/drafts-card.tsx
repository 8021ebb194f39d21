import { useEffect, useState } from 'react';
import { AUTO_CLIPS } from '#channel/drafts/draft-rules.ts';
import type { AutoDraftRun, RunNowAnswer } from '#channel/drafts/requests.ts';
import { SAMPLES } from '#editing/proposals/samples.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { answerRefusal, settleForUnattended } from '#ui/account/sheets.ts';
import { drafts } from '#ui/features/home/draft-store.ts';
import { autoDraftRunLine } from '#ui/features/home/home-lines.ts';
import { intake } from '#ui/features/home/home-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { type Outcome, OutcomeLine } from '#ui/kit/controls/form.tsx';
import { type ExampleChip, PageExample } from '#ui/kit/controls/page-example.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { goHome } from '#ui/places/place.ts';
import { DRAFTS, EXAMPLE, RUN_REFUSALS } from './ko-watch.ts';
import styles from './watch.module.css';

/** `scripts/draft-pictures.mjs` draws the stills of the drafts. */
const CHIPS: readonly ExampleChip[] = SAMPLES.map(({ id, kind, title, picture }) => ({
  id,
  name: kind,
  before: { name: EXAMPLE.before, pictures: [picture] },
  after: {
    name: EXAMPLE.after,
    pictures: Array.from({ length: AUTO_CLIPS }, (_, place) => `./samples/${id}-draft-${place + 1}.webp`),
    tall: true,
  },
  line: EXAMPLE.lines[id],
  credit: EXAMPLE.credit(title),
}));

/** Tries once more after the user has solved the problem. */
async function runNow(): Promise<Outcome> {
  const ask = () =>
    qxDesktop!.shorts.autoDraft.runNow().catch((): RunNowAnswer => ({ ok: false, reason: 'failed' }));
  let answer = await ask();
  if (!answer.ok && answer.reason === 'login' && (await answerRefusal('auth')).next === 'retry')
    answer = await ask();
  if (!answer.ok && answer.reason === 'consent' && (await settleForUnattended())) answer = await ask();
  return answer.ok ? { text: DRAFTS.queued } : { text: RUN_REFUSALS[answer.reason], failed: true };
}

/** Reads the runs again whenever the drafts' state changes. Null until the first read has ended. */
function useRuns(state: unknown) {
  const [runs, setRuns] = useState<AutoDraftRun[] | 'unread' | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    qxDesktop!.shorts.autoDraft.runs().then(setRuns, () => setRuns('unread'));
  }, [state]);
  return runs;
}

export function DraftsCard({ isOn }: { isOn: boolean }) {
  const state = useStore(drafts, (own) => own.state);
  const isSignedOut = useAuth()?.signedIn === false;
  const runs = useRuns(state);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const [isAsking, setAsking] = useState(false);
  const [chipId, setChipId] = useState('');
  const [wantsExample, setExample] = useState<boolean | null>(null);
  const showsExample = wantsExample ?? runs?.length === 0;

  const run = async () => {
    setAsking(true);
    setOutcome(await runNow());
    setAsking(false);
  };
  const trySample = (id: string) => {
    goHome();
    void intake.trySample(id);
  };
  const doing = [state?.working && DRAFTS.working, state?.queued && DRAFTS.waiting(state.queued)].filter(
    Boolean,
  );

  return (
    <section className={styles.group}>
      <header>
        <h2>{DRAFTS.title}</h2>
        {!showsExample && (
          <Button kind="quiet" onClick={() => setExample(true)}>
            {DRAFTS.example}
          </Button>
        )}
        <Button busy={isAsking} off={!isOn && DRAFTS.switchFirst} onClick={run}>
          {DRAFTS.runNow}
        </Button>
      </header>
      <p>{DRAFTS.lead}</p>
      {isOn && isSignedOut && <p className={styles.warn}>{DRAFTS.signedOut}</p>}
      {(outcome?.failed || doing.length > 0) && <OutcomeLine outcome={outcome} />}
      {showsExample && (
        <PageExample
          chips={CHIPS}
          chipId={chipId}
          onPick={setChipId}
          onTry={trySample}
          onClose={() => setExample(false)}
        />
      )}
      {runs && (
        <ul className={styles.card} aria-label={DRAFTS.log}>
          {doing.length > 0 && (
            <li className={styles.run} role="status">
              <Spinner />
              {doing.join(' · ')}
            </li>
          )}
          {runs === 'unread' ? (
            <li className={styles.run}>{DRAFTS.unreadRuns}</li>
          ) : (
            runs.map((one, place) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: lines have no ids, and two may be alike
              <li key={place} className={styles.run} data-result={one.result}>
                {autoDraftRunLine(one)}
              </li>
            ))
          )}
          {runs.length === 0 && doing.length === 0 && <li className={styles.run}>{DRAFTS.noRuns}</li>}
        </ul>
      )}
    </section>
  );
}
