import { useCallback, useEffect, useState } from 'react';
import type { CloseAnswers } from '#platform/types.ts';
import { reasonText } from '#ui/kit/ko-reasons.ts';
import { RiskDialog } from '#ui/kit/popup.tsx';
import { guardLeaving } from '#ui/places/place.ts';
import { SAVE_TEXTS } from './ko-editor.ts';
import type { ProjectSaver } from './project-saver.ts';

/** The questions that were answered with closing. Each counts until the user decides to stay after all. */
const closesAnyway = new Set<unknown>();

/** Holds closing the window and quitting while `mayLeave`, a stable function, says no. `asked.way` goes on with it. */
export function useHeldClosing(mayLeave: () => boolean | Promise<boolean>) {
  const [asked, setAsked] = useState<{ way: () => void } | null>(null);

  useEffect(() => {
    const closeAnyway = () => {
      closesAnyway.add(mayLeave);
      window.close();
    };
    const mayClose = async (before: CloseAnswers) => {
      // One question at a time: the next one comes when this one was answered with closing.
      if (!(await Promise.all(before)).every(Boolean)) return true;
      if (closesAnyway.has(mayLeave) || (await mayLeave())) return true;
      setAsked({ way: closeAnyway });
      return false;
    };
    const answer = (event: Event) => {
      const { detail } = event as CustomEvent<CloseAnswers>;
      detail.push(mayClose([...detail]));
    };
    window.addEventListener('close-request', answer);
    return () => {
      closesAnyway.delete(mayLeave);
      window.removeEventListener('close-request', answer);
    };
  }, [mayLeave]);

  const stay = useCallback(() => {
    closesAnyway.clear();
    setAsked(null);
  }, []);
  return { asked, setAsked, stay };
}

/** The same for every way out, also to another screen. */
export function useHeldWay(mayLeave: () => boolean | Promise<boolean>) {
  const { asked, setAsked, stay } = useHeldClosing(mayLeave);
  useEffect(
    () =>
      guardLeaving(async (way) => {
        if (await mayLeave()) way();
        else setAsked({ way });
      }),
    [mayLeave, setAsked],
  );

  return { asked, stay };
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
