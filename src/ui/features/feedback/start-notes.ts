// What the home screen has to tell of the last run, and of the folder that the user's data lies in.
import type { CrashMarker } from '#diagnostics/crash-marker.ts';
import type { UserDataNote } from '#diagnostics/requests.ts';
import { createStore } from '#ui/kit/store.ts';

export const startNotes = createStore({ crash: null as CrashMarker | null, note: null as UserDataNote });

/** Once for the life of the page: the core tells of a crash only once. */
export async function readStartNotes(): Promise<void> {
  const { diag } = qxDesktop!.shorts;
  const [{ crash = null }, { note = null }] = await Promise.all([diag.lastCrash(), diag.userDataNote()]);
  startNotes.set({ crash, note });
}
