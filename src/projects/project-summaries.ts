// The facts that the home screen shows about each project. Reading the documents of two hundred projects takes seconds,
// because they contain whole transcripts. So the facts are stored in one file, and are read again when it is missing or
// wrong.
import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { replaceFile } from '#kit/atomic-file.ts';
import { createJoinedWork } from '#kit/joined-work.ts';
import { jsonOf } from '#server/http-call.ts';
import { isMediaUrl } from '#shared/media-src.ts';
import { asRecord, isText, listOf } from '#shared/record.ts';
import { projectFile } from './project-id.ts';

/** The facts about one project on the home screen. */
export interface ProjectSummary {
  id: string;
  name: string;
  updatedAt: string;
  sourceName: string | null;
  createdAt: string | null;
  sourceTitle: string | null;
  /** The address from which the page plays the source. */
  sourceUrl: string | null;
  durationSeconds: number | null;
  clipCount: number;
  /** The number of exported clips, including those that were changed afterwards. */
  exportedCount: number;
}

interface Entry {
  /** Identifies the version of the document's file that was read. */
  state: string;
  /** Null for a document without content. */
  summary: ProjectSummary | null;
}

const SUMMARIES_FILE = 'summaries.json';

const isNumber = (value: unknown) => typeof value === 'number';
const orNull = (isFine: (value: unknown) => boolean) => (value: unknown) => value === null || isFine(value);

/** Checks for all fields. A stored summary that lacks one comes from another version, and is made again. */
const FIELDS: Record<keyof ProjectSummary, (value: unknown) => boolean> = {
  id: isText,
  name: isText,
  updatedAt: isText,
  sourceName: orNull(isText),
  createdAt: orNull(isText),
  sourceTitle: orNull(isText),
  sourceUrl: orNull(isMediaUrl),
  durationSeconds: orNull(isNumber),
  clipCount: isNumber,
  exportedCount: isNumber,
};

function isEntry(value: unknown): value is Entry {
  const { state, summary } = asRecord(value) ?? {};
  const fields = asRecord(summary);
  return (
    isText(state) && fields !== null && Object.entries(FIELDS).every(([key, isFine]) => isFine(fields[key]))
  );
}

const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null);

function summaryOf(id: string, project: Record<string, unknown>): ProjectSummary {
  const source = asRecord(project.source);
  const clips = listOf(project.clips);
  return {
    id,
    name: textOrNull(project.name) ?? '',
    updatedAt: textOrNull(project.updatedAt) ?? '',
    sourceName: textOrNull(source?.name),
    createdAt: textOrNull(project.createdAt),
    sourceTitle: textOrNull(source?.originalTitle),
    sourceUrl: isMediaUrl(source?.playbackUrl) ? source.playbackUrl : null,
    durationSeconds: typeof source?.durationSeconds === 'number' ? source.durationSeconds : null,
    clipCount: clips.length,
    exportedCount: clips.filter((clip) => typeof asRecord(clip)?.exportedAt === 'string').length,
  };
}

export function createProjectSummaries(rootDir: string) {
  const file = join(rootDir, SUMMARIES_FILE);
  const joined = createJoinedWork<Entry>();
  let known: Promise<Map<string, Entry>> | undefined;
  let hasNews = false;

  async function readKept(): Promise<Map<string, Entry>> {
    const entries = Object.entries(asRecord(jsonOf(await readFile(file).catch(() => ''))) ?? {});
    return new Map(entries.filter((entry): entry is [string, Entry] => isEntry(entry[1])));
  }

  return {
    /** The facts about a project; null when its document can't be read. */
    async summarize(id: string): Promise<ProjectSummary | null> {
      known ??= readKept();
      const entries = await known;
      const path = projectFile(rootDir, id);
      try {
        const { ino, size, mtimeMs } = await stat(path);
        const state = `${ino} ${size} ${mtimeMs}`;
        const kept = entries.get(id);
        if (kept?.state === state) return kept.summary;
        const entry = await joined(`${id} ${state}`, async () => {
          const document: unknown = JSON.parse(await readFile(path, 'utf8'));
          return { state, summary: document === null ? null : summaryOf(id, asRecord(document) ?? {}) };
        });
        entries.set(id, entry);
        hasNews = true;
        return entry.summary;
      } catch {
        return null;
      }
    },

    /**
     * Stores new facts, and drops those of deleted projects. If the disk can't be written, only the next start takes
     * longer.
     */
    async keep(ids: readonly string[]): Promise<void> {
      const entries = (await known) ?? new Map();
      for (const id of entries.keys()) if (!ids.includes(id)) hasNews = entries.delete(id);
      if (!hasNews) return;
      hasNews = false;
      await replaceFile(file, JSON.stringify(Object.fromEntries(entries))).catch(() => {});
    },
  };
}
