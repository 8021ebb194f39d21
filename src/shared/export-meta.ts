import type { AiLabelKind, AiProvider } from './ai-kinds.ts';

/** What the list of finished films keeps of a clip, for finding it again and for publishing it. */
export interface ExportMeta {
  projectId: string | null;
  projectName: string;
  clipId: string | null;
  title: string;
  /** What is said in the clip. */
  text: string;
  /** Of `text`. */
  language: string;
  aiVoice: boolean;
  /** Its scenes were made by an AI. Only the label reads it: the list keeps it among `aiKinds`. */
  scratchAi?: boolean;
  /** The line that names the source. */
  credit: string | null;
  /** `clipDigest` of the clip as it was made. */
  digest: string | null;
  /** It shows emoji whose licence asks for a credit. */
  emojiCredit?: true;
  /** The pictures and videos that it uses. */
  stockPaths?: string[];
  /** The user's own music files that it plays; the record of what an AI made tells which of them count. */
  aiMarks?: string[];
  aiKinds?: AiLabelKind[];
  aiProviders?: AiProvider[];
}
