// The server's latest response about this version of the application.
import type { HelloView } from '#server/requests.ts';
import { activity, isMakingFilms } from '#ui/editor/project/activity.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';

/** Checks repeatedly whether running work has ended, because no event reports that. */
const WAIT_POLL_MS = 1000;

/** "wait": an update is required, but must not interrupt running work or an unsaved project. */
type GateState = 'show' | 'wait' | null;

export const hello = createStore<{ view: HelloView | null; gate: GateState }>({ view: null, gate: null });
export const useAppHello = () => useStore(hello, ({ view }) => view);

export function pageActivity() {
  if (isMakingFilms()) return 'final-render';
  const { isSaving, atStake } = activity.get();
  return isSaving || atStake.length > 0 ? 'saving' : 'idle';
}

function gateOf(view: HelloView | null): GateState {
  if (!view?.fresh || !view.hello?.mustUpdate) return null;
  return view.busy || pageActivity() !== 'idle' ? 'wait' : 'show';
}

export function followHello({ appHello, updates }: NonNullable<typeof qxDesktop>['shorts']): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const take = (view: HelloView | null) => {
    const gate = gateOf(view);
    hello.set({ view, gate });
    clearTimeout(timer);
    if (gate === 'wait') timer = setTimeout(read, WAIT_POLL_MS);
  };
  const read = () => appHello.get().then(take, () => take(hello.get().view));
  appHello.onChange(take);
  void read();

  activity.subscribe(() => {
    const reason = pageActivity();
    updates.setActivity({ busy: reason !== 'idle', reason }).catch(() => {});
  });
}
