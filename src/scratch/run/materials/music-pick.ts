export interface MusicPick {
  file: string;
  /** It has to be fetched before it is used. */
  remote: boolean;
}

/** The mood's first built-in track, else its first remote one. */
export function scratchBgmFor(
  mood: string,
  catalog: readonly { file: string; mood: string; remote?: unknown }[],
): MusicPick | null {
  const tracks = mood ? catalog.filter((track) => track.mood === mood) : [];
  const track = tracks.find(({ remote }) => !remote) ?? tracks[0];
  return track ? { file: track.file, remote: Boolean(track.remote) } : null;
}

/** The id for the project's design, once the track is on the disk. A reel without music is better than none. */
export async function resolveScratchBgm(
  pick: MusicPick | null,
  ensure: (file: string) => Promise<{ ok: boolean }>,
): Promise<string | null> {
  if (!pick?.remote) return pick?.file ?? null;
  return (await ensure(pick.file).catch(() => null))?.ok ? pick.file : null;
}
