// A notice that leads to a project.
import { useEffect } from 'react';
import { reasonText } from '#ui/kit/ko-reasons.ts';
import { Toast } from '#ui/kit/popup.tsx';
import { createStore, useStore } from '#ui/kit/store.ts';
import type { NoticeTarget } from '#ui/places/feature.ts';
import { go, placeNow } from '#ui/places/place.ts';
import { PROJECT } from './ko-home.ts';

const SHOWN_MS = 8000;
const failure = createStore<{ told: { reason: string } | null }>({ told: null });

/** The screen stays when the project can't be opened. The answer's `not-found` tells the inbox that it is gone. */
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
  qxDesktop!.shorts.autoDraft.viewed({ projectId: id }).catch(() => {});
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
