import { Circle, CircleCheck } from 'lucide-react';
import type { AccountList } from '#channel/publish/requests.ts';
import { jobReasonOf } from '#channel/publish/rules/job-reasons.ts';
import { dayOfPost, isMarkOf, scheduledPosts } from '#channel/publish/rules/publish-seen.ts';
import type { CreatorState } from '#channel/publish/rules/tiktok-review.ts';
import { PLATFORM_NAMES, type SocialAccount } from '#shared/social.ts';
import { ConnectionNotice } from '#ui/features/connections/connection-notice.tsx';
import { CONNECTIONS } from '#ui/features/connections/ko-connections.ts';
import { connectPlatform, socialAccounts } from '#ui/features/connections/social-accounts.ts';
import { POSTS } from '#ui/features/posts/ko-posts.ts';
import { expiryOf } from '#ui/features/posts/post-notices.ts';
import { ToneLine } from '#ui/features/posts/post-parts.tsx';
import { posts } from '#ui/features/posts/post-store.ts';
import { ScheduledPosts } from '#ui/features/posts/scheduled-posts.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { go } from '#ui/places/place.ts';
import { PUBLISH, TIKTOK } from './ko-publish.ts';
import styles from './publish.module.css';
import { refreshSeen } from './publish-run.ts';
import { changeSet, type PublishSet, wasSent } from './publish-store.ts';

/** The earlier posts that sending this set to an account would repeat. */
export function marksFor(set: Pick<PublishSet, 'marks' | 'sent'>, account: SocialAccount) {
  const connected = socialAccounts.get().list?.accounts ?? [];
  return Object.entries(set.marks ?? {})
    .flatMap(([path, marks]) => (wasSent(set, path, account.id) ? [] : marks))
    .filter((mark) => isMarkOf(mark, account, connected))
    .sort((one, other) => Date.parse(one.at) - Date.parse(other.at));
}

/** Why an account can't be used now. */
export function accountBlock(
  account: SocialAccount,
  creator: CreatorState | null,
): 'reconnect' | 'cannot' | null {
  const state = account.platform === 'tiktok' ? creator : null;
  if (state?.kind === 'reconnect' || expiryOf(account, Date.now()) === 'expired') return 'reconnect';
  return state?.kind === 'ok' && !state.info.canPost ? 'cannot' : null;
}

interface ChipsProps {
  set: PublishSet;
  list: AccountList;
  creator: CreatorState | null;
}

export function AccountChips({ set, list, creator }: ChipsProps) {
  return (
    <section className={styles.card}>
      <div className={styles.line}>
        <h3>{PUBLISH.accounts}</h3>
        <Button
          kind={list.accounts.length > 0 ? 'quiet' : 'plain'}
          onClick={() => go({ screen: 'connections' })}
        >
          {PUBLISH.connect}
        </Button>
      </div>
      {list.accounts.length === 0 && <small>{PUBLISH.noAccounts}</small>}
      {list.accounts.map((account) => (
        <PlatformChip key={account.id} account={account} set={set} list={list} creator={creator} />
      ))}
      <ScheduledPosts
        marks={list.accounts.flatMap((account) => marksFor(set, account))}
        onCanceled={refreshSeen}
      />
      {set.areMarksBroken && <ToneLine tone="plain">{POSTS.ledgerBroken}</ToneLine>}
      <ConnectionNotice />
    </section>
  );
}

function PlatformChip({ account, set, list, creator }: ChipsProps & { account: SocialAccount }) {
  const { id, platform } = account;
  const working = useStore(socialAccounts, (state) => state.working);
  const jobs = useStore(posts, (state) => state.jobs);
  const name = PLATFORM_NAMES[platform];
  const block = accountBlock(account, creator);
  if (block === 'reconnect') {
    // An account on another Bluesky server needs its handle, which the connections screen asks for.
    const needsHandle = platform === 'bluesky';
    return (
      <Button
        busy={working !== null}
        onClick={() => (needsHandle ? go({ screen: 'connections' }) : connectPlatform(platform))}
      >
        {CONNECTIONS.connectTo(name)}
      </Button>
    );
  }
  const chosen = set.chosen ?? [];
  const isChosen = chosen.includes(id) && !block;
  const mark = marksFor(set, account).at(-1);
  const toggle = () =>
    changeSet({
      chosen: isChosen ? chosen.filter((other) => other !== id) : [...chosen, id],
      // Selecting an account with an earlier post of this video requires a new confirmation.
      form: { ...set.form, agreed: set.form.agreed && !mark },
    });
  const nickname = platform === 'tiktok' && creator?.kind === 'ok' && creator.info.nickname;
  const left = platform === 'youtube' ? list.dailyLeft?.youtube : undefined;
  const waiting = jobs.filter(
    (job) => job.platform === platform && job.status === 'queued' && jobReasonOf(job.errorCode) === 'quota',
  ).length;
  const isShort = left === 0 || waiting > 0;
  const isSure =
    mark?.state === 'ok' &&
    !mark.byHand &&
    jobs.some((job) => job.id === mark.jobId && job.status !== 'failed');
  const isScheduled = mark !== undefined && scheduledPosts([mark], jobs, Date.now()).length > 0;
  const seen = mark && (isScheduled ? PUBLISH.scheduled : PUBLISH.seen(dayOfPost(mark, jobs)));
  return (
    <Button
      className={styles.account}
      data-account={platform}
      pressed={isChosen}
      off={block && TIKTOK.cannotPost}
      onClick={toggle}
    >
      {isChosen ? <CircleCheck size={16} /> : <Circle size={16} />}
      <b>{name}</b>
      <span>{nickname || account.displayName?.trim()}</span>
      {mark && (
        <span title={isSure ? PUBLISH.seenSure : mark.byHand ? PUBLISH.seenByHand : PUBLISH.seenUnsure}>
          <Chip tone="warn">{isSure ? seen : PUBLISH.unsure}</Chip>
        </span>
      )}
      {left !== undefined && (!mark || (isChosen && isShort)) && (
        <span title={PUBLISH.leftHelp(waiting)}>
          <Chip tone={isShort ? 'warn' : undefined}>{PUBLISH.left(left)}</Chip>
        </span>
      )}
    </Button>
  );
}
