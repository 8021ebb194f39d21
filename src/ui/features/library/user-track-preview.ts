import { userTrackId } from '#media/library/path-finder.ts';
import { listening, previewMusicTrack, useListeningEnds } from '#ui/features/sound/listening.ts';
import { useStore } from '#ui/kit/state/store.ts';

/** Plays one of the user's music files at a time while the screen is shown. A second press stops it. */
export function useUserTrackPreview(): { isPlaying(file: string): boolean; play(file: string): void } {
  useListeningEnds();
  const id = useStore(listening, (state) => state.id);
  return {
    isPlaying: (file) => id === userTrackId(file),
    play: (file) => void previewMusicTrack(userTrackId(file)),
  };
}
