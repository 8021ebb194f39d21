/**
 * The channels for drafts. A draft's steps call the same handlers as the user's own actions, including the check for
 * consent and updates.
 */
import type { AskerEvent } from '#bridge/contract.ts';
import type { RequestFrame } from '#bridge/request-frame.ts';
import type { Win } from '#platform/types.ts';
import { failed } from '#shared/answer.ts';
import { isValidId } from '#shared/ids.ts';
import { textOf } from '#shared/record.ts';
import type { DownloadStops } from '#shell/stores/download-stops.ts';
import type { AutoDraftStore } from './auto-draft.ts';
import type { DraftHandlers, WatchPage } from './draft-handlers.ts';

interface DraftServices {
  store: Pick<AutoDraftStore, 'stateOf' | 'runs' | 'viewed'>;
  handlers: DraftHandlers;
  acctNow(): string | null;
  startAutomatic: DownloadStops['startAutomatic'];
  push(): void;
  log(message: string): void;
}

/**
 * The functions to call when a window's page is gone. A window's listeners can't be removed, so each window has a
 * single one for all drafts.
 */
const goneListeners = new WeakMap<Win, Set<() => void>>();

/**
 * Registers one function for the three events the first time a window is seen; later calls only
 * return the same set. Callers add and delete in that set, so however many drafts a window makes,
 * it keeps three listeners.
 */
function goneListenersOf(win: Win): Set<() => void> {
  const known = goneListeners.get(win);
  if (known) return known;
  const listeners = new Set<() => void>();
  const tell = () => {
    // The copy fixes who is told before the first call, because a listener can end its draft,
    // which deletes that listener from this very set.
    for (const listener of [...listeners]) listener();
  };
  win.on('closed', tell);
  win.page.on('gone', tell);
  win.page.on('load-started', tell);
  goneListeners.set(win, listeners);
  return listeners;
}

/**
 * Set.add returns the set, so `listeners` is the window's own set. An event without a window gives
 * a watch that never fires and whose stop function does nothing.
 */
const watchPageOf =
  ({ window }: AskerEvent): WatchPage =>
  (onGone) => {
    const listeners = window && goneListenersOf(window).add(onGone);
    return () => void listeners?.delete(onGone);
  };

/**
 * The download, transcribe and recommend steps look up the user's handlers by name when they are
 * called. Those must therefore be registered before a draft's first step, but not before this
 * function runs.
 */
export function registerAutoDraftIpc(
  frame: Pick<RequestFrame, 'registerTrustedShortsHandle' | 'trustedShortsHandlers'>,
  { store, handlers, acctNow, startAutomatic, push, log }: DraftServices,
): void {
  const { registerTrustedShortsHandle: handle, trustedShortsHandlers: framed } = frame;

  handle('qx:shorts:auto-draft:get', () => store.stateOf(acctNow()));
  handle('qx:shorts:auto-draft:runs', () => store.runs(acctNow()));
  handle('qx:shorts:auto-draft:take', (event, payload) =>
    handlers.take(payload?.projectId, watchPageOf(event)),
  );
  handle('qx:shorts:auto-draft:finish', (_event, payload) => handlers.finish(payload ?? {}));

  handle('qx:shorts:auto-draft:download', ({ sender }, payload) => {
    const { ticket, url, language, prompt, title } = payload ?? {};
    if (!handlers.mayRun(ticket)) return failed('cancelled');
    const download = framed.get('qx:shorts:download-youtube-video')!;
    // A sender that drops messages. Otherwise the home screen would show the draft's progress as if the user had
    // started the download.
    const quiet = { sender: { isDestroyed: () => sender.isDestroyed(), send() {} } };
    // The download is handed over as a function, so nothing begins before startAutomatic calls it.
    return startAutomatic(() => download(quiet, { url, language, prompt, title }));
  });

  handle('qx:shorts:auto-draft:transcribe', (event, payload) => {
    const { ticket, ...request } = payload ?? {};
    if (!handlers.mayRun(ticket)) return { ok: false, reason: 'cancelled' };
    // Noted before transcription starts, so that usedSources names the video from here until the
    // draft is released.
    handlers.noteSource(textOf(request.videoPath));
    return framed.get('qx:shorts:transcribe:start')!(event, { ...request, dictPass: false });
  });

  // Asks mayAsk and not mayRun, because a yes also marks the draft as asked. From then on neither
  // other heavy work nor a change of account interrupts it.
  handle('qx:shorts:auto-draft:recommend', (event, payload) => {
    const { ticket, ...request } = payload ?? {};
    return handlers.mayAsk(ticket) ? framed.get('qx:shorts:recommend')!(event, request) : failed('cancelled');
  });

  handle('qx:shorts:auto-draft:viewed', async (_event, payload) => {
    const projectId = isValidId(payload?.projectId) ? payload.projectId : undefined;
    // A failed write counts as nothing changed: no push follows, and the page still gets ok.
    if (await store.viewed(acctNow(), projectId).catch(() => 0)) push();
    return { ok: true };
  });

  handle('qx:shorts:auto-draft:run-now', async () => {
    const answer = await handlers.runNow();
    log(`run-now ${answer.ok ? 'queued' : answer.reason}`);
    return answer;
  });
}
