/** Remembers which source videos are played by timelines in other editors, so that they aren't cleaned up as unused. */
import { existsSync } from 'node:fs';
import { createJsonStore } from '#kit/json-store.ts';
import { asRecord } from '#shared/record.ts';

interface SentSource {
  source: string;
  /** The timeline's file, or the folder of the CapCut project. */
  timeline: string;
}

export function createSentSources(filePath: string) {
  const store = createJsonStore<{ rows: SentSource[] }>({
    filePath,
    parse: ({ rows }) =>
      Array.isArray(rows)
        ? {
            rows: rows.flatMap((row) => {
              const { source, timeline } = asRecord(row) ?? {};
              return typeof source === 'string' && typeof timeline === 'string' ? { source, timeline } : [];
            }),
          }
        : null,
    empty: () => ({ rows: [] }),
  });
  return {
    /** Never rejects, since the timeline itself is complete. */
    note: (source: string, timeline: string): Promise<void> =>
      store
        .change(({ rows }) => {
          const others = rows.filter((row) => row.timeline !== timeline && existsSync(row.timeline));
          return { answer: undefined, state: { rows: [...others, { source, timeline }] } };
        })
        .catch((error) => console.warn('[sent-sources]', error)),
    /** The sources of timelines that still exist. */
    async used(): Promise<string[]> {
      const { rows } = (await store.read()).state;
      return rows.filter(({ timeline }) => existsSync(timeline)).map(({ source }) => source);
    },
  };
}
