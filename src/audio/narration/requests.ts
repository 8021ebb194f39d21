import type { OkAnswer } from '#shared/answer.ts';
import type { TtsRequest, TtsVoiceList } from '#shared/speech.ts';
import type { StitchRecipe } from './narration-stitch.ts';

export interface SpokenSentence {
  path: string;
  /** 0 where a kept file's length was forgotten. */
  seconds: number;
  cached: boolean;
  /** It was spoken without the style. */
  styleFallback?: true;
  /** A base voice spoke for the premium one. */
  premiumFallback?: true;
  /** Only of a small file. */
  audioBase64?: string;
}

export interface NarrationRequests {
  'qx:shorts:tts:voices': (payload?: { lang?: string }) => TtsVoiceList;
  'qx:shorts:tts:sample': (payload: { voice: string; lang?: string }) => OkAnswer<{ audioBase64: string }>;
  /** Only the consent gate and a full disk give a reason. */
  'qx:shorts:tts:speak': (request: TtsRequest) => OkAnswer<SpokenSentence>;
  /** `replaces`: the track that the new one supersedes. Its recipe stays, for an undo. */
  'qx:shorts:tts:stitch': (
    payload: StitchRecipe & { replaces?: string },
  ) => OkAnswer<{ path: string; seconds: number; cached: boolean }>;
  'qx:shorts:tts:keep': (payload: { paths: string[] }) => { ok: true; kept: number };
  'qx:shorts:tts:read': (payload: { path: string }) => OkAnswer<{ mime: string; audioBase64: string }>;
}
