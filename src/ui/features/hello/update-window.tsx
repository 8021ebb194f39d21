import { type ReactNode, useEffect } from 'react';
import { playhead } from '#ui/editor/playing/playhead.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { pressed } from '#ui/kit/popups/failed-press.ts';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { isPopupOpen } from '#ui/kit/popups/popup-keys.ts';
import { useStore } from '#ui/kit/state/store.ts';
import styles from './hello.module.css';
import { pageActivity } from './hello-store.ts';
import { UPDATE_COPY as COPY } from './ko-hello.ts';
import { type UpdateView, update, updateView } from './update-store.ts';

const OFFER_MS = { first: 800, covered: 1000, busy: 5000 };

/** Updates whose window was already shown. It doesn't open automatically for them again. */
const shownKeys = new Set<string>();

const isUserBusy = () =>
  pageActivity() !== 'idle' ||
  playhead.get().playing ||
  jobs.get().rows.some(({ endedAt }) => endedAt === null) ||
  Boolean(document.activeElement?.matches('input, textarea, [contenteditable]'));

interface WindowParts {
  title: string;
  body: ReactNode;
  leave: string;
  next?: { label: string; ask: 'download' | 'install' | 'check' };
}

function partsOf(view: UpdateView): WindowParts {
  const fromTo = <p>{COPY.fromTo(view.from, view.to)}</p>;
  switch (view.kind) {
    case 'available':
      return {
        title: COPY.titleAvailable(view.to),
        body: (
          <>
            <p>{COPY.now(view.from)}</p>
            {view.notes.length > 0 && (
              <div className={styles.notes}>
                <strong>{COPY.notesLabel}</strong>
                <ul>
                  {view.notes.map((note) => (
                    <li key={note}>{note}</li>
                  ))}
                </ul>
              </div>
            )}
          </>
        ),
        leave: COPY.later,
        next: { label: COPY.update, ask: 'download' },
      };
    case 'downloading':
      return {
        title: COPY.titleDownloading,
        body: (
          <>
            {fromTo}
            <div className={styles.notes}>
              <ProgressBar percent={view.percent} label={COPY.titleDownloading} />
            </div>
            <p>{COPY.keepUsing}</p>
          </>
        ),
        leave: COPY.closeWindow,
      };
    case 'ready':
      return {
        title: COPY.titleReady,
        body: (
          <>
            {fromTo}
            <p>{view.blocked ? COPY.busyLine : COPY.readyLine}</p>
          </>
        ),
        leave: COPY.later,
        next: { label: COPY.restart, ask: 'install' },
      };
    case 'error':
      return {
        title: COPY.titleError,
        body: <p>{view.message}</p>,
        leave: COPY.close,
        next: { label: COPY.retry, ask: 'check' },
      };
    case 'readOnly':
      return {
        title: COPY.titleReadOnly,
        body: <p>{COPY.readOnly(qxDesktop!.platform)}</p>,
        leave: COPY.close,
      };
  }
}

/** Opens automatically once for each new update, when the user isn't busy. */
export function UpdateOffer() {
  const { state, open } = useStore(update, (all) => all);
  const view = updateView(state);
  // A running download needs no decision from the user.
  const key = view && view.kind !== 'downloading' ? `${view.kind} ${view.to}` : null;

  useEffect(() => {
    if (!key || open || shownKeys.has(key)) return;
    const offer = () => {
      const isBusy = isUserBusy();
      if (isBusy || isPopupOpen()) {
        timer = setTimeout(offer, isBusy ? OFFER_MS.busy : OFFER_MS.covered);
        return;
      }
      shownKeys.add(key);
      update.set({ open: true });
    };
    let timer = setTimeout(offer, OFFER_MS.first);
    return () => clearTimeout(timer);
  }, [key, open]);
  // Unmounted when there is nothing left to show.
  useEffect(() => () => update.set({ open: false }), []);

  if (!open || !view) return null;
  const { title, body, leave, next } = partsOf(view);
  const close = () => {
    if (key) shownKeys.add(key);
    update.set({ open: false });
  };
  return (
    <Dialog
      title={title}
      onClose={close}
      actions={
        <>
          <Button onClick={close}>{leave}</Button>
          {next && (
            <Button kind="main" onClick={() => pressed<unknown>(qxDesktop!.shorts.updates[next.ask]())}>
              {next.label}
            </Button>
          )}
        </>
      }
    >
      {body}
    </Dialog>
  );
}

function tailOf(view: UpdateView): string {
  if (view.kind === 'downloading') return COPY.lineDownloading(view.percent);
  return {
    available: COPY.lineAvailable,
    ready: COPY.lineReady,
    readOnly: COPY.lineReadOnly,
    error: COPY.titleError,
  }[view.kind];
}

export function VersionLine() {
  const { version, state } = useStore(update, (all) => all);
  const view = updateView(state);
  const name = (
    <>
      {COPY.versionName} <b>{version}</b>
    </>
  );
  if (!view) {
    return (
      <span className={styles.version} data-update-version="">
        {name}
      </span>
    );
  }
  return (
    <button
      type="button"
      className={styles.version}
      data-update-version={view.kind}
      title={COPY.open}
      onClick={() => update.set({ open: true })}
    >
      {name} · {(view.kind === 'available' || view.kind === 'ready') && <i />} {tailOf(view)}
    </button>
  );
}
