/*
 * Lets a person sign in through Google, Kakao or a link sent by mail. The auth store decides what
 * is shown: while a sign-in is waiting, a status with a way back replaces the form, and a failed
 * one shows its message under the form. Ticks and the typed address are local state, which goes
 * into the sign-in request. The buttons stay off, with the reason as text, until the terms are
 * ticked and, for mail, the address looks right.
 */
import { Mail } from 'lucide-react';
import { useState } from 'react';
import type { LoginProvider, PublicAuthState } from '#server/requests.ts';
import { auth, signIn, stopSignIn } from '#ui/account/auth-store.ts';
import { FORM } from '#ui/account/ko-sign-in.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './sign-in.module.css';
import { NOTHING_TICKED, TermsLines } from './terms-lines.tsx';

const EMAIL = /^[^@\s]+@[^@\s]+\.[^@\s]+$/;

export function SignInForm({ onSignedIn }: { onSignedIn?: (state: PublicAuthState) => void }) {
  const { state, waiting, hasFailed } = useStore(auth, (all) => all);
  const [ticks, setTicks] = useState(NOTHING_TICKED);
  const [typed, setTyped] = useState('');

  // This return must stay below the hooks, which React needs in the same order on each render. The
  // typed address survives the wait because the component stays mounted.
  if (waiting) {
    return (
      <div className={styles.waiting} role="status">
        <Spinner />
        <strong>{waiting.email ? FORM.inMail(waiting.email) : FORM.inBrowser}</strong>
        {waiting.email && <span>{FORM.onThisComputer}</span>}
        <Button kind="quiet" onClick={stopSignIn}>
          {FORM.otherWay}
        </Button>
      </div>
    );
  }

  const email = typed.trim();
  // Also true while the state hasn't been loaded, so the terms are asked for in case of doubt.
  const asksTerms = !state?.termsAgreedHere;
  // Either false or the sentence that says what is missing. The adult tick is optional and doesn't
  // count here.
  const off = asksTerms && !ticks.terms && FORM.needTerms;
  // Missing terms are named before a missing address, so one reason shows at a time.
  const mailOff = off || (!EMAIL.test(email) && FORM.needEmail);
  const start = async (provider: LoginProvider) => {
    const consent = asksTerms ? ticks : undefined;
    const signedIn = await signIn({ provider, email: provider === 'email' ? email : undefined, consent });
    if (signedIn) onSignedIn?.(signedIn);
  };
  return (
    <div className={styles.form}>
      {asksTerms && <TermsLines ticks={ticks} onChange={setTicks} />}
      <div className={styles.providers}>
        {(['google', 'kakao'] as const).map((provider) => (
          <Button key={provider} size="large" off={off} onClick={() => start(provider)}>
            {FORM[provider]}
          </Button>
        ))}
      </div>
      <div className={styles.mail}>
        <TextField
          label={FORM.email}
          placeholder={FORM.email}
          size="large"
          icon={<Mail size={16} />}
          value={typed}
          // A user who returns from waiting probably needs to correct the address.
          autoFocus={typed !== ''}
          onChange={setTyped}
          onKeyDown={({ key, nativeEvent }) =>
            key === 'Enter' && !nativeEvent.isComposing && !mailOff && start('email')
          }
        />
        <Button size="large" off={mailOff} onClick={() => start('email')}>
          {FORM.mailLink}
        </Button>
      </div>
      <OutcomeLine outcome={hasFailed ? { text: FORM.failed, failed: true } : null} />
    </div>
  );
}
