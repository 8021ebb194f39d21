/** Records which files on this computer were made by an AI, and whether the user allows sharing them. */
import { isAbsolute } from 'node:path';
import { type AiMadeRow, type AiMadeRows, aiKindOf, providerOf } from '#shared/ai-kinds.ts';
import { asRecord } from '#shared/record.ts';
import { createJsonFile } from './json-file.ts';

const MADE_MAX = 2000;
const MAX_TIME_LENGTH = 40;

export type ShareState = 'undecided' | 'on' | 'off';
const SHARE_FIELDS = { undecided: {}, on: { share: 'on' }, off: { share: 'off', shareOff: true } };

function rowOf(value: unknown, believesConsent = true): AiMadeRow | null {
  const { at, provider, sticker, shareConsent, ...told } = asRecord(value) ?? {};
  const kind = aiKindOf(told.kind);
  if (!kind || typeof at !== 'string' || at.length > MAX_TIME_LENGTH) return null;
  return {
    kind,
    provider: providerOf(provider),
    at,
    sticker: sticker === true || undefined,
    shareConsent: typeof shareConsent === 'boolean' ? shareConsent && believesConsent : undefined,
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
  return {
    read: () => inTurn((root) => contentOf(root).items),
    put: (assetPath: string, info: AiMadeRow) =>
      inTurn((root) => {
        const row = rowOf(info);
        if (!root || !row || !isAbsolute(assetPath)) return false;
        const { state, items } = contentOf(root);
        const rows = [...Object.entries(items).filter(([path]) => path !== assetPath), [assetPath, row]];
        return write({ ...SHARE_FIELDS[state], items: Object.fromEntries(rows.slice(-MADE_MAX)) });
      }),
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
    .put(copyPath, { ...row, at: new Date().toISOString(), shareConsent: undefined })
    .catch(() => false);
}

/** Records a copied narration. Every narration is spoken by an AI, even if the original has no row. Never rejects. */
export async function markVoiceCopy(made: Marks, { sourcePath, copyPath }: Copy): Promise<boolean> {
  const provider = (await made.read())[sourcePath]?.provider;
  return made.put(copyPath, { kind: 'voice-tts', provider, at: new Date().toISOString() }).catch(() => false);
}
