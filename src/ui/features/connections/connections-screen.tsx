import { CircleHelp } from 'lucide-react';
import { useState } from 'react';
import type { AccountList } from '#channel/publish/requests.ts';
import { dayText } from '#channel/publish/rules/calendar-days.ts';
import { platformsToReconnect } from '#channel/publish/rules/job-reasons.ts';
import { SOCIAL_PLATFORM_KEYS, type SocialPlatform } from '#shared/limits.ts';
import { PLATFORM_NAMES, type SocialAccount } from '#shared/social.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { inbox, ownerOf, shownNotices } from '#ui/features/inbox/inbox-store.ts';
import { expiryOf, revokeReminders } from '#ui/features/posts/post-notices.ts';
import { Offline, SignedInScreen } from '#ui/features/posts/post-parts.tsx';
import { posts, usePosts } from '#ui/features/posts/post-store.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { Chip, PanelState } from '#ui/kit/controls/panel.tsx';
import { useArmed } from '#ui/kit/controls/use-armed.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { ConnectionNotice } from './connection-notice.tsx';
import styles from './connections.module.css';
import { FacebookPages } from './facebook-pages.tsx';
import { CONNECTIONS } from './ko-connections.ts';
import {
  connectedAt,
  connectPlatform,
  disconnectAccount,
  refreshAccounts,
  socialAccounts,
  useSocialAccounts,
} from './social-accounts.ts';

export const ConnectionsScreen = () => (
  <SignedInScreen title={CONNECTIONS.title}>
    <Platforms />
  </SignedInScreen>
);

function Platforms() {
  const { list, isOffline } = useSocialAccounts();
  const lost = platformsToReconnect(usePosts().jobs, connectedAt());
  if (!list)
    return isOffline ? (
      <Offline onRetry={refreshAccounts} />
    ) : (
      <PanelState kind="loading" title={CONNECTIONS.loading} />
    );
  return (
    <>
      <ul className={styles.list}>
        {SOCIAL_PLATFORM_KEYS.map((platform) => (
          <PlatformCard key={platform} platform={platform} list={list} isLost={lost.has(platform)} />
        ))}
      </ul>
      <div className={styles.notice}>
        <ConnectionNotice />
      </div>
    </>
  );
}

async function openGuide(platform: SocialPlatform) {
  const answer = await qxDesktop!.shorts.social.deletionGuide({ platform }).catch(() => null);
  if (!answer?.ok) socialAccounts.set({ outcome: { text: CONNECTIONS.noGuide, failed: true } });
}

function PlatformCard({
  platform,
  list,
  isLost,
}: {
  platform: SocialPlatform;
  list: AccountList;
  isLost: boolean;
}) {
  const working = useStore(socialAccounts, (state) => state.working);
  const owner = ownerOf(useAuth()?.email);
  const isRevokeLeft = useStore(inbox, (all) => revokeReminders(shownNotices(all, owner)).has(platform));
  const [handle, setHandle] = useState('');
  const name = PLATFORM_NAMES[platform];
  const accounts = [...list.accounts, ...(list.heldAccounts ?? [])].filter(
    (each) => each.platform === platform,
  );
  const closed = list.onHold?.includes(platform)
    ? CONNECTIONS.held
    : list.available?.includes(platform) === false && CONNECTIONS.closed;
  const [first] = accounts;
  const isDue = !first || isLost || accounts.some((account) => expiryOf(account, Date.now()));
  return (
    <li className={styles.card} data-platform={platform}>
      <div className={styles.row}>
        <h3>{name}</h3>
        <div className={styles.accounts}>
          {accounts.map((account) => (
            <Account key={account.id} account={account} isLost={isLost} isHeld={Boolean(closed)} />
          ))}
          {closed || (!first && (isRevokeLeft ? CONNECTIONS.revokeLeft : CONNECTIONS.none))}
        </div>
        {platform === 'bluesky' && isDue && !closed && (
          <TextField
            label={CONNECTIONS.handle}
            placeholder={CONNECTIONS.handleHint}
            maxLength={253}
            value={handle}
            onChange={setHandle}
          />
        )}
        {isDue && !closed && (
          <Button
            aria-label={CONNECTIONS.connectTo(name)}
            busy={working === platform}
            off={working !== null && CONNECTIONS.busy}
            onClick={() => connectPlatform(platform, handle)}
          >
            {first ? CONNECTIONS.reconnect : CONNECTIONS.connect}
          </Button>
        )}
        <IconButton
          icon={<CircleHelp size={16} />}
          label={CONNECTIONS.guideOf(name)}
          onClick={() => openGuide(platform)}
        />
      </div>
      {platform === 'facebook' && first && !closed && <FacebookPages key={first.id} accountId={first.id} />}
    </li>
  );
}

function Account({ account, isLost, isHeld }: { account: SocialAccount; isLost: boolean; isHeld: boolean }) {
  const working = useStore(socialAccounts, (state) => state.working);
  const [armed, setArmed] = useArmed('[data-disconnect]');
  const waiting = useStore(
    posts,
    ({ jobs }) =>
      jobs.filter(({ accountId, status }) => accountId === account.id && status === 'queued').length,
  );
  const expiry = isLost ? 'expired' : expiryOf(account, Date.now());
  const end = new Date(account.expiresAt ?? '');
  const day = Number.isNaN(end.getTime()) ? '' : dayText(end);
  return (
    <div className={styles.account}>
      <strong>{account.displayName}</strong>
      {expiry === 'expired' && <Chip tone="fail">{CONNECTIONS.expired}</Chip>}
      {expiry === 'expiring' && <Chip tone="warn">{CONNECTIONS.expiring(day)}</Chip>}
      {!expiry && !isHeld && <Chip tone="ok">{CONNECTIONS.connected}</Chip>}
      {armed && waiting > 0 ? (
        <Chip tone="warn">{CONNECTIONS.stillWaiting(waiting)}</Chip>
      ) : (
        !expiry && day && <span>{CONNECTIONS.until(day)}</span>
      )}
      <Button
        data-disconnect
        kind={armed ? 'danger' : 'quiet'}
        busy={working === account.id}
        off={working !== null && CONNECTIONS.busy}
        onClick={() => (armed ? disconnectAccount(account) : setArmed(account.id))}
      >
        {armed ? CONNECTIONS.disconnectArmed : CONNECTIONS.disconnect}
      </Button>
    </div>
  );
}
