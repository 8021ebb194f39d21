/**
 * Carries out the steps that follow every finished film: labelling AI-made material and adding the film to the library.
 */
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

/** Labels a film that contains AI-made material. Returns null when it has none, and never rejects. */
export type LabelAiExport = (path: string, payload: RenderPayload, meta: unknown) => Promise<AiLabel | null>;

export interface FinishServices {
  labelAiExport: LabelAiExport;
  madeFiles: Pick<MadeFiles, 'remember'>;
  /** Adds the film to the library. Never rejects. */
  recordExport(path: string, result: Pick<RenderResult, 'durationSeconds'>, meta: unknown): Promise<void>;
}

interface FinishedFilm {
  outputPath: string;
  payload: RenderPayload;
  /** The page's `ExportMeta`, unchecked. */
  meta?: unknown;
  /** Absent when the film is material for another editor. Such films aren't added to the library. */
  result?: RenderResult;
}

/**
 * Runs all steps after a finished film. Returns the result of labelling it, and never rejects, because the film itself
 * is complete.
 */
export type FinishFilm = (film: FinishedFilm) => Promise<{ aiLabel?: AiLabel['status'] }>;

/** The facts about AI-made material come from the label, not from the page. */
const withAiRecord = (meta: unknown, label: AiLabel | null) => ({
  ...asRecord(meta),
  aiKinds: label?.kinds,
  aiProviders: label?.providers,
});

export function createFinishFilm({ labelAiExport, madeFiles, recordExport }: FinishServices): FinishFilm {
  return async ({ outputPath, payload, meta = null, result }) => {
    // Labelling changes the file, so it must happen before its size and fingerprint are recorded.
    const label = await labelAiExport(outputPath, payload, meta);
    await madeFiles.remember(outputPath);
    if (result) {
      await recordExport(outputPath, result, withAiRecord(meta, label));
    }
    return label ? { aiLabel: label.status } : {};
  };
}
