// The signed-in church's sermons. One that a link has named becomes the chosen one.
import type { SermonItem } from '#church/hub/server/records.ts';
import { auth, onUserChange } from '#ui/features/sign-in/auth-store.ts';
import { createStore } from '#ui/kit/store.ts';
import { chosenSermon } from './chosen-sermon.ts';

export const sermonList = createStore({
  sermons: [] as readonly SermonItem[],
  /** "gone": the server doesn't know the sermon of the link. */
  trouble: null as 'failed' | 'gone' | null,
});

/** An answer to an earlier reading is dropped. */
let turn = 0;
/** The core tells of a link once, so it waits here until a reading has succeeded. */
let linkedId: string | null = null;

const ask = (id?: string) => qxDesktop!.church!.sermons({ id }).catch(() => null);

/** A guest's link waits in the core for the sign-in. */
async function hearOfLink(): Promise<boolean> {
  if (!auth.get().state?.signedIn) return false;
  const id = await qxDesktop!.church!.pendingSermon().catch(() => null);
  linkedId = id ?? linkedId;
  return id !== null;
}

export async function reloadSermons(): Promise<void> {
  turn += 1;
  const asked = turn;
  if (!auth.get().state?.signedIn) return;
  await hearOfLink();
  const id = linkedId;
  const answer = await ask();
  const listed = answer && 'sermons' in answer ? answer.sermons : null;
  const inList = listed?.find((each) => each.id.toLowerCase() === id);
  // The list holds only the latest ones.
  const older = listed && id && !inList ? await ask(id) : null;
  if (asked !== turn) return;
  if (!listed) return sermonList.set({ trouble: 'failed' });
  const linked = inList ?? (older && 'sermon' in older ? older.sermon : null);
  linkedId = null;
  if (linked) chosenSermon.set({ sermon: linked });
  sermonList.set({ sermons: listed, trouble: id && !linked ? 'gone' : null });
}

let isFollowing = false;

/** While step one is shown. A link brings the window forward, which is when the page looks for it. */
export function followSermons(): () => void {
  if (isFollowing) void reloadSermons();
  else
    onUserChange(() => {
      sermonList.set({ sermons: [], trouble: null });
      chosenSermon.set({ sermon: null });
      void reloadSermons();
    });
  isFollowing = true;
  const onFocus = async () => (await hearOfLink()) && reloadSermons();
  window.addEventListener('focus', onFocus);
  return () => window.removeEventListener('focus', onFocus);
}
