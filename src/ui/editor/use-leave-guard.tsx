import { useCallback, useEffect, useState } from 'react';
import type { CloseReason, CloseRequest } from '#platform/types.ts';
import { reasonText } from '#ui/kit/ko-reasons.ts';
import { RiskDialog } from '#ui/kit/popup.tsx';
import { guardLeaving } from '#ui/places/place.ts';
import { SAVE_TEXTS } from './ko-editor.ts';
import type { ProjectSaver } from './project-saver.ts';

/** A drive that sleeps wakes up in less. One that is gone may never answer, and then the user is asked. */
const SAVE_MS = 30_000;

/** The questions that were answered with closing. Each counts until the user decides to stay after all. */
const closesAnyway = new Set<unknown>();

/** Holds the end of the page while `mayLeave`, a stable function, says no. `asked.way` goes on with it. */
export function useHeldClosing(mayLeave: (reason: CloseReason) => boolean | Promise<boolean>) {
  const [asked, setAsked] = useState<{ way: () => void; reason?: CloseReason } | null>(null);

  useEffect(() => {
    const mayClose = async (reason: CloseReason, before: Promise<boolean>[]) => {
      // One question at a time: the next one comes when this one was answered with closing.
      if (!(await Promise.all(before)).every(Boolean)) return true;
      if (closesAnyway.has(mayLeave) || (await mayLeave(reason))) return true;
      const way = () => {
        closesAnyway.add(mayLeave);
        setAsked(null);
        if (reason === 'reload') location.reload();
        else window.close();
      };
      setAsked({ way, reason });
      return false;
    };
    const answer = (event: Event) => {
      const { reason, answers } = (event as CustomEvent<CloseRequest>).detail;
      answers.push(mayClose(reason, [...answers]));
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
  const save = useCallback(
    () => Promise.race([saver.flush(), new Promise<boolean>((done) => setTimeout(done, SAVE_MS, false))]),
    [saver],
  );
  const { asked, stay } = useHeldWay(save);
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
