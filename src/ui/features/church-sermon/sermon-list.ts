// The signed-in church's sermons. A sermon named by a link is selected automatically.
import type { SermonItem } from '#church/hub/server/records.ts';
import { auth, onUserChange } from '#ui/account/auth-store.ts';
import { createStore } from '#ui/kit/state/store.ts';
import { chosenSermon } from './chosen-sermon.ts';

export const sermonList = createStore({
  sermons: [] as readonly SermonItem[],
  /** "gone": the server doesn't know the sermon that the link names. */
  trouble: null as 'failed' | 'gone' | null,
});

/** Counts the readings, so that outdated responses are ignored. */
let turn = 0;
/** The core reports a link only once, so its sermon id is kept until the list has loaded. */
let linkedId: string | null = null;

const ask = (id?: string) => qxDesktop!.church!.sermons({ id }).catch(() => null);

/** For guests, the core keeps the link until they sign in. */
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
  // The list contains only the latest sermons, so an older one is requested separately.
  const older = listed && id && !inList ? await ask(id) : null;
  if (asked !== turn) return;
  if (!listed) return sermonList.set({ trouble: 'failed' });
  const linked = inList ?? (older && 'sermon' in older ? older.sermon : null);
  linkedId = null;
  if (linked) chosenSermon.set({ sermon: linked });
  sermonList.set({ sermons: listed, trouble: id && !linked ? 'gone' : null });
}

let isFollowing = false;

/** Follows links while the first step is shown. Opening a link focuses the window, and the page then checks for it. */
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
