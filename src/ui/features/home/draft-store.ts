import type { AutoDraftState } from '#channel/drafts/requests.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';

export const drafts = createStore<{ state: AutoDraftState | null }>({ state: null });

export function followDrafts(): void {
  const bridge = qxDesktop!.shorts.autoDraft;
  bridge.onState((state) => drafts.set({ state }));
  bridge.get().then(
    (first) => drafts.set({ state: drafts.get().state ?? first }),
    () => {},
  );
}

export const isAutoDraft = (projectId: string): boolean =>
  drafts.get().state?.drafts.includes(projectId) ?? false;

export const useIsAutoDraft = (projectId: string) => useStore(drafts, () => isAutoDraft(projectId));
