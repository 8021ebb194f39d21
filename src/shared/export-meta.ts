import type { AiLabelKind, AiProvider } from './ai-kinds.ts';
import type { ClipState } from './project/clip-digest.ts';

/** What the list of finished films stores about a clip, so that the film can be found and published. */
export interface ExportMeta extends ClipState {
  projectId: string | null;
  projectName: string;
  clipId: string | null;
  title: string;
  /** What is said in the clip. */
  text: string;
  /** The language of `text`. */
  language: string;
  aiVoice: boolean;
  /**
   * The clip's scenes were made by an AI. Only the AI label reads this field; the list stores the fact in `aiKinds`.
   */
  scratchAi?: boolean;
  /** The line that names the source. */
  credit: string | null;
  /** The clip shows emoji whose licence requires a credit. */
  emojiCredit?: true;
  /** The paths of the pictures and videos in the clip. */
  stockPaths?: string[];
  /** The user's own music files in the clip. The record of AI-made files decides which of them an AI made. */
  aiMarks?: string[];
  aiKinds?: AiLabelKind[];
  aiProviders?: AiProvider[];
}
