/** Asks the user where to save a file. During automatic checks it shows no dialog and uses the folder of the check. */
import { mkdir } from 'node:fs/promises';
import { dirname, join, parse } from 'node:path';
import { fileExists } from '#kit/file-facts.ts';
import { chooseExportPath } from '#media/export-name.ts';
import type { Os } from '#platform/types.ts';
import { fitStem } from '#shared/file-name.ts';

interface SaveQuestion {
  title: string;
  /** The folder in which the dialog opens. */
  dir: string;
  /** Returns the file name that the dialog suggests. */
  nameIn(dir: string): Promise<string> | string;
  /** The type of the file in the user's language. */
  kind: string;
  /** The extension without its dot. */
  extension: string;
}

export type AskSavePath = (question: SaveQuestion) => Promise<string | null>;

/** Makes a function that asks for a path. It returns null when the user closed the dialog. */
export function createSaveDialog({
  saveDialog,
  smokeOutputDir,
}: Pick<Os, 'saveDialog'> & { smokeOutputDir: string | null }): AskSavePath {
  return async ({ title, dir, nameIn, kind, extension }) => {
    if (smokeOutputDir) {
      await mkdir(smokeOutputDir, { recursive: true });
      return join(smokeOutputDir, await nameIn(smokeOutputDir));
    }
    const { canceled, filePath } = await saveDialog({
      title,
      defaultPath: join(dir, await nameIn(dir)),
      filters: [{ name: kind, extensions: [extension] }],
    });
    if (canceled || !filePath) return null;
    const { base, name, ext } = parse(filePath);
    const isWhole = ext.toLowerCase() === `.${extension}`;
    const [stem, ending] = isWhole ? [name, ext] : [base, `.${extension}`];
    const fileName = fitStem(stem, ending) + ending;
    if (fileName === base) return filePath;
    // The dialog only checked the typed name. Another file may have the one that it has become, so it is checked again.
    return chooseExportPath({
      dir: dirname(filePath),
      fileName,
      exists: fileExists,
      ownerOf: async () => null,
    });
  };
}
