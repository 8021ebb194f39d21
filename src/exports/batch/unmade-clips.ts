// Stores the clips that a batch hasn't exported yet. If the application ends during a batch, the next start offers to
// export them. They aren't in the page's own storage, because that may lose what was written in the last minute.
import type { RequestFrame } from '#bridge/request-frame.ts';
import { createJsonStore } from '#kit/json-store.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { integer, listOf, notEmpty, passing, recordOf, text } from '#shared/project/checks/fields.ts';
import { asRecord } from '#shared/record.ts';

export interface UnmadeClips {
  projectId: string;
  /** When the batch started, in milliseconds. Older films belong to earlier batches. */
  since: number;
  clipIds: string[];
  /** By clip id: the language into which its captions are translated before the export. */
  translate: Readonly<Record<string, string>>;
}

const areTexts = (value: unknown): value is Record<string, string> =>
  Object.values(asRecord(value) ?? [null]).every((each) => typeof each === 'string');

const cleanUnmade = recordOf<UnmadeClips>(
  {
    projectId: text(1),
    since: integer(0),
    clipIds: notEmpty(listOf(text(1))),
    translate: passing(areTexts),
  },
  { required: ['projectId', 'since', 'clipIds', 'translate'] },
);

export function registerUnmadeChannels(
  { registerTrustedShortsHandle: handle }: Pick<RequestFrame, 'registerTrustedShortsHandle'>,
  filePath: string,
): void {
  const store = createJsonStore<{ unmade: UnmadeClips | null }>({
    filePath,
    parse: ({ unmade }) => ({ unmade: cleanUnmade(unmade) }),
    empty: () => ({ unmade: null }),
  });
  handle('qx:shorts:unmade-clips:get', async () => (await store.read()).state.unmade);
  handle('qx:shorts:unmade-clips:note', (_event, payload): OkAnswer | Promise<OkAnswer> => {
    const unmade = cleanUnmade(payload);
    if (!unmade && payload !== null) return { ok: false };
    return store.change(() => ({ answer: { ok: true }, state: { unmade } }));
  });
}
