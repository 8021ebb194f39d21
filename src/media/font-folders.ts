/**
 * Where the renderer finds its fonts. libass takes a single folder, so as soon as the user has fonts, theirs and the
 * built-in ones are gathered in one.
 */
import { createHash } from 'node:crypto';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
} from 'node:fs';
import { join, resolve } from 'node:path';
import { setOwnFontCoverage } from './font-coverage.ts';
import { ownFontCoverage } from './fonts/own-coverage.ts';
import { listUserFonts, readFontFileNames } from './user-fonts.ts';

const MERGED_FONTS_DIRS_KEPT = 3;

interface FontFolderSources {
  /** Where the built-in fonts should be; they may be missing. */
  builtInDir: () => string;
  userDir: () => string;
  tempRoot: () => string;
}

export function createFontFolders({ builtInDir, userDir, tempRoot }: FontFolderSources) {
  /** The built-in fonts; null when they are missing. */
  const getShortsFontsDir = () => {
    const dir = builtInDir();
    return existsSync(dir) ? dir : null;
  };
  /** What libass is given; null when there is no font at all. */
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
    /** Other fonts lie in another folder, so each one is read once: that takes as long as drawing some texts. */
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

/** Named after what is in it, so the same fonts find the same folder again. Without user fonts it isn't needed. */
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

/** A font that can't be had is left out; the others still count. */
function linkOrCopy(source: string, target: string): void {
  // Links need a special right on Windows.
  const ways = process.platform === 'win32' ? [copyWhole] : [symlinkSync, copyWhole];
  for (const way of ways) {
    try {
      way(source, target);
      return;
    } catch {}
  }
}

/** Under its own name only once it is whole: a file that is there is never copied again. */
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
