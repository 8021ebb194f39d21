import { useEffect } from 'react';
import type { CloseReason } from '#platform/types.ts';
import type { QuitLoss } from '#shell/stores/quit-losses.ts';
import { pageLosses } from '#ui/editor/project/activity.ts';
import { useHeldClosing } from '#ui/editor/project/use-leave-guard.tsx';
import { RiskDialog } from '#ui/kit/popups/popup.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { QUIT_TEXTS } from './ko-jobs.ts';

const LOOK_AGAIN_MS = 1000;

const losses = createStore<{ found: readonly QuitLoss[] }>({ found: [] });

async function mayQuit(reason: CloseReason): Promise<boolean> {
  // The system is shutting down: an unanswered question would end in a forced quit, which leaves half-written videos
  // behind.
  if (reason === 'by-system') return true;
  const told = (await qxDesktop?.jobs.quitLosses({ reload: reason === 'reload' }).catch(() => null)) ?? [];
  losses.set({ found: [...new Set([...pageLosses(), ...told])] });
  return losses.get().found.length === 0;
}

export function QuitQuestion() {
  const { asked, stay } = useHeldClosing(mayQuit);
  const found = useStore(losses, (state) => state.found);
  const reason = asked?.reason;

  useEffect(() => {
    if (!reason) return;
    const timer = setInterval(async () => (await mayQuit(reason)) && stay(), LOOK_AGAIN_MS);
    return () => clearInterval(timer);
  }, [reason, stay]);

  if (!asked || found.length === 0) return null;
  const { title, lost, quit } = reason === 'reload' ? QUIT_TEXTS.reload : QUIT_TEXTS.close;
  return (
    <RiskDialog
      title={title}
      text={[...found.map((loss) => QUIT_TEXTS.running[loss]), lost].join(' ')}
      safe={QUIT_TEXTS.stay}
      risk={quit}
      onRisk={asked.way}
      onClose={stay}
    />
  );
}
