// Messages of the server that cover every screen: notices, required updates, and invitations.

import { useEffect, useRef, useState } from 'react';
import type { AppAction, AppActionAnswer, Notice } from '#server/requests.ts';
import { signOut, useAuth } from '#ui/account/auth-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { pressed } from '#ui/kit/popups/failed-press.ts';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { openPopups } from '#ui/kit/popups/popup-keys.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import styles from './hello.module.css';
import { hello, useAppHello } from './hello-store.ts';
import { INVITE_GATE, NOTICE, VERSION_GATE } from './ko-hello.ts';
import { noticeHost } from './notices.ts';
import { update } from './update-store.ts';

const INVITE_REREAD_MS = 10_000;
const LEVEL_TONES = { info: undefined, warn: 'warn', critical: 'fail' } as const;

const act = (action: AppAction) => qxDesktop!.shorts.appHello.act(action);

function NoticeCard({ notice }: { notice: Notice }) {
  const { id, title, body, level, linkLabel } = notice;
  const close = () => noticeHost.close(notice);
  return (
    <Dialog
      kind="notice"
      title={title}
      above={<Chip tone={LEVEL_TONES[level]}>{NOTICE.levels[level]}</Chip>}
      data-notice-level={level}
      onClose={level === 'critical' ? undefined : close}
      closesOutside
      actions={
        <>
          {linkLabel && (
            <Button onClick={() => pressed(act({ do: 'notice-link', id }), 'page')}>{linkLabel}</Button>
          )}
          <Button kind="main" data-start onClick={close}>
            {NOTICE.okay}
          </Button>
        </>
      }
    >
      {body && <p className={styles.body}>{body}</p>}
    </Dialog>
  );
}

function NoticeHost({ isGated }: { isGated: boolean }) {
  const view = useAppHello();
  const blocked = useStore(openPopups, (open) => open.update + open.invite > 0) || isGated;
  const shown = useStore(noticeHost, (state) => state.shown);
  useEffect(() => {
    if (view) noticeHost.take(view, blocked);
  }, [view, blocked]);
  return shown && <NoticeCard key={shown.id} notice={shown} />;
}

function updateOutcomeOf(answer: AppActionAnswer | null) {
  if (answer?.ok) return 'restart';
  if (answer?.blocked) return 'busy';
  return answer?.auto === false ? 'manual' : 'failed';
}

function VersionGate({ running, needed }: { running: string; needed: string }) {
  const [step, setStep] = useState<'working' | ReturnType<typeof updateOutcomeOf> | null>(null);
  const state = useStore(update, (all) => all.state);
  const download = useRef<HTMLButtonElement>(null);
  const start = async () => {
    setStep('working');
    const outcome = updateOutcomeOf(await act({ do: 'update' }).catch(() => null));
    setStep(outcome);
    if (outcome === 'manual' || outcome === 'failed') download.current?.focus();
  };
  const phase = step === 'working' && state?.phase;
  let line: string = step ? VERSION_GATE[step] : VERSION_GATE.kept;
  if (phase === 'downloading') line += ` · ${runningPercent(state!.downloadPercent)}%`;
  if (phase === 'downloaded') line = VERSION_GATE.restart;
  return (
    <Dialog
      kind="update"
      role="alertdialog"
      title={VERSION_GATE.title}
      actions={
        <>
          <Button kind="quiet" onClick={() => pressed(act({ do: 'quit' }))}>
            {VERSION_GATE.quit}
          </Button>
          <Button ref={download} onClick={() => pressed(act({ do: 'download' }), 'page')}>
            {VERSION_GATE.download}
          </Button>
          <Button kind="main" data-start busy={step === 'working' || step === 'restart'} onClick={start}>
            {VERSION_GATE.update}
          </Button>
        </>
      }
    >
      <p>{VERSION_GATE.versions(running, needed)}</p>
      <p aria-live="polite">{line}</p>
    </Dialog>
  );
}

/** Shows nothing when the account can't be read. */
function InviteGate() {
  const [isShown, setShown] = useState(false);
  useEffect(() => {
    let isMounted = true;
    let isGated = false;
    let readAt = 0;
    const read = async () => {
      readAt = Date.now();
      const answer = await qxDesktop!.shorts.account.get().catch(() => null);
      if (answer) isGated = answer.ok && answer.account.invited === false;
      if (isMounted) setShown(isGated);
    };
    const reread = () => isGated && Date.now() - readAt >= INVITE_REREAD_MS && read();
    void read();
    window.addEventListener('focus', reread);
    return () => {
      isMounted = false;
      window.removeEventListener('focus', reread);
    };
  }, []);
  if (!isShown) return null;
  return (
    <Dialog
      kind="invite"
      role="alertdialog"
      title={INVITE_GATE.title}
      aria-description={INVITE_GATE.body}
      actions={
        <Button kind="main" onClick={() => signOut()}>
          {INVITE_GATE.logout}
        </Button>
      }
    >
      <p>{INVITE_GATE.body}</p>
    </Dialog>
  );
}

export function HelloGates() {
  const { view, gate } = useStore(hello, (state) => state);
  const user = useAuth();
  const needed = gate === 'show' && view?.hello?.minVersion;
  return (
    <>
      {needed && <VersionGate running={view.version || '0.0.0'} needed={needed} />}
      {user?.signedIn && view?.fresh && view.hello?.inviteOnly && <InviteGate key={user.email} />}
      <NoticeHost isGated={gate === 'show'} />
    </>
  );
}
