// The user's own AI voices. Creating one takes three steps: a spoken consent, its check, and a longer recording.
import type { AiVoiceRequest } from '#ai/voice/voice-types.ts';
import { asRecord } from '#shared/record.ts';
import { auth, userKey } from '#ui/account/auth-store.ts';
import { keepInMind } from '#ui/editor/project/activity.ts';
import type { Outcome } from '#ui/kit/controls/form.tsx';
import { createStore } from '#ui/kit/state/store.ts';
import { OWN_VOICE_TEXTS as TEXTS, VOICE_FAILURES } from './ko-narration.ts';
import { failure, manner, runJob } from './narration-store.ts';
import { base64Of, type VoiceRecording } from './record-voice.ts';
import { askVoice } from './speak-line.ts';

type Making = {
  /** Nobody else can go on with it. */
  user: string;
  /** The voices that the user had before, or null if they couldn't be read. */
  before: readonly string[] | null;
} & (
  | { step: 'consent'; consentId: string; sentence: string }
  /** `unsent` is kept until the voice was created, so that the user needn't record a minute of speech again. */
  | { step: 'sample'; consentTicket: string; unsent?: VoiceRecording }
);

export const ownVoices = createStore({
  ids: [] as readonly string[],
  /** Whether the list has been read. Until then, a voice that it lacks may exist. */
  isRead: false,
  making: null as Making | null,
});

let letGo: (() => void) | null = null;
ownVoices.subscribe(() => {
  const { making } = ownVoices.get();
  if (making?.step === 'sample' && making.unsent) letGo ??= keepInMind('recording');
  else {
    letGo?.();
    letGo = null;
  }
});

const idOf = (voice: unknown) => [asRecord(voice)?.id].filter((id) => typeof id === 'string');

/** The list loads automatically, so failures are silent and no sign-in is requested. Voices known before then stay. */
export async function readOwnVoices(): Promise<void> {
  const { making } = ownVoices.get();
  if (making && auth.get().state?.signedIn && making.user !== userKey()) ownVoices.set({ making: null });
  const answer = await qxDesktop!.shorts.ai.voice({ step: 'list' }).catch(() => null);
  const voices = answer?.ok && 'answer' in answer && answer.answer.voices;
  if (Array.isArray(voices)) ownVoices.set({ ids: voices.flatMap(idOf), isRead: true });
}

/** The voice may have been made, and only its answer been lost. It is then in the list. */
export function stopMaking(): void {
  ownVoices.set({ making: null });
  void readOwnVoices();
}

async function askBody(request: AiVoiceRequest): Promise<{ body: Record<string, unknown>; why: string }> {
  const answer = await askVoice(request);
  if (!answer.ok) return { body: {}, why: answer.failure };
  return { body: 'answer' in answer ? answer.answer : {}, why: VOICE_FAILURES.retry! };
}

function chooseMade(voice: string): Outcome {
  ownVoices.set({ making: null, ids: [...new Set([...ownVoices.get().ids, voice])] });
  manner.set({ voice });
  return { text: TEXTS.made };
}

/**
 * Returns a voice that the user didn't have before. It was made from his last recording, and only its answer was lost.
 * Another one would take a second place.
 */
async function lostVoice(before: Making['before']): Promise<string | undefined> {
  await readOwnVoices();
  return before ? ownVoices.get().ids.find((id) => !before.includes(id)) : undefined;
}

const knownVoices = () => (ownVoices.get().isRead ? ownVoices.get().ids : null);

export const startConsent = () =>
  runJob('own', 'own', async () => {
    const lost = await lostVoice(knownVoices());
    if (lost) return chooseMade(lost);
    const { body, why } = await askBody({ step: 'consent-start' });
    const { consentId, sentence } = body;
    if (typeof consentId !== 'string' || typeof sentence !== 'string') return failure(why);
    const making = { user: userKey(), before: knownVoices() };
    ownVoices.set({ making: { ...making, step: 'consent', consentId, sentence } });
    return null;
  });

export const sendRecording = (recording: VoiceRecording | null) =>
  runJob('own', 'own', async () => {
    const { making } = ownVoices.get();
    if (!making || !recording) return failure(TEXTS.nothingHeard);
    const { blob, seconds } = recording;
    const mime = blob.type;
    if (making.step === 'consent') {
      const { consentId, user, before } = making;
      const { body, why } = await askBody({
        step: 'consent-check',
        consentId,
        audioBase64: await base64Of(blob),
        mime,
      });
      const { ok, consentTicket } = body;
      if (typeof consentTicket !== 'string') return failure(ok === false ? TEXTS.notMatched : why);
      ownVoices.set({ making: { user, before, step: 'sample', consentTicket } });
      return null;
    }
    // The server may have needed longer for it than the user for his next consent.
    const lost = await lostVoice(making.before);
    if (lost) return chooseMade(lost);
    const { consentTicket } = making;
    const { body, why } = await askBody({
      step: 'create',
      consentTicket,
      seconds,
      mime,
      sampleBase64: await base64Of(blob),
    });
    const [voice] = idOf(body.voice);
    if (!voice) {
      ownVoices.set({ making: { ...making, unsent: recording } });
      return failure(why);
    }
    return chooseMade(voice);
  });

/** Keeps a long recording that wasn't sent because the user has left the panel. */
export function keepRecording(recording: VoiceRecording): void {
  const { making } = ownVoices.get();
  if (making?.step === 'sample') ownVoices.set({ making: { ...making, unsent: recording } });
}

export const deleteOwnVoice = (voiceId: string) =>
  runJob(`own ${voiceId}`, 'own', async () => {
    const answer = await askVoice({ step: 'delete', voiceId });
    // The server may have deleted it, and only the answer been lost.
    if (!answer.ok) await readOwnVoices();
    const others = ownVoices.get().ids.filter((id) => id !== voiceId);
    if (!answer.ok && others.length < ownVoices.get().ids.length) return failure(answer.failure);
    ownVoices.set({ ids: others });
    return null;
  });
