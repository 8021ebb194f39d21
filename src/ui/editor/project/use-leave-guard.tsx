import { useCallback, useEffect, useState } from 'react';
import type { CloseReason, CloseRequest } from '#platform/types.ts';
import { RiskDialog } from '#ui/kit/popups/popup.tsx';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { guardLeaving } from '#ui/places/place.ts';
import { SAVE_TEXTS } from '../controls/ko-editor.ts';
import { isLongText, keepInMind } from './activity.ts';
import type { ProjectSaver } from './project-saver.ts';

/**
 * Milliseconds to wait for a save. A sleeping drive responds sooner; a disconnected one may never respond, so the user
 * is then asked.
 */
const SAVE_MS = 30_000;

/** Guards for which the user has chosen to close anyway. Reset when the user decides to stay. */
const closesAnyway = new Set<unknown>();

interface AskedToLeave {
  /** Leaves although something is lost. */
  way: () => void;
  reason?: CloseReason;
}

export function leaveFor(reason?: CloseReason): void {
  if (reason === 'reload') location.reload();
  else window.close();
}

/** Keeps the page open while `mayLeave`, a stable function, returns false. */
export function useHeldClosing(mayLeave: (reason: CloseReason) => boolean | Promise<boolean>) {
  const [asked, setAsked] = useState<AskedToLeave | null>(null);

  useEffect(() => {
    const mayClose = async (reason: CloseReason, before: Promise<boolean>[]) => {
      // Asks one question at a time. The next one appears when the user has chosen to close.
      if (!(await Promise.all(before)).every(Boolean)) return true;
      if (closesAnyway.has(mayLeave) || (await mayLeave(reason))) return true;
      const way = () => {
        closesAnyway.add(mayLeave);
        setAsked(null);
        leaveFor(reason);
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

/** Closing and reloading ask the user while the component is shown and its field holds a long text of his. */
export function useTypedText(text: string): void {
  const isLong = isLongText(text);
  useEffect(() => (isLong ? keepInMind('typed') : undefined), [isLong]);
}

/** Guards closing the page and changing to another screen. */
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

  return { asked, setAsked, stay };
}

/**
 * Saves before an open project is left, and asks the user when that fails. Returns the question, which the caller
 * renders.
 */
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
