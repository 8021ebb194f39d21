/*
 * Lets a signed-in user delete the account in two steps: the button opens a warning, and only its
 * confirmation sends the request. The row first asks whether deletion is supported and stays
 * hidden until the answer is yes.
 */
import { useState } from 'react';
import { refreshAuth, takeAuth } from '#ui/account/auth-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { type Outcome, SettingRow, useAnswer } from '#ui/kit/controls/form.tsx';
import { RiskDialog } from '#ui/kit/popups/popup.tsx';
import { deletionLine } from './account-lines.ts';
import { DELETION } from './ko-account.ts';

/**
 * Sends `probe` and no `confirm`; the real request below does the reverse.
 */
const probe = () => qxDesktop!.shorts.account.deleteAccount({ probe: true });

/**
 * Shown only when the server can delete accounts. `onEnd` receives the outcome, because a successful deletion removes
 * this row.
 */
export function DeletionRow({ onEnd }: { onEnd: (outcome: Outcome) => void }) {
  const [probed] = useAnswer(probe);
  const [step, setStep] = useState<'asking' | 'deleting' | null>(null);
  if (!probed || !('supported' in probed) || !probed.supported) return null;

  const remove = async () => {
    setStep('deleting');
    const answer = await qxDesktop!.shorts.account
      .deleteAccount({ confirm: 'delete' })
      .catch(() => ({ ok: false, unsure: true }) as const);
    setStep(null);
    // The outcome is handed over before the new sign-in state, which can remove this row.
    onEnd(deletionLine(answer));
    if ('state' in answer) takeAuth(answer.state);
    else void refreshAuth();
  };
  return (
    <SettingRow name={DELETION.name} note={DELETION.note}>
      <Button busy={step === 'deleting'} onClick={() => setStep('asking')}>
        {DELETION.name}
      </Button>
      {step === 'asking' && (
        <RiskDialog
          title={DELETION.title}
          text={DELETION.text}
          safe={DELETION.keep}
          risk={DELETION.confirm}
          onRisk={remove}
          onClose={() => setStep(null)}
        />
      )}
    </SettingRow>
  );
}
