/**
 * Chooses names for finished files. A new file never replaces another clip's: a number is added when the name is taken.
 * The caller tells whether a path is taken and which clip owns it.
 */
import { join, parse } from 'node:path';
import { fitStem, sanitizeFileName } from '#shared/file-name.ts';
import { asRecord } from '#shared/record.ts';

const MAX_NUMBER = 999;

/** Identifies the clip from which a file was made. */
export interface ClipReference {
  projectId: string;
  clipId: string;
}

/** One entry in the list of finished exports. */
export interface ExportRecord {
  projectId?: string | null;
  clipId?: string | null;
  /** The path with links resolved. */
  path: string;
  /** True when a later export has replaced this file. */
  overwritten?: boolean;
  origin: 'export' | 'import';
  /** The `quickFingerprint` of the file when it was recorded. */
  fingerprint?: string | null;
  /** ISO 8601 time. */
  doneAt: string;
}

const isClipId = (id: unknown): id is string => typeof id === 'string' && /^[\w-]{1,80}$/.test(id);

/** Returns null when the request names no clip. */
export function clipOf(value: unknown): ClipReference | null {
  const { projectId, clipId } = asRecord(value) ?? {};
  return isClipId(projectId) && isClipId(clipId) ? { projectId, clipId } : null;
}

function splitExtension(fileName: string): { stem: string; extension: string } {
  const dot = fileName.lastIndexOf('.');
  return dot < 0
    ? { stem: fileName, extension: '.mp4' }
    : { stem: fileName.slice(0, dot), extension: fileName.slice(dot) };
}

function numberedName(fileName: string, n: number): string {
  if (n <= 1) return fileName;
  const { stem, extension } = splitExtension(fileName);
  const ending = ` (${n})${extension}`;
  return fitStem(stem, ending) + ending;
}

/** Returns the clip whose export lies at a path, or null when the file isn't an export. */
export function ownerOfPath(entries: readonly ExportRecord[], target: string): ClipReference | null {
  let latest: ExportRecord | null = null;
  for (const entry of entries) {
    if (entry.path !== target || entry.overwritten === true) continue;
    if (!latest || Date.parse(entry.doneAt) > Date.parse(latest.doneAt)) latest = entry;
  }
  return clipOf(latest);
}

interface ExportPlace {
  dir: string;
  fileName: string;
  /** The clip being exported. It may reuse the name of its own earlier file. */
  mine?: ClipReference | null;
  exists(path: string): Promise<boolean>;
  ownerOf(path: string): Promise<ClipReference | null>;
  now?: () => number;
}

export async function chooseExportPath({
  dir,
  fileName,
  mine,
  exists,
  ownerOf,
  now = Date.now,
}: ExportPlace): Promise<string> {
  const own = clipOf(mine);
  for (let n = 1; n <= MAX_NUMBER; n += 1) {
    const path = join(dir, numberedName(fileName, n));
    if (!(await exists(path))) return path;
    const owner = own && (await ownerOf(path));
    if (owner && owner.projectId === own.projectId && owner.clipId === own.clipId) return path;
  }
  return join(dir, numberedName(fileName, now()));
}

/** Returns a free path for files of a batch and for files that are moved. Taken names get a dash and a number. */
export async function getUniqueOutputPath(
  dir: string,
  fileName: string,
  { exists, now = Date.now }: Pick<ExportPlace, 'exists' | 'now'>,
): Promise<string> {
  const { name, ext } = parse(fileName);
  const stem = sanitizeFileName(name);
  const pathWith = (number: string) => {
    const ending = number + (ext || '.mp4');
    return join(dir, fitStem(stem, ending) + ending);
  };
  for (let n = 1; n <= MAX_NUMBER; n += 1) {
    const path = pathWith(n > 1 ? `-${n}` : '');
    if (!(await exists(path))) return path;
  }
  return pathWith(`-${now()}`);
}
