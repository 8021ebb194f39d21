// Lists the sources that projects use, so that data derived from other sources can be deleted.
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { unlessMissing } from '#kit/file-facts.ts';
import { asRecord } from '#shared/record.ts';
import { PROJECT_DIR_SUFFIX, PROJECT_FILE } from './project-id.ts';

export interface UsedSource {
  fingerprint?: string;
  path?: string;
}

const textOf = (value: unknown) => (typeof value === 'string' && value ? value : undefined);

export function usedSourceOf(project: unknown): UsedSource {
  const { fingerprint, path } = asRecord(asRecord(project)?.source) ?? {};
  return { fingerprint: textOf(fingerprint), path: textOf(path) };
}

/** In a damaged document everything that looks like a fingerprint counts as used. */
const fingerprintsIn = (text: string): UsedSource[] =>
  (text.match(/[0-9a-f]{40}/g) ?? []).map((fingerprint) => ({ fingerprint }));

async function sourcesIn(dir: string): Promise<UsedSource[]> {
  const text = await readFile(join(dir, PROJECT_FILE), 'utf8').catch(unlessMissing);
  if (text !== null) {
    try {
      return [usedSourceOf(JSON.parse(text))];
    } catch {
      return fingerprintsIn(text);
    }
  }
  // Unfinished documents count, too, because one of them may be the only remaining copy.
  const sources: UsedSource[] = [];
  for (const name of (await readdir(dir).catch(unlessMissing)) ?? []) {
    if (name.endsWith('.tmp')) sources.push(...fingerprintsIn(await readFile(join(dir, name), 'utf8')));
  }
  return sources;
}

/** The used sources. Null when any project can't be read, since it is then unknown what is in use. */
export async function projectsForPrune(projectsDir: string): Promise<UsedSource[] | null> {
  const sources: UsedSource[] = [];
  try {
    for (const name of (await readdir(projectsDir).catch(unlessMissing)) ?? []) {
      if (name.endsWith(PROJECT_DIR_SUFFIX)) sources.push(...(await sourcesIn(join(projectsDir, name))));
    }
    return sources;
  } catch {
    return null;
  }
}
