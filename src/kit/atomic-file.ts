import { open, rename, rm } from 'node:fs/promises';

export interface ReplaceOptions {
  mode?: number;
  /** Where the new content is written first; it must lie on the same volume. */
  temporaryPath?: string;
}

/** Replaces a file as a whole: whatever happens, its path holds either the old content or the new one. */
export async function replaceFile(
  path: string,
  content: string | Uint8Array,
  { mode, temporaryPath = `${path}.${process.pid}.tmp` }: ReplaceOptions = {},
): Promise<void> {
  try {
    const file = await open(temporaryPath, 'w', mode);
    try {
      await file.writeFile(content);
      // Without this a power cut can leave the new name with no content behind it.
      await file.sync();
    } finally {
      await file.close();
    }
    await rename(temporaryPath, path);
  } catch (error) {
    await rm(temporaryPath, { force: true });
    throw error;
  }
}
