// Notes on the home screen about a crash of the last session and about the user's data folder.
import type { CrashMarker } from '#diagnostics/crash-marker.ts';
import type { UserDataNote } from '#diagnostics/requests.ts';
import { createStore } from '#ui/kit/state/store.ts';

export const startNotes = createStore({ crash: null as CrashMarker | null, note: null as UserDataNote });

/** Runs once per page, because the core reports a crash only once. */
export async function readStartNotes(): Promise<void> {
  const { diag } = qxDesktop!.shorts;
  const [{ crash = null }, { note = null }] = await Promise.all([diag.lastCrash(), diag.userDataNote()]);
  startNotes.set({ crash, note });
}
