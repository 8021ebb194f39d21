import { mkdirSync, readdirSync, renameSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';

const isMarkName = (name: string) => /\.(png|jpe?g|webp)$/i.test(name);
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));

/** The mark to propose for a clip that has none. Those that the user has removed are never proposed. */
export async function findBrandMark(dir: string, hidden: ReadonlySet<string>): Promise<string | null> {
  const names = await readdir(dir).catch(() => []);
  const name = names
    .filter((each) => isMarkName(each) && !hidden.has(each))
    .sort()
    .at(-1);
  return name ? join(dir, name) : null;
}

/** Marks once had a folder of their own. Never throws. */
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
