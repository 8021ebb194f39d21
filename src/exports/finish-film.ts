/** What follows every finished film, whoever rendered it. */
import type { AiLabelKind, AiProvider } from '#shared/ai-kinds.ts';
import { asRecord } from '#shared/record.ts';
import type { RenderPayload } from '#shared/render/render-payload.ts';
import type { RenderResult } from '#shared/render/render-types.ts';
import type { MadeFiles } from './made-files.ts';

interface AiLabel {
  status: 'added' | 'failed';
  kinds: AiLabelKind[];
  providers: AiProvider[];
}

/** Writes into a film that an AI made some of it. Null when none did; never fails. */
export type LabelAiExport = (path: string, payload: RenderPayload, meta: unknown) => Promise<AiLabel | null>;

export interface FinishServices {
  labelAiExport: LabelAiExport;
  madeFiles: Pick<MadeFiles, 'remember'>;
  /** Never fails. */
  recordExport(path: string, result: Pick<RenderResult, 'durationSeconds'>, meta: unknown): Promise<void>;
}

interface FinishedFilm {
  outputPath: string;
  payload: RenderPayload;
  /** The page's `ExportMeta`, unchecked. */
  meta?: unknown;
  /** Without it the film is material for another editor, and stays out of the library. */
  result?: RenderResult;
}

/** Answers what the page is told of the label. Never fails: the film is there. */
export type FinishFilm = (film: FinishedFilm) => Promise<{ aiLabel?: AiLabel['status'] }>;

/** Only the label knows what an AI made: the page's word on it doesn't count. */
const withAiRecord = (meta: unknown, label: AiLabel | null) => ({
  ...asRecord(meta),
  aiKinds: label?.kinds,
  aiProviders: label?.providers,
});

export function createFinishFilm({ labelAiExport, madeFiles, recordExport }: FinishServices): FinishFilm {
  return async ({ outputPath, payload, meta = null, result }) => {
    // The label rewrites the file, so it comes before the record takes size and fingerprint.
    const label = await labelAiExport(outputPath, payload, meta);
    await madeFiles.remember(outputPath);
    if (result) await recordExport(outputPath, result, withAiRecord(meta, label));
    return label ? { aiLabel: label.status } : {};
  };
}
