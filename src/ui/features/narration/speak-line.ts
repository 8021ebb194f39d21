// Creates speech with the speech server's voices or with the user's own.
import type { AiVoiceAnswer, AiVoiceRequest } from '#ai/voice/voice-types.ts';
import { MAX_NARRATION_LINE_SECONDS } from '#shared/project/editor-limits.ts';
import type { NarrationLine } from '#shared/project/project-types.ts';
import { AI_FAILURES } from '#ui/features/ai-make/ko-ai-make.ts';
import { auth } from '#ui/features/sign-in/auth-store.ts';
import { answerRefusal } from '#ui/features/sign-in/sheets.ts';
import { NARRATION_TEXTS, VOICE_FAILURES } from './ko-narration.ts';
import { audioSecondsOf, narrationAudioUrl, readNarration } from './narration-audio.ts';
import type { Manner } from './narration-store.ts';

/** `isRefused`: the next sentence would fail for the same reason. */
type Unspoken = { ok: false; failure: string; isRefused?: true };

/** The user's voices have UUIDs as keys; no other key has this length. */
export const isOwnVoice = (voice: string) => voice.length === 36;

type VoiceEnd = Extract<AiVoiceAnswer, { ok: true }> | Unspoken;

/** Tries again after the user has signed in or agreed. */
async function askUntilEnd(request: AiVoiceRequest): Promise<VoiceEnd> {
  for (;;) {
    const answer = await qxDesktop!.shorts.ai.voice(request).catch(() => null);
    if (answer?.ok) return answer;
    const reason = answer?.reason ?? 'failed';
    const failure = VOICE_FAILURES[reason] ?? AI_FAILURES[reason];
    if (failure) return { ok: false, failure };
    const refusal = await answerRefusal(reason);
    if (refusal.next === 'stop') return { ok: false, failure: refusal.text, isRefused: true };
  }
}

const SOUND_STEPS: readonly string[] = ['speak', 'change', 'dub'];
/**
 * Finished speech by request. It was paid for, so audio that wasn't used after a stop is reused for the next attempt.
 */
const unplaced = new Map<string, Promise<VoiceEnd>>();
export const noteSoundsPlaced = () => unplaced.clear();

export function askVoice(request: AiVoiceRequest): Promise<VoiceEnd> {
  if (!SOUND_STEPS.includes(request.step)) return askUntilEnd(request);
  const key = JSON.stringify(request);
  const asked = unplaced.get(key) ?? askUntilEnd(request);
  unplaced.set(key, asked);
  void asked.then(({ ok }) => ok || unplaced.delete(key));
  return asked;
}

interface Sound {
  ok: true;
  path: string;
  seconds?: number;
  audioBase64?: string;
  styleFallback?: true;
  premiumFallback?: true;
}

async function askSound(
  request: Omit<NarrationLine, 'path' | 'seconds' | 'at'> & Pick<Manner, 'voice' | 'speed'>,
) {
  if (isOwnVoice(request.voice))
    return (await askVoice({ step: 'speak', text: request.text, voiceId: request.voice })) as
      | Sound
      | Unspoken;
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

/** `note` says how the result differs from the request. */
export async function speakLine(
  text: string,
  { voice, speed, lang, style, styleText }: Manner,
): Promise<{ ok: true; line: NarrationLine; note?: string } | Unspoken> {
  const request = {
    text,
    voice,
    speed,
    ...(lang !== 'ko' && { lang }),
    ...(style !== 'plain' && { style }),
    ...(styleText.trim() && { styleText: styleText.trim() }),
  };
  const sound = await askSound(request);
  if (!sound.ok) return sound;
  const { path, audioBase64, premiumFallback, styleFallback } = sound;
  const measured = await audioSecondsOf(
    audioBase64 ? narrationAudioUrl(audioBase64) : await readNarration(path),
  );
  const seconds = Math.min(MAX_NARRATION_LINE_SECONDS, measured ?? sound.seconds ?? 0);
  if (!(seconds > 0)) return { ok: false, failure: NARRATION_TEXTS.failed };
  return {
    ok: true,
    line: { ...request, path, seconds, at: 0 },
    note: premiumFallback ? NARRATION_TEXTS.premiumFallback : styleFallback && NARRATION_TEXTS.styleFallback,
  };
}
