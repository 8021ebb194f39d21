/** The entries in the list of finished films: their valid values, and how entries of the same clip become versions. */
import { basename, isAbsolute } from 'node:path';
import { AI_LABEL_KINDS, AI_PROVIDERS } from '#shared/ai-kinds.ts';
import type { ExportMeta } from '#shared/export-meta.ts';
import { isValidId } from '#shared/ids.ts';
import { type ClipChoices, hasShape } from '#shared/project/clip-digest.ts';
import { ASPECTS, isMemberOf } from '#shared/project/project-types.ts';
import { asRecord, isText, textOf, textUpTo } from '#shared/record.ts';
import { oldNumbersOf } from './old-numbers.ts';
import type { PostedFilm } from './requests.ts';

const MAX_LETTERS = { projectName: 200, title: 100, text: 6000, credit: 600, path: 1024, url: 500 } as const;
const MAX_STOCK_PATHS = 40;
const MAX_AI_MARKS = 10;
const DIGEST = /^[0-9a-f]{8}$/;
const FINGERPRINT = /^\d+:[0-9a-f]{64}$/;

/** A link for reviewing the film. */
interface ShareInfo {
  id: string;
  url: string;
  expiresAt: string;
}

export interface FileFacts {
  size: number;
  durationSeconds: number | null;
  width: number | null;
  height: number | null;
}

export interface ExportLibraryEntry extends FileFacts, ExportMeta {
  id: string;
  path: string;
  doneAt: string;
  /** The `quickFingerprint` of the file when it was first recorded. */
  fingerprint: string | null;
  origin: 'export' | 'import';
  share?: ShareInfo;
  hidden: boolean;
  /** A later film has the same path, so this file no longer exists. */
  overwritten: boolean;
  /** The user selected a missing file again, but it isn't the original one. */
  differs: boolean;
}

export interface ViewRow extends ExportLibraryEntry {
  group: string;
  /** The version's number. 1 is the oldest. */
  version: number;
  versions: number;
  latest: boolean;
}

type Loose<Fields> = { readonly [Field in keyof Fields]?: unknown };

const matches = (value: unknown, form: RegExp): value is string => isText(value) && form.test(value);
const positive = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : null;
const pixels = (value: unknown) => (positive(value) === null ? null : Math.round(value as number));
const textsOf = (list: unknown, allows: (text: string) => boolean, max: number) =>
  [...new Set(Array.isArray(list) ? list.filter(isText).filter(allows) : [])].slice(0, max);
const among = <Word>(known: readonly Word[], list: unknown) =>
  known.filter((word) => Array.isArray(list) && list.includes(word));

export const isMp4 = (path: string) => /\.mp4$/i.test(path);
export const titleOfFile = (path: string) =>
  textUpTo(basename(path).replace(/\.mp4$/i, ''), MAX_LETTERS.title);
export const fingerprintOf = (value: unknown) => (matches(value, FINGERPRINT) ? value : null);

export function isoTimeOf(value: unknown): string | null {
  const time = isText(value) ? Date.parse(value) : Number.NaN;
  return Number.isNaN(time) ? null : new Date(time).toISOString();
}

export const factsOf = ({ size, durationSeconds, width, height }: Loose<FileFacts>): FileFacts => ({
  size: positive(size) ?? 0,
  durationSeconds: positive(durationSeconds),
  width: pixels(width),
  height: pixels(height),
});

export function shareOf(value: unknown): ShareInfo | null {
  const { id, url, expiresAt: until } = asRecord(value) ?? {};
  const expiresAt = isoTimeOf(until);
  const isLink = matches(id, /^[\w-]{16}$/) && matches(url, /^https?:\/\//) && url.length <= MAX_LETTERS.url;
  return isLink && expiresAt ? { id, url, expiresAt } : null;
}

const aiMarksOf = (list: unknown) =>
  textsOf(list, (mark) => /^user:[^/\\]{1,200}$/.test(mark) && !mark.includes('..'), MAX_AI_MARKS);

function aiInfoOf(meta: Loose<ExportMeta>): Pick<ExportMeta, 'aiKinds' | 'aiProviders'> {
  const aiKinds = among(AI_LABEL_KINDS, meta.aiKinds);
  const aiProviders = among(AI_PROVIDERS, meta.aiProviders);
  if (aiKinds.length === 0) return {};
  return aiProviders.length > 0 ? { aiKinds, aiProviders } : { aiKinds };
}

function choicesOf(value: unknown): ClipChoices | null {
  const { aspect, look, content } = asRecord(value) ?? {};
  const isWhole = isMemberOf(ASPECTS, aspect) && matches(look, DIGEST) && matches(content, DIGEST);
  return isWhole ? { aspect, look, content } : null;
}

/** Keeps only the known fields of what the page sent. */
export function cleanMeta(value: unknown): ExportMeta {
  const meta: Loose<ExportMeta> = asRecord(value) ?? {};
  const credit = textOf(meta.credit).trim() ? textUpTo(meta.credit, MAX_LETTERS.credit) : null;
  const choices = choicesOf(meta.choices);
  const isStock = (path: string) => path.length <= MAX_LETTERS.path && isAbsolute(path);
  const stockPaths = textsOf(meta.stockPaths, isStock, MAX_STOCK_PATHS);
  const aiMarks = aiMarksOf(meta.aiMarks);
  return {
    projectId: isValidId(meta.projectId) ? meta.projectId : null,
    projectName: textUpTo(meta.projectName, MAX_LETTERS.projectName),
    clipId: isValidId(meta.clipId) ? meta.clipId : null,
    title: textUpTo(meta.title, MAX_LETTERS.title),
    text: textUpTo(meta.text, MAX_LETTERS.text),
    language: matches(meta.language, /^[a-z]{2,3}(-[A-Za-z]{2,4})?$/) ? meta.language : 'ko',
    aiVoice: meta.aiVoice === true,
    credit,
    digest: matches(meta.digest, DIGEST) ? meta.digest : null,
    ...(choices && { choices }),
    ...(meta.emojiCredit === true && { emojiCredit: true }),
    ...(stockPaths.length > 0 && { stockPaths }),
    ...(aiMarks.length > 0 && { aiMarks }),
    ...aiInfoOf(meta),
  };
}

/** Reads a stored entry and fills in default values; null for an invalid one. */
export function readRow(value: unknown): ExportLibraryEntry | null {
  const row: Loose<ExportLibraryEntry> = asRecord(value) ?? {};
  const { id, path, size, origin, projectName = '' } = row;
  const doneAt = isoTimeOf(row.doneAt);
  if (!isValidId(id) || !isText(path) || !isAbsolute(path) || !isMp4(path) || !doneAt) return null;
  if ((size !== 0 && positive(size) === null) || (origin !== 'export' && origin !== 'import')) return null;
  const title = row.title ?? titleOfFile(path);
  const fingerprint = fingerprintOf(row.fingerprint);
  if (!isText(title) || !isText(projectName) || fingerprint !== (row.fingerprint ?? null)) return null;
  const meta = cleanMeta(row);
  if (meta.projectId !== (row.projectId ?? null) || meta.clipId !== (row.clipId ?? null)) return null;
  const share = shareOf(row.share);
  return {
    id,
    path,
    ...factsOf(row),
    doneAt,
    fingerprint,
    origin,
    ...meta,
    // Texts are shortened only when they are written, not when they are read.
    projectName,
    title,
    text: textOf(row.text),
    credit: textOf(row.credit) || null,
    ...(share && { share }),
    hidden: row.hidden === true,
    overwritten: row.overwritten === true,
    differs: row.differs === true,
  };
}

/** The group of an entry. All entries of a group are versions of the same clip. */
export const groupOf = ({ projectId, clipId, id }: ExportLibraryEntry) =>
  projectId && clipId ? `${projectId}:${clipId}` : id;

const compare = (one: string, other: string) => (one < other ? -1 : one > other ? 1 : 0);

/** Sorts by time. ISO times can be compared as texts. */
export const oldestFirst = (one: ExportLibraryEntry, other: ExportLibraryEntry) =>
  compare(one.doneAt, other.doneAt);

/** All entries with their version numbers, newest first. */
export function libraryView(entries: readonly ExportLibraryEntry[]): ViewRow[] {
  const groups = new Map<string, ExportLibraryEntry[]>();
  for (const row of entries) groups.set(groupOf(row), [...(groups.get(groupOf(row)) ?? []), row]);
  return [...groups]
    .flatMap(([group, rows]) =>
      rows
        .sort((one, other) => oldestFirst(one, other) || compare(one.id, other.id))
        .map((row, place) => ({
          group,
          version: place + 1,
          versions: rows.length,
          latest: place === rows.length - 1,
          ...row,
        })),
    )
    .sort((one, other) => oldestFirst(other, one));
}

/** Finds the clip of a film. Clips that are copies of each other may have equal films, which only their paths tell apart. */
export function postedFilms(
  entries: readonly ExportLibraryEntry[],
): (fingerprint: string, path?: string) => PostedFilm | undefined {
  const rows = libraryView(entries);
  return (fingerprint, path) => {
    const equal = rows.filter((row) => row.fingerprint === fingerprint);
    const film = equal.find((row) => row.path === path) ?? equal[0];
    if (!film?.projectId || !film.clipId) return undefined;
    const { projectId, clipId, digest, choices, group } = film;
    const [newest, ...before] = rows.filter((row) => row.group === group);
    const sameShape = [newest!, ...before].find((row) => hasShape(row, choices?.aspect))!;
    return {
      projectId,
      clipId,
      digest,
      choices,
      newest: { digest: sameShape.digest, choices: sameShape.choices },
      oldNumbers: oldNumbersOf(newest!, before),
    };
  };
}
