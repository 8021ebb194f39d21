export interface MusicPick {
  file: string;
  /** True when the track must be downloaded first. */
  remote: boolean;
}

/** Returns the first built-in track of a mood, or else the first one that can be downloaded. */
export function scratchBgmFor(
  mood: string,
  catalog: readonly { file: string; mood: string; remote?: unknown }[],
): MusicPick | null {
  const tracks = mood ? catalog.filter((track) => track.mood === mood) : [];
  const track = tracks.find(({ remote }) => !remote) ?? tracks[0];
  return track ? { file: track.file, remote: Boolean(track.remote) } : null;
}

/**
 * Returns the track's id once its file is on the disk. Returns null when the download fails, since a reel without music
 * is better than none.
 */
export async function resolveScratchBgm(
  pick: MusicPick | null,
  ensure: (file: string) => Promise<{ ok: boolean }>,
): Promise<string | null> {
  if (!pick?.remote) return pick?.file ?? null;
  return (await ensure(pick.file).catch(() => null))?.ok ? pick.file : null;
}
