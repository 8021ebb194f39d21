/**
 * Finds library files and narrations that the user's other projects use. Only the clips of those projects are examined.
 */
import { readFile, stat } from 'node:fs/promises';
import { mayBeNeedle, pathFinder, textsIn } from '#media/library/path-finder.ts';
import { asRecord, listOf } from '#shared/record.ts';
import { projectFile } from './project-id.ts';
import { listProjectIds } from './usage-scan.ts';

interface Digest {
  name: string;
  /** The texts in the project's clips that may name a file. */
  seen: string[];
  voices: string[];
}

/** Both maps lead from a file to the names of the projects that use it. Projects without a name aren't listed. */
export type ScanOtherProjects = (scan: {
  excludeId: string | null;
  needles: readonly string[];
  voiceOk(path: string): boolean;
}) => Promise<Record<'used' | 'voices', Map<string, string[]>>>;

const MAX_VOICES = 200;
const MAX_NAME_LENGTH = 80;
const PROJECT_DIGEST_MAX = 5000;
const PROJECT_DIGEST_MAX_BYTES = 20 * 1024 * 1024;

function digestOf(text: string): Digest | null {
  try {
    const { name, clips } = JSON.parse(text);
    const list = listOf(clips);
    const voices = list.map((clip) => asRecord(asRecord(asRecord(clip)?.design)?.narration)?.path);
    return {
      name: typeof name === 'string' ? name.replace(/\s+/g, ' ').trim().slice(0, MAX_NAME_LENGTH) : '',
      seen: [...new Set(textsIn(list))].filter(mayBeNeedle),
      voices: [...new Set(voices.filter((path): path is string => typeof path === 'string' && path !== ''))],
    };
  } catch {
    return null;
  }
}

const weightOf = (digest: Digest | null) =>
  (digest ? [digest.name, ...digest.seen, ...digest.voices] : []).reduce(
    (bytes, text) => bytes + 2 * text.length + 16,
    64,
  );

export function createOtherProjectsScan(projectsDir: string): ScanOtherProjects {
  /** Results by the project file's path, time and size, the oldest first. Only changed projects are read again. */
  const digests = new Map<string, Digest | null>();
  let keptBytes = 0;

  async function projectDigest(path: string): Promise<Digest | null> {
    const { mtimeMs, size } = await stat(path);
    const key = `${path}\0${mtimeMs}\0${size}`;
    const digest = digests.has(key) ? digests.get(key)! : digestOf(await readFile(path, 'utf8'));
    if (digests.has(key)) return digest;
    digests.set(key, digest);
    keptBytes += weightOf(digest);
    for (const [oldKey, old] of digests) {
      if (digests.size <= PROJECT_DIGEST_MAX && keptBytes <= PROJECT_DIGEST_MAX_BYTES) break;
      digests.delete(oldKey);
      keptBytes -= weightOf(old);
    }
    return digest;
  }

  return async ({ excludeId, needles, voiceOk }) => {
    const [used, voices] = [new Map<string, string[]>(), new Map<string, string[]>()];
    const findIn = pathFinder(needles);
    for (const id of (await listProjectIds(projectsDir)) ?? []) {
      const digest =
        id === excludeId ? null : await projectDigest(projectFile(projectsDir, id)).catch(() => null);
      if (!digest) continue;
      const note = (users: Map<string, string[]>, key: string) =>
        users.set(key, [...(users.get(key) ?? []), digest.name].filter(Boolean));
      for (const needle of findIn(digest.seen)) note(used, needle);
      for (const path of digest.voices) {
        if (voices.has(path) || (voices.size < MAX_VOICES && voiceOk(path))) note(voices, path);
      }
    }
    return { used, voices };
  };
}
