// The steps of `qxDesktop.shorts.ai.voice`. `docs/server.md` tells in which order a voice is made.
import type { DubLine } from '../create/pick-create.ts';

export type AiVoiceRequest =
  | { step: 'list' | 'consent-start' }
  | { step: 'delete'; voiceId: string }
  | { step: 'consent-check'; consentId: string; audioBase64: string; mime: string }
  | { step: 'create'; consentTicket: string; seconds: number; mime: string; sampleBase64: string }
  | { step: 'speak'; text: string; voiceId: string }
  /** `spans` are in source seconds, `speed` is the clip's. */
  | {
      step: 'change';
      voiceId: string;
      spans: { start: number; end: number }[];
      projectId: string;
      speed?: number;
    }
  /** `lines` are in played seconds. */
  | { step: 'dub'; option?: string; clipSeconds: number; voiceId: string; lang: string; lines: DubLine[] };

export interface OwnVoice {
  id: string;
  /** An ISO time. */
  createdAt: string;
}

/** What a sound server answers, by step. It reaches the page unchecked. */
export interface VoiceBodies {
  list: { voices: OwnVoice[] };
  'consent-start': { consentId: string; sentence: string };
  'consent-check': { ok: true; consentTicket: string } | { ok: false };
  create: { voice?: OwnVoice };
  delete: { ok: true };
}

export type AiVoiceAnswer =
  | { ok: true; answer: Record<string, unknown> }
  | {
      ok: true;
      /** A file of the narration folder. */
      path: string;
      /** More was asked for than one change can take. */
      cut?: boolean;
      /** How many dubbed lines lost their end to the next one. */
      trimmed?: number;
    }
  | { ok: false; reason: string };
