import { SignInForm } from '#ui/features/sign-in/sign-in-form.tsx';
import { Button } from '#ui/kit/controls/button.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './intake.module.css';
import { SIGN_IN } from './ko-intake.ts';
import type { SignInGate } from './sign-in-gate.ts';

/** Asks once, before the first video, whether to sign in or to continue without an account. */
export function SignInPrompt({ gate }: { gate: SignInGate }) {
  const prompt = useStore(gate, (state) => state.prompt);
  if (!prompt) return null;
  return (
    <Dialog
      wide
      title={SIGN_IN.title}
      onClose={gate.cancel}
      actions={
        <Button kind="quiet" onClick={gate.withoutAi}>
          {SIGN_IN.without}
        </Button>
      }
    >
      <p>{prompt.signedIn ? SIGN_IN.noServer : SIGN_IN.text}</p>
      {!prompt.signedIn && (
        <div className={styles.signIn}>
          <SignInForm onSignedIn={gate.complete} />
        </div>
      )}
    </Dialog>
  );
}
