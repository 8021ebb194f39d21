import { useState } from 'react';
import type { ConsentKind } from '#server/consent/consent-meta.ts';
import { auth, refreshAuth, signOut } from '#ui/account/auth-store.ts';
import { FORM, QUESTIONS, TERMS } from '#ui/account/ko-sign-in.ts';
import { endSheets, openSheet, type SheetEnd, sheets, termsSheetDue } from '#ui/account/sheets.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { Dialog, Toast } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './sign-in.module.css';
import { SignInForm } from './sign-in-form.tsx';
import { NOTHING_TICKED, TermsLines } from './terms-lines.tsx';

interface SheetProps {
  canLocal: boolean;
  end: (how: SheetEnd) => void;
}

/** Runs an action that may take a while or fail. */
function useAttempt(work: () => Promise<boolean>, onDone: () => void) {
  const [step, setStep] = useState<'busy' | 'failed' | null>(null);
  const attempt = async () => {
    setStep('busy');
    if (await work().catch(() => false)) onDone();
    else setStep('failed');
  };
  return [step, attempt] as const;
}

const LocalButton = ({ canLocal, end }: SheetProps) =>
  canLocal && <Button onClick={() => end('local')}>{TERMS.local}</Button>;

function TermsSheet({ canLocal, end }: SheetProps) {
  const [ticks, setTicks] = useState(NOTHING_TICKED);
  const [step, agree] = useAttempt(
    async () => {
      // Consent that couldn't be saved to the account still counts for this session.
      await qxDesktop!.shorts.consent.set(ticks);
      await refreshAuth();
      return true;
    },
    () => end('yes'),
  );
  const leave = () => {
    signOut();
    end('yes');
  };
  return (
    <Dialog
      kind="consent"
      wide
      title={TERMS.title}
      actions={
        <>
          <Button kind="quiet" onClick={leave}>
            {TERMS.signOut}
          </Button>
          <LocalButton canLocal={canLocal} end={end} />
          <Button kind="main" off={!ticks.terms && FORM.needTerms} busy={step === 'busy'} onClick={agree}>
            {TERMS.yes}
          </Button>
        </>
      }
    >
      <p>{TERMS.text}</p>
      <div className={styles.inSheet}>
        <TermsLines ticks={ticks} onChange={setTicks} />
        <OutcomeLine outcome={step === 'failed' ? { text: TERMS.failed, failed: true } : null} />
      </div>
    </Dialog>
  );
}

function UnreadableSheet({ canLocal, end }: SheetProps) {
  const [step, retry] = useAttempt(
    async () => (await termsSheetDue()) !== 'unreadable',
    () => end('yes'),
  );
  return (
    <Dialog
      kind="consent"
      title={TERMS.unreadable}
      onClose={() => end('no')}
      actions={
        <>
          <LocalButton canLocal={canLocal} end={end} />
          <Button kind="main" busy={step === 'busy'} onClick={retry}>
            {TERMS.retry}
          </Button>
        </>
      }
    >
      <p>{step === 'failed' ? TERMS.stillUnreadable : TERMS.unreadableText}</p>
    </Dialog>
  );
}

/** The "no" button has the focus, so that an accidental Enter confirms nothing. */
function QuestionSheet({ kind, end }: { kind: ConsentKind; end: SheetProps['end'] }) {
  const { title, text, yes, no } = QUESTIONS[kind];
  return (
    <Dialog
      kind="consent"
      title={title}
      onClose={() => end('no')}
      actions={
        <>
          <Button onClick={() => end('no')}>{no}</Button>
          <Button kind="main" onClick={() => end('yes')}>
            {yes}
          </Button>
        </>
      }
    >
      <p>{text}</p>
    </Dialog>
  );
}

export function Sheets() {
  const waiting = useStore(sheets, (state) => state.waiting);
  if (!waiting[0]) return null;
  const { id, kind } = waiting[0];
  const end = (how: SheetEnd) => endSheets(kind, how);
  const canLocal = waiting.some((sheet) => sheet.kind === kind && sheet.canLocal);
  if (kind === 'terms') return <TermsSheet key={id} canLocal={canLocal} end={end} />;
  if (kind === 'unreadable') return <UnreadableSheet key={id} canLocal={canLocal} end={end} />;
  if (kind !== 'sign-in') return <QuestionSheet key={id} kind={kind} end={end} />;
  return (
    <Dialog kind="consent" wide title={FORM.title} onClose={() => end('no')}>
      <p>{FORM.why}</p>
      <div className={styles.inSheet}>
        <SignInForm />
      </div>
    </Dialog>
  );
}

export function LostSignInToast() {
  const hush = () => auth.set({ isLost: false });
  return (
    <Toast
      text={FORM.lost}
      action={{ label: FORM.title, onClick: () => void openSheet('sign-in') }}
      onClose={hush}
    />
  );
}
