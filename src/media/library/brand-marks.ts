import { mkdirSync, readdirSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { renameSync } from '#kit/patient-files.ts';

const isMarkName = (name: string) => /\.(png|jpe?g|webp)$/i.test(name);
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** Returns the brand mark to suggest for a clip without one. Marks that the user removed are never suggested. */
export async function findBrandMark(dir: string, hidden: ReadonlySet<string>): Promise<string | null> {
  const names = await readdir(dir).catch(() => []);
  const name = names
    .filter((each) => isMarkName(each) && !hidden.has(each))
    .sort()
    .at(-1);
  return name ? join(dir, name) : null;
}

/** Moves brand marks from the folder that older versions used. Never throws. */
export function migrateLegacyBrandMarkDir(oldDir: string, dir: string): void {
  try {
    for (const name of readdirSync(oldDir).filter(isMarkName)) {
      mkdirSync(dir, { recursive: true });
      try {
        renameSync(join(oldDir, name), join(dir, name));
      } catch (error) {
        console.warn('[brand-mark] 옛 자리에서 옮기지 못했습니다:', name, messageOf(error));
      }
    }
  } catch (error) {
    const isAbsent = (error as NodeJS.ErrnoException).code === 'ENOENT';
    if (!isAbsent) console.warn('[brand-mark] 마이그레이션을 건너뜁니다:', messageOf(error));
  }
}
