// The voices and speaking styles, and how many lines can be joined. Keys and speeds are defined by the server.
import { isTranslationLanguage, type TranslationLanguage } from './translation.ts';

/** Two women and two men who speak Korean. */
export const TTS_VOICE_KEYS = ['w1', 'w2', 'm1', 'm2'] as const;
/** The key of a voice for another language. */
export const VOICE_KEY_PATTERN = /^v-[0-9a-f]{10}$/;
export const PREMIUM_KEY_PATTERN = /^p-[a-z]{2,16}$/;
export const VOICE_TIERS = ['hd', 'premium', 'standard'] as const;
export const PREMIUM_GENDERS = ['female', 'male'] as const;
export const PREMIUM_FEELS = ['bright', 'calm', 'sns', 'story', 'news', 'senior', 'cute', 'foreign'] as const;

export const TTS_SPEEDS = [0.9, 1, 1.1] as const;
/** The speaking styles. "plain" means that no style is applied. */
export const TTS_STYLE_KEYS = ['plain', 'bright', 'calm', 'urgent', 'trust', 'warm', 'firm'] as const;
export const MAX_TTS_TEXT = 500;
export const MAX_STYLE_TEXT = 60;

export const MAX_STITCH_INPUTS = 100;
export const MIN_STITCH_SECONDS = 0.5;
export const MAX_STITCH_SECONDS = 600;

export const NARRATION_GONE_MESSAGE = '나레이션 소리가 지워졌어요 · 소리 탭에서 다시 만들어요';

/** A request for speech. The server expects the fields in this order. */
export interface TtsRequest {
  text: string;
  voice: string;
  speed: number;
  /** The language; absent for Korean. */
  lang?: string;
  /** The speaking style; absent for "plain". */
  style?: string;
  styleText?: string;
}

export interface TtsVoice {
  key: string;
  label: string;
  tier: (typeof VOICE_TIERS)[number];
  /** The voice's gender as the server sent it, unchecked. */
  gender: unknown;
}

export interface PremiumVoice {
  key: string;
  label: string;
  gender: (typeof PREMIUM_GENDERS)[number];
  feel: (typeof PREMIUM_FEELS)[number];
}

export interface TtsVoiceList {
  /** Whether voices have samples to listen to. */
  sample: boolean;
  voices: TtsVoice[];
  lang?: string;
  premium?: PremiumVoice[];
}

/** A language other than Korean. Undefined means Korean. */
export const ttsLangOf = (value: unknown): TranslationLanguage | undefined =>
  isTranslationLanguage(value) && value !== 'ko' ? value : undefined;
