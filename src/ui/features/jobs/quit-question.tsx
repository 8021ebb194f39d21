import { useEffect } from 'react';
import type { QuitLoss } from '#shell/stores/quit-losses.ts';
import { isMakingFilms } from '#ui/editor/activity.ts';
import { useHeldClosing } from '#ui/editor/use-leave-guard.tsx';
import { RiskDialog } from '#ui/kit/popup.tsx';
import { createStore, useStore } from '#ui/kit/store.ts';
import { QUIT_TEXTS } from './ko-jobs.ts';

const LOOK_AGAIN_MS = 1000;

const losses = createStore<{ found: readonly QuitLoss[] }>({ found: [] });

async function mayQuit(): Promise<boolean> {
  const told = (await qxDesktop?.jobs.quitLosses().catch(() => null)) ?? [];
  // Of a film whose clip is still got ready the core knows nothing.
  const found = isMakingFilms() ? new Set<QuitLoss>(['film', ...told]) : told;
  losses.set({ found: [...found] });
  return losses.get().found.length === 0;
}

/** Before the window closes over work that would be lost. */
export function QuitQuestion() {
  const { asked, stay } = useHeldClosing(mayQuit);
  const found = useStore(losses, (state) => state.found);
  const isAsked = asked !== null;

  useEffect(() => {
    if (!isAsked) return;
    const timer = setInterval(async () => (await mayQuit()) && stay(), LOOK_AGAIN_MS);
    return () => clearInterval(timer);
  }, [isAsked, stay]);

  if (!asked || found.length === 0) return null;
  return (
    <RiskDialog
      title={QUIT_TEXTS.title}
      text={[...found.map((loss) => QUIT_TEXTS.running[loss]), QUIT_TEXTS.lost].join(' ')}
      safe={QUIT_TEXTS.stay}
      risk={QUIT_TEXTS.quit}
      onRisk={asked.way}
      onClose={stay}
    />
  );
}
