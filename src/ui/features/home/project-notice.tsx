import { useEffect } from 'react';
import { INTAKE } from '#ui/features/intake/ko-intake.ts';
import { Toast } from '#ui/kit/popups/popup.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import type { NoticeTarget } from '#ui/places/feature.ts';
import { go, placeNow, usePlace } from '#ui/places/place.ts';
import { intake, newProject } from './home-store.ts';
import { END_TOAST, PROJECT } from './ko-home.ts';

const SHOWN_MS = 8000;
const failure = createStore<{ told: { reason: string } | null }>({ told: null });

/**
 * When the project can't be opened, the screen doesn't change. The result `not-found` tells the inbox that it was
 * deleted.
 */
export const openNoticedProject: NoticeTarget['open'] = async ({ id }) => {
  if (!id || placeNow().projectId === id) return { ok: true };
  const answer = await qxDesktop!.project.load({ id }).catch(() => null);
  if (!answer?.ok) {
    const reason = answer?.reason ?? 'failed';
    failure.set({ told: { reason } });
    return { ok: false, reason };
  }
  const { clips } = answer.project as { clips?: unknown[] };
  go({ screen: clips?.length ? 'editor' : 'road', projectId: id });
  return { ok: true };
};

export function UnopenedToast() {
  const told = useStore(failure, (state) => state.told);
  useEffect(() => {
    if (!told) return;
    const timer = setTimeout(() => failure.set({ told: null }), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [told]);
  return told && <Toast text={PROJECT.unopened(reasonText(told.reason))} tone="fail" />;
}

/** Tells the user that only one of several dropped videos was imported. */
export function OthersToast() {
  const others = useStore(intake, (state) => state.others);
  useEffect(() => {
    if (others === 0) return;
    const timer = setTimeout(intake.hushOthers, SHOWN_MS);
    return () => clearTimeout(timer);
  }, [others]);
  return others > 0 && <Toast text={INTAKE.others(others)} />;
}

/** Tells the user on any screen what became of an imported video. */
export function NewProjectToast() {
  const { isUnsaved, arrived } = useStore(newProject, (state) => state);
  const { projectId } = usePlace();
  const close = () => newProject.set({ isUnsaved: false, arrived: null });
  // Closes after a while, because it would cover the editor's own messages, and the home screen lists the project
  // anyway.
  useEffect(() => {
    if (!arrived) return;
    const timer = setTimeout(() => newProject.set({ arrived: null }), SHOWN_MS);
    return () => clearTimeout(timer);
  }, [arrived]);
  if (isUnsaved)
    return <Toast text={INTAKE.unsaved} tone="fail" action={{ label: INTAKE.ok, onClick: close }} />;
  if (!arrived || arrived.id === projectId) return null;
  const open = () => {
    close();
    go({ screen: 'road', projectId: arrived.id });
  };
  return <Toast text={INTAKE.arrived(arrived.name)} action={{ label: END_TOAST.open, onClick: open }} />;
}
