/** Records which files on this computer were made by an AI, and whether the user allows sharing them. */
import { basename, isAbsolute } from 'node:path';
import { hashFileWith } from '#kit/hash-file.ts';
import { type AiMadeRow, type AiMadeRows, aiKindOf, MEDIA_OF, providerOf } from '#shared/ai-kinds.ts';
import { asRecord, textOf } from '#shared/record.ts';
import { createJsonFile } from './json-file.ts';

const MADE_MAX = 10_000;
const MAX_TIME_LENGTH = 40;

export type ShareState = 'undecided' | 'on' | 'off';
const SHARE_FIELDS = { undecided: {}, on: { share: 'on' }, off: { share: 'off', shareOff: true } };

function rowOf(value: unknown, believesConsent = true): AiMadeRow | null {
  const { at, provider, sticker, shareConsent, sha1, order, ...told } = asRecord(value) ?? {};
  const kind = aiKindOf(told.kind);
  if (!kind || typeof at !== 'string' || at.length > MAX_TIME_LENGTH) return null;
  const { account, prompt } = asRecord(order) ?? {};
  return {
    kind,
    provider: providerOf(provider),
    at,
    sticker: sticker === true || undefined,
    shareConsent: typeof shareConsent === 'boolean' ? shareConsent && believesConsent : undefined,
    sha1: textOf(sha1) || undefined,
    order: typeof account === 'string' ? { account, prompt: textOf(prompt) } : undefined,
  };
}

function contentOf(root: Record<string, unknown> | null): { state: ShareState; items: AiMadeRows } {
  const { share, shareOff, items } = root ?? {};
  // Without a choice by the user nothing may be shared, whatever a row contains.
  const choice = share === 'on' || share === 'off' ? share : null;
  const rows = Object.entries(asRecord(items) ?? {}).flatMap(([path, value]) => {
    const row = isAbsolute(path) && rowOf(value, choice !== null);
    return row ? [[path, row] as const] : [];
  });
  return { state: shareOff === true ? 'off' : (choice ?? 'undecided'), items: Object.fromEntries(rows) };
}

export type AiMadeStore = ReturnType<typeof createAiMadeStore>;

/** Makes the store. A change rejects when the file can't be written, and returns false when it is refused. */
export function createAiMadeStore(filePath: string) {
  const { inTurn, write, idle } = createJsonFile(filePath, ({ items }) => asRecord(items) !== null);
  const shareState = () => inTurn((root) => contentOf(root).state);
  const writeRows = (state: ShareState, rows: readonly (readonly [string, AiMadeRow])[]) =>
    write({ ...SHARE_FIELDS[state], items: Object.fromEntries(rows.slice(-MADE_MAX)) });
  const soundHash = (path: string) => hashFileWith('sha1', path).catch(() => undefined);

  return {
    read: () => inTurn((root) => contentOf(root).items),
    async put(assetPath: string, info: AiMadeRow) {
      const row = rowOf(info);
      if (!row || !isAbsolute(assetPath)) return false;
      if (MEDIA_OF[row.kind] === 'audio') row.sha1 = await soundHash(assetPath);
      return inTurn((root) => {
        if (!root) return false;
        const { state, items } = contentOf(root);
        const others = Object.entries(items).filter(([path]) => path !== assetPath);
        return writeRows(state, [...others, [assetPath, row]]);
      });
    },

    /**
     * Takes the label of a deleted sound off another one that now has its name, and gives it to a known sound that came
     * back, whatever its name.
     */
    async recognizeSound(path: string): Promise<void> {
      const sha1 = await soundHash(path);
      if (!sha1) return;
      await inTurn(async (root) => {
        const { state, items } = contentOf(root);
        const rows = Object.entries(items);
        const isOther = ([known, row]: (typeof rows)[0]) =>
          basename(known) === basename(path) && row.sha1 !== undefined && row.sha1 !== sha1;
        const kept = rows.filter((each) => !isOther(each));
        const isKnown = kept.some(([known]) => known === path);
        const same = isKnown ? undefined : kept.find(([, row]) => row.sha1 === sha1)?.[1];
        if (same) kept.push([path, { ...same, shareConsent: undefined }]);
        if (root && (same || kept.length < rows.length)) await writeRows(state, kept);
      });
    },
    shareState,
    shareOn: async () => (await shareState()) === 'on',
    share: (on: boolean) =>
      inTurn(
        (root) =>
          root !== null && write({ ...SHARE_FIELDS[on ? 'on' : 'off'], items: contentOf(root).items }),
      ),
    idle,
  };
}

type Marks = Pick<AiMadeStore, 'read' | 'put'>;
interface Copy {
  sourcePath: string;
  copyPath: string;
}

/** Records a copy of an AI-made file. The permission to share isn't copied. Never rejects. */
export async function markAiCopy(made: Marks, { sourcePath, copyPath }: Copy): Promise<boolean> {
  const row = sourcePath !== copyPath && (await made.read())[sourcePath];
  if (!row) return false;
  return made
    .put(copyPath, { ...row, at: new Date().toISOString(), shareConsent: undefined, order: undefined })
    .catch(() => false);
}

/** Records a copied narration. Every narration is spoken by an AI, even if the original has no row. Never rejects. */
export async function markVoiceCopy(made: Marks, { sourcePath, copyPath }: Copy): Promise<boolean> {
  const provider = (await made.read())[sourcePath]?.provider;
  return made.put(copyPath, { kind: 'voice-tts', provider, at: new Date().toISOString() }).catch(() => false);
}
