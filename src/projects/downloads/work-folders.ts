export interface TempDirs {
  createShortsTempDir(): Promise<string>;
  dropRenderTempDir(dir: string): Promise<unknown>;
}

export type WorkFolders = ReturnType<typeof createWorkFolders>;

/** The folders of one request. However it ends, `dropAll` leaves nothing of it behind. */
export function createWorkFolders({ createShortsTempDir, dropRenderTempDir }: TempDirs) {
  const dirs = new Set<string>();
  return {
    async make(): Promise<string> {
      const dir = await createShortsTempDir();
      dirs.add(dir);
      return dir;
    },
    /** Takes over a folder that somebody else made. */
    own: (dir: string) => void dirs.add(dir),
    /** Somebody else removes it. */
    release: (dir: string) => void dirs.delete(dir),
    drop: dropRenderTempDir,
    dropAll: () => Promise.all([...dirs].map(dropRenderTempDir)),
  };
}
