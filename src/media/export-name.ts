/**
 * What finished files are called. A new file never takes the place of another clip's: an occupied name gets a number.
 * Whether a path is taken and whose it is, the caller tells.
 */
import { join, parse } from 'node:path';
import { asRecord } from '#shared/record.ts';

/** Of a name without its extension, in characters. */
export const FILE_NAME_MAX = 80;
/** What file systems take as a name. */
const MAX_NAME_BYTES = 255;
const MAX_NUMBER = 999;
const FALLBACK_NAME = 'short';

/** The clip that a file was made from. */
export interface ClipReference {
  projectId: string;
  clipId: string;
}

/** What the list of finished exports tells of one of them. */
export interface ExportRecord {
  projectId?: string | null;
  clipId?: string | null;
  /** The file's real path. */
  path: string;
  /** A later export stands in its place. */
  overwritten?: boolean;
  origin: 'export' | 'import';
  /** ISO time. */
  doneAt: string;
}

/**
 * A title as a file name, without what Windows forbids. Korean text is composed, so that the name is the same on
 * every system. Titles often begin with dots, and a file that does is hidden from its owner.
 */
export function sanitizeFileName(value: unknown, max = FILE_NAME_MAX): string {
  const cleaned = String(value || FALLBACK_NAME)
    .replace(/\p{Surrogate}/gu, '\ufffd')
    .normalize('NFC')
    .replace(/[\\/:*?"<>|]/g, '-')
    .replace(/\s+/g, ' ')
    .replace(/^[. ]+/, '')
    .trim();
  return Array.from(cleaned).slice(0, max).join('') || FALLBACK_NAME;
}

/** Cuts a stem at a whole character, so that it makes a name together with the ending. Hangul takes three bytes each. */
export function fitStem(stem: string, ending: string): string {
  const room = new Uint8Array(MAX_NAME_BYTES - Buffer.byteLength(ending));
  return stem.slice(0, new TextEncoder().encodeInto(stem, room).read);
}

const isClipId = (id: unknown): id is string => typeof id === 'string' && /^[\w-]{1,80}$/.test(id);

/** Null for a request that can own no file. */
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
  return `${stem} (${n})${extension}`;
}

/** Whose export stands at a path now; null for files that no export made. */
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
  /** The clip that is exported: it may take its own earlier file's name. */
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

/** For files of a batch and files that move: their names are numbered with a dash. */
export async function getUniqueOutputPath(
  dir: string,
  fileName: string,
  { exists, now = Date.now }: Pick<ExportPlace, 'exists' | 'now'>,
): Promise<string> {
  const { name, ext } = parse(fileName);
  const [stem, extension] = [sanitizeFileName(name), ext || '.mp4'];
  for (let n = 1; n <= MAX_NUMBER; n += 1) {
    const path = join(dir, `${stem}${n > 1 ? `-${n}` : ''}${extension}`);
    if (!(await exists(path))) return path;
  }
  return join(dir, `${stem}-${now()}${extension}`);
}
