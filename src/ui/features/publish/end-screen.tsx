import { useState } from 'react';
import { jobTone } from '#channel/publish/rules/job-reasons.ts';
import {
  hasSucceeded,
  mayRepeat,
  mayUploadByHand,
  type PublishResult,
  platformResults,
  resultLabel,
  withLedger,
} from '#channel/publish/rules/publish-results.ts';
import { PLATFORM_NAMES } from '#shared/social.ts';
import { useEarlierFilms } from '#ui/features/posts/earlier-posts.ts';
import { POSTS } from '#ui/features/posts/ko-posts.ts';
import { HandUploadButton, PostLink, ToneLine } from '#ui/features/posts/post-parts.tsx';
import { usePosts, useSendGuard } from '#ui/features/posts/post-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { type Outcome, OutcomeLine } from '#ui/kit/controls/form.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { go } from '#ui/places/place.ts';
import { PUBLISH } from './ko-publish.ts';
import styles from './publish.module.css';
import { changeResult, goesOutAtOnce, retryResults, stopSending } from './publish-run.ts';
import { publishing } from './publish-store.ts';

export function SendingLine() {
  const sending = useStore(publishing, (state) => state.sending);
  if (!sending) return null;
  const { done, all, isStopping } = sending;
  return (
    <div className={styles.stack} role="status">
      <ToneLine tone="busy">{PUBLISH.sending(done, all)}</ToneLine>
      <small>{PUBLISH.keepOpen}</small>
      <Button busy={isStopping} onClick={stopSending}>
        {PUBLISH.stop}
      </Button>
    </div>
  );
}

export function EndScreen({ sent, note }: { sent: readonly PublishResult[]; note: string | null }) {
  const { isOffline, ledger } = usePosts();
  const results = sent.map((result) => withLedger(result, ledger, Date.now()));
  const earlierOf = useEarlierFilms();
  const off = useSendGuard() && POSTS.sendingOther;
  const isSending = useStore(publishing, ({ sending }) => sending !== null);
  const repeats = results.filter(mayRepeat);
  const isMany = results.some(({ item }) => item > 0);
  const unsaved = !off && ledger.isUnsaved && POSTS.ledgerUnsaved;
  const failure = note ?? (isOffline ? `${POSTS.offline}. ${POSTS.offlineNext}` : unsaved);
  return (
    <div className={styles.end}>
      <div className={styles.line}>
        <h2>
          {results.every((result) => hasSucceeded(result) || result.byHand) ? PUBLISH.sent : PUBLISH.partly}
        </h2>
        <Button onClick={() => go({ screen: 'schedule', id: results.find(({ job }) => job)?.job?.id })}>
          {PUBLISH.calendar}
        </Button>
        {repeats.length > 0 && (
          <Button data-again kind="main" busy={isSending} off={off} onClick={() => retryResults(repeats)}>
            {repeats.every(goesOutAtOnce) ? POSTS.now : POSTS.again}
          </Button>
        )}
      </div>
      <SendingLine />
      <OutcomeLine outcome={failure ? { text: failure, failed: true } : null} />
      {platformResults(results).map(({ platform, label, results: own }) => (
        <section key={platform} className={styles.card} data-results={platform}>
          <div className={styles.line}>
            <h3>{PLATFORM_NAMES[platform]}</h3>
            {isMany && <span className="figures">{label}</span>}
          </div>
          {own.map((result) => (
            <ResultRow
              key={`${result.item} ${result.payload.accountId}`}
              result={result}
              isEarlier={earlierOf(result.job) !== null}
              off={off}
            />
          ))}
        </section>
      ))}
    </div>
  );
}

interface ResultRowProps {
  result: PublishResult;
  /** The clip was corrected since. */
  isEarlier: boolean;
  off: string | false;
}

function ResultRow({ result, isEarlier, off }: ResultRowProps) {
  const { payload, job } = result;
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const now = Date.now();
  const tell = (told: Outcome) => {
    setOutcome(told);
    if (told.failed) return;
    changeResult(result, {
      byHand: true,
      job: job?.status === 'queued' ? { ...job, status: 'canceled' } : job,
    });
  };
  return (
    <div>
      <div className={styles.result}>
        <strong title={payload.title}>{payload.title}</strong>
        <ToneLine tone={result.byHand ? 'wait' : jobTone(result, now)}>{resultLabel(result, now)}</ToneLine>
        {isEarlier && <Chip tone="warn">{POSTS.earlierFilm}</Chip>}
        <PostLink job={job} />
        {mayUploadByHand(result, now) && (
          <HandUploadButton
            platform={payload.platform}
            job={job}
            texts={payload}
            off={off}
            filePath={payload.filePath}
            onOutcome={tell}
          />
        )}
      </div>
      <OutcomeLine outcome={outcome} />
    </div>
  );
}
