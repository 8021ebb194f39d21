// Creates speech with the speech server's voices or with the user's own.
import type { AiVoiceAnswer, AiVoiceRequest } from '#ai/voice/voice-types.ts';
import { failed } from '#shared/answer.ts';
import { MAX_NARRATION_LINE_SECONDS } from '#shared/project/editor-limits.ts';
import type { NarrationLine } from '#shared/project/project-types.ts';
import { auth } from '#ui/account/auth-store.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { AI_FAILURES } from '#ui/features/ai-make/ko-ai-make.ts';
import { NARRATION_TEXTS, VOICE_FAILURES } from './ko-narration.ts';
import { audioSecondsOf, narrationAudioUrl, readNarration } from './narration-audio.ts';
import type { Manner } from './narration-store.ts';

/** `isLate`: only the answer was lost. `isRefused`: the next sentence would fail for the same reason. */
type Unspoken = { ok: false; failure: string; isLate?: boolean; isRefused?: true };

/** The user's voices have UUIDs as keys; no other key has this length. */
export const isOwnVoice = (voice: string) => voice.length === 36;

type VoiceEnd = Extract<AiVoiceAnswer, { ok: true }> | Unspoken;

/** Tries again after the user has signed in or agreed. */
export async function askVoice(request: AiVoiceRequest): Promise<VoiceEnd> {
  for (;;) {
    const answer = await qxDesktop!.shorts.ai.voice(request).catch(() => null);
    if (answer?.ok) return answer;
    const reason = answer?.reason ?? 'failed';
    const failure = VOICE_FAILURES[reason] ?? AI_FAILURES[reason];
    if (failure) return { ok: false, failure, isLate: reason === 'late' };
    const refusal = await answerRefusal(reason);
    if (refusal.next === 'stop') return { ok: false, failure: refusal.text, isRefused: true };
  }
}

/** Fetches speech that was ordered before, and never orders anything. */
export const fetchVoice = (request: AiVoiceRequest): Promise<AiVoiceAnswer> =>
  qxDesktop!.shorts.ai.voice({ ...request, onlyOpen: true }).catch(() => failed('failed'));

interface Sound {
  ok: true;
  path: string;
  seconds?: number;
  audioBase64?: string;
  styleFallback?: true;
  premiumFallback?: true;
}

/** The request for a text in the user's own voice. `besides` is the path of a speech that he wants another one for. */
export const speechOf = (
  text: string,
  { voice }: Pick<Manner, 'voice'>,
  besides?: string,
): AiVoiceRequest => ({ step: 'speak', text, voiceId: voice, ...(besides && { besides }) });

async function askSound(
  request: Omit<NarrationLine, 'path' | 'seconds' | 'at'> & Pick<Manner, 'voice' | 'speed'>,
  besides?: string,
) {
  if (isOwnVoice(request.voice))
    return (await askVoice(speechOf(request.text, request, besides))) as Sound | Unspoken;
  for (;;) {
    const answer = await qxDesktop!.shorts.tts.speak(request).catch(() => null);
    if (answer?.ok) return answer as Sound;
    // The core gives no reason for most failures, so the page checks for a missing sign-in.
    const reason = answer?.reason ?? (auth.get().state?.signedIn === false ? 'auth' : null);
    if (!reason) return { ok: false, failure: NARRATION_TEXTS.failed } as Unspoken;
    const refusal = await answerRefusal(reason);
    if (refusal.next === 'stop') return { ok: false, failure: refusal.text, isRefused: true } as Unspoken;
  }
}

/** How a line is to be spoken. */
export const wishOf = (text: string, { voice, speed, lang, style, styleText }: Manner) => ({
  text,
  voice,
  speed,
  ...(lang !== 'ko' && { lang }),
  ...(style !== 'plain' && { style }),
  ...(styleText.trim() && { styleText: styleText.trim() }),
});
export type LineWish = ReturnType<typeof wishOf>;

/** Returns null for a sound that can't be heard. */
export async function spokenLine(
  wish: LineWish,
  { path, audioBase64, seconds: told = 0 }: Pick<Sound, 'path' | 'audioBase64' | 'seconds'>,
): Promise<NarrationLine | null> {
  const measured = await audioSecondsOf(
    audioBase64 ? narrationAudioUrl(audioBase64) : await readNarration(path),
  );
  const seconds = Math.min(MAX_NARRATION_LINE_SECONDS, measured ?? told);
  return seconds > 0 ? { ...wish, path, seconds, at: 0 } : null;
}

/** `note` says how the result differs from the request. */
export async function speakLine(
  text: string,
  manner: Manner,
  besides?: string,
): Promise<{ ok: true; line: NarrationLine; note?: string } | Unspoken> {
  const wish = wishOf(text, manner);
  const sound = await askSound(wish, besides);
  if (!sound.ok) return sound;
  const { premiumFallback, styleFallback } = sound;
  const line = await spokenLine(wish, sound);
  if (!line) return { ok: false, failure: NARRATION_TEXTS.failed };
  return {
    ok: true,
    line,
    note: premiumFallback ? NARRATION_TEXTS.premiumFallback : styleFallback && NARRATION_TEXTS.styleFallback,
  };
}
