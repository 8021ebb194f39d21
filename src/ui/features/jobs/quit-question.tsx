import { useEffect } from 'react';
import type { CloseReason } from '#platform/types.ts';
import type { QuitLoss } from '#shell/stores/quit-losses.ts';
import { pageLosses } from '#ui/editor/project/activity.ts';
import { leaveFor, useHeldClosing } from '#ui/editor/project/use-leave-guard.tsx';
import { RiskDialog } from '#ui/kit/popups/popup.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { QUIT_TEXTS } from './ko-jobs.ts';

const LOOK_AGAIN_MS = 1000;
/** They stay until the user does something about them. */
const OF_USER: readonly QuitLoss[] = ['script', 'recording', 'typed', 'unsaved'];

const losses = createStore<{ found: readonly QuitLoss[] }>({ found: [] });

async function mayQuit(reason: CloseReason): Promise<boolean> {
  // The system is shutting down: an unanswered question would end in a forced quit, which leaves half-written videos
  // behind.
  if (reason === 'by-system') return true;
  const told = (await qxDesktop?.jobs.quitLosses({ reload: reason === 'reload' }).catch(() => null)) ?? [];
  const found = [...new Set([...pageLosses(), ...told])];
  if (found.length > 0) losses.set({ found });
  return found.length === 0;
}

/** When nothing would be lost any more, the window closes as the user wished. */
export function QuitQuestion() {
  const { asked, stay } = useHeldClosing(mayQuit);
  const found = useStore(losses, (state) => state.found);
  const reason = asked?.reason;

  useEffect(() => {
    if (!reason) return;
    let wasFree = false;
    let isAnswered = false;
    const timer = setInterval(async () => {
      const isFree = await mayQuit(reason);
      if (isAnswered) return;
      // Between two of its steps, work seems to be over for a moment.
      if (isFree && wasFree) {
        stay();
        leaveFor(reason);
      }
      wasFree = isFree;
    }, LOOK_AGAIN_MS);
    return () => {
      isAnswered = true;
      clearInterval(timer);
    };
  }, [reason, stay]);

  if (!asked) return null;
  const texts = QUIT_TEXTS[reason === 'reload' ? 'reload' : 'close'];
  const lost = found.filter((loss) => loss !== 'late').map((loss) => QUIT_TEXTS.running[loss]);
  const text = [
    ...lost,
    lost.length > 0 && texts.lost,
    found.includes('late') && `${QUIT_TEXTS.running.late} ${texts.late} ${QUIT_TEXTS.again}`,
    !found.some((loss) => OF_USER.includes(loss)) && texts.ends,
  ];
  return (
    <RiskDialog
      title={texts.title}
      text={text.filter(Boolean).join(' ')}
      safe={QUIT_TEXTS.stay}
      risk={texts.quit}
      onRisk={asked.way}
      onClose={stay}
    />
  );
}
