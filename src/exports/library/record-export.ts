import { realpath, stat } from 'node:fs/promises';
import { quickFingerprint } from '#kit/quick-fingerprint.ts';
import { asRecord } from '#shared/record.ts';
import type { FinishServices } from '../finish-film.ts';
import type { ExportLibrary } from './export-library-store.ts';
import type { FileFacts } from './rows.ts';

export type ProbeFilm = (path: string) => Promise<Omit<FileFacts, 'size'>>;

/**
 * Reads the facts about a film that the library stores. Rejects when the file doesn't exist. If ffprobe fails, only its
 * facts are missing.
 */
export async function examineFilm(given: string, probeMediaPath: ProbeFilm) {
  const path = await realpath(given);
  const info = await stat(path);
  if (!info.isFile()) throw new Error('not a file');
  const [probed, fingerprint] = await Promise.all([
    probeMediaPath(path).catch(() => null),
    quickFingerprint(path).catch(() => null),
  ]);
  const { durationSeconds = null, width = null, height = null } = probed ?? {};
  return {
    path,
    size: info.size,
    durationSeconds,
    width,
    height,
    fingerprint,
    modifiedAt: info.mtime.toISOString(),
  };
}

interface RecordServices {
  library: Pick<ExportLibrary, 'record'>;
  probeMediaPath: ProbeFilm;
  onExported(seconds: number): void;
  log(message: string): void;
}

/** Adds finished films to the library. Errors are only logged, so that an export never fails because of them. */
export function createRecordExport(services: RecordServices): FinishServices['recordExport'] {
  const { library, probeMediaPath, onExported, log } = services;
  return async (path, { durationSeconds }, meta) => {
    onExported(durationSeconds);
    try {
      const film = await examineFilm(path, probeMediaPath);
      const answer = await library.record({
        ...film,
        // The film with its cards is longer than the clip.
        durationSeconds: film.durationSeconds || durationSeconds,
        meta,
      });
      if (!answer.ok) log(`record ${answer.reason}`);
    } catch (error) {
      const code = asRecord(error)?.code;
      log(`record ${typeof code === 'string' ? code : 'failed'}`);
    }
  };
}
