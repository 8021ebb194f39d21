// Creates speech with the speech server's voices or with the user's own.
import type { AiVoiceAnswer, AiVoiceRequest } from '#ai/voice/voice-types.ts';
import { createJoinedWork } from '#kit/joined-work.ts';
import { failed } from '#shared/answer.ts';
import { MAX_NARRATION_LINE_SECONDS } from '#shared/project/editor-limits.ts';
import type { Narration, NarrationLine, Project } from '#shared/project/project-types.ts';
import { asRecord } from '#shared/record.ts';
import { auth } from '#ui/account/auth-store.ts';
import { answerRefusal } from '#ui/account/sheets.ts';
import { editor } from '#ui/editor/project/editor-store.ts';
import { AI_FAILURES } from '#ui/features/ai-make/ko-ai-make.ts';
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';
import { createStore } from '#ui/kit/state/store.ts';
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
const SPOKEN_KEY = 'qx.unplaced-voices';
const MOST_SPOKEN = 50;
/**
 * Finished speech by request. It was paid for, so what isn't heard, because of a stop or an undo or because the window
 * was closed, is taken for the next attempt.
 */
export const spoken = createStore({
  sounds: (asRecord(readKept(SPOKEN_KEY)) ?? {}) as Readonly<Record<string, VoiceEnd | undefined>>,
});
const joinAsked = createJoinedWork<VoiceEnd>();

function setSpoken(entries: (readonly [string, VoiceEnd | undefined])[]): void {
  const sounds = Object.fromEntries(entries);
  spoken.set({ sounds });
  writeKept(SPOKEN_KEY, sounds);
}

function keepSpoken(key: string, sound: VoiceEnd): void {
  const { [key]: _, ...others } = spoken.get().sounds;
  setSpoken([...Object.entries(others), [key, sound] as const].slice(-MOST_SPOKEN));
}

const isIn = (narration: Narration | undefined, path: string) =>
  [narration?.path, ...(narration?.lines ?? []).map((line) => line.path)].includes(path);

const isHeardIn = ({ clips }: Project, path: string) =>
  clips.some(({ design: { narration } }) => isIn(narration, path));

/** For a speech that is heard in the open project, the same request makes another one. */
const isHeard = (path: string) => isHeardIn(editor.get().project, path);

/**
 * Who has removed a narration himself doesn't want it back, so the same request makes another one. Undoing the removal
 * also brings back what is known of its speech.
 */
export function forgetSpoken(narration: Narration): void {
  const all = Object.entries(spoken.get().sounds);
  const forgotten = all.filter(([, sound]) => sound?.ok && 'path' in sound && isIn(narration, sound.path));
  if (forgotten.length === 0) return;
  setSpoken(all.filter((entry) => !forgotten.includes(entry)));
  const unfollow = editor.subscribe(() => {
    const { project, history } = editor.get();
    // Several steps may have been undone at once.
    if (![project, ...history.future].some((state) => isHeardIn(state, narration.path))) return;
    unfollow();
    setSpoken([...forgotten, ...Object.entries(spoken.get().sounds)]);
  });
}

/** Files that were used longest ago are deleted at the start of the application. */
export const isKept = (path: string) =>
  qxDesktop!.shorts.tts.keep({ paths: [path] }).then(
    ({ kept }) => kept > 0,
    () => false,
  );

async function madeBefore(key: string) {
  const made = spoken.get().sounds[key];
  return made?.ok && 'path' in made && !isHeard(made.path) && (await isKept(made.path)) ? made : null;
}

async function askSpeech(request: AiVoiceRequest, key: string): Promise<VoiceEnd> {
  const made = await madeBefore(key);
  if (made) return made;
  const end = await askUntilEnd(request);
  if (end.ok) keepSpoken(key, end);
  return end;
}

export function askVoice(request: AiVoiceRequest): Promise<VoiceEnd> {
  if (!SOUND_STEPS.includes(request.step)) return askUntilEnd(request);
  const key = JSON.stringify(request);
  return joinAsked(key, () => askSpeech(request, key));
}

/** Fetches speech that was ordered before, and never orders anything. */
export async function fetchVoice(request: AiVoiceRequest): Promise<AiVoiceAnswer> {
  const key = JSON.stringify(request);
  const made = await madeBefore(key);
  if (made) return made;
  const answer = await qxDesktop!.shorts.ai.voice({ ...request, onlyOpen: true }).catch(() => null);
  if (answer?.ok) keepSpoken(key, answer);
  return answer ?? failed('failed');
}

interface Sound {
  ok: true;
  path: string;
  seconds?: number;
  audioBase64?: string;
  styleFallback?: true;
  premiumFallback?: true;
}

/** The request for a text in the user's own voice. */
export const speechOf = (text: string, { voice }: Pick<Manner, 'voice'>): AiVoiceRequest => ({
  step: 'speak',
  text,
  voiceId: voice,
});

async function askSound(
  request: Omit<NarrationLine, 'path' | 'seconds' | 'at'> & Pick<Manner, 'voice' | 'speed'>,
) {
  if (isOwnVoice(request.voice)) return (await askVoice(speechOf(request.text, request))) as Sound | Unspoken;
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
): Promise<{ ok: true; line: NarrationLine; note?: string } | Unspoken> {
  const wish = wishOf(text, manner);
  const sound = await askSound(wish);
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
