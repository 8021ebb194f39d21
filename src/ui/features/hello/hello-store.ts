// The own server's last word on this version, as the page knows it.
import type { HelloView } from '#server/requests.ts';
import { activity, isMakingFilms } from '#ui/editor/activity.ts';
import { createStore, useStore } from '#ui/kit/store.ts';

/** No push tells when running work has ended. */
const WAIT_POLL_MS = 1000;

/** "wait": an update is demanded, but its gate must not cut running work or stand over an unsaved project. */
type GateState = 'show' | 'wait' | null;

export const hello = createStore<{ view: HelloView | null; gate: GateState }>({ view: null, gate: null });
export const useAppHello = () => useStore(hello, ({ view }) => view);

export function pageActivity() {
  if (isMakingFilms()) return 'final-render';
  return activity.get().isSaving ? 'saving' : 'idle';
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
