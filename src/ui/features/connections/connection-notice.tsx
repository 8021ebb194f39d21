import { PLATFORM_NAMES } from '#shared/social.ts';
import { ToneLine } from '#ui/features/posts/post-parts.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './connections.module.css';
import { CONNECTIONS } from './ko-connections.ts';
import { socialAccounts, stopWaiting } from './social-accounts.ts';

export function ConnectionNotice() {
  const { pending, outcome } = useStore(socialAccounts, (state) => state);
  if (!pending) return <OutcomeLine outcome={outcome} />;
  return (
    <div className={styles.waiting} role="status">
      <ToneLine tone="busy">{CONNECTIONS.waiting(PLATFORM_NAMES[pending.platform])}</ToneLine>
      <Button kind="quiet" onClick={stopWaiting}>
        {CONNECTIONS.stopWaiting}
      </Button>
    </div>
  );
}
