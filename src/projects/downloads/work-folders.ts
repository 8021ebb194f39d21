export interface TempDirs {
  createShortsTempDir(): Promise<string>;
  dropRenderTempDir(dir: string): Promise<unknown>;
}

export type WorkFolders = ReturnType<typeof createWorkFolders>;

/** The temporary folders of one request. `dropAll` deletes them, however the request ends. */
export function createWorkFolders({ createShortsTempDir, dropRenderTempDir }: TempDirs) {
  const dirs = new Set<string>();
  return {
    async make(): Promise<string> {
      const dir = await createShortsTempDir();
      dirs.add(dir);
      return dir;
    },
    /** Adds a folder that other code created. */
    own: (dir: string) => void dirs.add(dir),
    /** Gives up a folder that other code will delete. */
    release: (dir: string) => void dirs.delete(dir),
    drop: dropRenderTempDir,
    dropAll: () => Promise.all([...dirs].map(dropRenderTempDir)),
  };
}
