/** Asks where a file goes. A check's run never shows a dialog and saves to its own folder. */
import { mkdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { fileExists } from '#kit/file-facts.ts';
import { chooseExportPath } from '#media/export-name.ts';
import type { Os, Win } from '#platform/types.ts';

interface SaveQuestion {
  title: string;
  /** The folder that is offered first. */
  dir: string;
  /** The name that is offered there. */
  nameIn(dir: string): Promise<string> | string;
  /** What the file holds, in the user's words. */
  kind: string;
  /** Without its dot. */
  extension: string;
  /** An extension in capitals is as good. */
  anyCase?: boolean;
}

export type AskSavePath = (window: Win | undefined, question: SaveQuestion) => Promise<string | null>;

/** Answers null when the user closed the dialog. */
export function createSaveDialog({
  saveDialog,
  smokeOutputDir,
}: Pick<Os, 'saveDialog'> & { smokeOutputDir: string | null }): AskSavePath {
  return async (window, { title, dir, nameIn, kind, extension, anyCase }) => {
    if (smokeOutputDir) {
      await mkdir(smokeOutputDir, { recursive: true });
      return join(smokeOutputDir, await nameIn(smokeOutputDir));
    }
    const { canceled, filePath } = await saveDialog(window ?? null, {
      title,
      defaultPath: join(dir, await nameIn(dir)),
      filters: [{ name: kind, extensions: [extension] }],
    });
    if (canceled || !filePath) return null;
    const typed = anyCase ? filePath.toLowerCase() : filePath;
    if (typed.endsWith(`.${extension}`)) return filePath;
    // The dialog asked about the name as it was typed, not about a file that has the extension already.
    return chooseExportPath({
      dir: dirname(filePath),
      fileName: `${basename(filePath)}.${extension}`,
      exists: fileExists,
      ownerOf: async () => null,
    });
  };
}
