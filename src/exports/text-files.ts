/** Writes timelines, subtitles and notes into the user's folders. Each file is written completely or not at all. */
import { randomUUID } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { rm } from '#kit/patient-files.ts';
import { replaceTempPath } from '#media/replace-export.ts';
import { savingInto } from './save-failure.ts';

const MAX_NUMBER = 999;

export const writeTextFile = (path: string, text: string) =>
  savingInto(dirname(path), replaceFile(path, text, { temporaryPath: replaceTempPath(path, randomUUID()) }));

/**
 * Writes a new file without replacing one. `pathWith` is called with "", then "-2", "-3" and so on, until the path is
 * free. Returns that path.
 */
export async function writeNewBeside(pathWith: (number: string) => string, text: string): Promise<string> {
  for (let n = 1; n <= MAX_NUMBER; n += 1) {
    const path = pathWith(n > 1 ? `-${n}` : '');
    try {
      await writeFile(path, '', { flag: 'wx' });
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue;
      throw error;
    }
    try {
      await writeTextFile(path, text);
      return path;
    } catch (error) {
      await rm(path, { force: true });
      throw error;
    }
  }
  throw new Error('곁 파일 이름이 다 찼다');
}
