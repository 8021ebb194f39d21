import { useCallback, useEffect, useRef, useState } from 'react';
import type { CloseAnswers } from '#platform/types.ts';
import { reasonText } from '#ui/kit/ko-reasons.ts';
import { RiskDialog } from '#ui/kit/popup.tsx';
import { guardLeaving } from '#ui/places/place.ts';
import { SAVE_TEXTS } from './ko-editor.ts';
import type { ProjectSaver } from './project-saver.ts';

/** Holds closing the window and quitting while `mayLeave`, a stable function, says no. `asked.way` goes on with it. */
export function useHeldClosing(mayLeave: () => boolean | Promise<boolean>) {
  const [asked, setAsked] = useState<{ way: () => void } | null>(null);
  const closesAnyway = useRef(false);

  useEffect(() => {
    const closeAnyway = () => {
      closesAnyway.current = true;
      window.close();
    };
    const mayClose = async () => {
      if (closesAnyway.current || (await mayLeave())) return true;
      setAsked({ way: closeAnyway });
      return false;
    };
    const answer = (event: Event) => (event as CustomEvent<CloseAnswers>).detail.push(mayClose());
    window.addEventListener('close-request', answer);
    return () => window.removeEventListener('close-request', answer);
  }, [mayLeave]);

  return { asked, setAsked };
}

/** The same for every way out, also to another screen. */
export function useHeldWay(mayLeave: () => boolean | Promise<boolean>) {
  const { asked, setAsked } = useHeldClosing(mayLeave);
  useEffect(
    () =>
      guardLeaving(async (way) => {
        if (await mayLeave()) way();
        else setAsked({ way });
      }),
    [mayLeave, setAsked],
  );

  return { asked, stay: () => setAsked(null) };
}

/** Every way out of an open project saves first, and asks when that fails. Answers the question, for the caller to draw. */
export function useLeaveGuard(saver: ProjectSaver) {
  const { asked, stay } = useHeldWay(useCallback(() => saver.flush(), [saver]));
  const { failure } = saver.get();
  return (
    asked && (
      <RiskDialog
        title={SAVE_TEXTS.leaveTitle}
        text={failure ? `${SAVE_TEXTS.leaveText} ${reasonText(failure)}` : SAVE_TEXTS.leaveText}
        safe={SAVE_TEXTS.stay}
        risk={SAVE_TEXTS.leave}
        onRisk={asked.way}
        onClose={stay}
      />
    )
  );
}
