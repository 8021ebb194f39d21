// Remembers which files were already converted, so that adding one again takes no time. It never throws.
import { createHash } from 'node:crypto';
import { fileSize } from '#kit/file-facts.ts';
import { createJsonStore } from '#kit/json-store.ts';
import { integer, listOf, oneOf, recordOf, text } from '#shared/project/checks/fields.ts';
import type { ConversionKind } from '../requests.ts';

/** Must be changed together with the conversion, so that no older result is reused. */
const INTAKE_VERSION = 'church-intake-v2';
const INTAKE_CACHE_MAX = 30;

interface CacheRow {
  key: string;
  /** Path in the source library. */
  path: string;
  kind: ConversionKind;
  size: number;
}

const cleanRows = listOf(
  recordOf<CacheRow>(
    { key: text(), path: text(), kind: oneOf(['audio', 'remux', 'transcode'] as const), size: integer(1) },
    { required: ['key', 'path', 'kind', 'size'] },
  ),
);

export const intakeCacheKey = (file: { realPath: string; size: number; mtimeMs: number }) =>
  createHash('sha256')
    .update([file.realPath, file.size, file.mtimeMs, INTAKE_VERSION].join('\0'))
    .digest('hex');

export function createIntakeCache(filePath: string) {
  const store = createJsonStore<CacheRow[]>({
    filePath,
    parse: ({ entries }) => cleanRows(entries) ?? [],
    empty: () => [],
    toJson: (entries) => ({ version: 1, entries }),
  });
  return {
    /** Returns an entry only when its file is unchanged since the conversion. */
    async find(key: string): Promise<CacheRow | null> {
      const read = await store.read().catch(() => null);
      const row = read?.state.find((each) => each.key === key);
      return row && (await fileSize(row.path)) === row.size ? row : null;
    },

    remember: (row: CacheRow): Promise<void> =>
      store
        .change((rows) => ({
          answer: undefined,
          state: [row, ...rows.filter(({ key }) => key !== row.key)].slice(0, INTAKE_CACHE_MAX),
        }))
        .catch(() => {}),
  };
}
