import { useState } from 'react';
import type { CrashMarker } from '#diagnostics/crash-marker.ts';
import { failed } from '#shared/answer.ts';
import { useAuth } from '#ui/account/auth-store.ts';
import { openSheet } from '#ui/account/sheets.ts';
import { HomeLine } from '#ui/features/home/home-lines-view.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { type Outcome, OutcomeLine, useAnswer } from '#ui/kit/controls/form.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './feedback.module.css';
import { copyDiagnostics, failureText, readContact } from './feedback-store.ts';
import { DIAG_COPY, INQUIRY, START_NOTES } from './ko-feedback.ts';
import { startNotes } from './start-notes.ts';

function CrashLine({ crash }: { crash: CrashMarker }) {
  const [contact] = useAnswer(readContact);
  const [step, setStep] = useState<'sending' | 'sent' | null>(null);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const report = async () => {
    setStep('sending');
    const answer = await qxDesktop!.shorts.diag.sendCrash().catch(() => failed('failed'));
    setStep(answer.ok ? 'sent' : null);
    setOutcome(
      answer.ok ? { text: START_NOTES.reported } : { text: failureText(answer.reason), failed: true },
    );
  };
  const canReport = contact?.send && step !== 'sent';
  return (
    <HomeLine
      text={crash.kind === 'uncaught' ? START_NOTES.erred : START_NOTES.closed}
      detail={canReport ? START_NOTES.only : undefined}
    >
      <OutcomeLine outcome={outcome} />
      <div className={styles.buttons}>
        {canReport && (
          <Button busy={step === 'sending'} onClick={report}>
            {START_NOTES.report}
          </Button>
        )}
        {contact?.send === false && (
          <Button onClick={() => copyDiagnostics().then(setOutcome)}>{DIAG_COPY.copy}</Button>
        )}
        <Button kind="quiet" onClick={() => startNotes.set({ crash: null })}>
          {START_NOTES.close}
        </Button>
      </div>
    </HomeLine>
  );
}

function UserDataLine({ note }: { note: 'both-have-data' | 'relogin' }) {
  const user = useAuth();
  const [hasFailed, setFailed] = useState(false);
  if (note === 'relogin' && (!user?.loginConfigured || user.signedIn)) return null;
  const openOld = async () =>
    setFailed(!(await qxDesktop!.shorts.diag.openOldUserData().catch(() => null))?.ok);
  return (
    <HomeLine text={START_NOTES[note]} detail={hasFailed ? START_NOTES.notOpened : undefined}>
      <div className={styles.buttons}>
        {note === 'relogin' ? (
          <Button onClick={() => openSheet('sign-in')}>{INQUIRY.login}</Button>
        ) : (
          <Button onClick={openOld}>{START_NOTES.openOld}</Button>
        )}
        <Button kind="quiet" onClick={() => startNotes.set({ note: null })}>
          {START_NOTES.close}
        </Button>
      </div>
    </HomeLine>
  );
}

export function StartNoteLines() {
  const { crash, note } = useStore(startNotes, (state) => state);
  return (
    <>
      {crash && <CrashLine crash={crash} />}
      {note && <UserDataLine note={note} />}
    </>
  );
}
