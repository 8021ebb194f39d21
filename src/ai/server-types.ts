// The bodies of the own server's AI paths that no client's check spells out. `docs/server.md` describes them.
import type { AiKind } from '#shared/ai-kinds.ts';

/** The words of the health answer's `features` that the AI clients look for. */
export type AiFeatureName =
  | 'recommend-more'
  | 'recommend-genres-2'
  | 'recommend-instructions-500'
  | 'say-edit'
  | 'copy'
  | 'copy-prefill'
  | 'copy-metered'
  | 'longform-plan';

/** What a sound server answers at `/api/health`. A client still checks every field that it reads. */
export interface AiHealth {
  features: AiFeatureName[];
  /** Language codes. */
  translate?: string[];
  ttsLanguages?: string[];
  ttsStyle?: boolean;
  aiCreate?: {
    on: AiKind[];
    options?: Partial<Record<AiKind, string[]>>;
    aspects?: string[];
    video?: { models: { id: string; look: string; options: string[]; from?: 'image' }[] };
  };
}
