import type { OkAnswer } from '#shared/answer.ts';
import type { TtsRequest, TtsVoiceList } from '#shared/speech.ts';
import type { StitchRecipe } from './narration-stitch.ts';

export interface SpokenSentence {
  path: string;
  /** 0 when the length of a stored file is unknown. */
  seconds: number;
  /** The seconds that the server counts for a new sentence, if it tells. */
  charged?: number;
  cached: boolean;
  /** Set when the sentence was spoken without the requested style. */
  styleFallback?: true;
  /** Set when a basic voice was used instead of the premium one. */
  premiumFallback?: true;
  /** Only included for a small file. */
  audioBase64?: string;
}

export interface NarrationRequests {
  'qx:shorts:tts:voices': (payload?: { lang?: string }) => TtsVoiceList;
  'qx:shorts:tts:sample': (payload: { voice: string; lang?: string }) => OkAnswer<{ audioBase64: string }>;
  /** A reason is only given for the consent gate and for a full disk. */
  'qx:shorts:tts:speak': (request: TtsRequest) => OkAnswer<SpokenSentence>;
  /** `replaces` is the track that the new one replaces. Its recipe is kept so that the edit can be undone. */
  'qx:shorts:tts:stitch': (
    payload: StitchRecipe & { replaces?: string },
  ) => OkAnswer<{ path: string; seconds: number; cached: boolean }>;
  'qx:shorts:tts:keep': (payload: { paths: string[] }) => { ok: true; kept: number };
  'qx:shorts:tts:read': (payload: { path: string }) => OkAnswer<{ mime: string; audioBase64: string }>;
}
