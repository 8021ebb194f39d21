// The answers of the server to AI requests that no client checks completely. `docs/server.md` describes them.
import type { AiKind } from '#shared/ai-kinds.ts';

/** The names in the status report's `features` that AI clients use. */
export type AiFeatureName =
  | 'recommend-more'
  | 'recommend-genres-2'
  | 'recommend-instructions-500'
  | 'say-edit'
  | 'copy'
  | 'copy-prefill'
  | 'copy-metered'
  | 'longform-plan';

/** The server's answer at `/api/health` when everything works. Clients still check every field that they read. */
export interface AiHealth {
  features: AiFeatureName[];
  /** The codes of the languages for translation. */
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
