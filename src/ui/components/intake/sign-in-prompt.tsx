/*
 * Shows a dialog for as long as the gate's state holds a prompt. Closing it and going on without
 * an account both call the gate; the dialog itself goes away only when the prompt becomes null.
 */
import { SIGN_IN } from '../../copy/ko-intake.ts';
import type { SignInGate } from '../../state/intake/sign-in-gate.ts';
import { useStore } from '../../state/kit/store.ts';
import { Button } from '../kit/button.tsx';
import { Dialog } from '../kit/popup.tsx';

/** Asks once, before the first video, whether to go on without an account. */
export function SignInPrompt({ gate }: { gate: SignInGate }) {
  const isOpen = useStore(gate, (state) => state.prompt !== null);
  if (!isOpen) return null;
  return (
    <Dialog
      title={SIGN_IN.title}
      onClose={gate.cancel}
      actions={
        <Button kind="main" onClick={gate.withoutAi}>
          {SIGN_IN.without}
        </Button>
      }
    >
      <p>{SIGN_IN.text}</p>
    </Dialog>
  );
}
