// The steps for making a voice with `qxDesktop.shorts.ai.voice`. `docs/server.md` describes their order.
import type { DubLine } from '../create/pick-create.ts';

/**
 * A sound that was made for the same request and still lies on this computer is the answer, and costs nothing.
 * `besides` is the path of one that the user has heard: he wants another one. With `onlyOpen`, only a voice that was
 * ordered before is fetched. The reason "gone" means that there is none.
 */
export type AiVoiceRequest = { onlyOpen?: true; besides?: string } & AiVoiceSteps;

type AiVoiceSteps =
  | { step: 'list' | 'consent-start' }
  | { step: 'delete'; voiceId: string }
  | { step: 'consent-check'; consentId: string; audioBase64: string; mime: string }
  | { step: 'create'; consentTicket: string; seconds: number; mime: string; sampleBase64: string }
  | { step: 'speak'; text: string; voiceId: string }
  /** `spans` are in source seconds. `speed` is the speed of the clip. */
  | {
      step: 'change';
      voiceId: string;
      spans: { start: number; end: number }[];
      projectId: string;
      speed?: number;
    }
  /** The times in `lines` are in played seconds. */
  | { step: 'dub'; option?: string; clipSeconds: number; voiceId: string; lang: string; lines: DubLine[] };

export interface OwnVoice {
  id: string;
  /** When the voice was made, as ISO text. */
  createdAt: string;
}

/** `from` is when the line was to begin. */
export interface HeardLine {
  from: number;
  seconds: number;
}

/** The server's answer to each step when it succeeds. The page gets it unchecked. */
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
      /** The path of a file in the narration folder. */
      path: string;
      /** The selected speech was longer than one request allows, so only a part was changed. */
      cut?: boolean;
      /** How many dubbed lines were cut off by the next one. */
      trimmed?: number;
      /** Where each dubbed line is heard. */
      heard?: HeardLine[];
    }
  | { ok: false; reason: string };
