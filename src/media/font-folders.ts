/**
 * Provides the folder from which the renderer takes its fonts. libass reads only one folder, so the user's fonts and
 * the built-in ones are gathered in one.
 */
import { createHash } from 'node:crypto';
import { copyFileSync, existsSync, mkdirSync, readdirSync, statSync, symlinkSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { renameSync, rmSync } from '#kit/patient-files.ts';
import { setOwnFontCoverage } from './font-coverage.ts';
import { ownFontCoverage } from './fonts/own-coverage.ts';
import { listUserFonts, readFontFileNames } from './user-fonts.ts';

const MERGED_FONTS_DIRS_KEPT = 3;

interface FontFolderSources {
  /** Expected folder of the built-in fonts. It may be missing. */
  builtInDir: () => string;
  userDir: () => string;
  tempRoot: () => string;
}

export function createFontFolders({ builtInDir, userDir, tempRoot }: FontFolderSources) {
  /** Returns null when the built-in fonts are missing. */
  const getShortsFontsDir = () => {
    const dir = builtInDir();
    return existsSync(dir) ? dir : null;
  };
  /** Returns the folder for libass, or null when there is no font at all. */
  const getRenderFontsDir = () => {
    const bundledDir = getShortsFontsDir();
    try {
      return buildMergedFontsDir({ bundledDir, userDir: userDir(), tempRoot: tempRoot() });
    } catch {
      return bundledDir;
    }
  };
  let known: { dir: string | null; families: string[] } = { dir: null, families: [] };
  return {
    getRenderFontsDir,
    /**
     * The folder's name changes with its fonts, so its fonts are read once per name. Reading them takes as long as
     * drawing some texts.
     */
    getRenderFontFamilies: () => {
      const dir = getRenderFontsDir();
      if (dir !== known.dir) {
        known = { dir, families: listUserFonts({ dir }).flatMap(({ family }) => family ?? []) };
        setOwnFontCoverage(ownFontCoverage(userDir()));
      }
      return known.families;
    },
  };
}

/**
 * Makes a folder with both kinds of fonts. Its name depends on its content, so the same fonts reuse the same folder. It
 * isn't needed without user fonts.
 */
function buildMergedFontsDir({
  bundledDir,
  userDir,
  tempRoot,
}: {
  bundledDir: string | null;
  userDir: string;
  tempRoot: string;
}): string | null {
  const userNames = readFontFileNames(userDir);
  if (userNames.length === 0) return bundledDir;
  const bundledNames = readFontFileNames(bundledDir);
  const content = JSON.stringify([bundledDir ?? '', bundledNames, userDir, userNames]);
  const merged = join(tempRoot, `fonts-${createHash('sha256').update(content).digest('hex').slice(0, 16)}`);
  mkdirSync(merged, { recursive: true });

  const sources = new Map([
    ...bundledNames.map((name) => [name, join(bundledDir!, name)] as const),
    ...userNames.map((name) => [name, join(userDir, name)] as const),
  ]);
  const present = new Set(readdirSync(merged));
  for (const [name, source] of sources) {
    if (!present.has(name)) linkOrCopy(resolve(source), join(merged, name));
  }
  pruneMergedFontsDirs(tempRoot, merged);
  return merged;
}

/** A font that can't be linked or copied is left out. */
function linkOrCopy(source: string, target: string): void {
  // Windows allows links only with special rights, so fonts are copied there.
  const ways = process.platform === 'win32' ? [copyWhole] : [symlinkSync, copyWhole];
  for (const way of ways) {
    try {
      way(source, target);
      return;
    } catch {}
  }
}

/** The copy gets its final name only once it is complete, so an existing file is never copied again. */
function copyWhole(source: string, target: string): void {
  const partial = `${target}.part`;
  copyFileSync(source, partial);
  renameSync(partial, target);
}

function pruneMergedFontsDirs(tempRoot: string, inUse: string): void {
  const age = (path: string) => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;
  try {
    const folders = readdirSync(tempRoot, { withFileTypes: true })
      .filter((entry) => entry.isDirectory() && entry.name.startsWith('fonts-'))
      .map((entry) => join(tempRoot, entry.name))
      .map((path) => ({ path, changed: age(path) }))
      .sort((one, other) => other.changed - one.changed);
    for (const { path } of folders.slice(MERGED_FONTS_DIRS_KEPT)) {
      if (path !== inUse) rmSync(path, { recursive: true, force: true });
    }
  } catch {}
}
