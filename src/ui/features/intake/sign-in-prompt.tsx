import { Button } from '#ui/kit/button.tsx';
import { Dialog } from '#ui/kit/popup.tsx';
import { useStore } from '#ui/kit/store.ts';
import { SIGN_IN } from './ko-intake.ts';
import type { SignInGate } from './sign-in-gate.ts';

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
