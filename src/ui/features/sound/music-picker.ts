/*
 * Lets a panel choose a track for a clip and asks the copy service for a choice on request. A
 * picker fetches remote tracks first and then hands the id to its callback, while its store holds
 * the progress of each download and the latest error. The AI path sends the bundled tracks, checks
 * the answer against them, and places the track only if the clip's music is still the one it had
 * when the question was asked. Both paths put the track among the recent ones.
 */
import { musicCommand, scriptOf } from '#editing/music/music-choice.ts';
import { RecentMap } from '#kit/recent-map.ts';
import type { MusicTrack } from '#media/music/types.ts';
import { COPY_TRACK_CHARS, MAX_COPY_TRACKS } from '#shared/copy-types.ts';
import { asRecord } from '#shared/record.ts';
import { changeProject } from '#ui/editor/project/change-project.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { askCopy } from '#ui/features/copy/ask-copy.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore } from '#ui/kit/state/store.ts';
import { MUSIC_TEXTS } from './ko-sound.ts';
import { listening, stopListening } from './listening.ts';
import { musicTracks, noteRecent } from './music-store.ts';

const FETCH_FAILURES: Record<string, string> = {
  offline: MUSIC_TEXTS.offline,
  unwritable: MUSIC_TEXTS.notAdded.unwritable,
};

export type MusicPicker = ReturnType<typeof createMusicPicker>;

/** Each panel has its own. `onPick` receives only the latest selection, once its track is ready. */
export function createMusicPicker(onPick: (id: string) => void) {
  const state = createStore({ downloads: {} as Record<string, number | undefined>, error: '' });
  const fetched = new Set<string>();
  let latest: string | null = null;
  // Without a ratio the entry becomes undefined, which means that no download is running. 0
  // already counts as running, so test for undefined rather than for a falsy value.
  const showRatio = (id: string, ratio?: number) =>
    state.set({ downloads: { ...state.get().downloads, [id]: ratio } });

  async function download(id: string): Promise<boolean> {
    const { fetchBgm, onBgmProgress } = globalThis.qxDesktop!.shorts;
    showRatio(id, 0);
    const unsubscribe = onBgmProgress((report) => report.id === id && showRatio(id, report.ratio));
    const answer = await fetchBgm({ id }).catch(() => ({ ok: false, reason: 'failed' }) as const);
    unsubscribe();
    showRatio(id);
    if (answer.ok) {
      // The reload isn't awaited, and the row that was pressed may still hold a track with
      // `cached` false. Without this set, the next press could fetch the track again.
      fetched.add(id);
      void musicTracks.reload();
    } else if (latest === id) {
      // A failed download is reported only while its track is still the latest selection. Reasons
      // without an entry in the table get the general message.
      state.set({ error: FETCH_FAILURES[answer.reason] ?? MUSIC_TEXTS.fetchFailed });
    }
    return answer.ok;
  }

  return {
    state,
    async pickMusicTrack({ id, remote, cached }: MusicTrack): Promise<void> {
      // The preview of another track stops, but a preview of the same track plays on.
      if (listening.get().id !== id) stopListening();
      latest = id;
      state.set({ error: '' });
      if (remote && !cached && !fetched.has(id)) {
        // Press A, then B, then A again while A still loads: the last press only makes A the
        // latest and returns here. B finishes without being picked, and the first call for A picks
        // it once.
        if (state.get().downloads[id] !== undefined || !(await download(id)) || latest !== id) return;
      }
      noteRecent(id);
      onPick(id);
    },
    /** The core finishes the download, but the track doesn't become the clip's music. */
    drop(): void {
      latest = null;
    },
  };
}

/** The track that was last chosen for each clip. Whoever has undone that choice doesn't want it again. */
const chosenLast = new RecentMap<string, string>(100);

/** Returns the message to show. */
export async function askAiMusicPick(): Promise<Outcome | null> {
  const { clip, project } = editor.get();
  // Whoever asks again with the track that was chosen for him wants another one.
  const { bgmPick: pick, design } = clip ?? {};
  // If the AI's pick is still the clip's music, that track is refused. Otherwise it is the one
  // last placed for this clip, so 'a' stays refused after the user has switched to 'b'.
  const refused = pick && pick.id === design?.bgm?.id ? pick.id : clip && chosenLast.get(clip.id);
  // Ids that are too long are left out rather than cut, because a shortened id would no longer
  // match a track. Labels can be cut, as they only describe.
  const known = musicTracks
    .get()
    .filter(({ id, source }) => source === 'bundled' && id.length <= COPY_TRACK_CHARS.id);
  const tracks = known
    .filter(({ id }) => id !== refused)
    .slice(0, MAX_COPY_TRACKS)
    .map(({ id, label, genre, mood, bpm }) => ({
      id,
      label: label.slice(0, COPY_TRACK_CHARS.label),
      genre,
      mood,
      bpm,
    }));
  if (!clip || !scriptOf(clip) || tracks.length === 0) return { text: MUSIC_TEXTS.aiInvalid, failed: true };

  const read = (result: object) => {
    const { fit, trackId, reason } = asRecord(result) ?? {};
    // The id is looked up in `known`, not in `tracks`, so an answer that names the refused track
    // can still be read and then recognised by `isRefused`. A positive answer with an unknown id
    // gives null.
    const id = fit === true ? known.find((track) => track.id === trackId)?.id : undefined;
    return id || fit === false ? { id, why: typeof reason === 'string' ? reason.trim() : '' } : null;
  };
  const isRefused = ({ id }: { id?: string }) => id !== undefined && id === refused;
  const written = await askCopy(clip, { kind: 'bgm', tracks }, read, isRefused);
  if ('failure' in written) return { text: written.failure, failed: true };
  const { id, why } = written.value;
  if (!id) return { text: why ? `${MUSIC_TEXTS.aiUnfit} — ${why}` : MUSIC_TEXTS.aiUnfit };

  let isChosen = false;
  const placed = await changeProject(project.id, ({ clips }) => {
    const now = clips.find((each) => each.id === clip.id);
    // Only the ids are compared, so a new volume set while waiting doesn't count as another
    // choice. A clip that was deleted leaves this false.
    isChosen = now !== undefined && now.design.bgm?.id !== clip.design.bgm?.id;
    return !now || isChosen
      ? null
      : [musicCommand(now, id), { type: 'set-clip-bgm-pick', clipId: clip.id, pick: { by: 'ai', id } }];
  });
  if (placed === 'unfit' || placed === 'gone') written.giveBack?.();
  // Another press may choose another track, and this one was paid for.
  noteRecent(id);
  if (placed === 'placed') chosenLast.set(clip.id, id);
  // This is tested before the other results, so the user learns that his own choice was kept.
  if (isChosen) return { text: MUSIC_TEXTS.aiLate };
  if (placed === 'unfit') return { text: MUSIC_TEXTS.aiNoClip, failed: true };
  return placed === 'placed' && why ? { text: why } : null;
}
