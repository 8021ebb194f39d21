// Updates of the application: the updater's state, and what the page shows of it.

import type { UpdateState } from '#server/requests.ts';
import { updateLine } from '#ui/features/home/home-lines.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';

const MAX_NOTES = 3;

export type UpdateView = { from: string; to: string | null } & (
  | { kind: 'readOnly' }
  | { kind: 'available'; notes: string[] }
  | { kind: 'downloading'; percent: number }
  | { kind: 'ready'; blocked: boolean }
  | { kind: 'error'; message: string }
);

export const update = createStore({ version: '', state: null as UpdateState | null, open: false });

export function startUpdateWatch({ updates, getRuntimeInfo }: NonNullable<typeof qxDesktop>['shorts']): void {
  const take = (state: UpdateState | null) => update.set({ state });
  updates.onState(take);
  updates.getState().then(take, () => {});
  getRuntimeInfo().then(
    ({ appVersion }) => update.set({ version: appVersion }),
    () => {},
  );
}

export function updateView(state: UpdateState | null): UpdateView | null {
  const line = updateLine(state);
  if (!state || !line) return null;
  const { phase, currentVersion: from, latestVersion: to } = state;
  if (phase === 'disabled') return { kind: 'readOnly', from, to: null };
  if (line.action === 'download') {
    return {
      kind: 'available',
      from,
      to,
      notes: state.notes.filter((note) => note.trim()).slice(0, MAX_NOTES),
    };
  }
  if (phase === 'downloading') {
    return { kind: 'downloading', from, to, percent: runningPercent(state.downloadPercent || 0) };
  }
  if (line.action === 'install') return { kind: 'ready', from, to, blocked: state.installBlocked };
  return line.action === 'retry' ? { kind: 'error', from, to, message: line.text } : null;
}
