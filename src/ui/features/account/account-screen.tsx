/*
 * Draws the settings screen from the sign-in state in the auth store. That state decides which
 * groups appear: the account or a sign-in form at the top, the rows that need a server, and the
 * deletion row for signed-in users. Most rows load their own data and answer nothing until it is
 * there, so the screen fills in piece by piece. The result of a deletion is the exception: it is
 * kept at the top and shown as a toast.
 */
import { type ReactNode, useState } from 'react';
import type { PublicAuthState } from '#server/requests.ts';
import { localMonth } from '#shared/local-time.ts';
import { signOut, useAuth } from '#ui/account/auth-store.ts';
import { FORM } from '#ui/account/ko-sign-in.ts';
import { openSheet } from '#ui/account/sheets.ts';
import { copyDiagnostics, openFeedback } from '#ui/features/feedback/feedback-store.ts';
import { InquiryList } from '#ui/features/feedback/inquiry-list.tsx';
import { DIAG_COPY, FEEDBACK } from '#ui/features/feedback/ko-feedback.ts';
import { VersionLine } from '#ui/features/hello/update-window.tsx';
import { SignInForm } from '#ui/features/sign-in/sign-in-form.tsx';
import { PolicyLinks } from '#ui/features/sign-in/terms-lines.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { type Outcome, OutcomeLine, SettingRow, useAnswer } from '#ui/kit/controls/form.tsx';
import { Toast } from '#ui/kit/popups/popup.tsx';
import styles from './account.module.css';
import { usageLine } from './account-lines.ts';
import { DeletionRow } from './deletion-row.tsx';
import { DictionaryRow } from './dictionary-row.tsx';
import { ACCOUNT, USAGE } from './ko-account.ts';
import {
  AutoRecommendRow,
  FontStepRow,
  LicenseList,
  PlatesRow,
  SourcesRow,
  SpeechModelRow,
  TelemetryRow,
} from './setting-rows.tsx';

/**
 * The month is worked out at each call and in local time, so a screen opened after midnight on the
 * first asks for the new month.
 */
const readUsage = () => qxDesktop!.shorts.usageLog.list({ month: localMonth(new Date()) });

function Group({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <section className={styles.group}>
      {title && <h3>{title}</h3>}
      <div className={styles.card}>{children}</div>
    </section>
  );
}

function UsageRow() {
  const [rows] = useAnswer(readUsage);
  // Draws nothing until the rows arrive. An empty list is still truthy, so a month without use
  // shows its own sentence.
  return rows && <SettingRow name={USAGE.name} note={usageLine(rows)} />;
}

function DiagnosticsRow() {
  // Once a copy has been tried, its outcome stands in place of the note for as long as this row is
  // mounted.
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  return (
    <SettingRow name={ACCOUNT.diag} note={outcome ? <OutcomeLine outcome={outcome} /> : ACCOUNT.diagNote}>
      <Button onClick={() => copyDiagnostics().then(setOutcome)}>{DIAG_COPY.copy}</Button>
    </SettingRow>
  );
}

/**
 * Three cases, in this order: signed in, no sign-in possible in this app, and signed out. The form
 * is reached only when sign-in is configured.
 */
function WhoIsHere({ user }: { user: PublicAuthState }) {
  if (user.signedIn) {
    return (
      <Group title={ACCOUNT.account}>
        <SettingRow name={user.email ?? ACCOUNT.account} note={ACCOUNT.signedIn}>
          {user.loginConfigured && <Button onClick={() => signOut()}>{ACCOUNT.signOut}</Button>}
        </SettingRow>
        <UsageRow />
      </Group>
    );
  }
  // Without a configured sign-in a form would lead nowhere, so a sentence says that the app works
  // without an account.
  if (!user.loginConfigured) return <p className={styles.lead}>{ACCOUNT.noAccount}</p>;
  return (
    <Group title={ACCOUNT.account}>
      <div className={styles.signIn}>
        <p>{user.unreadable ? ACCOUNT.unreadable : FORM.why}</p>
        <SignInForm />
      </div>
    </Group>
  );
}

export function AccountScreen() {
  const user = useAuth();
  // Kept here and not in DeletionRow: a successful deletion signs the user out, which unmounts
  // that row before its message could be read.
  const [deletion, setDeletion] = useState<Outcome | null>(null);
  // Until the auth store has a state, drawing either the account or the form would be a guess.
  if (!user) return null;
  // `recommendConfigured` stands for having a server at all: it also decides whether the list of
  // inquiries is shown.
  const { signedIn, loginConfigured, recommendConfigured: hasServer } = user;
  return (
    <div className={styles.account}>
      <h1>{ACCOUNT.title}</h1>
      <WhoIsHere user={user} />
      <Group title={ACCOUNT.app}>
        <FontStepRow />
        {hasServer && <AutoRecommendRow />}
        <TelemetryRow />
        <DictionaryRow />
        <SourcesRow />
        <PlatesRow />
        <SpeechModelRow />
      </Group>
      <Group title={ACCOUNT.help}>
        <SettingRow name={FEEDBACK.title} note={ACCOUNT.writeNote}>
          <Button onClick={() => openFeedback()}>{ACCOUNT.write}</Button>
        </SettingRow>
        {hasServer && (
          <InquiryList onLogin={loginConfigured && !signedIn ? () => openSheet('sign-in') : undefined} />
        )}
        <DiagnosticsRow />
        <LicenseList />
      </Group>
      {signedIn && (
        <Group>
          <DeletionRow onEnd={setDeletion} />
        </Group>
      )}
      <footer className={styles.foot}>
        <VersionLine />
        <PolicyLinks />
      </footer>
      {deletion && (
        <Toast
          text={deletion.text}
          tone={deletion.failed ? 'fail' : undefined}
          onClose={() => setDeletion(null)}
        />
      )}
    </div>
  );
}
